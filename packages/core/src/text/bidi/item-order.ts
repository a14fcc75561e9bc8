// A line is a sequence of items: pieces of text, tabs, objects. Each is drawn as a
// unit, so mixed-direction text is ordered item by item, from the levels of all their
// texts joined. An item without text stands as one object character.

import { bidiClassOf } from "../unicode/character-properties.ts";
import { computeLevels, hasRtlText } from "./bidi-engine.ts";
import type { BidiClassOverrides } from "./bidi-levels.ts";
import { type ItemOrder, itemOrderFromLevels } from "./segment-order.ts";

export type IsolateDirection = "rtl" | "ltr";

/** What the caller knows of its items. */
export interface BidiItemOptions<Item> {
  readonly isTab?: ((item: Item) => boolean) | undefined;
  /** The author marked the text as right-to-left: its ambiguous characters go that way. */
  readonly isRtlMarked?: ((item: Item) => boolean) | undefined;
  readonly digitsAsAN?: ((item: Item) => boolean) | undefined;
  readonly isRtlAmbiguous?: ((unit: string) => boolean) | undefined;
  /** A separator between two numbers stays a part of them in marked text. */
  readonly preserveRtlNumericCS?: boolean | undefined;
  /** One character with an odd level makes an item right-to-left, and orders it. */
  readonly directionFromAnyOdd?: boolean | undefined;
  /** Sets the item apart from the text around it where its direction differs. */
  readonly isolateDirection?: ((item: Item) => IsolateDirection | undefined) | undefined;
  /** Items with characters of both directions are not set apart. */
  readonly isolateRequiresUniformSlices?: boolean | undefined;
}

/** A run of equal levels in the text of one item; offsets are relative to that text. */
export interface BidiItemCell {
  readonly parentIndex: number;
  readonly startUTF16: number;
  readonly endUTF16: number;
  readonly level: number;
}

const objectCharacter = "\ufffc";
const isolateStart = { rtl: "\u2067", ltr: "\u2066" } as const;
const isolateEnd = "\u2069";

function itemText(item: unknown): string | undefined {
  const text = (item as { text?: unknown } | null | undefined)?.text;
  return typeof text === "string" ? text : undefined;
}

/** Neutral characters and separators have no direction of their own. */
export function isRtlAmbiguousCharacter(unit: string): boolean {
  const own = bidiClassOf(unit.codePointAt(0) ?? 0);
  return own === "ON" || own === "WS" || own === "CS" || own === "ES";
}

/** Without any such item a left-to-right line needs no ordering. */
export function hasRtlItems<Item>(
  items: readonly Item[],
  options: BidiItemOptions<Item> = {},
): boolean {
  return items.some((item) => options.isRtlMarked?.(item) || hasRtlText(itemText(item) ?? ""));
}

export function reorderBidiItems<Item>(
  items: readonly Item[],
  baseRtl: boolean,
  options: BidiItemOptions<Item> = {},
): ItemOrder {
  const { levels, paragraphLevel, text, starts, ends, usesIsolates } = levelsOf(
    items,
    baseRtl,
    options,
  );
  const mustBeUniform = usesIsolates && options.isolateRequiresUniformSlices === true;
  return (
    itemOrderFromLevels(text, levels, paragraphLevel, starts, ends, options, mustBeUniform) ??
    reorderBidiItems(items, baseRtl, { ...options, isolateDirection: undefined })
  );
}

export function bidiItemCells<Item>(
  items: readonly Item[],
  baseRtl: boolean,
  options: BidiItemOptions<Item>,
): readonly BidiItemCell[] {
  const { levels, starts } = levelsOf(items, baseRtl, options);
  return cutIntoCells(items, starts, levels);
}

function levelsOf<Item>(
  items: readonly Item[],
  baseRtl: boolean,
  options: BidiItemOptions<Item>,
): JoinedItems & ReturnType<typeof computeLevels> {
  const joined = joinItems(items, baseRtl, options);
  const { text, overrides } = joined;
  return { ...joined, ...computeLevels(text, baseRtl ? "rtl" : "ltr", overrides) };
}

/** The class that an item's marks give one of its units. */
function bidiClassOverride<Item>(
  unit: string,
  digitsAsAN: boolean,
  isRtlMarked: boolean,
  { isRtlAmbiguous }: BidiItemOptions<Item>,
): "AN" | "R" | undefined {
  if (digitsAsAN && unit >= "0" && unit <= "9") return "AN";
  return isRtlMarked && isRtlAmbiguous?.(unit) ? "R" : undefined;
}

interface JoinedItems {
  readonly text: string;
  readonly starts: number[];
  readonly ends: number[];
  readonly overrides: BidiClassOverrides | undefined;
  readonly usesIsolates: boolean;
}

type Overrides = ("S" | "AN" | "R" | undefined)[];

function joinItems<Item>(
  items: readonly Item[],
  baseRtl: boolean,
  options: BidiItemOptions<Item>,
): JoinedItems {
  // A direction that the line has anyway sets nothing apart.
  const wanted = baseRtl ? "ltr" : "rtl";
  const isolates = options.isolateDirection
    ? items.map((item) => (options.isolateDirection!(item) === wanted ? wanted : undefined))
    : undefined;
  let text = "";
  const starts: number[] = [];
  const ends: number[] = [];
  const overrides: Overrides = [];
  const turnedSeparators: number[] = [];
  items.forEach((item, index) => {
    const isolate = isolates?.[index];
    if (isolate && isolates[index - 1] !== isolate) text += isolateStart[isolate];
    const start = text.length;
    const own = itemText(item);
    starts.push(start);
    text += own || objectCharacter;
    ends.push(text.length);
    if (options.isTab?.(item)) {
      overrides[start] = "S";
    } else if (own) {
      const digitsAsAN = options.digitsAsAN?.(item) ?? false;
      const isRtlMarked = options.isRtlMarked?.(item) ?? false;
      for (let at = 0; (digitsAsAN || isRtlMarked) && at < own.length; at++) {
        const override = bidiClassOverride(own[at]!, digitsAsAN, isRtlMarked, options);
        if (!override) continue;
        overrides[start + at] = override;
        if (override === "R" && options.preserveRtlNumericCS && isNumberSeparator(own[at]!)) {
          turnedSeparators.push(start + at);
        }
      }
    }
    if (isolate && isolates[index + 1] !== isolate) text += isolateEnd;
  });
  for (const at of turnedSeparators) {
    if (isNumberBefore(text, at, overrides) && isNumberAt(text, at + 1, overrides)) {
      overrides[at] = undefined;
    }
  }
  return {
    text,
    starts,
    ends,
    overrides: overrides.length > 0 ? overrides : undefined,
    usesIsolates: isolates?.some(Boolean) ?? false,
  };
}

/** Prices, times and telephone numbers have them. */
function isNumberSeparator(unit: string): boolean {
  const own = bidiClassOf(unit.charCodeAt(0));
  return own === "CS" || own === "ES";
}

function isNumberBefore(text: string, at: number, overrides: Overrides): boolean {
  const isPair = at > 1 && /^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(at - 2, at));
  return at > 0 && isNumberAt(text, at - (isPair ? 2 : 1), overrides);
}

function isNumberAt(text: string, at: number, overrides: Overrides): boolean {
  const codePoint = text.codePointAt(at);
  if (codePoint === undefined) return false;
  const own = bidiClassOf(codePoint);
  return own === "EN" || own === "AN" || overrides[at] === "AN";
}

function cutIntoCells<Item>(
  items: readonly Item[],
  starts: readonly number[],
  levels: Uint8Array,
): BidiItemCell[] {
  const cells: BidiItemCell[] = [];
  items.forEach((item, parentIndex) => {
    const length = itemText(item)?.length ?? 0;
    const start = starts[parentIndex]!;
    for (let from = 0, to = 0; from < length; from = to) {
      const level = levels[start + from]!;
      while (to < length && levels[start + to] === level) to += 1;
      cells.push({ parentIndex, startUTF16: from, endUTF16: to, level });
    }
  });
  return cells;
}
