// The body's question for each table, page after page: which part of it goes here, and
// where does it go on? Tables in the flow keep clear of floats; floating tables are floats
// themselves.

import type { TablePosition } from "@orvane/core/models/word-tables";
import { buildFloatWrapExclusions } from "../blocks/paragraph-wrap.ts";
import { pageAnchorFrames } from "../layout/page-anchor-frames.ts";
import type { Rect } from "../text/float-records.ts";
import type { AcquiredTable } from "./acquire-table.ts";
import { cutTable } from "./cut-table.ts";
import type { FloatRegistry, TableFloat } from "./float-registry.ts";
import { floatingTableOrigin, withDistances } from "./floating-table-origin.ts";
import { clearOf } from "./keep-clear.ts";
import type {
  TableFlowCursor,
  TableMeasurement,
  TableMeasureRequest,
} from "./table-measurement.ts";

const TOLERANCE_PT = 0.01;

export function measureTable(
  acquired: AcquiredTable,
  request: TableMeasureRequest,
  floats: FloatRegistry,
): TableMeasurement {
  const { tblpPr: position } = acquired.table;
  if (position) return measureFloatingTable(acquired, position, request, floats);
  const { location, cursor, availableBlockExtentPt, freshPageBlockExtentPt } = request;
  const band = {
    flowDomainId: location.flowDomainId,
    origin: location.cursorPt,
    heightPt: availableBlockExtentPt,
    freshHeightPt: freshPageBlockExtentPt,
    mustTake: !request.pageHasContent,
  };
  const { fragment, next } = cutTable(acquired, band, cursor);
  const clearPt = clearOf(fragment.flowBounds, buildFloatWrapExclusions(floats));
  return {
    layout: fragment,
    blockExtentPt: fragment.advancePt,
    ...(next && { nextCursor: next }),
    ...(next && fragment.rows.length === 0 && { requiresFreshFlowRegion: true }),
    ...(clearPt > location.cursorPt.yPt && { retryAtBlockStartPt: clearPt }),
  };
}

function measureFloatingTable(
  acquired: AcquiredTable,
  position: TablePosition,
  request: TableMeasureRequest,
  floats: FloatRegistry,
): TableMeasurement {
  const { location, cursor, freshPageBlockExtentPt, pageHasContent } = request;
  const { availableBounds, section, pageIndex, flowDomainId } = location;
  const { table, source, frame } = acquired;
  const { overlap = "overlap" } = table;
  const isContinued = cursor?.floatingContinuationFrame === "fresh-text";
  const frames = pageAnchorFrames(section, undefined, pageIndex);
  const isOnPage = !isContinued && position.vertAnchor !== "text";
  const cutAt = (origin: Pick<Rect, "xPt" | "yPt">, heightPt: number) =>
    cutTable(
      acquired,
      {
        flowDomainId,
        origin: { ...origin, xPt: origin.xPt - frame.offsetPt },
        heightPt,
        freshHeightPt: freshPageBlockExtentPt,
        mustTake: !pageHasContent,
      },
      cursor,
    );

  const whole = cutAt({ xPt: 0, yPt: 0 }, Number.POSITIVE_INFINITY).fragment.flowBounds;
  const origin = floatingTableOrigin(table, position, whole, location, frames, floats, isContinued);
  // It may reach into the margin as a whole, but what has to be cut ends with the text.
  const fitsPage = isOnPage && origin.yPt + whole.heightPt <= frames.page.heightPt;
  const bottomPt = fitsPage
    ? frames.page.heightPt
    : availableBounds.yPt + request.availableBlockExtentPt;
  const { fragment, next } = cutAt(origin, bottomPt - origin.yPt);
  const elsewhere: TableFlowCursor = {
    ...(cursor ?? { rowIndex: 0, cells: [] }),
    floatingContinuationFrame: isOnPage ? "authored" : "fresh-text",
  };
  const endPt = fragment.flowBounds.yPt + fragment.advancePt;
  const marginPt = frames.margin.yPt + frames.margin.heightPt;
  const leavesMargin =
    isOnPage && endPt > marginPt + TOLERANCE_PT && whole.heightPt <= freshPageBlockExtentPt;
  const isFirst = cursor?.floatingContinuationFrame === undefined;
  const isElsewhere = next !== undefined && fragment.rows.length === 0;
  if (isElsewhere || (isFirst && leavesMargin && pageHasContent))
    return {
      layout: fragment,
      blockExtentPt: 0,
      nextCursor: elsewhere,
      requiresFreshFlowRegion: true,
      ...(isOnPage && { requiresFreshPage: true }),
    };
  const { xPt, yPt } = fragment.flowBounds;
  const float: TableFloat = {
    kind: "table",
    occurrenceId: `table:${source.path.join(".")}:${cursor?.rowIndex ?? 0}`,
    bounds: fragment.flowBounds,
    exclusionBounds: withDistances(fragment.flowBounds, position),
    exclusionMode: position.standsAlone ? "topAndBottom" : "square",
    overlap,
  };
  return {
    layout: fragment,
    blockExtentPt: 0,
    ...(next && { nextCursor: { ...next, floatingContinuationFrame: "fresh-text" } }),
    flowRegistryDelta: { floats: [float], drawingCollisions: [] },
    placement: {
      coordinateSpace: "logical-body",
      xPt,
      yPt,
      sectionFlowOwnership: isOnPage ? "page" : "host-flow",
    },
  };
}
