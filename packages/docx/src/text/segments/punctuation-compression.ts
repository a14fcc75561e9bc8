// East Asian punctuation fills half of its cell. In most documents a line may take some of the
// blank half away. Here each mark says how much it has to give.

import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { sliceShapeRequest, standaloneShapeRequest } from "../shaping/shape-request.ts";
import type { ShapedText, ShapeRequest, TextLayoutService } from "../shaping/shaping-records.ts";
import { compressesPunctuation } from "./auto-space.ts";
import { compressiblePunctuation } from "./punctuation-sets.ts";
import type { MeasuredSegment, TextSegment, WidthAdjustment } from "./segment-records.ts";

export function compressPunctuation(
  segments: readonly MeasuredSegment[],
  environment: SegmentEnvironment,
): void {
  if (environment.characterSpacingKeepsPunctuationCells) return;
  if (!compressesPunctuation(environment)) return;
  const { text: service } = environment.layoutServices;
  for (const segment of segments) {
    if (segment.kind !== "text" || !isCompressible(segment)) continue;
    const compressions = findCompressions(segment, service);
    if (compressions.length > 0) segment.punctuationCompressions = compressions;
  }
}

function isCompressible({ script, style, fitText }: TextSegment): boolean {
  return script === "eastAsia" && style.charSpacing <= 0 && !fitText;
}

function findCompressions(
  { text, textShapeRequest: request, style }: TextSegment,
  service: TextLayoutService,
): WidthAdjustment[] {
  if (!Array.from(text).some((character) => compressiblePunctuation.has(character))) return [];

  const compressions: WidthAdjustment[] = [];
  for (const { range, advancePt } of service.clusters(request)) {
    if (!compressiblePunctuation.has(text.slice(range.start, range.end))) continue;
    const mark = service.shape(sliceShapeRequest(request, range.start, range.end));
    // The font itself may have narrowed the mark beside its neighbour.
    const takenPt = Math.max(0, mark.advancePt - advancePt);
    const blankPt = blankEnd(mark, request, service) - takenPt;
    if (blankPt > 0) {
      compressions.push({ end: range.end, adjustmentPt: -blankPt * style.charScale });
    }
  }
  return compressions;
}

/** How much of the mark's advance is empty behind its ink, and may be given up. */
function blankEnd(mark: ShapedText, request: ShapeRequest, service: TextLayoutService): number {
  const { inkBounds: ink, horizontalInkBoundsAreTight } = mark;
  if (!ink || !horizontalInkBoundsAreTight) return 0;
  const cell = service.shape({ ...standaloneShapeRequest(request, "一"), fontHint: "eastAsia" });
  const isSameFont = cell.spans[0]?.fontRoute.fingerprint === mark.spans[0]?.fontRoute.fingerprint;
  if (!isSameFont || mark.advancePt < cell.advancePt) return 0;
  return mark.advancePt - Math.max(ink.xMaxPt, cell.advancePt / 2);
}
