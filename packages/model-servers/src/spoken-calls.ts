// Small models write the call of a tool into their answer, where a person would read it. An
// answer that is nothing but such a call is one.

import { readInput } from "./read-input.ts";

export interface SpokenCall {
  readonly name: string;
  /** The JSON of its input, as it was written. */
  readonly input: string;
}

const beginnings = [
  "<tool_call>",
  "[TOOL_CALLS]",
  '{"name":',
  '{"type":"function"',
  '```{"name":',
  '```json{"name":',
];
const LONGEST_BEGINNING = 60;

/** Whether an answer that begins like this may turn out to be a call. */
export function mayBeCall(text: string): boolean {
  const begun = text.slice(0, LONGEST_BEGINNING).replace(/\s+/g, "");
  return beginnings.some((one) => one.startsWith(begun) || begun.startsWith(one));
}

/** Undefined where it is something else, or calls what there isn't. */
export function callsIn(
  text: string,
  names: ReadonlySet<string>,
): readonly SpokenCall[] | undefined {
  const calls = text
    .replace(/^\s*```(?:json)?|```\s*$/g, "")
    .split(/<\/?tool_call>|\[TOOL_CALLS\]/)
    .filter((part) => part.trim() !== "")
    .map(callFrom);
  return calls.length > 0 && calls.every(({ name }) => names.has(name)) ? calls : undefined;
}

function callFrom(written: string): SpokenCall {
  // Some write a list of one.
  const json = written.trim().replace(/^\[(?=\s*\{)([\s\S]*)\]$/, "$1");
  const read = readInput(json);
  if (typeof read === "string") {
    // It was cut off. The model hears of that only if it counts as a call.
    const [, name = ""] = /"name"\s*:\s*"([^"]{1,100})"/.exec(json.slice(0, 300)) ?? [];
    return { name, input: json };
  }
  const called = typeof read.function === "object" && read.function ? read.function : read;
  const { name, arguments: given, parameters } = called as Readonly<Record<string, unknown>>;
  const input = given ?? parameters ?? {};
  return { name: String(name), input: typeof input === "string" ? input : JSON.stringify(input) };
}
