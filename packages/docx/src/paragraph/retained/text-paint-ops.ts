// The calls that draw a text. One is enough as long as all its graphemes are spaced
// alike; where one is narrower or wider than its neighbours, the next call begins.

import { countJoinedConsonants } from "@orvane/core/text/grapheme-clusters";
import { hasJoinedLetters } from "@orvane/core/text/joined-letters";
import { moveClusters } from "../../text/placement/move-clusters.ts";
import type { RetainedCluster, TextPaintOp } from "../../text/placement/placement-records.ts";
import { type CombinedLines, SMALL_LETTERS } from "../../text/segments/combined-lines.ts";
import { effectiveFontSize } from "../../text/segments/segment-advance.ts";
import type { TextSegment } from "../../text/segments/segment-records.ts";
import { isArabicOnlyText } from "../../text/shaping/text-classes.ts";
import { baselineShift, glyphScale, type VisibleTextContext } from "./retained-clusters.ts";
import { sideBySidePaintOp, verticalPaintOps, verticalTextOf } from "./vertical-text-ops.ts";

/**
 * In points. Widths that are sums of fractions differ by tiny amounts, which must not split a text
 * into several calls.
 */
const SAME_SPACING = 1e-6;

/** A word that comes again is measured once, and drawn by the same call. */
const plainOps = new WeakMap<readonly RetainedCluster[], readonly TextPaintOp[]>();

/**
 * Special settings are tried in a fixed order: side by side, two small lines, then vertical. What
 * is left is plain horizontal text, divided where the spacing changes.
 */
export function textPaintOps(
  segment: TextSegment,
  clusters: readonly RetainedCluster[],
  context: VisibleTextContext,
  combined?: CombinedLines,
): readonly TextPaintOp[] {
  const { text: service, verticalGlyphMeasurement, characterGrid } = context;
  const { text, style, textShapeRequest } = segment;
  const isJoined = hasJoinedLetters(text);
  // Joined letters get no spacing between them; the difference in width goes into scaleX instead.
  const spacings = isJoined ? clusters.map(() => 0) : clusters.map(spacingAfter);
  const scaleX = glyphScale(segment) * (isJoined ? stretchOf(clusters) : 1);
  const isKerned = textShapeRequest.kerning || isArabicOnlyText(text);
  // Makes one call for the clusters from first up to, but not including, end. It needs at least
  // one cluster, and only the outermost calls can join the neighbouring texts.
  const opOf = (first: number, end: number): TextPaintOp => {
    const range = { start: clusters[first]!.range.start, end: clusters[end - 1]!.range.end };
    return {
      text: text.slice(range.start, range.end),
      range,
      offset: { xPt: clusters[first]!.offsetPt, yPt: baselineShift(segment) },
      direction: "ltr",
      letterSpacingPt: spacings[first]!,
      kerning: isKerned ? "normal" : "none",
      joinsPrevious: textShapeRequest.joinsPrevious && first === 0,
      joinsNext: textShapeRequest.joinsNext && end === clusters.length,
      scaleX,
      writingMode: "horizontal-tb",
    };
  };

  // Has to come before the first use of opOf, which reads the first cluster without a check.
  if (clusters.length === 0) return [];
  if (style.tateChuYoko) return [sideBySidePaintOp(segment, opOf(0, clusters.length), service)];
  if (combined) return combinedPaintOps(segment, combined, opOf(0, clusters.length), context);
  if (style.verticalRun) {
    const own = verticalTextOf(segment, characterGrid);
    return verticalPaintOps(own, clusters, opOf(0, clusters.length), verticalGlyphMeasurement);
  }
  const known = plainOps.get(clusters);
  const [op] = known ?? [];
  // The cache goes by the identity of the cluster array and holds only texts drawn by a single
  // call, so comparing that call with one for the whole text is enough. Spacing needs no
  // comparison, as it follows from the clusters.
  if (known && op?.text === text && isSetAlike(op, opOf(0, clusters.length))) return known;
  // Such a sign is drawn by a call of its own with spacing 0. The gap behind it is kept, because
  // the next call starts at its own cluster's offset.
  const standsAlone = clusters.map((own, at) => spacings[at] !== 0 && isJoinedSign(own, text));
  const ops: TextPaintOp[] = [];
  let first = 0;
  // Runs one step past the last cluster to close the final call. The cluster with the differing
  // spacing still belongs to the call it ends, as the space behind it comes from the next call's
  // offset: spacings 1, 2, 1, 1 give two calls of two clusters.
  for (let at = 1; at <= clusters.length; at++) {
    const isSpacedAlike = Math.abs(spacings[at - 1]! - spacings[first]!) <= SAME_SPACING;
    const isApart = at === clusters.length || standsAlone[at - 1] || standsAlone[at];
    if (isSpacedAlike && !isApart) continue;
    const op = opOf(first, at);
    ops.push(standsAlone[first] ? { ...op, letterSpacingPt: 0 } : op);
    first = at;
  }
  if (ops.length === 1) plainOps.set(clusters, ops);
  return ops;
}

function isSetAlike(one: TextPaintOp, other: TextPaintOp): boolean {
  return (
    one.kerning === other.kerning &&
    one.scaleX === other.scaleX &&
    one.offset.xPt === other.offset.xPt &&
    one.offset.yPt === other.offset.yPt
  );
}

/**
 * Limits for the stretch, so that joined words are not squeezed or widened beyond these factors
 * even if they then miss their measured width.
 */
const [leastStretch, mostStretch] = [0.8, 1.25];

/** Letters that are written in one stroke can't be spaced: the whole word gets wider instead. */
function stretchOf(clusters: readonly RetainedCluster[]): number {
  let [widthPt, naturalPt] = [0, 0];
  for (const { advancePt, glyphAdvancePt = advancePt } of clusters) {
    widthPt += advancePt;
    naturalPt += glyphAdvancePt;
  }
  // The zero test also keeps the division below from failing. A word 100 wide by nature and 120 on
  // the line gets 1.2, while one of 150 stops at 1.25.
  if (naturalPt === 0 || Math.abs(widthPt - naturalPt) <= SAME_SPACING) return 1;
  return Math.min(mostStretch, Math.max(leastStretch, widthPt / naturalPt));
}

/**
 * A cluster without a glyph advance counts as unspaced. The result can be negative: an advance of
 * 9.5 for a glyph of 10 gives -0.5.
 */
function spacingAfter({ advancePt, glyphAdvancePt = advancePt }: RetainedCluster): number {
  const spacing = advancePt - glyphAdvancePt;
  return Math.abs(spacing) <= SAME_SPACING ? 0 : spacing;
}

/** Only the font knows behind how many of its letters a canvas would add the spacing. */
function isJoinedSign({ range }: RetainedCluster, text: string): boolean {
  return countJoinedConsonants(text.slice(range.start, range.end)) > 0;
}

/** Where two small lines stand, in font sizes from the baseline of the text, or from its middle. */
const baselines = [-0.47, 0.06] as const;
const middles = [-0.26, 0.26] as const;

/** The two lines over one another, and the brackets around both. */
function combinedPaintOps(
  segment: TextSegment,
  { clusters, secondStart, brackets, widthPt }: CombinedLines,
  whole: TextPaintOp,
  context: VisibleTextContext,
): readonly TextPaintOp[] {
  const { text, style } = segment;
  const places = style.verticalRun ? middles : baselines;
  // secondStart is an index into the clusters, not into the text. If it leaves one half empty,
  // that line gives no call.
  const halves = [clusters.slice(0, secondStart), clusters.slice(secondStart)];
  const small = halves.flatMap((half, line) => {
    if (half.length === 0) return [];
    const range = { start: half[0]!.range.start, end: half.at(-1)!.range.end };
    // At a font size of 10 the horizontal lines stand 4.7 above and 0.6 below the text's baseline.
    const yPt = whole.offset.yPt + places[line]! * effectiveFontSize(segment);
    const op: TextPaintOp = {
      ...whole,
      text: text.slice(range.start, range.end),
      range,
      offset: { xPt: half[0]!.offsetPt, yPt },
      letterSpacingPt: style.charSpacing * SMALL_LETTERS,
      scaleX: whole.scaleX * SMALL_LETTERS,
      scaleY: SMALL_LETTERS,
    };
    if (!style.verticalRun) return [op];
    // The call holds only a slice of the text, so its clusters are moved back to count from the
    // start of that slice.
    return inVerticalLine(segment, op, moveClusters(half, -range.start), context);
  });
  if (!brackets) return small;
  // The brackets keep the full size of the text. With a total width of 40 and brackets 5 wide, the
  // closing one starts at 35.
  const around = [
    { text: brackets.opening, xPt: 0 },
    { text: brackets.closing, xPt: widthPt - brackets.widthPt },
  ];
  const large = around.flatMap(({ text, xPt }) => {
    // The brackets are not part of the segment's text, so their range is empty.
    const range = { start: 0, end: 0 };
    const op = { ...whole, text, range, offset: { ...whole.offset, xPt }, letterSpacingPt: 0 };
    if (!style.verticalRun) return [op];
    const own = [{ range: { start: 0, end: 1 }, offsetPt: xPt, advancePt: brackets.widthPt }];
    return inVerticalLine(segment, op, own, context);
  });
  return [...small, ...large];
}

function inVerticalLine(
  segment: TextSegment,
  op: TextPaintOp,
  clusters: readonly RetainedCluster[],
  { verticalGlyphMeasurement, characterGrid }: VisibleTextContext,
): readonly TextPaintOp[] {
  const { text, scaleY = 1, letterSpacingPt } = op;
  const own = verticalTextOf(segment, characterGrid);
  // The smaller height goes into the font size here. It is therefore divided out of scaleX while
  // the vertical calls are built, or the width would shrink twice, and each finished part gets the
  // call's own scaleX back.
  const fontSizePt = own.fontSizePt * scaleY;
  const vertical = { ...own, text, fontSizePt, letterSpacingPt, characterGridDeltaPt: 0 };
  const plain = { ...op, scaleX: op.scaleX / scaleY };
  return verticalPaintOps(vertical, clusters, plain, verticalGlyphMeasurement).map((part) => ({
    ...part,
    scaleX: op.scaleX,
  }));
}
