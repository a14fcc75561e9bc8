// A text of millions of letters holds a page up while it is read as JSON. On their way
// there such texts travel before the record that they belong to, as they are.

import { TEXT_TAG } from "./call-tags.ts";

const LONG = 256 * 1024;
/** Records hold their texts far above that, and a call stack has an end. */
const MOST_DEPTH = 32;

type Tree = Record<string, unknown>;

function isTree(value: unknown): value is Tree {
  return (
    Array.isArray(value) ||
    (typeof value === "object" &&
      value !== null &&
      Object.getPrototypeOf(value) === Object.prototype)
  );
}

/** The record with places for its long texts, which are added to the list. */
export function takeLongTexts(value: unknown, texts: string[], depth = MOST_DEPTH): unknown {
  // Only JSON has a word for half of a surrogate pair.
  if (typeof value === "string" && value.length > LONG && value.isWellFormed())
    return { [TEXT_TAG]: texts.push(value) - 1 };
  if (depth === 0 || !isTree(value)) return value;
  let copy: Tree | undefined;
  for (const key of Object.keys(value)) {
    const taken = takeLongTexts(value[key], texts, depth - 1);
    if (taken === value[key]) continue;
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Tree;
    copy[key] = taken;
  }
  return copy ?? value;
}

/** The same record, with the texts in their places. */
export function putLongTexts(value: unknown, texts: readonly string[]): unknown {
  if (texts.length === 0 || !isTree(value)) return value;
  const place = value[TEXT_TAG];
  if (typeof place === "number") return texts[place];
  for (const key of Object.keys(value)) value[key] = putLongTexts(value[key], texts);
  return value;
}
