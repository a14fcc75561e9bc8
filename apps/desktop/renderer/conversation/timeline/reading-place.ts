// Where the reader is. The list draws the rows around that place and moves by nothing
// else: opening, jumping, older pages, panels that close and windows that change size
// all follow from it.

export type Reading =
  /** The reader stays at the newest message, and with each that comes. */
  | { readonly at: "end" }
  /** The row that stands at the reading line. */
  | { readonly at: "line"; readonly id: string }
  /**
   * The message stands in the middle of the window until the reader moves on. If it is
   * long, these words do.
   */
  | { readonly at: "message"; readonly id: string; readonly words?: string | undefined };

export const atEnd: Reading = { at: "end" };

export function isSameReading(left: Reading, right: Reading): boolean {
  if (left.at === "end" || right.at === "end") return left.at === right.at;
  const wordsOf = (reading: Reading) => ("words" in reading ? reading.words : undefined);
  return left.at === right.at && left.id === right.id && wordsOf(left) === wordsOf(right);
}

/** When the row that was read goes, the one after it is read, or else the last. */
export function afterRemovals(
  reading: Reading,
  before: readonly string[],
  ids: readonly string[],
): Reading {
  if (reading.at !== "line" || ids.includes(reading.id)) return reading;
  const left = new Set(ids);
  const following = before.slice(before.indexOf(reading.id) + 1).find((id) => left.has(id));
  const id = following ?? ids.at(-1);
  return id === undefined ? atEnd : { at: "line", id };
}
