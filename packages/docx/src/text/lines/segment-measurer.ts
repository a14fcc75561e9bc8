// Measures segments and parts of them for one pass of the line breaker.

import { computeRubyCell, rubyPieceExtra } from "../rubies/ruby-cells.ts";
import { combinedLines } from "../segments/combined-lines.ts";
import {
  autoSpaceLeading,
  effectiveFontSize,
  isCondensed,
  segmentAdvance,
} from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { routeCanvasFont, sameFontRoute } from "../shaping/font-routes.ts";
import { scriptGroup, sliceShapeRequest } from "../shaping/shape-request.ts";
import type { ShapedCluster, ShapeRequest } from "../shaping/shaping-records.ts";
import type { SegmentMeasurer } from "./breaker-records.ts";
import { cellPitch, clusterCellCount, gridCellClass, gridCellCount } from "./character-grid.ts";
import type { BreakRequest } from "./line-records.ts";

/**
 * The closures build on each other: a shaped width becomes the segment's own width, that may be
 * turned into grid cells, and a guide's extra comes last. Offsets are string indexes into
 * `segment.text`, with `end` exclusive. Results are also kept on the segments and their ruby
 * groups, and nothing here clears them, so text or size changed after measuring leaves them stale.
 */
export function createSegmentMeasurer({
  layoutServices,
  characterGrid: grid,
}: Pick<BreakRequest, "layoutServices" | "characterGrid">): SegmentMeasurer {
  const { text: service, verticalGlyphMeasurement } = layoutServices;
  const pitch = cellPitch(grid);

  function requestFor(segment: TextSegment, start: number, end: number): ShapeRequest {
    const request = segment.textShapeRequest;
    const fontSizePt = effectiveFontSize(segment);
    const isWhole = start === 0 && end === segment.text.length;
    // The shared request serves only if the effective size agrees with it too; otherwise even a
    // whole segment needs a copy with its own size.
    if (isWhole && fontSizePt === request.fontSizePt) return request;
    return {
      ...sliceShapeRequest(request, start, end),
      fontSizePt,
      text: segment.text.slice(start, end),
    };
  }

  /** Marks that are turned on their side can be longer than they are wide. */
  function verticalExtra(segment: TextSegment, request: ShapeRequest): number {
    if (!segment.style.verticalRun) return 0;
    const { text, fontSizePt, weight, style, kerning } = request;
    const { fontRoute } = segment.face;
    return verticalGlyphMeasurement.measureRunInkExtra({
      text,
      font: routeCanvasFont(fontRoute, fontSizePt, weight, style),
      fontKerning: kerning ? "normal" : "none",
      lang: fontRoute.lang,
    });
  }

  // The slice is shaped by itself, not summed from clusters, so the widths of two halves need not
  // add up to that of the whole.
  function rawAdvance(segment: TextSegment, start: number, end: number): number {
    if (end <= start) return 0;
    const request = requestFor(segment, start, end);
    return service.shape(request).advancePt + verticalExtra(segment, request);
  }

  function clusters(segment: TextSegment): readonly ShapedCluster[] {
    // Shaped once for the whole text, so each range counts from the start of the segment,
    // whichever part is being measured.
    segment.shapedClusters ??= service.clusters(requestFor(segment, 0, segment.text.length));
    return segment.shapedClusters;
  }

  /** No grapheme of condensed text is narrower than nothing. */
  function condensedAdvance(segment: TextSegment, start: number, end: number): number {
    let sum = 0;
    for (const { range, advancePt } of clusters(segment)) {
      // A cluster that crosses either bound is left out whole: one at 2 to 4 adds nothing to the
      // part from 0 to 3.
      if (range.start < start || range.end > end) continue;
      // The floor applies before summing: advances of 5, -1 and 4 give 9, not 8.
      sum += Math.max(0, segmentAdvance(segment, range.start, range.end, advancePt, grid));
    }
    return sum;
  }

  /** The part is as wide as if it alone stood in the two lines. */
  function combinedAdvance(segment: TextSegment, start: number, end: number): number {
    if (end <= start) return 0;
    const own = clusters(segment).filter(({ range }) => range.start >= start && range.end <= end);
    return combinedLines(segment, own, service).widthPt;
  }

  function ownAdvance(segment: TextSegment, start: number, end: number): number {
    // Combined text is tested first, so a segment that is condensed as well is still measured as
    // two lines.
    if (segment.style.combined) return combinedAdvance(segment, start, end);
    if (isCondensed(segment, grid)) return condensedAdvance(segment, start, end);
    return segmentAdvance(segment, start, end, rawAdvance(segment, start, end), grid);
  }

  /** The width is a number of whole cells, on a grid that has them. */
  function cellsAdvance(segment: TextSegment, start: number, end: number): number {
    const cellClass = pitch && gridCellClass(segment, grid);
    if (!pitch || !cellClass || end <= start) return ownAdvance(segment, start, end);
    // Other text is counted as one stretch, not by cluster: a count of 3 cells at a pitch of 10
    // gives 30, whatever its own width was.
    if (cellClass !== "eastAsia") {
      return gridCellCount(ownAdvance(segment, start, end), pitch) * pitch;
    }
    let cells = 0;
    for (const cluster of clusters(segment)) {
      // Stopping here relies on clusters being in text order.
      if (cluster.range.end > end) break;
      if (cluster.range.start >= start) cells += clusterCellCount(segment, cluster, grid, pitch);
    }
    return cells * pitch;
  }

  /** What a guide that is wider than its base adds to a whole piece of it. */
  function guideExtra(segment: TextSegment, start: number, end: number): number {
    const { rubyGroup: group, text } = segment;
    // Any shorter part gets nothing: of four characters, 0 to 3 adds 0 and only 0 to 4 carries the
    // extra.
    if (!group || end - start < text.length) return 0;
    // The first piece measured computes the cell for its whole group, and the others reuse it.
    group.cell ??= computeRubyCell(group, {
      services: layoutServices,
      cellPitchPt: pitch,
      baseAdvance(piece) {
        // These two leave the guide out. Calling `advance` instead would come back to `guideExtra`
        // while the cell is still unset, and recurse.
        const advanceOf = piece.script === "eastAsia" ? cellsAdvance : ownAdvance;
        // Space before the first piece lies outside the group's base, while space before later
        // pieces is part of its width.
        const spacePt = piece.rubyPieceIndex === 0 ? 0 : autoSpaceLeading(piece);
        return advanceOf(piece, 0, piece.text.length) + spacePt;
      },
    });
    return rubyPieceExtra(segment);
  }

  return {
    measureSegment(segment) {
      const request = requestFor(segment, 0, segment.text.length);
      const shaped = service.shape(request);
      // `measureCharacters` takes this field as the sign that a segment has been measured.
      segment.selectedFaceFontBox = shaped;
      segment.selectedFaceInkBounds = shaped.inkBounds;
      return shaped;
    },
    clusters,
    rawAdvance,
    // Differs from `advance` only where the grid has a pitch and gives the segment a cell class.
    naturalAdvance: (segment, start = 0, end = segment.text.length) =>
      ownAdvance(segment, start, end) + guideExtra(segment, start, end),
    advance: (segment, start = 0, end = segment.text.length) =>
      cellsAdvance(segment, start, end) + guideExtra(segment, start, end),
    seamAdvance(previous, next) {
      if (!kernsAcrossSeam(previous, next)) return 0;
      // Whole cells fix the width on either side, so kerning must not shift it.
      if (gridCellClass(previous, grid) || gridCellClass(next, grid)) return 0;
      const request = { ...previous.textShapeRequest, fontSizePt: effectiveFontSize(previous) };
      const before = previous.text.slice(-1);
      const after = next.text.slice(0, 1);
      const widthOf = (text: string) => service.shape({ ...request, text }).advancePt;
      // What the pair gains or loses by standing together: 9.5 for both, less 6 and 4 alone, gives
      // -0.5. The request of `previous` can serve all three, since the check above demands the
      // same font, size, weight and slant.
      const seam = widthOf(before + after) - widthOf(before) - widthOf(after);
      return seam * next.style.charScale;
    },
  };
}

/** What is painted is known by its characters. */
export function measureCharacters(
  segments: readonly MeasuredSegment[],
  parts: Parameters<typeof createSegmentMeasurer>[0],
): void {
  const measurer = createSegmentMeasurer(parts);
  for (const segment of segments) {
    if (segment.kind !== "text" || segment.metricOnly || segment.text === "") continue;
    if (!segment.selectedFaceFontBox) measurer.measureSegment(segment);
    // Called for what it stores on the segment; the result itself is not needed.
    measurer.clusters(segment);
  }
}

/** Kerning counts between a word and the space before or behind it, in one run of one font. */
function kernsAcrossSeam(previous: TextSegment, next: TextSegment): boolean {
  if (!previous.textShapeRequest.kerning || !next.textShapeRequest.kerning) return false;
  // Exactly one side must have the space at the seam. Two words that touch, or two spaces, give
  // equal answers and are turned away.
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
