// Tabs, pictures, charts, shapes and formulas of a line as items that can be placed.

import type {
  RetainedObjectSegment,
  RetainedTabSegment,
} from "../../text/placement/placement-records.ts";
import { cssColor, textColorOf } from "../../text/placement/text-colors.ts";
import { standsVertically } from "../../text/segments/segment-advance.ts";
import type {
  MathSegment,
  PictureSegment,
  TabSegment,
} from "../../text/segments/segment-records.ts";
import { standaloneShapeRequest } from "../../text/shaping/shape-request.ts";
import type { TextLayoutService, TextRange } from "../../text/shaping/shaping-records.ts";
import type { LayoutEnvironment } from "../paragraph-layout-request.ts";
import type { PositionedLine } from "../paragraph-line-layout.ts";
import { isVerticalLrPageFrame, type LineAxis } from "./line-baselines.ts";
import type { RetainedLinesRequest } from "./retained-lines-request.ts";
import { probeTabDecorations } from "./typography-probes.ts";
import { middleAbove } from "./vertical-text-ops.ts";

/**
 * The width and leader come straight from the segment, while the shift, the decorations and the
 * leader's shape are worked out with the text service.
 */
export function retainTab(
  segment: TabSegment,
  range: TextRange,
  sourceRunIndex: number | undefined,
  service: TextLayoutService,
): RetainedTabSegment {
  return {
    kind: "tab",
    range,
    sourceRunIndex,
    measuredWidthPt: segment.measuredWidth,
    leader: segment.leader,
    alignedGapLimitPt: segment.alignedGapLimit,
    baselineShiftPt: baselineShiftOf(segment, service),
    highlight: cssColor(segment.style?.highlight),
    background: cssColor(segment.style?.background),
    runBorder: segment.style?.border,
    retainedGeometry: probeTabDecorations(segment, service),
    leaderShape: leaderShapeOf(segment, service),
  };
}

/** What is drawn along a tab lies on the baseline of the text beside it. */
function baselineShiftOf(
  { style, textShapeRequest }: TabSegment,
  service: TextLayoutService,
): number {
  // A tab without a style or a text request has nothing to shape, so it stays at zero, as does one
  // whose style does not stand vertically.
  if (!style || !textShapeRequest || !standsVertically({ style })) return 0;
  return middleAbove(service.shape(standaloneShapeRequest(textShapeRequest, "x")));
}

function leaderShapeOf(
  { leader, style, textShapeRequest }: TabSegment,
  service: TextLayoutService,
): RetainedTabSegment["leaderShape"] {
  // Without a style there is no colour and without a text request no font, so such a tab keeps its
  // leader's name but gets no shape for it.
  if (!leader || leader === "none" || !style || !textShapeRequest) return undefined;
  const text = leaderGlyphs[leader] ?? ".";
  // A single leader character is shaped by itself in the tab's own font, so advancePt is the width
  // of one character and not of the whole gap.
  const { advancePt, spans } = service.shape(standaloneShapeRequest(textShapeRequest, text));
  const [span] = spans;
  if (!span || advancePt <= 0) return undefined;
  return {
    text,
    advancePt,
    color: textColorOf(style),
    fontRoute: span.fontRoute,
    fontSizePt: textShapeRequest.fontSizePt,
    fontWeight: span.font.weight,
    fontStyle: span.font.style,
  };
}

/** All others are dots. */
const leaderGlyphs: Partial<Record<NonNullable<TabSegment["leader"]>, string>> = {
  hyphen: "-",
  underscore: "_",
  heavy: "_",
  middleDot: "·",
};

/**
 * What a picture needs beyond its own segment: the request for its run and surroundings, the line
 * for its top and advance, the axis for the baseline and the clipping rules.
 */
interface PictureLine {
  readonly request: RetainedLinesRequest;
  readonly line: PositionedLine;
  readonly axis: LineAxis;
}

/** A picture bullet keeps this distance from the edges of its line. */
const MARKER_INSET_PT = 0.5;

/**
 * Works out size and offsets once for all kinds, then picks the result: a shape becomes a drawing,
 * a picture without a usable resource a drawing too, and the rest a resource.
 */
export function retainPicture(
  segment: PictureSegment,
  range: TextRange,
  { request, line, axis }: PictureLine,
): RetainedObjectSegment {
  const { sourceRunIndex, content, effectExtent, objectSizePt, rotation = 0 } = segment;
  const [leftPt, topPt] = effectExtent ?? [0, 0];
  // The object may be smaller than the room its segment takes. With a segment 24 high, an object
  // 20 high and a top extent of 2, the top lies at -24 + 2 = -22 and the bottom at -2.
  const [widthPt, heightPt] = objectSizePt ?? [segment.widthPt, segment.heightPt];
  const isMarker = content === "marker";
  const clips = axis.clipsObjects && clipsWithLine(segment, axis, request);
  // A marker ignores the effect extent. Other objects are mirrored only if they also clip with the
  // line, so the same frame can hold both kinds.
  const topOffsetPt = isMarker
    ? markerTop(segment, line, axis)
    : objectTop(segment, line, axis, clips && isVerticalLrPageFrame(request.environment)) + topPt;
  const common = {
    range,
    sourceRunIndex,
    measuredWidthPt: segment.measuredWidth,
    widthPt,
    heightPt,
    topOffsetPt: topOffsetPt + (segment.inlineOffsetYPt ?? 0),
    leftOffsetPt: isMarker ? MARKER_INSET_PT : leftPt,
  };
  const drawingId = `${request.paragraphId}:drawing:${sourceRunIndex ?? 0}`;
  // A segment without a run index looks up -1, which gives undefined, so the tests on the run
  // below fail instead of taking the first run for its own.
  const run = request.paragraph.runs[sourceRunIndex ?? -1];
  const orientation = request.environment.uprightResourceOrientation;
  if (content === "shape") {
    const isUpright = run?.type === "shape" && run.isPicture;
    const clipToLine = clips ? (true as const) : undefined;
    return {
      kind: "drawing",
      drawingId,
      ...common,
      clipToLine,
      ...(isUpright && { orientation }),
    };
  }
  const isOfOlderMarkup = run?.type === "image" && !run.inlineObjectOrigin;
  // The segment can ask to be clipped even where the axis does not. Both flags are true or left
  // undefined, not false.
  const clipping = {
    clipToLine: clips || segment.clipToLine ? (true as const) : undefined,
    escapesCellClip:
      request.source.path.length > 1 && isOfOlderMarkup ? (true as const) : undefined,
  };
  const { unavailableResourceKind, resourceKey } = segment;
  // The drawing that takes the place of a picture without a resource keeps its size, offsets and
  // clipping, so the line is laid out the same.
  if (unavailableResourceKind || !resourceKey) {
    return { kind: "drawing", drawingId, unavailableResourceKind, ...common, ...clipping };
  }
  // Full turns are dropped, so 360 gives no rotation, while 450 stays 450. Charts get no rotation
  // at all.
  return {
    kind: "resource",
    resourceKey,
    resourceKind: content === "chart" ? "chart" : "image",
    orientation,
    rotationDeg: content === "image" && rotation % 360 !== 0 ? rotation : undefined,
    ...common,
    ...clipping,
  };
}

/**
 * Charts go by a flag of the axis, shapes clip only if they are pictures, and images only if they
 * came from DrawingML. A segment whose run is not found doesn't clip.
 */
function clipsWithLine(
  { content, sourceRunIndex }: PictureSegment,
  { clipsCharts }: LineAxis,
  { paragraph }: RetainedLinesRequest,
): boolean {
  if (content === "chart") return clipsCharts;
  const run = paragraph.runs[sourceRunIndex ?? -1];
  if (run?.type === "shape") return run.isPicture === true;
  return run?.type === "image" && run.inlineObjectOrigin === "drawingml";
}

/** The distance from the baseline to the object's top. */
function objectTop(
  { heightPt, positionPt = 0 }: PictureSegment,
  { topYPt, advancePt }: PositionedLine,
  { baselinePt, objectsFromTop }: LineAxis,
  isMirrored: boolean,
): number {
  // The usual case stands on the baseline: 20 high and raised by 3 gives -23.
  if (!objectsFromTop) return -heightPt - positionPt;
  if (!isMirrored) return topYPt - positionPt - baselinePt;
  // Mirrored objects end at the far edge of the line, and positionPt counts the other way. With
  // the top at 100, an advance of 30, a height of 20 and the baseline at 112, the offset is -2, so
  // the object reaches from 110 to 130.
  return topYPt + advancePt + positionPt - heightPt - baselinePt;
}

function markerTop(
  { heightPt }: PictureSegment,
  { layout, topYPt }: PositionedLine,
  { baselinePt }: LineAxis,
): number {
  // The marker is centred in the taller of the text's box and the intended single line, counted
  // from the line's top. A marker 8 high in a box of 12 starts 2 below that top; one taller than
  // the box sticks out evenly on both sides.
  const boxPt = Math.max(layout.ascent + layout.descent, layout.intendedSingle);
  return topYPt - baselinePt + (boxPt - heightPt) / 2;
}

export function retainMath(
  segment: MathSegment,
  range: TextRange,
  { formulasStand, uprightResourceOrientation: orientation }: LayoutEnvironment,
): RetainedObjectSegment {
  const { mathAscent, mathDescent, measuredWidth, sourceRunIndex, mathResourceKey } = segment;
  // A formula hangs from its own ascent so that its baseline meets the line's: ascent 9 and
  // descent 3 give a height of 12 and a top at -9.
  return {
    kind: "resource",
    resourceKind: "math",
    resourceKey: mathResourceKey,
    ...(formulasStand && { orientation }),
    range,
    sourceRunIndex,
    measuredWidthPt: measuredWidth,
    widthPt: measuredWidth,
    heightPt: mathAscent + mathDescent,
    topOffsetPt: -mathAscent,
  };
}
