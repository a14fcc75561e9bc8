// The graphemes of a text with all that widens and narrows them on their line.

import type { RetainedCluster } from "../../text/placement/placement-records.ts";
import { rubyLeadingOffset } from "../../text/rubies/ruby-cells.ts";
import type { LineGrid } from "../../text/runs/text-environment.ts";
import {
  autoSpaceLeading,
  gridDelta,
  type LetterSize,
  segmentAdvance,
} from "../../text/segments/segment-advance.ts";
import type { SnapGridPlace, TextSegment } from "../../text/segments/segment-records.ts";
import type { VerticalGlyphMeasurement } from "../../text/shaping/layout-services.ts";
import type { TextLayoutService } from "../../text/shaping/shaping-records.ts";

export interface VisibleTextContext {
  readonly text: TextLayoutService;
  readonly verticalGlyphMeasurement: VerticalGlyphMeasurement;
  readonly characterGrid: LineGrid;
}

/** Raised and lowered signs, as shares of the run's own font size. */
const SUPERSCRIPT_RAISE = 0.33;
const SUBSCRIPT_DROP = 0.08;

export function glyphScale({ style, fitText, shapedClusters = [] }: TextSegment): number {
  const scale = style.charScale * (fitText?.glyphScale ?? 1);
  if (!style.tateChuYokoCompress) return scale;
  // Side by side they take no more room across their vertical line than one ideograph.
  const widthPt = shapedClusters.reduce((sum, { advancePt }) => sum + advancePt, 0);
  return Math.min(scale, style.fontSize / widthPt);
}

/** The distance from the baseline of the line, downwards. */
export function baselineShift({
  style,
  lineRelativePosition = 0,
}: LetterSize & Pick<TextSegment, "lineRelativePosition">): number {
  const { vertAlign, fontSize } = style;
  const drop =
    vertAlign === "superscript"
      ? -SUPERSCRIPT_RAISE
      : vertAlign === "subscript"
        ? SUBSCRIPT_DROP
        : 0;
  return drop * fontSize - lineRelativePosition;
}

export function retainClusters(
  segment: TextSegment,
  { characterGrid }: VisibleTextContext,
): readonly RetainedCluster[] {
  const { shapedClusters = [], style } = segment;
  // Most words stand as their font has them, and share what is known of them.
  if (isPlainlySet(segment, characterGrid)) return shapedClusters;
  const scale = glyphScale(segment);
  let offsetPt = leadingRoom(segment);
  const clusters = shapedClusters.map(({ range, advancePt }) => {
    const natural = advancePt * scale;
    const own = style.tateChuYoko
      ? natural
      : segmentAdvance(segment, range.start, range.end, advancePt, characterGrid);
    const cluster = {
      range,
      offsetPt,
      advancePt: Math.max(0, own),
      glyphAdvancePt: Math.max(0, natural),
    };
    // A joining letter may narrow the one before it by more than its own width.
    offsetPt += natural < 0 ? own : cluster.advancePt;
    return cluster;
  });
  return segment.snapGrid?.clusterCells
    ? centreInCells(clusters, segment.snapGrid)
    : compressTrailingSpaces(segment, clusters);
}

/** The distance from the pen to the first glyph. */
function leadingRoom(segment: TextSegment): number {
  const { leadingWordBoundaryPt = 0, snapGrid } = segment;
  return (
    leadingWordBoundaryPt +
    autoSpaceLeading(segment) +
    rubyLeadingOffset(segment) +
    (snapGrid?.leadingPadPt ?? 0)
  );
}

/** Each character stands in the middle of the cells that it fills. */
function centreInCells(
  clusters: readonly RetainedCluster[],
  { clusterCells = [], cellPitchPt }: SnapGridPlace,
): RetainedCluster[] {
  let cellPt = clusters[0]?.offsetPt ?? 0;
  return clusters.map((cluster, index) => {
    const advancePt = (clusterCells[index] ?? 1) * cellPitchPt;
    const offsetPt = cellPt + (advancePt - cluster.advancePt) / 2;
    cellPt += advancePt;
    return { ...cluster, offsetPt, advancePt };
  });
}

/** Text in the cells of a grid may have room behind the glyph of its last cell. */
export function glyphEnd(
  { snapGrid, style, text, shapedClusters, selectedFaceInkBounds: ink }: TextSegment,
  clusters: readonly RetainedCluster[],
): number | undefined {
  const last = clusters.at(-1);
  const shaped = shapedClusters?.at(-1);
  if (!snapGrid || style.verticalRun || !last || !shaped) return undefined;
  const inkPt = !ink || /\s$/u.test(text) ? shaped.advancePt : ink.xMaxPt - shaped.offsetPt;
  return last.offsetPt + inkPt * style.charScale;
}

function isPlainlySet(segment: TextSegment, grid: LineGrid): boolean {
  const { style, fitText, punctuationCompressions } = segment;
  return (
    leadingRoom(segment) === 0 &&
    glyphScale(segment) === 1 &&
    style.charSpacing === 0 &&
    gridDelta(segment, grid) === 0 &&
    !fitText &&
    !punctuationCompressions?.length &&
    !segment.spaceAdjustmentPt &&
    !segment.snapGrid?.clusterCells &&
    !segment.latinSpaceCompressionPt
  );
}

/** Spaces at the end of a Latin word share what the line takes from them. */
function compressTrailingSpaces(
  { text, latinSpaceCompressionPt }: TextSegment,
  clusters: RetainedCluster[],
): RetainedCluster[] {
  const spaces = text.length - text.replace(/ +$/, "").length;
  if (!latinSpaceCompressionPt || spaces === 0) return clusters;
  const sharePt = latinSpaceCompressionPt / spaces;
  const first = clusters.length - spaces;
  return clusters.map((cluster, index) => {
    if (index < first) return cluster;
    return {
      ...cluster,
      offsetPt: cluster.offsetPt - (index - first) * sharePt,
      advancePt: Math.max(0, cluster.advancePt - sharePt),
    };
  });
}
