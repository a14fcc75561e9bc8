/*
 * Follows the placeholder option from what a caller passes to the words and lines shown. An option
 * is normalized, resolved for one failure and perhaps carried over the wire; the text writer then
 * fills the gaps with built-in texts. The page and the far side of the wire must agree, and
 * malformed options must throw with an exact message. Wrapping is tested apart from this, with a
 * counting function in place of a canvas.
 */
import { expect, test } from "vitest";
import { graphemeClusterOffsets } from "../text/grapheme-clusters.ts";
import { clampPartFailureMessage } from "../text/text-measures.ts";
import {
  type ErrorPlaceholderWire,
  errorPlaceholderToWire,
  normalizeErrorPlaceholder,
  resolvedFromWire,
  resolveErrorPlaceholderText,
} from "./placeholder-option.ts";
import { createErrorPlaceholderText } from "./placeholder-text.ts";

const tools = { clampPartFailureMessage, graphemeClusterOffsets };
const writer = createErrorPlaceholderText(tools);
const context = { kind: "slide", slideIndex: 3, slideNumber: 4, message: "broken" } as const;

test.each<[string, unknown, string, string | null]>([
  ["no option", undefined, "built-in", "broken"],
  ["an empty record", {}, "built-in", "broken"],
  ["a title alone", { title: "X" }, "X", "broken"],
  ["an empty detail", { detail: "" }, "built-in", null],
  ["a detail of null", { title: "X", detail: null }, "X", null],
  [
    "a function of the failure",
    (failure: typeof context) => ({ detail: `slide ${failure.slideNumber}` }),
    "built-in",
    "slide 4",
  ],
])("%s gives the same texts on the page and behind the wire", (_name, option, title, detail) => {
  const text = resolveErrorPlaceholderText(normalizeErrorPlaceholder(option), context);
  // `structuredClone` copies as posting to a worker does and throws on functions, so this also
  // proves that only plain data is sent.
  for (const seen of [text, resolvedFromWire(structuredClone(errorPlaceholderToWire(text)))]) {
    expect(writer.errorPlaceholderTitle(seen, "built-in")).toBe(title);
    expect(writer.errorPlaceholderDetail(seen, context.message)).toBe(detail);
  }
});

test.each<[unknown, string]>([
  [null, "errorPlaceholder must be an object with optional title/detail strings, got null"],
  [[], "errorPlaceholder must be an object with optional title/detail strings, got object"],
  [{ title: 5 }, "errorPlaceholder.title must be a string, got number"],
  [{ detail: true }, "errorPlaceholder.detail must be a string or null, got boolean"],
  [
    () => 7,
    "errorPlaceholder() result must be an object with optional title/detail strings, got number",
  ],
])("the option %j is refused", (option, message) => {
  // Both calls belong inside the closure: static options are refused while normalizing, the
  // function's result only while resolving.
  expect(() => resolveErrorPlaceholderText(normalizeErrorPlaceholder(option), context)).toThrow(
    new TypeError(message),
  );
});

test("an option that never was resolved does not pass for built-in texts", () => {
  // The cast forges a state that the type does not allow, as a page that forgot to resolve the
  // option might send.
  const wire = { state: "function" } as unknown as ErrorPlaceholderWire;
  expect(() => resolvedFromWire(wire)).toThrow(
    "errorPlaceholder was not resolved on the main thread",
  );
});

const family = "👨‍👩‍👧‍👦";
/** One unit of width for each character as a reader counts them. */
const characters = (text: string) => graphemeClusterOffsets(text).length + (text ? 1 : 0);

// Every case allows two lines. In "aaaa bbbb cccc" at width 4, "cccc" finds both lines taken, so
// "bbbb" gives up a letter for the ellipsis: "bbb…" is 4 wide. In "aaaaa b" the pieces "aaaa" and
// "a" are finished lines; "b" does not join the second, although it would fit, and turns it into
// "a…".
test.each<[string, string, number, string[]]>([
  ["words fill lines", "  aa bb\ncc ", 5, ["aa bb", "cc"]],
  ["a line too many ends the one before", "aaaa bbbb cccc", 4, ["aaaa", "bbb…"]],
  ["a word behind a full last line", "aaaaaaaa b", 4, ["aaaa", "aaa…"]],
  [
    "a long word is cut between characters",
    family.repeat(5),
    3,
    [family.repeat(3), family.repeat(2)],
  ],
  ["what follows a long word starts a line", "aaaaa b", 4, ["aaaa", "a…"]],
  ["a word that never fits", "語".repeat(9), 2, ["語語", "語…"]],
  ["nothing", " ", 4, []],
])("%s", (_name, text, width, lines) => {
  expect(writer.wrapErrorPlaceholderText(text, width, 2, characters)).toEqual(lines);
});
