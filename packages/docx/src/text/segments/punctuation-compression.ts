// East Asian punctuation fills half of its cell. Documents may ask for the blank half to
// be taken away, as far as the ink of the next character leaves room.

import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { sliceShapeRequest, standaloneShapeRequest } from "../shaping/shape-request.ts";
import type {
  InkBounds,
  ShapedText,
  ShapeRequest,
  TextLayoutService,
} from "../shaping/shaping-records.ts";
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
  for (const [index, segment] of segments.entries()) {
    if (segment.kind !== "text" || !isCompressible(segment)) continue;
    const next = segments[index + 1];
    const compressions = findCompressions(segment, next, service);
    if (compressions.length > 0) segment.punctuationCompressions = compressions;
  }
}

function isCompressible({ script, style, fitText }: TextSegment): boolean {
  return script === "eastAsia" && style.charSpacing <= 0 && !fitText;
}

function findCompressions(
  { text, textShapeRequest: request, style }: TextSegment,
  next: MeasuredSegment | undefined,
  service: TextLayoutService,
): WidthAdjustment[] {
  if (!Array.from(text).some((character) => compressiblePunctuation.has(character))) return [];

  const compressions: WidthAdjustment[] = [];
  const clusters = service.clusters(request);
  for (const [index, { range, advancePt }] of clusters.entries()) {
    const character = text.slice(range.start, range.end);
    if (!compressiblePunctuation.has(character)) continue;
    const mark = service.shape(sliceShapeRequest(request, range.start, range.end));
    let takenPt = blankEnd(mark, request, service);
    if (takenPt > 0 && !style.verticalRun) {
      const following = clusters[index + 1]?.range;
      const follower = following
        ? sliceShapeRequest(request, following.start, following.end)
        : firstCharacter(next);
      const ink = follower && tightInk(service.shape(follower));
      // The font itself may have narrowed the mark beside its neighbour.
      takenPt -= Math.max(0, mark.advancePt - advancePt);
      if (ink) takenPt = Math.min(takenPt, advancePt + ink.xMinPt - mark.inkBounds!.xMaxPt);
    }
    if (takenPt > 0) {
      compressions.push({ end: range.end, adjustmentPt: -takenPt * style.charScale });
    }
  }
  return compressions;
}

function firstCharacter(segment: MeasuredSegment | undefined): ShapeRequest | undefined {
  if (segment?.kind !== "text" || segment.text === "" || segment.style.verticalRun)
    return undefined;
  const length = String.fromCodePoint(segment.text.codePointAt(0)!).length;
  return sliceShapeRequest(segment.textShapeRequest, 0, length);
}

function tightInk({ inkBounds, horizontalInkBoundsAreTight }: ShapedText): InkBounds | undefined {
  return horizontalInkBoundsAreTight ? inkBounds : undefined;
}

/** How much of the mark's advance is empty behind its ink, and may be given up. */
function blankEnd(mark: ShapedText, request: ShapeRequest, service: TextLayoutService): number {
  const ink = tightInk(mark);
  if (!ink) return 0;
  const cell = service.shape({ ...standaloneShapeRequest(request, "一"), fontHint: "eastAsia" });
  const isSameFont = cell.spans[0]?.fontRoute.fingerprint === mark.spans[0]?.fontRoute.fingerprint;
  if (!isSameFont || mark.advancePt < cell.advancePt) return 0;
  const halfPt = cell.advancePt / 2;
  // Brackets that open have their blank half in front. Others are centred in some fonts, as
  // commas are in traditional Chinese: without what is behind them, they would seem to belong
  // to the next character.
  return ink.xMaxPt > halfPt ? 0 : mark.advancePt - halfPt;
}
