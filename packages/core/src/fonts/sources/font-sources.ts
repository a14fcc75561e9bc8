// Where fonts may be taken from that a machine lacks: own files, a stylesheet, a service with
// a stylesheet for each family, or a function of the page. Whoever embeds a viewer lists them;
// they are checked here, once, and trusted from then on.

import { fontSourceLimitError } from "../../errors/coded-errors.ts";
import { isRecord } from "../../errors/record-checks.ts";
import { fontFamilyKey } from "../family-key.ts";
import { substitutionScripts } from "../substitution-scripts.ts";
import { checkFontUrl, expandFontUrlTemplate, MOST_FACE_BYTES } from "./font-urls.ts";

/**
 * Lists from callers are copied and frozen rule by rule in checkSubstitutionRules. Nothing there
 * demands that a name occurs in one rule only.
 */
export interface FontSubstitutionRule {
  readonly for: string;
  readonly use: string;
  /** Only for text in this script. */
  readonly script?: string;
}

/** Either an address or the bytes themselves; the rest is as in a stylesheet. */
export interface FontFaceDeclaration {
  readonly family: string;
  /**
   * The type allows both or neither of url and data; checkFontFaceDeclaration makes sure that
   * there is exactly one.
   */
  readonly url?: string;
  /**
   * The caller's own buffer, not a copy. Freezing the declaration doesn't freeze the bytes, so
   * they must not be changed or transferred afterwards.
   */
  readonly data?: ArrayBuffer;
  readonly weight?: string;
  readonly style?: string;
  readonly stretch?: string;
  readonly unicodeRange?: string;
}

export interface FontResolverDemand {
  readonly authoredFamilies: readonly string[];
  readonly fallbackFamilies: readonly string[];
}
/**
 * The answer is typed as unknown because it comes from the page's code: each entry has to pass
 * checkFontFaceDeclaration before it counts as a declaration.
 */
export type FontResolver = (
  demand: FontResolverDemand,
  options: { readonly signal: AbortSignal },
) => readonly unknown[] | Promise<readonly unknown[]>;

interface SourceOptions {
  readonly substitutions?: readonly FontSubstitutionRule[];
  /**
   * Checked at run time too, so "include" is refused even from untyped code.
   */
  readonly credentials?: "omit" | "same-origin";
}
export interface FontCssApiOptions extends SourceOptions {
  /** The address holds `{family}`, and `{query}` where the service asks for one. */
  readonly urlTemplate: string;
  /**
   * Used for families that are marked `true`; a family with a string of its own goes by that
   * instead.
   */
  readonly query?: string;
  /** Those that the service has; without them it is asked for any. */
  readonly families?: Readonly<Record<string, true | string>>;
}
export interface FontCssOptions extends SourceOptions {
  readonly url: string;
}
export interface FontFilesOptions extends SourceOptions {
  readonly faces: readonly FontFaceDeclaration[];
}

/**
 * `kind` tells the variants apart. parallelFaceDownloads is no option of fontCssApi, whose key
 * check would refuse it; googleFonts adds it to the finished record.
 */
export type FontSourceDescriptor =
  | ({ readonly kind: "font-css-api"; readonly parallelFaceDownloads?: number } & FontCssApiOptions)
  | ({ readonly kind: "font-css" } & FontCssOptions)
  | ({ readonly kind: "font-files" } & FontFilesOptions)
  | {
      readonly kind: "font-resolver";
      readonly resolver: FontResolver;
      readonly substitutions?: readonly FontSubstitutionRule[];
    };

export const MOST_DECLARATIONS = 2048;
/**
 * Goes by identity: a spread copy of a source, or one that went through JSON, is not in it. Being
 * weak, it doesn't keep unused sources in memory.
 */
const made = new WeakSet<object>();

/**
 * The last step of each factory. Fields have to be complete by now, since the record is frozen;
 * the freeze is shallow, so nested objects need their own.
 */
function keep<Source extends FontSourceDescriptor>(source: Source): Source {
  const frozen = Object.freeze(source);
  made.add(frozen);
  return frozen;
}

/**
 * Only `undefined` stands for no sources; null is refused. The caller's array itself is returned,
 * not a copy.
 */
export function normalizeFontSources(fonts: unknown): readonly FontSourceDescriptor[] {
  if (fonts === undefined) return [];
  if (!Array.isArray(fonts)) throw new TypeError("fonts must be an array of font sources");
  for (const [index, source] of fonts.entries()) {
    // For a value that is no object, `has` answers false instead of throwing, so strings and null
    // end in the same error.
    if (!made.has(source)) {
      throw new TypeError(`fonts[${index}] is not a font source factory result`);
    }
  }
  return fonts;
}

export function fontCssApi(options: FontCssApiOptions): FontSourceDescriptor {
  const label = "fontCssApi()";
  // Comes first because it also proves that the options are an object before anything is read from
  // them.
  checkKeys(options, `${label} options`, ["urlTemplate", "query", "families", ...sharedKeys]);
  return keep(cssApiSource(options, label));
}

/**
 * Shared by fontCssApi and googleFonts. It returns a plain record that isn't yet marked as made,
 * so that googleFonts can still add a field before `keep` freezes it.
 */
function cssApiSource(options: FontCssApiOptions, label: string) {
  const { urlTemplate, query, families } = options;
  checkTemplate(urlTemplate, `${label}.urlTemplate`);
  if (query !== undefined) checkText(query, `${label}.query`);
  checkFamilies(families, `${label}.families`);
  const known = new Set<string>();
  for (const [family, own] of Object.entries(families ?? {})) {
    const path = `${label}.families[${JSON.stringify(family)}]`;
    checkName(family, `${path} key`);
    // An object can hold "Roboto" and "roboto" side by side, but both have the same family key,
    // and it would be unclear whose query applies.
    if (known.has(fontFamilyKey(family))) throw new TypeError(`${path} duplicates another family`);
    known.add(fontFamilyKey(family));
    if (own !== true && (typeof own !== "string" || own.trim() === "")) {
      throw new TypeError(`${path} must be true or a non-empty query string`);
    }
    // The address is dropped; only an error raised by the expansion would count here. The template
    // has been checked above, so what varies is the family and its query.
    expandFontUrlTemplate(urlTemplate, family, own === true ? query : own);
  }
  // Without a table any family may be asked for, so the default query is needed. With { Lato:
  // "wght@400" } it isn't, but one `true` among the values brings the need back.
  const needsQuery = !families || Object.values(families).includes(true);
  if (urlTemplate.includes("{query}") && query === undefined && needsQuery) {
    throw new TypeError(`${label}.query is required when urlTemplate contains {query}`);
  }
  // Options that weren't given are left out rather than set to undefined. The families are copied
  // before freezing, so the caller's table stays changeable and later changes to it have no effect
  // here.
  return {
    kind: "font-css-api",
    urlTemplate,
    ...(query !== undefined && { query }),
    ...(families && { families: Object.freeze({ ...families }) }),
    ...sharedOptions(options, label),
  } as const;
}

export function fontCss(options: FontCssOptions): FontSourceDescriptor {
  const label = "fontCss()";
  checkKeys(options, `${label} options`, ["url", ...sharedKeys]);
  // The checked address replaces the given one; the document's base is passed along for addresses
  // that are relative.
  const url = checkFontUrl(options.url, `${label}.url`, ["https", "http"], documentBaseUrl());
  return keep({ kind: "font-css", url, ...sharedOptions(options, label) });
}

export function fontFiles(options: FontFilesOptions): FontSourceDescriptor {
  const label = "fontFiles()";
  checkKeys(options, `${label} options`, ["faces", ...sharedKeys]);
  const { faces } = options;
  if (!Array.isArray(faces) || faces.length === 0) {
    throw new TypeError(`${label}.faces must be a non-empty array`);
  }
  // Counted before any face is looked at, so an oversized list costs no work per face.
  checkDeclarationCount(faces.length);
  // New frozen declarations take the place of the caller's objects. The index in the label tells
  // which face was refused.
  const checked = faces.map((face, index) =>
    checkFontFaceDeclaration(face, `${label}.faces[${index}]`, documentBaseUrl()),
  );
  return keep({ kind: "font-files", faces: checked, ...sharedOptions(options, label) });
}

export function fontResolver(
  resolver: FontResolver,
  options: Pick<SourceOptions, "substitutions"> = {},
): FontSourceDescriptor {
  const label = "fontResolver()";
  if (typeof resolver !== "function") throw new TypeError(`${label} requires a function`);
  // Credentials are not among the known keys: the function does its own fetching, so they would
  // have no meaning here.
  checkKeys(options, `${label} options`, ["substitutions"]);
  const { substitutions } = sharedOptions(options, label);
  return keep({ kind: "font-resolver", resolver, ...(substitutions && { substitutions }) });
}

/**
 * Without a slash at the end, because googleFonts compares it with an address whose closing slash
 * was removed.
 */
const publicService = "https://fonts.googleapis.com";
/**
 * Pairs of italic and weight: 0,400 is regular, 0,700 bold, 1,400 italic and 1,700 bold italic.
 * The query below has no italic axis, only two weights.
 */
const latinQuery = "ital,wght@0,400;0,700;1,400;1,700";
const otherQuery = "wght@400;700";
const latinFamilies = ["Carlito", "Caladea", "Nunito Sans", "Nunito", "Open Sans", "Roboto"].concat(
  ["Lato", "Montserrat", "Poppins", "Raleway", "Playfair Display", "Ubuntu"],
);
/**
 * The prefix is added at the end: "Sans KR" becomes "Noto Sans KR", and the bare "Sans" becomes
 * "Noto Sans".
 */
const otherFamilies = ["Naskh Arabic", "Sans Arabic", "Sans KR", "Sans SC", "Sans TC", "Sans HK"]
  .concat(["Sans JP", "Serif KR", "Serif SC", "Serif TC", "Serif JP", "Sans", "Serif"])
  .concat(["Sans Devanagari", "Sans Thai", "Sans Hebrew", "Serif Hebrew"])
  .map((name) => `Noto ${name}`);

/**
 * Each family brings its own query, which is why googleFonts can use a template with {query} and
 * give no default.
 */
const serviceFamilies: Readonly<Record<string, string>> = {
  ...Object.fromEntries(latinFamilies.map((family) => [family, latinQuery])),
  "Libre Franklin": "ital,wght@0,400;0,600;0,700;1,400;1,600;1,700",
  ...Object.fromEntries(otherFamilies.map((family) => [family, otherQuery])),
};

/**
 * Every family under `use` is also in serviceFamilies; a replacement missing there would be one
 * that googleFonts doesn't list. The rules with a script leave other text in the same font alone.
 */
export const officeFontSubstitutions: readonly FontSubstitutionRule[] = [
  { for: "Calibri", use: "Carlito" },
  { for: "Cambria", use: "Caladea" },
  { for: "Franklin Gothic Book", use: "Libre Franklin" },
  { for: "Franklin Gothic Medium", use: "Libre Franklin" },
  ...["Sakkal Majalla", "Traditional Arabic", "Simplified Arabic", "Arabic Typesetting"].map(
    (family) => ({ for: family, use: "Noto Naskh Arabic", script: "arabic" }),
  ),
  { for: "Univers Next Arabic", use: "Noto Sans Arabic", script: "arabic" },
];
export const googleFontsSubstitutions = officeFontSubstitutions;

export interface GoogleFontsOptions extends Pick<SourceOptions, "substitutions"> {
  /** The address of a mirror. */
  readonly baseUrl?: string;
  /** Further families, each with the query that it asks for. */
  readonly additionalFamilies?: Readonly<Record<string, string>>;
}

/** A public service outside: documents' font names are sent to it. */
export function googleFonts(options: GoogleFontsOptions = {}): FontSourceDescriptor {
  const label = "googleFonts() options";
  checkKeys(options, label, ["baseUrl", "substitutions", "additionalFamilies"]);
  // Given substitutions replace the default rules instead of adding to them, so an empty array
  // switches them off.
  const { baseUrl = publicService, substitutions = googleFontsSubstitutions } = options;
  const base = checkFontUrl(baseUrl, `${label}.baseUrl`, ["https", "http"]).replace(/\/$/, "");
  const urlTemplate = `${base}/css2?family={family}:{query}&display=swap`;
  // Has to come before the spread, which would turn the string "Lato" into entries such as "0":
  // "L".
  checkFamilies(options.additionalFamilies, `${label}.additionalFamilies`);
  // An added family in the same spelling replaces the built-in query. In another spelling, such as
  // "roboto", both entries remain and cssApiSource refuses the duplicate.
  const families = { ...serviceFamilies, ...options.additionalFamilies };
  // Errors found from here on carry the label of fontCssApi(), even when an additional family
  // caused them.
  const source = cssApiSource({ urlTemplate, families, substitutions }, "fontCssApi()");
  // Spreading `false` adds nothing, so a mirror has no such field and fetchFace falls back to 6
  // downloads at once.
  return keep({ ...source, ...(base === publicService && { parallelFaceDownloads: 32 }) });
}

/**
 * Read only while a factory runs. Calling a factory higher up in this module, during its
 * evaluation, would fail because the constant isn't set yet.
 */
const sharedKeys = ["substitutions", "credentials"];

function sharedOptions({ substitutions, credentials }: SourceOptions, label: string) {
  if (credentials !== undefined && credentials !== "omit" && credentials !== "same-origin") {
    throw new TypeError(`${label}.credentials must be 'omit' or 'same-origin'`);
  }
  const rules = checkSubstitutionRules(substitutions, `${label}.substitutions`);
  // An empty list of rules is truthy and is kept, so it remains distinct from no list at all.
  return { ...(rules && { substitutions: rules }), ...(credentials && { credentials }) };
}

function checkSubstitutionRules(
  rules: unknown,
  label: string,
): readonly FontSubstitutionRule[] | undefined {
  if (rules === undefined) return undefined;
  if (!Array.isArray(rules)) throw new TypeError(`${label} must be an array`);
  return rules.map((rule: FontSubstitutionRule, index) => {
    const path = `${label}[${index}]`;
    // Proves that the rule is an object before its fields are read.
    checkKeys(rule, path, ["for", "use", "script"]);
    const { script } = rule;
    if (script !== undefined && !substitutionScripts.includes(script)) {
      throw new TypeError(`${path}.script must be one of: ${substitutionScripts.join(", ")}`);
    }
    checkName(rule.for, `${path}.for`);
    checkName(rule.use, `${path}.use`);
    // A frozen copy, so that the caller can't alter a rule after it was checked.
    return Object.freeze({ ...rule });
  });
}

/**
 * Serves both as the list of permitted keys and as the list of what is copied: a further
 * descriptor needs an entry here and a field in FontFaceDeclaration.
 */
const descriptors = ["weight", "style", "stretch", "unicodeRange"] as const;

/** Functions of the page may say more than is needed, and give weights as numbers. */
export function checkFontFaceDeclaration(
  face: unknown,
  label = "font face declaration",
  base?: string,
  isLenient = false,
): FontFaceDeclaration {
  if (!isRecord(face)) throw new TypeError(`${label} must be an object`);
  // In lenient mode extra properties are ignored, and they don't get into the result, which is put
  // together from known names alone.
  if (!isLenient) checkKeys(face, label, ["family", "url", "data", ...descriptors]);
  const { family, url, data } = face;
  checkName(family, `${label}.family`);
  // Equal answers mean that both are missing or both are there. Null counts as given and is
  // refused by the check of its kind.
  if ((url === undefined) === (data === undefined)) {
    throw new TypeError(`${label} must have exactly one of url or data`);
  }
  const own: Partial<Record<(typeof descriptors)[number], string>> = {};
  for (const name of descriptors) {
    let value = face[name];
    if (value === undefined) continue;
    if (isLenient && name === "weight" && typeof value === "number") {
      // Written as a negated range so that NaN is refused too: every comparison with it is false.
      if (!(value >= 1 && value <= 1000)) {
        throw new TypeError(
          `${label}.weight must be a number from 1 to 1000 or a non-empty string`,
        );
      }
      value = String(value);
    }
    // In strict mode a numeric weight arrives here unchanged and is refused as not being a string.
    own[name] = checkText(value, `${label}.${name}`);
  }
  // Faces may also come from blob and data addresses, which stylesheets and templates may not.
  const place =
    url === undefined
      ? { data: checkFontBytes(data, `${label}.data`) }
      : { url: checkFontUrl(url, `${label}.url`, ["https", "http", "blob", "data"], base) };
  return Object.freeze({ family: String(family), ...place, ...own });
}

function checkFontBytes(data: unknown, label: string): ArrayBuffer {
  if (!(data instanceof ArrayBuffer)) {
    // A view may cover just a part of its buffer, so handing over its buffer unasked could bring
    // in foreign bytes; the message names this case.
    const isView = ArrayBuffer.isView(data);
    throw new TypeError(`${label} must be an ArrayBuffer${isView ? ", not a view" : ""}`);
  }
  // A buffer that was transferred elsewhere reports a length of 0, so one test covers both cases.
  if (data.byteLength === 0) throw new TypeError(`${label} must not be empty or detached`);
  // The same limit that fetchFace sets for downloads, so own bytes get no more room than fetched
  // ones.
  if (data.byteLength > MOST_FACE_BYTES) {
    throw fontSourceLimitError("face", MOST_FACE_BYTES, data.byteLength);
  }
  return data;
}

export function checkDeclarationCount(count: number): void {
  // The limit itself is allowed: 2048 passes and 2049 is refused.
  if (count > MOST_DECLARATIONS)
    throw fontSourceLimitError("declarations", MOST_DECLARATIONS, count);
}

function checkTemplate(template: unknown, label: string): void {
  const text = checkText(template, label);
  for (const placeholder of text.match(/\{[^{}]*\}/g) ?? []) {
    if (placeholder !== "{family}" && placeholder !== "{query}") {
      throw new TypeError(`${label} has unknown placeholder ${placeholder}`);
    }
  }
  if (!text.includes("{family}")) throw new TypeError(`${label} must contain {family}`);
  // Once the permitted placeholders are words, any brace left over has no partner: "{family}}"
  // becomes "family}".
  const plain = text.replaceAll("{family}", "family").replaceAll("{query}", "query");
  if (/[{}]/.test(plain)) throw new TypeError(`${label} has an unbalanced brace`);
  // The filled-in text is what gets checked as an address; the template itself is stored as it was
  // given.
  checkFontUrl(plain, label, ["https", "http"]);
}

function checkKeys(value: unknown, label: string, known: readonly string[]): void {
  if (!isRecord(value)) throw new TypeError(`${label} must be an object`);
  // Looks at names, not values: an unknown key is refused even if it holds undefined.
  const other = Object.keys(value).find((key) => !known.includes(key));
  if (other !== undefined) throw new TypeError(`${label} has unknown property "${other}"`);
}

/** A single name would pass for a table of its letters. */
function checkFamilies(value: unknown, label: string): void {
  if (value !== undefined && !isRecord(value)) throw new TypeError(`${label} must be an object`);
}

function checkText(value: unknown, label: string): string {
  // White space only counts as empty, but the value is returned untrimmed.
  if (typeof value === "string" && value.trim() !== "") return value;
  throw new TypeError(`${label} must be a non-empty string`);
}

function checkName(value: unknown, label: string): void {
  // Stricter than checkText: "Arial " is refused, while spaces inside a name, as in "Noto Sans",
  // are fine.
  if (typeof value === "string" && value !== "" && value === value.trim()) return;
  throw new TypeError(`${label} must be a non-empty string without surrounding white space`);
}

function documentBaseUrl(): string | undefined {
  // Read through globalThis, so a missing document, as in a worker, gives undefined instead of an
  // error. The worker's own address comes next, and where there is neither, no base is passed on.
  return globalThis.document?.baseURI ?? globalThis.location?.href;
}
