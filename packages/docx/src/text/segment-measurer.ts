// Measures segments and parts of them for one pass of the line breaker.

import type { Breaker, SegmentMeasurer } from "./breaker-records.ts";
import { sameFontRoute } from "./font-routes.ts";
import type { BreakRequest } from "./line-records.ts";
import { effectiveFontSize, isCondensed, segmentAdvance } from "./segment-advance.ts";
import type { TextSegment } from "./segment-records.ts";
import { scriptGroup } from "./shape-request.ts";
import type { ShapedCluster, ShapeRequest } from "./shaping-records.ts";

/**
 * The closures share one text service and one character grid and keep no state of their own: what
 * is remembered is remembered on the segments. rawAdvance is the width as shaped; advance passes
 * it on through segmentAdvance, or adds up clusters where the segment is condensed.
 */
export function createSegmentMeasurer({
  layoutServices,
  characterGrid: grid,
  chargePrefixWork,
}: Pick<BreakRequest, "layoutServices" | "characterGrid"> &
  Pick<Breaker, "chargePrefixWork">): SegmentMeasurer {
  const { text: service } = layoutServices;

  function rawAdvance(segment: TextSegment, start: number, end: number): number {
    if (end <= start) return 0;
    return service.shape(requestFor(segment, start, end)).advancePt;
  }

  function requestFor(segment: TextSegment, start: number, end: number): ShapeRequest {
    const request = segment.textShapeRequest;
    const fontSizePt = effectiveFontSize(segment);
    const isWhole = start === 0 && end === segment.text.length;
    // Just parts are charged, by their length: characters 2 to 5 of a longer text cost 3. The
    // whole costs nothing here.
    if (!isWhole) chargePrefixWork(end - start);
    // The stored request goes out as it is, so its text must be that of the segment. A changed
    // font size needs a copy.
    if (isWhole && fontSizePt === request.fontSizePt) return request;
    return { ...request, fontSizePt, text: segment.text.slice(start, end) };
  }

  function condensedClusters(segment: TextSegment): readonly ShapedCluster[] | undefined {
    if (!isCondensed(segment, grid)) return undefined;
    let offsetPt = 0;
    return service
      .clusters(requestFor(segment, 0, segment.text.length))
      .map(({ range, advancePt: raw }) => {
        // Held at zero cluster by cluster, so that offsets never run backwards: widths of 5, -1
        // and 4 give the offsets 0, 5 and 5.
        const advancePt = Math.max(0, segmentAdvance(segment, range.start, range.end, raw, grid));
        offsetPt += advancePt;
        return { range, offsetPt: offsetPt - advancePt, advancePt };
      });
  }

  function advance(segment: TextSegment, start = 0, end = segment.text.length): number {
    const clusters = condensedClusters(segment);
    if (!clusters) {
      return segmentAdvance(segment, start, end, rawAdvance(segment, start, end), grid);
    }
    // A cluster counts if it lies wholly inside the range. With clusters at 0–1 and 1–3, the range
    // 0–2 has the width of the first alone.
    return clusters
      .filter(({ range }) => range.start >= start && range.end <= end)
      .reduce((sum, cluster) => sum + cluster.advancePt, 0);
  }

  return {
    measureSegment(segment) {
      const shaped = service.shape(requestFor(segment, 0, segment.text.length));
      // Measuring also writes to the segment, which keeps the boxes of its face for later.
      segment.selectedFaceFontBox = shaped;
      segment.selectedFaceInkBounds = shaped.inkBounds;
      return shaped;
    },
    clusters(segment) {
      // Shaped once and then kept, so a segment whose text or font size changes later must lose
      // its shapedClusters, or the old places come back.
      segment.shapedClusters ??= service.clusters(requestFor(segment, 0, segment.text.length));
      return segment.shapedClusters;
    },
    rawAdvance,
    advance,
    condensedClusters,
    seamAdvance(previous, next) {
      if (!kernsAcrossSeam(previous, next)) return 0;
      const request = previous.textShapeRequest;
      const before = previous.text.slice(-1);
      const after = next.text.slice(0, 1);
      const widthOf = (text: string) => service.shape({ ...request, text }).advancePt;
      // What the two characters gain or lose by standing together: 8.7 for both, less 6 and 3
      // alone, is -0.3.
      const seam = widthOf(before + after) - widthOf(before) - widthOf(after);
      return seam * next.style.charScale;
    },
  };
}

/** Kerning counts between a word and the space before or behind it, in one run of one font. */
function kernsAcrossSeam(previous: TextSegment, next: TextSegment): boolean {
  if (!previous.textShapeRequest.kerning || !next.textShapeRequest.kerning) return false;
  // Exactly one side must bring the space: "a " before "b" passes, while "a" before "b" and "a "
  // before " b" do not.
  if (previous.text.endsWith(" ") === next.text.startsWith(" ")) return false;
  return (
    previous.text !== "" &&
    next.text !== "" &&
    previous.sourceRunIndex === next.sourceRunIndex &&
    isPlainLatin(previous) &&
    isPlainLatin(next) &&
    effectiveFontSize(previous) === effectiveFontSize(next) &&
    previous.style.bold === next.style.bold &&
    previous.style.italic === next.style.italic &&
    sameFontRoute(previous.face.fontRoute, next.face.fontRoute)
  );
}

function isPlainLatin({ script, style, rubyGroup, fitText, metricOnly }: TextSegment): boolean {
  const isHorizontal = !style.verticalRun && !style.tateChuYoko;
  return (
    scriptGroup(script) === "latin" &&
    isHorizontal &&
    !style.rtl &&
    !rubyGroup &&
    !fitText &&
    !metricOnly
  );
}
