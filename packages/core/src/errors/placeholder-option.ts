// The viewer option `errorPlaceholder`: texts, or a function that gives texts, for
// what stands in place of a part that cannot be shown. A function cannot cross to a
// worker, so the page resolves the option and sends only the texts.

export interface ErrorPlaceholderText {
  /** Missing: the built-in title. */
  readonly title?: string;
  /** Missing: the failure's message; null: no detail at all. */
  readonly detail?: string | null;
}

/** What failed, as a function option learns it. */
export type ErrorPlaceholderContext =
  | {
      readonly kind: "slide";
      readonly slideIndex: number;
      readonly slideNumber: number;
      readonly message: string;
    }
  | { readonly kind: "sheet"; readonly sheetName: string; readonly message: string }
  | { readonly kind: "document"; readonly message: string };

/**
 * Returning undefined leaves both texts to the built-in ones.
 */
export type ErrorPlaceholderResolver = (
  context: ErrorPlaceholderContext,
) => ErrorPlaceholderText | undefined;

export type ErrorPlaceholderOption = ErrorPlaceholderText | ErrorPlaceholderResolver;

/**
 * The option once normalized. Static texts have been checked by then, whereas a function's result
 * is still `unknown` and is checked after each call.
 */
export type ErrorPlaceholderSpec =
  | { readonly kind: "none" }
  | { readonly kind: "function"; readonly resolve: (context: ErrorPlaceholderContext) => unknown }
  | { readonly kind: "static"; readonly text: ErrorPlaceholderText | undefined };

/**
 * What the page sends to a worker. "builtin" is a state of its own, so that an option nobody
 * resolved cannot be mistaken for one without texts.
 */
export type ErrorPlaceholderWire =
  | { readonly state: "builtin" }
  | { readonly state: "resolved"; readonly title?: string; readonly detail?: string | null };

const noPlaceholder: ErrorPlaceholderSpec = Object.freeze({ kind: "none" });
const builtinWire: ErrorPlaceholderWire = Object.freeze({ state: "builtin" });

/**
 * `typeof null` is "object", which would make the error message misleading.
 */
function typeName(value: unknown): string {
  return value === null ? "null" : typeof value;
}

/** Nothing when neither text is given. */
export function checkErrorPlaceholder(
  value: unknown,
  name = "errorPlaceholder",
): ErrorPlaceholderText | undefined {
  if (value === undefined) return undefined;
  // Arrays and null also have the type "object", so both need a test of their own.
  if (typeof value !== "object" || value === null || Array.isArray(value)) {
    throw new TypeError(
      `${name} must be an object with optional title/detail strings, got ${typeName(value)}`,
    );
  }
  // Each property is read just once, so the values checked are the values returned, even when the
  // caller's object has getters.
  const { title, detail }: { title?: unknown; detail?: unknown } = value;
  if (title !== undefined && typeof title !== "string") {
    throw new TypeError(`${name}.title must be a string, got ${typeName(title)}`);
  }
  // Null is allowed here but not for the title: it asks for no detail, while a missing detail
  // means the failure's message.
  if (detail !== undefined && detail !== null && typeof detail !== "string") {
    throw new TypeError(`${name}.detail must be a string or null, got ${typeName(detail)}`);
  }
  return placeholderText(title, detail);
}

function placeholderText(
  title: string | undefined,
  detail: string | null | undefined,
): ErrorPlaceholderText | undefined {
  // `{}` thus ends as undefined and goes over the wire as "builtin".
  if (title === undefined && detail === undefined) return undefined;
  // Spreading `false` adds nothing, so a missing text leaves no key behind. An empty detail
  // becomes null: `{ detail: "" }` gives `{ detail: null }`, and no detail is shown. An empty
  // title stays as it is.
  return Object.freeze({
    ...(title !== undefined && { title }),
    ...(detail !== undefined && { detail: detail || null }),
  });
}

export function normalizeErrorPlaceholder(
  option: unknown,
  name = "errorPlaceholder",
): ErrorPlaceholderSpec {
  if (option === undefined) return noPlaceholder;
  // The function is not called yet, as there is no failure to tell it about; a bad result shows
  // only in `resolveErrorPlaceholderText`.
  if (typeof option === "function") {
    const resolve = (context: ErrorPlaceholderContext): unknown => option(context);
    return Object.freeze({ kind: "function", resolve });
  }
  // Bad static texts throw here, before any part has failed. A null option also ends here and is
  // refused.
  return Object.freeze({ kind: "static", text: checkErrorPlaceholder(option, name) });
}

export function resolveErrorPlaceholderText(
  spec: ErrorPlaceholderSpec,
  context: ErrorPlaceholderContext,
  name = "errorPlaceholder",
): ErrorPlaceholderText | undefined {
  switch (spec.kind) {
    case "none":
      return undefined;
    case "static":
      return spec.text;
    case "function":
      // The changed name makes the error say "errorPlaceholder() result must be…", which points to
      // the function's return value and not to the option. What the function itself throws passes
      // through to the caller.
      return checkErrorPlaceholder(spec.resolve(context), `${name}() result`);
  }
}

export function errorPlaceholderToWire(
  text: ErrorPlaceholderText | undefined,
): ErrorPlaceholderWire {
  return text ? Object.freeze({ state: "resolved", ...text }) : builtinWire;
}

export function resolvedFromWire(
  wire: ErrorPlaceholderWire | undefined,
): ErrorPlaceholderText | undefined {
  if (wire === undefined || wire.state === "builtin") return undefined;
  // The types rule this out, but a value from another thread may carry any state. Falling back to
  // the built-in texts would hide that the page skipped the resolving step.
  if (wire.state !== "resolved") {
    throw new Error("errorPlaceholder was not resolved on the main thread");
  }
  // Texts of a wrong type count as missing here instead of throwing, unlike in
  // `checkErrorPlaceholder`. Null must be kept apart from missing, or a suppressed detail would
  // come back as the failure's message.
  const { title, detail }: { title?: unknown; detail?: unknown } = wire;
  return placeholderText(
    typeof title === "string" ? title : undefined,
    detail === null || typeof detail === "string" ? detail : undefined,
  );
}
