// Most right-to-left lines are made of words that each run one way. Their order can be
// told from the words alone; whatever might turn out differently in the whole line
// gives no answer here, and the full algorithm decides.

import { type BidiClass, bidiClassOf } from "../unicode/character-properties.ts";
import { reorderVisual } from "./bidi-engine.ts";
import { isPairedBracket } from "./isolating-runs.ts";
import {
  type BidiItemOptions,
  bidiClassOverride,
  isRtlAmbiguousCharacter,
  itemText,
} from "./item-order.ts";
import type { ItemOrder } from "./segment-order.ts";

/** What an item is to its neighbours: blank, a word of either direction, or a tab. */
const blank = 0;
/**
 * This value and the next also serve as embedding levels in `orderKinds`: 1 is the level of a
 * right-to-left line, 2 that of Latin text within it. They cannot be renumbered freely.
 */
const rightToLeft = 1;
const leftToRight = 2;
const tab = 3;
type ItemKind = typeof blank | typeof rightToLeft | typeof leftToRight | typeof tab;

/**
 * Separators of lines and segments, combining marks and the explicit direction controls are
 * absent, since they act on or depend on text beyond the word.
 */
const plainClasses: ReadonlySet<BidiClass> = new Set([
  "L",
  "R",
  "AL",
  "EN",
  "AN",
  "ES",
  "ET",
  "CS",
  "ON",
  "WS",
]);

/**
 * An undefined result means that nothing was decided, not that the order stays as it is; the
 * caller then has to run the full algorithm.
 */
export function prepareBidiFastPath<Item>(
  items: readonly Item[],
  baseRtl: boolean,
  options: BidiItemOptions<Item>,
): ItemOrder | undefined {
  try {
    if (!baseRtl || !options.directionFromAnyOdd) return undefined;
    // A value that can change between two looks cannot be relied upon.
    if ("preserveRtlNumericCS" in options && !isFixed(options, "preserveRtlNumericCS")) {
      return undefined;
    }
    // An answer may be reused for an equal text only if the predicate depends on nothing but the
    // character. That is known of `isRtlAmbiguousCharacter`, not of a function that the caller
    // supplies.
    const mayRemember =
      isFixed(options, "isRtlAmbiguous") && options.isRtlAmbiguous === isRtlAmbiguousCharacter;
    const kinds = classifyItems(items, options, mayRemember);
    return kinds && orderKinds(kinds);
  } catch {
    // The options are the caller's code; the full algorithm meets the same fault.
    return undefined;
  }
}

/**
 * Object.freeze leaves members in this state. A getter or an inherited member does not pass,
 * because it could give another value later.
 */
function isFixed(record: object, member: string): boolean {
  const descriptor = Object.getOwnPropertyDescriptor(record, member);
  return (
    descriptor !== undefined &&
    "value" in descriptor &&
    !descriptor.writable &&
    !descriptor.configurable
  );
}

function classifyItems<Item>(
  items: readonly Item[],
  options: BidiItemOptions<Item>,
  mayRemember: boolean,
): ItemKind[] | undefined {
  const kinds: ItemKind[] = [];
  let last: { text: string; digitsAsAN: boolean; isRtlMarked: boolean } | undefined;
  for (const item of items) {
    if (typeof item !== "object" || item === null) return undefined;
    const text = itemText(item);
    const isolate = options.isolateDirection?.(item);
    if (options.isTab?.(item)) {
      // In a right-to-left line only "ltr" sets an item apart, and an isolated tab is left to the
      // full algorithm.
      if (text || (isolate && isolate !== "rtl")) return undefined;
      kinds.push(tab);
      // A repeated text takes the kind at the end of `kinds`, which is now the tab, so the memory
      // has to be cleared.
      last = undefined;
      continue;
    }
    if (!text) return undefined;
    const digitsAsAN = options.digitsAsAN?.(item) ?? false;
    const isRtlMarked = options.isRtlMarked?.(item) ?? false;
    const isRepeated =
      mayRemember &&
      last?.text === text &&
      last.digitsAsAN === digitsAsAN &&
      last.isRtlMarked === isRtlMarked;
    const kind = isRepeated ? kinds.at(-1) : classifyText(text, digitsAsAN, isRtlMarked, options);
    if (kind === undefined) return undefined;
    // An "ltr" isolate is accepted only around a left-to-right word, which forms a unit of that
    // direction anyway.
    if (kind !== leftToRight && isolate && isolate !== "rtl") return undefined;
    kinds.push(kind);
    last = { text, digitsAsAN, isRtlMarked };
  }
  return kinds;
}

function classifyText<Item>(
  text: string,
  digitsAsAN: boolean,
  isRtlMarked: boolean,
  options: BidiItemOptions<Item>,
): ItemKind | undefined {
  let length = text.length;
  // Trailing spaces are still checked for their class and direction below, but they do not count
  // as the end of the word: "abc " ends in "c".
  while (length > 0 && text.charCodeAt(length - 1) === 0x20) length -= 1;
  let hasLtr = false;
  let hasRtl = false;
  let hasRtlWord = false;
  let first: BidiClass | undefined;
  let last: BidiClass | undefined;
  for (let at = 0; at < text.length; at++) {
    const codePoint = text.codePointAt(at)!;
    const own = bidiClassOf(codePoint);
    if (!plainClasses.has(own) || isPairedBracket(codePoint)) return undefined;
    const override = bidiClassOverride(text[at]!, digitsAsAN, isRtlMarked, options);
    // Whether such a separator keeps its own class depends on the numbers beside it, which may lie
    // in neighbouring items.
    if (override === "R" && own === "CS" && options.preserveRtlNumericCS) return undefined;
    const effective = override ?? own;
    const isRtl = effective === "R" || effective === "AL";
    hasLtr ||= own === "L" || effective === "L";
    hasRtl ||= isRtl || effective === "AN";
    if (at < length) {
      hasRtlWord ||= isRtl;
      first ??= effective;
      last = effective;
    }
    if (codePoint > 0xffff) at += 1;
  }
  // "abc 12" is left-to-right, since a European number after Latin text counts as Latin. "abc,"
  // has no answer because its comma depends on what follows, and "12" has none because its level
  // depends on what precedes.
  if (length === 0) return blank;
  if (!hasLtr) return hasRtlWord ? rightToLeft : undefined;
  const isLeftToRight = !hasRtl && first === "L" && (last === "L" || last === "EN");
  return isLeftToRight ? leftToRight : undefined;
}

function orderKinds(kinds: readonly ItemKind[]): ItemOrder | undefined {
  const rtl = kinds.map((kind) => kind === rightToLeft || kind === tab);
  // With no left-to-right word, the line is simply reversed: three items give 2, 1, 0.
  if (!kinds.includes(leftToRight)) {
    return { order: Array.from(kinds, (_, index) => kinds.length - 1 - index), rtl };
  }
  for (let from = 0; from < kinds.length; from++) {
    if (kinds[from] !== blank) continue;
    let to = from + 1;
    while (kinds[to] === blank) to += 1;
    // Blanks at the end of a line or before a tab go back to the line's level, and after
    // right-to-left text they never join a Latin word. Between "abc" and "def" they would become
    // part of the Latin run. Before a right-to-left item they could too, as that item may begin
    // with digits.
    const takesLineDirection =
      from === 0 || kinds[from - 1] === rightToLeft || to === kinds.length || kinds[to] === tab;
    if (!takesLineDirection) return undefined;
    from = to;
  }
  // Blanks and tabs count as level 1. Kinds 1, 0, 2, 2 give levels 1, 1, 2, 2 and the order 2, 3,
  // 1, 0, so neighbouring Latin words keep their sequence.
  const levels = kinds.map((kind) => (kind === leftToRight ? leftToRight : rightToLeft));
  return { order: reorderVisual(levels, 0, levels.length), rtl };
}
