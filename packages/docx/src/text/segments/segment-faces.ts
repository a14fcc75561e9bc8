// The font record that segments share: which face draws them, and the measures that
// their line box takes from it.

import type { FaceDecoration } from "@orvane/core/fonts/font-metric-profile";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { referenceDecoration } from "../shaping/reference-line-metrics.ts";
import {
  isOfficeFont,
  requestedFace,
  type SegmentLineMetric,
  segmentLineMetric,
} from "../shaping/route-line-metrics.ts";
import type { ResolvedFace, ShapedSpan, ShapeRequest } from "../shaping/shaping-records.ts";
import type { SegmentFace } from "./segment-records.ts";

type FaceSpan = Pick<ShapedSpan, "text" | "font" | "fontRoute">;

/**
 * The font of the span gives the main measures, and a second font, resolved for East Asian text,
 * gives the eaFloor ones. The service is asked for a probed line height only where the first font
 * yields no metric, so a record holds either lineHeightRatio or the probed ratio as its source of
 * height, not both.
 */
export function segmentFace(
  { text, font, fontRoute }: FaceSpan,
  request: ShapeRequest,
  { layoutServices, lineSpacing }: SegmentEnvironment,
): SegmentFace {
  const { text: service } = layoutServices;
  // Lines of an exact height ask no font.
  const metricOf = (face: ResolvedFace) =>
    lineSpacing?.rule === "exact" ? undefined : segmentLineMetric(service.fontMetrics, face, text);
  // The slot is forced on a copy, so the request of the caller stays as it was. This happens for
  // Latin text too, because the floor does not depend on which slot the span itself used.
  const floor = service.resolve({ ...request, slot: "eastAsia" });
  const metric = metricOf(font);
  // The floor font is measured with the text of the span. It has no probe to fall back on: without
  // a metric, both of its ratios stay undefined.
  const floorMetric = metricOf(floor);
  const { weight, style } = font;
  return {
    fontFamily: font.resolvedFamily,
    authoredFontFamily: font.requestedFamily,
    fontSource: font.source,
    fontRoute,
    installedFamily: font.installedFamily,
    authoredReferenceMetricAllowed: isOfficeFont(font),
    verticalMetric: metric?.source,
    lineHeightRatio: metric?.lineHeightRatio,
    eastAsianLineHeightRatio: metric?.eastAsianLineHeightRatio,
    probedLineHeightRatio: metric
      ? undefined
      : service.lineHeightRatio({ text, fontRoute, weight, style }),
    designAscentRatio: metric?.designAscentRatio,
    designDescentRatio: metric?.designDescentRatio,
    farEastCodePage: metric?.farEastCodePage,
    referenceFontDecoration: decorationOf(font, metric),
    eaFloorFamily: floor.resolvedFamily,
    eaFloorLineHeightRatio: floorMetric?.lineHeightRatio,
    eaFloorEastAsianLineHeightRatio: floorMetric?.eastAsianLineHeightRatio,
  };
}

/** Lines through and under the text lie where the real font has them. */
function decorationOf(
  font: ResolvedFace,
  metric: SegmentLineMetric | undefined,
): FaceDecoration | undefined {
  if (!isOfficeFont(font)) return undefined;
  const face = requestedFace(font);
  // Keeps the family but drops weight and slant, to find the lines of the regular face.
  const regular = { ...face, weight: 400, style: "normal" } as const;
  // The record of the exact face comes first. A bold face without one borrows that of the regular
  // face, but only if its line metric came from the reference too; with no metric, as on lines of
  // an exact height, nothing is borrowed.
  return (
    referenceDecoration(face) ??
    (metric?.source === "reference" ? referenceDecoration(regular) : undefined)
  );
}
