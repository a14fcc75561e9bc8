// Finds how much text a line can hold when text may become narrower as it grows, as it
// does with negative letter spacing: the first end that is too wide says nothing about
// the ones behind it. A model of the group's widths, made with a measurement or two a
// piece, answers for all ends.
//
// A character is taken to depend on the eight before it, no further back.

import { getOrMake } from "../../get-or-make.ts";
import type { Piece } from "./pieces.ts";
import { type MeasureOptions, unstoppedTabAdvance } from "./segment-measure.ts";
import { nextTextBodyTabStop, type TabStop, tabAdvance } from "./tab-stops.ts";

const CONTEXT = 8;
const DIRECTLY_MEASURED = CONTEXT + 1;
const BLOCK_SIZE = 32;

/** Text pieces of one style, or one tab or object. */
interface Stretch {
  readonly start: number;
  readonly end: number;
  /** The extra advance from the text before, as the natural positions have it. */
  readonly boundary: number;
}

/** Sums whose smallest values are known block by block. */
class PositionList {
  readonly #blockMinima: number[] = [];

  readonly values: readonly number[];

  constructor(values: readonly number[]) {
    this.values = values;
    values.forEach((value, at) => {
      const block = Math.floor(at / BLOCK_SIZE);
      this.#blockMinima[block] = Math.min(this.#blockMinima[block] ?? value, value);
    });
  }

  /** The last index from `to` down to `from` whose value is at most `limit`. */
  lastAtMost(limit: number, from: number, to: number): number | undefined {
    for (let at = to; at >= from; at--) {
      const block = Math.floor(at / BLOCK_SIZE);
      if (this.#blockMinima[block]! > limit) at = block * BLOCK_SIZE;
      else if (this.values[at]! <= limit) return at;
    }
    return undefined;
  }
}

export class NonMonotoneFitting<Style, Payload> {
  readonly #stretches: readonly Stretch[];
  /** The index of the stretch that each piece belongs to. */
  readonly #stretchOf: readonly number[];
  /** Before each piece, what the pieces from the group's start take without tabs. */
  readonly #natural: PositionList;
  /** The same for the advances of pieces that have a full context in their stretch. */
  readonly #tails: PositionList;
  readonly #leastNaturalFrom: readonly number[];
  readonly #leastTailFrom: readonly number[];
  readonly #lastTab: number;
  /** The advances that tabs without a stop may have: those of the line's last tab. */
  readonly #unstoppedAdvances: readonly number[];
  readonly #advanceOfTab = new Map<number, number>();

  readonly #pieces: readonly Piece<Style, Payload>[];
  readonly #options: MeasureOptions<Style>;

  constructor(pieces: readonly Piece<Style, Payload>[], options: MeasureOptions<Style>) {
    this.#pieces = pieces;
    this.#options = options;
    const { stretches, stretchOf } = findStretches(pieces, options);
    this.#stretches = stretches;
    this.#stretchOf = stretchOf;
    const natural = [0];
    const tails = [0];
    for (const { start, end, boundary } of stretches) {
      const before = natural[start]! + boundary;
      let width = 0;
      for (let at = start; at < end; at++) {
        const isTail = at - start >= DIRECTLY_MEASURED;
        const tail = isTail ? this.#contextualAdvance(at) : 0;
        width = isTail ? width + tail : this.#directWidth(start, at + 1);
        natural.push(before + width);
        tails.push(tails[at]! + tail);
      }
    }
    this.#natural = new PositionList(natural);
    this.#tails = new PositionList(tails);
    this.#leastNaturalFrom = suffixMinima(natural, () => false);
    const isStretchEnd = new Set(stretches.map(({ end }) => end));
    this.#leastTailFrom = suffixMinima(tails, (at) => isStretchEnd.has(at));

    this.#lastTab = pieces.findLastIndex((piece) => piece.kind === "tab");
    const hasUnstoppedSpaces = !options.zeroAdvanceForUnstoppedTab && !(options.defaultTabSize > 0);
    pieces.forEach((piece, at) => {
      if (piece.kind !== "tab") return;
      this.#advanceOfTab.set(
        at,
        hasUnstoppedSpaces ? unstoppedTabAdvance(piece.style, options) : 0,
      );
    });
    this.#unstoppedAdvances = [...new Set([0, ...this.#advanceOfTab.values()])];
  }

  /** The largest end whose pieces from `start` take at most `width`; `start` for none. */
  fit(start: number, width: number, lineIndex: number): number {
    if (this.#lastTab >= start) return this.#fitWithTabs(start, width, lineIndex);
    const { end } = this.#stretchAt(start);
    const first = this.#widthInStretch(start, end);
    const natural = this.#natural.values;
    const isText = this.#pieces[start]!.kind === "text";
    const beyond = width - first - this.#boundaryCorrection(start) + natural[end]!;
    const further = this.#natural.lastAtMost(beyond, end + 1, this.#pieces.length);
    if (further !== undefined) return further;
    if (first <= width) return end;
    if (!isText) return start;

    const direct = Math.min(start + DIRECTLY_MEASURED, end);
    const tails = this.#tails.values;
    const limit = width - this.#directWidth(start, direct) + tails[direct]!;
    const inside = this.#tails.lastAtMost(limit, direct + 1, end - 1);
    if (inside !== undefined) return inside;
    for (let to = direct; to > start; to--) if (this.#directWidth(start, to) <= width) return to;
    return start;
  }

  /** Walks the pieces once, with a pen for every advance that the last tab may have. */
  #fitWithTabs(start: number, width: number, lineIndex: number): number {
    const { length } = this.#pieces;
    const startPen = this.#options.startPen(lineIndex);
    const lanes = this.#unstoppedAdvances.map((advance) => new TabLane(advance, startPen));
    const canStopEarly = this.#unstoppedAdvances.every((advance) => advance >= 0);
    const slack = 1e-9 * Math.max(1, Math.abs(width));
    let lane = lanes[0]!;
    let textStart = start;
    let fit = start;
    for (let at = start; at < length; at++) {
      if (this.#pieces[at]!.kind === "tab") {
        const text = this.#widthBetween(textStart, at);
        for (const own of lanes) own.placeTab(text, this.#options);
        const advance = this.#advanceOfTab.get(at)!;
        lane = lanes.find((own) => own.unstoppedAdvance === advance)!;
        textStart = at + 1;
      }
      const end = at + 1;
      if (lane.widthWith(this.#widthBetween(textStart, end)) <= width) fit = end;
      if (canStopEarly && this.#leastWidthFrom(start, end) > width + slack) break;
    }
    return fit;
  }

  /** What every line from `start` that ends at `end` or later takes at least. */
  #leastWidthFrom(start: number, end: number): number {
    const stretch = this.#stretchAt(start);
    const natural = this.#natural.values;
    const toStretchEnd = this.#widthInStretch(start, stretch.end);
    const correction = Math.min(0, this.#boundaryCorrection(start));
    const beyond = (from: number) =>
      toStretchEnd + correction + this.#leastNaturalFrom[from]! - natural[stretch.end]!;
    if (end >= stretch.end) return beyond(end);
    const direct = start + DIRECTLY_MEASURED;
    if (end <= direct) return Number.NEGATIVE_INFINITY;
    const tails = this.#tails.values;
    const inside = this.#directWidth(start, direct) + this.#leastTailFrom[end]! - tails[direct]!;
    return Math.min(inside, beyond(stretch.end));
  }

  /** The pieces may lie in several stretches, between which there are tabs. */
  #widthBetween(start: number, end: number): number {
    if (start >= end) return 0;
    const stretch = this.#stretchAt(start);
    if (end <= stretch.end) return this.#widthInStretch(start, end);
    const natural = this.#natural.values;
    return (
      this.#widthInStretch(start, stretch.end) +
      this.#boundaryCorrection(start) +
      natural[end]! -
      natural[stretch.end]!
    );
  }

  #widthInStretch(start: number, end: number): number {
    const piece = this.#pieces[start]!;
    if (piece.kind === "tab") return 0;
    if (piece.kind === "object") return piece.width;
    const direct = Math.min(start + DIRECTLY_MEASURED, end);
    const tails = this.#tails.values;
    return this.#directWidth(start, direct) + tails[end]! - tails[direct]!;
  }

  /** The stretch behind may lie differently beside the style that the line begins with. */
  #boundaryCorrection(start: number): number {
    const { boundaryAdvance } = this.#options;
    const next = this.#stretches[this.#stretchOf[start]! + 1];
    const piece = this.#pieces[start]!;
    const following = next && this.#pieces[next.start];
    if (!boundaryAdvance || piece.kind !== "text" || following?.kind !== "text") return 0;
    return boundaryAdvance(piece.style, following.style) - next!.boundary;
  }

  #stretchAt(at: number): Stretch {
    return this.#stretches[this.#stretchOf[at]!]!;
  }

  #contextualAdvance(at: number): number {
    return this.#directWidth(at - CONTEXT, at + 1) - this.#directWidth(at - CONTEXT, at);
  }

  /** Measured widths of at most nine pieces, by their first and last. */
  readonly #measured = new Map<number, number>();

  #directWidth(start: number, end: number): number {
    const key = start * (DIRECTLY_MEASURED + 1) + end - start;
    return getOrMake(this.#measured, key, () => {
      const first = this.#pieces[start]!;
      if (first.kind !== "text") return first.kind === "object" ? first.width : 0;
      const texts = this.#pieces.slice(start, end).map((piece) => textOf(piece));
      return this.#options.measureText(texts.join(""), first.style);
    });
  }
}

function textOf<Style, Payload>(piece: Piece<Style, Payload>): string {
  return piece.kind === "text" ? piece.text : "";
}

function findStretches<Style, Payload>(
  pieces: readonly Piece<Style, Payload>[],
  { sameStyle, boundaryAdvance }: MeasureOptions<Style>,
): { stretches: Stretch[]; stretchOf: number[] } {
  const stretches: Stretch[] = [];
  const stretchOf: number[] = [];
  for (let start = 0, end = 0; start < pieces.length; start = end) {
    const first = pieces[start]!;
    const before = pieces[start - 1];
    end = start + 1;
    while (first.kind === "text" && pieces[end]?.kind === "text") {
      if (!sameStyle(first.style, pieces[end]!.style)) break;
      end += 1;
    }
    const followsText = first.kind === "text" && before?.kind === "text";
    const boundary = followsText ? (boundaryAdvance?.(before.style, first.style) ?? 0) : 0;
    for (let at = start; at < end; at++) stretchOf.push(stretches.length);
    stretches.push({ start, end, boundary });
  }
  return { stretches, stretchOf };
}

/** The least value from each index on, up to the next index where the search begins anew. */
function suffixMinima(values: readonly number[], beginsAnew: (at: number) => boolean): number[] {
  const minima = [...values];
  for (let at = values.length - 2; at >= 0; at--) {
    if (!beginsAnew(at)) minima[at] = Math.min(minima[at]!, minima[at + 1]!);
  }
  return minima;
}

type TabRules = Pick<MeasureOptions<never>, "tabStops" | "defaultTabSize">;

/** A pen that goes over a line's tabs, for one advance of tabs that reach no stop. */
class TabLane {
  #pen: number;
  #committed = 0;
  #tab: { readonly stop: TabStop | undefined } | undefined;

  readonly unstoppedAdvance: number;

  constructor(unstoppedAdvance: number, startPen: number) {
    this.unstoppedAdvance = unstoppedAdvance;
    this.#pen = startPen;
  }

  /** The line's width with `text` behind the last tab. */
  widthWith(text: number): number {
    return this.#committed + this.#lastAdvance(text) + text;
  }

  /** Settles the text before the tab, and looks up where the tab leads. */
  placeTab(text: number, { tabStops = [], defaultTabSize }: TabRules): void {
    const taken = this.#lastAdvance(text) + text;
    this.#committed += taken;
    this.#pen += taken;
    this.#tab = { stop: nextTextBodyTabStop(tabStops, this.#pen, defaultTabSize) };
  }

  #lastAdvance(text: number): number {
    if (!this.#tab) return 0;
    const { stop } = this.#tab;
    return stop ? tabAdvance(stop, this.#pen, text) : this.unstoppedAdvance;
  }
}
