// Where the items of a line stand once right-to-left text is taken into account. The base
// text of one ruby stays together, whatever directions its pieces have.

import type { Paragraph } from "@orvane/core/models/word-text";
import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import {
  type BidiItemOptions,
  bidiItemCells,
  isRtlAmbiguousCharacter,
  reorderBidiItems,
} from "@orvane/core/text/bidi/item-order";

export interface OrderedItem {
  /** Absent for objects and tabs. */
  readonly text?: string;
  readonly isTab?: boolean;
  readonly rtl?: boolean;
  readonly digitsAsAN?: boolean;
  /** Equal for the pieces of one ruby. */
  readonly rubyCell?: unknown;
}

export interface VisualOrder {
  /** Indices from left to right. */
  readonly order: readonly number[];
  /** Tells for each item whether it runs from right to left. */
  readonly rtl: readonly boolean[];
}

/** "word": each item keeps its own direction, whatever stands beside it. */
export type BidiOrderingModel = "line-level" | "word";

export function bidiOrderingModel({
  spreadsCharacters,
  alignment,
  baseRtl,
  runDirectionUnauthored,
}: {
  readonly spreadsCharacters: boolean;
  readonly alignment?: Paragraph["alignment"];
  readonly baseRtl: boolean;
  readonly runDirectionUnauthored: boolean;
}): BidiOrderingModel {
  const isOneLevel =
    spreadsCharacters || alignment === "distribute" || !baseRtl || runDirectionUnauthored;
  return isOneLevel ? "line-level" : "word";
}

const lineLevelOptions: BidiItemOptions<OrderedItem> = {
  isTab: (item: OrderedItem) => item.isTab === true,
  isRtlMarked: (item: OrderedItem) => item.rtl === true,
  digitsAsAN: (item: OrderedItem) => item.digitsAsAN === true,
  isRtlAmbiguous: isRtlAmbiguousCharacter,
  preserveRtlNumericCS: true,
  directionFromAnyOdd: true,
};
const wordOptions: BidiItemOptions<OrderedItem> = {
  ...lineLevelOptions,
  isolateDirection: ({ text, rtl }: OrderedItem) =>
    text === undefined ? undefined : rtl ? "rtl" : "ltr",
  isolateRequiresUniformSlices: true,
};

const bidiOptions = { "line-level": lineLevelOptions, word: wordOptions } as const;

export function visualOrderWithRubyGroups(
  items: readonly OrderedItem[],
  baseRtl: boolean,
  model: BidiOrderingModel,
): VisualOrder {
  if (!baseRtl && !items.some(({ text, rtl }) => rtl || (text && hasRtlText(text)))) {
    return { order: items.map((_, index) => index), rtl: items.map(() => false) };
  }
  const cells = foldMixedRubies(items);
  const reorder = (list: readonly OrderedItem[]) =>
    reorderBidiItems(list, baseRtl, bidiOptions[model]);
  if (cells.length === items.length) return reorder(items);

  const folded = reorder(
    cells.map((cell) => (cell.length === 1 ? items[cell[0]!]! : { text: "\ufffc" })),
  );
  const rtl = items.map((item) => item.rtl === true);
  const order = folded.order.flatMap((at) => {
    const cell = cells[at]!;
    if (cell.length > 1) {
      const members = cell.map((index) => items[index]!);
      return reorder(members).order.map((member) => cell[member]!);
    }
    rtl[cell[0]!] = folded.rtl[at]!;
    return cell;
  });
  return { order, rtl };
}

/** Each space is an item by itself here, and has a place of its own. */
export function visualOrderWithSpaces(
  items: readonly OrderedItem[],
  baseRtl: boolean,
  model: BidiOrderingModel,
): VisualOrder {
  const freed = freeOuterSpaces(items, baseRtl);
  const { order, rtl } = reorderBidiItems(freed, baseRtl, bidiOptions[model]);
  return { order, rtl: freed.map((item, at) => (item.text === " " ? !!item.rtl : rtl[at]!)) };
}

/**
 * Finds the offsets in each item's text at which a number that goes on in the next item, or
 * comes from the one before, meets other signs. Ordered as a whole with such a sign, its
 * digits would change places: the sign runs from right to left, and a number doesn't.
 */
export function cutsAtSharedNumbers(
  items: readonly OrderedItem[],
  baseRtl: boolean,
  model: BidiOrderingModel,
): readonly (readonly number[])[] {
  const cuts = items.map((): number[] => []);
  const isShared = (at: number) => sharesNumber(items[at]?.text, items[at + 1]?.text);
  if (!items.some((_, at) => isShared(at))) return cuts;
  const cells = bidiItemCells(items, baseRtl, bidiOptions[model]);
  for (const [at, { parentIndex, startUTF16, level }] of cells.entries()) {
    const next = cells[at + 1];
    const isWithin = level % 2 === 0 && next?.level === level;
    if (!isWithin || next.parentIndex !== parentIndex + 1 || !isShared(parentIndex)) continue;
    cuts[parentIndex]!.push(startUTF16);
    cuts[next.parentIndex]!.push(next.endUTF16);
  }
  return cuts;
}

const digitAtEnd = /\p{Nd}$/u;
const digitAtStart = /^\p{Nd}/u;

/** Separators, currencies and percent signs belong to the number beside them. */
function sharesNumber(text = "", next = ""): boolean {
  return digitAtEnd.test(text) ? /^\S/.test(next) : digitAtStart.test(next) && /\S$/.test(text);
}

/**
 * Spaces at either end of text that runs against its line stand between the two, whichever
 * run they were typed in: else one side would have two, and the other none.
 */
function freeOuterSpaces(items: readonly OrderedItem[], baseRtl: boolean): OrderedItem[] {
  const freed = [...items];
  const runsAgainst = (at: number) =>
    items[at]?.text !== undefined && Boolean(items[at]!.rtl) !== baseRtl;
  for (const step of [1, -1]) {
    let isOuter = true;
    for (let at = step > 0 ? 0 : items.length - 1; at >= 0 && at < items.length; at += step) {
      isOuter = !runsAgainst(at) || (isOuter && items[at]!.text === " ");
      if (isOuter && runsAgainst(at)) freed[at] = { ...items[at], rtl: baseRtl };
    }
  }
  return freed;
}

/** Each cell is one item, or all pieces of a ruby that run in both directions. */
function foldMixedRubies(items: readonly OrderedItem[]): number[][] {
  const cells: number[][] = [];
  for (let from = 0, to = 0; from < items.length; from = to) {
    const { rubyCell, rtl } = items[from]!;
    to = from + 1;
    while (rubyCell !== undefined && items[to]?.rubyCell === rubyCell) to++;
    const members = Array.from({ length: to - from }, (_, index) => from + index);
    if (members.some((index) => items[index]!.rtl !== rtl)) cells.push(members);
    else cells.push(...members.map((index) => [index]));
  }
  return cells;
}
