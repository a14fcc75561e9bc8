// A measured text becomes one that can be placed and painted: its graphemes with the
// room that each takes, and the calls that draw them. Offsets count from the text's pen.

import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { RetainedTextSegment } from "../../text/placement/placement-records.ts";
import { cssColor, textColorOf } from "../../text/placement/text-colors.ts";
import { combinedLines } from "../../text/segments/combined-lines.ts";
import {
  autoSpaceLeading,
  effectiveFontSize,
  standsInOnePiece,
  standsVertically,
} from "../../text/segments/segment-advance.ts";
import type { SegmentStyle, TextSegment } from "../../text/segments/segment-records.ts";
import {
  baselineShift,
  glyphEnd,
  retainClusters,
  type VisibleTextContext,
} from "./retained-clusters.ts";
import { retainRuby } from "./ruby-paint-ops.ts";
import { textPaintOps } from "./text-paint-ops.ts";
import { probeRunDecorations } from "./typography-probes.ts";
import { middleAbove } from "./vertical-text-ops.ts";

/** What the paragraph knows about the text. */
export type SegmentSource = Pick<
  RetainedTextSegment,
  "range" | "role" | "sourceRuns" | "noteReference"
>;

/**
 * Settles the colour and the clusters first, since several members are made from them, then
 * gathers the rest from the segment, its style and the helpers beside it.
 */
export function acquireVisibleText(
  segment: TextSegment,
  source: SegmentSource,
  context: VisibleTextContext,
): RetainedTextSegment {
  const { text, style, face, fitText, textShapeRequest, optionalHyphenGlyph } = segment;
  const color = textColorOf(style);
  // Combined text brings its own clusters, and the same result goes on to the paint calls. For
  // other text this is falsy or undefined, and the clusters are retained in the usual way.
  const combined =
    style.combined && combinedLines(segment, segment.shapedClusters ?? [], context.text);
  // The paint calls and the end of the glyphs must read these same clusters, or what is drawn
  // would part from the room recorded for it.
  const clusters = combined?.clusters ?? retainClusters(segment, context);
  // Text that stands vertically adds the way from the line's middle to the font's baseline to its
  // shift: a box of 10 points above and 2 below adds 4. The pad behind a fitted region is kept on
  // its last segment alone, so that a region of several pieces does not count it more than once.
  return {
    kind: "text",
    // Member by member: a record that grows behind a spread takes more memory.
    range: source.range,
    role: source.role,
    noteReference: source.noteReference,
    sourceRuns: source.sourceRuns,
    text,
    sourceRunIndex: segment.sourceRunIndex,
    hyperlink: style.hyperlink,
    change: changeOf(style),
    fontRoute: face.fontRoute,
    fontSizePt: effectiveFontSize(segment),
    fontWeight: textShapeRequest.weight,
    fontStyle: textShapeRequest.style,
    color,
    letterEdge: style.letterEdge,
    highlight: cssColor(style.highlight),
    background: cssColor(style.background),
    runBorder: style.border,
    clusters,
    basePaintOps: textPaintOps(segment, clusters, context, combined),
    ruby: retainRuby(segment),
    rubyBasePiece: segment.rubyGroup && true,
    tateChuYoko: style.tateChuYoko || undefined,
    optionalHyphenGlyph,
    trailingSpaceCompressionPt: segment.latinSpaceCompressionPt,
    baselineShiftPt:
      baselineShift(segment) +
      (standsVertically(segment) ? middleAbove(segment.selectedFaceFontBox) : 0),
    measuredWidthPt: segment.measuredWidth,
    rtl: style.rtl === true,
    digitsAsAN: segment.digitsAsAN === true,
    textShapeRequest,
    selectedFaceFontBox: segment.selectedFaceFontBox,
    retainedGeometry: probeRunDecorations(segment, color, context.text),
    rubyCell: segment.rubyGroup,
    fixedPitch: Boolean(fitText || segment.snapGrid) || standsInOnePiece(segment),
    fitText: fitText && {
      regionIndex: fitText.regionIndex,
      trailingPadPt: fitText.isEnd ? fitText.trailingPadPt : 0,
    },
    glyphEndPt: glyphEnd(segment, clusters),
    autoSpace: autoSpaceOf(segment),
    leadingSeamPairPt: segment.leadingWordBoundaryPt,
  };
}

function changeOf({ trackChangesMarkup }: SegmentStyle): RetainedTextSegment["change"] {
  if (!trackChangesMarkup) return undefined;
  // Asked first, because the last line knows only two answers and would call changed formatting an
  // insertion or a deletion.
  if (trackChangesMarkup.kind === "formatting") return "formatting";
  return isDeletion(trackChangesMarkup) ? "deletion" : "insertion";
}

/**
 * Keeps the room that was applied beside the natural one, as the two can differ. Where nothing was
 * applied there is no record; a positive result is taken to mean that the segment has a natural
 * value.
 */
function autoSpaceOf(segment: TextSegment): RetainedTextSegment["autoSpace"] {
  const appliedPt = autoSpaceLeading(segment);
  return appliedPt > 0 ? { appliedPt, naturalPt: segment.autoSpaceBeforePt! } : undefined;
}
