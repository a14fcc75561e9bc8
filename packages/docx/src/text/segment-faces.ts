// The font record that segments share: which face draws them, and the measures that
// their line box takes from it.

import type { SegmentFace } from "./segment-records.ts";
import type { ResolvedFace, ShapedSpan, ShapeRequest } from "./shaping-records.ts";
import type { SegmentEnvironment } from "./text-environment.ts";

type FaceSpan = Pick<ShapedSpan, "text" | "font" | "fontRoute">;

export function segmentFace(
  { font, fontRoute }: FaceSpan,
  request: ShapeRequest,
  environment: SegmentEnvironment,
): SegmentFace {
  const floor = environment.layoutServices.text.resolve({ ...request, slot: "eastAsia" });
  return {
    fontFamily: font.resolvedFamily,
    authoredFontFamily: font.requestedFamily,
    fontSource: font.source,
    fontRoute,
    installedFamily: font.installedFamily,
    authoredReferenceMetricAllowed: isOfficeFont(font),
    eaFloorFamily: floor.resolvedFamily,
  };
}

/** The built-in measures of a family are those of its real fonts, not of substitutes. */
function isOfficeFont({ source, installedFamily, resourceIdentity }: ResolvedFace): boolean {
  return (
    (source === "native" && installedFamily === true) ||
    (source === "local" && resourceIdentity?.startsWith("office-local:") === true)
  );
}
