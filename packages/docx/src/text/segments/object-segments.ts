// Pictures, charts, shapes and formulas that stand in the text like words. Lengths are
// points; extents are [left, top, right, bottom].

import { liesOnSide } from "@orvane/core/drawingml/lies-on-side";
import { cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import { isMultiple } from "../line-heights/line-box-height.ts";
import type {
  ParagraphAnchorHostRun,
  ParagraphChartRun,
  ParagraphImageRun,
  ParagraphMathRun,
  ParagraphShapeRun,
  ParagraphUnavailableRun,
} from "../runs/paragraph-run.ts";
import type { ResourceOrientation, SegmentEnvironment } from "../runs/text-environment.ts";
import type { MathMetrics } from "../shaping/layout-services.ts";
import type { MathSegment, PictureSegment, TextSegment } from "./segment-records.ts";
import { metricProbes } from "./text-run-segments.ts";
import { startRun } from "./text-segments.ts";

export type ObjectRun =
  ParagraphImageRun | ParagraphChartRun | ParagraphShapeRun | ParagraphUnavailableRun;

type Extent = NonNullable<PictureSegment["effectExtent"]>;

/** What is anchored takes no room in its paragraph's lines, and parts no word. */
export function pictureSegment(
  run: ObjectRun,
  sourceRunIndex: number,
  { uprightResourceOrientation: orientation }: SegmentEnvironment,
): PictureSegment | undefined {
  const isAnchored =
    run.anchorAcquisitionInput !== undefined || ("anchor" in run && run.anchor === true);
  if (isAnchored || (run.type === "shape" && !run.inline)) return undefined;
  const isChart = run.type === "chart" || ("resourceKind" in run && run.resourceKind === "chart");
  return {
    kind: "picture",
    content: isChart ? "chart" : run.type === "shape" ? "shape" : "image",
    resourceKey: resourceKeyOf(run),
    unavailableResourceKind: run.type === "unavailableDrawing" ? run.resourceKind : undefined,
    ...inlineBox(run, isChart, orientation),
    ...(run.type === "shape" && run.holdsRoom && { holdsRoom: true }),
    positionPt: run.inlinePositionPt || undefined,
    rotation: run.rotation,
    flipH: run.flipH,
    flipV: run.flipV,
    inlineOffsetYPt: run.type === "shape" ? run.inlineOffsetYPt : undefined,
    clipToLine:
      (!isChart && run.type !== "shape" && isTurned(run) && isDrawingML(run)) || undefined,
    measuredWidth: 0,
    sourceRunIndex,
  };
}

function resourceKeyOf(run: ObjectRun): string | undefined {
  return run.type === "chart" || run.type === "image" ? run.resourceKey : undefined;
}

function isDrawingML(run: ObjectRun): boolean {
  return run.type === "unavailableDrawing" || run.inlineObjectOrigin === "drawingml";
}

/** Other shapes lie in their line, as their text does. */
function isPicture(run: ObjectRun): boolean {
  return run.type !== "shape" || run.isPicture === true;
}

function isTurned({ rotation = 0 }: ObjectRun): boolean {
  return rotation % 360 !== 0;
}

/** What the object takes up in its line, with shadows and glows, and turned as it stands. */
function inlineBox(
  run: ObjectRun,
  isChart: boolean,
  orientation: ResourceOrientation | undefined,
): Pick<PictureSegment, "widthPt" | "heightPt" | "effectExtent" | "objectSizePt"> {
  const isUpright = orientation !== undefined && isPicture(run);
  const widthPt = isUpright ? run.heightPt : run.widthPt;
  const heightPt = isUpright ? run.widthPt : run.heightPt;
  const isQuarterTurned = isDrawingML(run) && liesOnSide(run.rotation ?? 0);
  const extent = run.inlineEffectExtent;
  if (isChart || !(extent?.some((side) => side !== 0) || isQuarterTurned)) {
    return { widthPt, heightPt };
  }

  const [left, top, right, bottom] = turnExtent(
    extent ?? [0, 0, 0, 0],
    isUpright ? orientation : undefined,
  );
  // A turned object keeps its centre.
  const grownPt = isQuarterTurned ? (heightPt - widthPt) / 2 : 0;
  return {
    widthPt: Math.max(0, widthPt + left + right + 2 * grownPt),
    heightPt: Math.max(0, heightPt + top + bottom - 2 * grownPt),
    effectExtent: [left + grownPt, top - grownPt, right + grownPt, bottom - grownPt],
    objectSizePt: [widthPt, heightPt],
  };
}

function turnExtent(
  [left, top, right, bottom]: Extent,
  orientation: ResourceOrientation | undefined,
): Extent {
  switch (orientation) {
    case "upright-physical":
      return [top, right, bottom, left];
    case "upright-physical-counter-clockwise":
      return [bottom, left, top, right];
    case undefined:
      return [left, top, right, bottom];
  }
}

/** The usual font of formulas asks for this share of its size. */
const FORMULA_CLEARANCE = 0.15;

export function mathSegment(
  run: ParagraphMathRun,
  sourceRunIndex: number,
  fontSize: number,
  { widthEm, ascentEm, descentEm }: MathMetrics,
  { lineSpacing, formulasStand }: SegmentEnvironment,
): MathSegment {
  const { resourceKey, display, fallbackText, jc } = run;
  const [alongEm, aboveEm, belowEm] = formulasStand
    ? [ascentEm + descentEm, widthEm / 2, widthEm / 2]
    : [widthEm, ascentEm, descentEm];
  return {
    kind: "math",
    mathResourceKey: resourceKey,
    display,
    fontSize,
    fallbackText,
    jc,
    measuredWidth: alongEm * fontSize,
    mathAscent: aboveEm * fontSize,
    mathDescent: belowEm * fontSize,
    // Lines that stand further apart leave it as much anyway.
    clearPt: isMultiple(lineSpacing) ? 0 : FORMULA_CLEARANCE * fontSize,
    sourceRunIndex,
  };
}

/**
 * Many documents name a Latin font for East Asian text. It has no such letter, and what stands
 * in for that would make the line much higher than the font itself.
 */
export function anchorHostLetter({
  fontFamilyEastAsia,
}: Pick<ParagraphAnchorHostRun, "fontFamilyEastAsia">): "あ" | "x" {
  return cjkLanguageOfFamily(fontFamilyEastAsia) ? "あ" : "x";
}

/** What carries an anchored object gives its line the height of its own font. */
export function anchorHostSegments(
  host: ParagraphAnchorHostRun,
  runIndex: number,
  environment: SegmentEnvironment,
): TextSegment[] {
  const { fontFamily, fontFamilyEastAsia, bold, italic, fontSize } = host;
  const fonts = { fontFamily, fontFamilyEastAsia, bold, italic, fontSize };
  const run = { type: "text", text: "", ...fonts, snapToGrid: false } as const;
  const metricEastAsian = Boolean(fontFamilyEastAsia);
  const probes = metricProbes(startRun({ run, runIndex }, environment), anchorHostLetter(host));
  return probes.map((probe) => ({ ...probe, metricEastAsian }));
}
