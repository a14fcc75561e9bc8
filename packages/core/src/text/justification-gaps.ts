// Where a justified line can be stretched: at its spaces, and between characters that
// may stand apart. Spaces wait until something follows them, so that those at the end
// of a line never count. Offsets are counted in code points.

import { getOrMake } from "../get-or-make.ts";
import { graphemeClusterOffsets } from "./grapheme-clusters.ts";
import { isNoBreakPair, isUnspacedCharacter } from "./line-breaks.ts";
import { isBreakAnywhereCharacter } from "./wide-letters.ts";

export interface GapSegment {
  /** Missing for an object in the line, which counts as one piece of content. */
  readonly text?: string | undefined;
}

/** The place behind a character. */
interface GapPlace {
  readonly codePoint: number | undefined;
  readonly segIndex: number;
  readonly cpOffset: number;
  /** The gap lies behind the last character of its segment. */
  readonly trailing: boolean;
}

export interface JustificationGap extends GapPlace {
  /** "leading" is room that a segment wants before its first character. */
  readonly kind: "space" | "boundary" | "leading";
  readonly naturalPx: number;
}

/** What is known of a line so far, for scanning it piece by piece. */
export interface GapScanState {
  readonly pendingWidth: number;
  readonly pendingCount: number;
  readonly pendingLastWidth: number;
  readonly naturalGapSum: number;
  readonly gapCount: number;
  /** The last character or object that is no space. */
  readonly last?: GapPlace | undefined;
}

export interface GapModel {
  readonly gaps: readonly JustificationGap[];
  readonly state: GapScanState;
}

export interface GapScanOptions {
  readonly prefix?: GapScanState | undefined;
  /** Only the sums are kept unless this is set. */
  readonly collect?: boolean | undefined;
  /** Added to the indices in the gaps; options count from the first of these segments. */
  readonly segmentOffset?: number | undefined;
  /** Nothing stretches behind a character of this segment; the last one unless told. */
  readonly lastDrawnSi?: number | undefined;
  readonly firstContentSi?: number | undefined;
  readonly isWhitespace?: ((codePoint: number) => boolean) | undefined;
  readonly isGapChar?: ((codePoint: number) => boolean) | undefined;
  readonly gapWidth?: ((segIndex: number, cpOffset: number) => number) | undefined;
  readonly leadingGapWidth?: ((segIndex: number) => number | undefined) | undefined;
  /** Lets the syllables of Thai and its kin stand apart. */
  readonly seaClusterGaps?: boolean | undefined;
  /** Characters before a space have a gap of their own, too. */
  readonly seaClusterSpaceGaps?: boolean | undefined;
  /** A space that no line may end with does not stretch. */
  readonly atomicSpaceGaps?: boolean | undefined;
  /** Neither do spaces beside a tab or an object. */
  readonly textCellSpaceGaps?: boolean | undefined;
}

/** A record while it is made. */
type Growing<Made> = {
  -readonly [Member in keyof Made]: Made[Member] extends readonly (infer Item)[]
    ? Item[]
    : Made[Member];
};

const SPACE = 0x20;
const IDEOGRAPHIC_SPACE = 0x3000;
const TAB = 0x09;
/** Pixels; less is not worth splitting a line for. */
const LEAST_SLACK = 0.5;

const nothingYet: GapScanState = {
  pendingWidth: 0,
  pendingCount: 0,
  pendingLastWidth: 0,
  naturalGapSum: 0,
  gapCount: 0,
};

export function collectJustificationGaps(
  segments: readonly GapSegment[],
  options: GapScanOptions = {},
): GapModel {
  const scanner = new GapScanner(options, options.lastDrawnSi ?? segments.length - 1);
  for (let index = options.firstContentSi ?? 0; index < segments.length; index++) {
    const text = segments[index]?.text;
    if (text === undefined) scanner.add(index, 0, undefined, true);
    else scanner.addText(index, text);
  }
  return { gaps: scanner.gaps, state: scanner.state };
}

class GapScanner {
  readonly gaps: JustificationGap[] = [];
  readonly state: Growing<GapScanState>;
  readonly #options: GapScanOptions;
  readonly #offset: number;
  readonly #closedSegment: number;
  #pending: JustificationGap[] = [];
  #isBehindSpace: boolean;

  constructor(options: GapScanOptions, lastDrawnSi: number) {
    this.state = { ...(options.prefix ?? nothingYet) };
    this.#options = options;
    this.#offset = options.segmentOffset ?? 0;
    this.#closedSegment = lastDrawnSi + this.#offset;
    this.#isBehindSpace = this.state.pendingCount > 0;
  }

  addText(index: number, text: string): void {
    for (let at = 0, offset = 0; at < text.length; offset++) {
      const codePoint = text.codePointAt(at)!;
      at += codePoint > 0xffff ? 2 : 1;
      this.add(index, offset, codePoint, at === text.length);
    }
  }

  add(index: number, cpOffset: number, codePoint: number | undefined, trailing: boolean): void {
    const place = { codePoint, segIndex: index + this.#offset, cpOffset, trailing };
    const { isWhitespace = isSpace } = this.#options;
    if (codePoint !== undefined && isWhitespace(codePoint)) this.#addSpace(place);
    else this.#addContent(place);
  }

  #addSpace(place: GapPlace): void {
    const { last, pendingCount } = this.state;
    this.#isBehindSpace = true;
    if (!last || !this.#isOpen(place)) return;
    const { seaClusterGaps, seaClusterSpaceGaps } = this.#options;
    const standsApart = seaClusterGaps && seaClusterSpaceGaps && isSyllabic(last.codePoint);
    if (standsApart && pendingCount === 0 && this.#isOpen(last)) this.#hold("boundary", last);
    this.#hold("space", place);
  }

  #addContent(place: GapPlace): void {
    const { last, pendingCount } = this.state;
    if (pendingCount > 0) {
      this.#settleSpaces(place);
    } else if (last && this.#isOpen(last)) {
      const wanted = place.cpOffset === 0 && isText(last) && isText(place);
      const leading = wanted && this.#options.leadingGapWidth?.(place.segIndex - this.#offset);
      if (leading && leading > 0) this.#commit(gapAt(last, "leading", leading));
      if (!this.#isBehindSpace && this.#mayPart(last.codePoint, place.codePoint)) {
        this.#commit(gapAt(last, "boundary", this.#widthAt(last)));
      }
    }
    this.state.last = place;
    this.#isBehindSpace = false;
  }

  #mayPart(before: number | undefined, after: number | undefined): boolean {
    const { isGapChar = isBreakAnywhereCharacter, seaClusterGaps } = this.#options;
    if (before !== undefined && isGapChar(before)) return true;
    if (after !== undefined && isGapChar(after)) return true;
    return (
      seaClusterGaps === true &&
      isSyllabic(before) &&
      isSyllabic(after) &&
      graphemeClusterOffsets(String.fromCodePoint(before, after)).length > 0
    );
  }

  /** Spaces count once it is known what follows them. */
  #hold(kind: "space" | "boundary", place: GapPlace): void {
    const naturalPx = this.#widthAt(place);
    this.state.pendingWidth += naturalPx;
    this.state.pendingCount++;
    this.state.pendingLastWidth = naturalPx;
    if (this.#options.collect !== false) this.#pending.push(gapAt(place, kind, naturalPx));
  }

  #settleSpaces(next: GapPlace): void {
    const { state } = this;
    const { atomicSpaceGaps, textCellSpaceGaps } = this.#options;
    if (atomicSpaceGaps && next.codePoint !== undefined && isNoBreakPair(SPACE, next.codePoint)) {
      state.pendingWidth -= state.pendingLastWidth;
      state.pendingCount--;
      this.#pending.pop();
    }
    if (!textCellSpaceGaps || (isText(state.last) && isText(next))) {
      state.naturalGapSum += state.pendingWidth;
      state.gapCount += state.pendingCount;
      this.gaps.push(...this.#pending);
    }
    state.pendingWidth = 0;
    state.pendingCount = 0;
    this.#pending = [];
  }

  #commit(gap: JustificationGap): void {
    this.state.naturalGapSum += gap.naturalPx;
    this.state.gapCount++;
    if (this.#options.collect !== false) this.gaps.push(gap);
  }

  #isOpen({ segIndex }: GapPlace): boolean {
    return segIndex !== this.#closedSegment;
  }

  #widthAt({ segIndex, cpOffset }: GapPlace): number {
    return this.#options.gapWidth?.(segIndex - this.#offset, cpOffset) ?? 1;
  }
}

/** One literal is made several times faster than a copy with additions. */
function gapAt(
  { codePoint, segIndex, cpOffset, trailing }: GapPlace,
  kind: JustificationGap["kind"],
  naturalPx: number,
): JustificationGap {
  return { codePoint, segIndex, cpOffset, trailing, kind, naturalPx };
}

function isSpace(codePoint: number): boolean {
  return codePoint === SPACE || codePoint === IDEOGRAPHIC_SPACE;
}

function isText(place: GapPlace | undefined): boolean {
  return place?.codePoint !== undefined && place.codePoint !== TAB;
}

function isSyllabic(codePoint: number | undefined): codePoint is number {
  return codePoint !== undefined && isUnspacedCharacter(codePoint);
}

/** How one segment takes part; lengths in pixels. */
export interface SegmentStretch {
  /** Offsets before which the segment is split, and how far each split opens. */
  readonly splitBefore: readonly number[];
  readonly gapDeltas: readonly number[];
  /** How far all splits open together. */
  readonly internalStretch: number;
  /** The room behind the segment, which it may have without growing. */
  readonly trailingGap: boolean;
  readonly trailingDelta: number;
}

export interface JustificationPlan {
  /** What every gap gets; 0 where they get different shares. */
  readonly perGap: number;
  readonly perSeg: ReadonlyMap<number, SegmentStretch>;
  readonly usedUnweightedExpansion?: true;
}

export interface DistributionOptions extends GapScanOptions {
  /** Scanned with the options above when it is missing. */
  readonly gapModel?: Pick<GapModel, "gaps"> | undefined;
  /** Wider gaps grow more; so it is when widths are known. */
  readonly proportional?: boolean | undefined;
  /** How far gaps may shrink: of their width, or in pixels where all are alike. */
  readonly minFactor?: number | undefined;
  readonly minPerGap?: number | undefined;
  /** Taken instead when a line grows and has gaps other than ordinary spaces. */
  readonly unweightedExpansion?:
    | { readonly gaps: readonly JustificationGap[]; readonly slack: number }
    | undefined;
}

/** Nothing when there is no slack to speak of, or nowhere to put it. */
export function distributeJustificationSlack(
  segments: readonly GapSegment[],
  slack: number,
  options: DistributionOptions = {},
): JustificationPlan | undefined {
  const { unweightedExpansion, proportional = options.gapWidth !== undefined } = options;
  if (slack > 0 && unweightedExpansion?.gaps.some(isNoOrdinarySpace)) {
    const plan = planGaps(unweightedExpansion.gaps, unweightedExpansion.slack, false, options);
    return plan && { ...plan, usedUnweightedExpansion: true };
  }
  const { gaps } = options.gapModel ?? collectJustificationGaps(segments, options);
  return planGaps(gaps, slack, proportional, options);
}

function isNoOrdinarySpace({ kind, codePoint }: JustificationGap): boolean {
  return kind === "boundary" || codePoint !== SPACE;
}

function planGaps(
  gaps: readonly JustificationGap[],
  slack: number,
  proportional: boolean,
  { minFactor = -Infinity, minPerGap = -Infinity }: DistributionOptions,
): JustificationPlan | undefined {
  const total = proportional ? gaps.reduce((sum, gap) => sum + gap.naturalPx, 0) : gaps.length;
  const isWorthIt = proportional ? slack !== 0 : Math.abs(slack) > LEAST_SLACK;
  if (!isWorthIt || total <= 0) return undefined;
  const least = proportional ? minFactor : minPerGap;
  const factor = slack < 0 ? Math.max(least, slack / total) : slack / total;

  const perSeg = new Map<number, Growing<SegmentStretch>>();
  for (const { segIndex, cpOffset, trailing, naturalPx } of gaps) {
    const stretch = getOrMake(perSeg, segIndex, () => ({
      splitBefore: [],
      gapDeltas: [],
      internalStretch: 0,
      trailingGap: false,
      trailingDelta: 0,
    }));
    const delta = proportional ? factor * naturalPx : factor;
    if (trailing) {
      stretch.trailingGap = true;
      stretch.trailingDelta += delta;
    } else {
      stretch.splitBefore.push(cpOffset + 1);
      stretch.gapDeltas.push(delta);
      stretch.internalStretch += delta;
    }
  }
  return { perGap: proportional ? 0 : factor, perSeg };
}
