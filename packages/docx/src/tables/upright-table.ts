// Tables in sections whose lines run down or up the page. They are not turned with the text
// but laid out as on any page, and take as much of the flow as they are wide.

import type { Affine } from "@orvane/core/canvas/affine";
import { fits } from "../flow/fit-lines.ts";
import type { SectionWritingMode } from "../prepare/section-layout.ts";
import type { RectPt } from "../text/rects.ts";
import type { TableMeasurement, TableMeasureRequest } from "./table-measurement.ts";
import type { TableNode } from "./table-node.ts";

/** `measure` answers for a page without anything else on it. */
export function measureUprightTable(
  request: TableMeasureRequest,
  measure: (request: TableMeasureRequest) => TableMeasurement,
): TableMeasurement {
  const { location, cursor, availableBlockExtentPt: roomPt, pageHasContent } = request;
  const { section, availableBounds, cursorPt } = location;
  const { vertical } = section;
  if (!vertical) return measure(request);
  const { pageWidth, marginLeft, marginRight } = vertical.sheet.geometry;
  // It is cut where the lines of a single column end, and never beside other columns.
  const heightPt = section.columns.length > 1 ? Number.POSITIVE_INFINITY : availableBounds.widthPt;
  const bounds = { xPt: 0, yPt: 0, widthPt: pageWidth - marginLeft - marginRight, heightPt };
  const { layout: table, nextCursor } = measure({
    ...request,
    location: { ...location, section: vertical.sheet, availableBounds: bounds, cursorPt: bounds },
    availableBlockExtentPt: heightPt,
    freshPageBlockExtentPt: heightPt,
    notesTopPt: Number.POSITIVE_INFINITY,
    pageHasContent: false,
  });
  const { widthPt } = table.flowBounds;
  // What has to be cut begins on a page of its own.
  const isCut = nextCursor !== undefined && !cursor && !request.followsKeepWithNext;
  if (pageHasContent && (isCut || !fits(widthPt, roomPt))) {
    const rest = cursor && { nextCursor: cursor };
    return {
      layout: { ...table, rows: [] },
      blockExtentPt: 0,
      ...rest,
      requiresFreshFlowRegion: true,
    };
  }
  const box = { ...cursorPt, widthPt: table.advancePt, heightPt: widthPt };
  return { layout: lying(table, box, vertical.writingMode), blockExtentPt: widthPt, nextCursor };
}

/** A table of one cell, whose content stands up again when the page does. */
function lying(table: TableNode, box: RectPt, mode: SectionWritingMode): TableNode {
  const { id, source, flowDomainId, continuesOnNext } = table;
  const cell = {
    cellIndex: 0,
    flowBounds: box,
    blocks: [{ layout: table, offsetPt: 0, advancePt: box.heightPt }],
    verticalText: { transform: layDown(table.flowBounds, box, mode) },
  };
  const row = {
    logicalRowIndex: 0,
    flowBounds: box,
    heightPt: box.heightPt,
    repeatedHeader: false,
  };
  return {
    kind: "table",
    id: `${id}:lying`,
    source,
    flowDomainId,
    flowBounds: box,
    inkBounds: box,
    advancePt: box.heightPt,
    columnWidthsPt: [box.widthPt],
    rows: [{ ...row, cells: [cell] }],
    borders: [],
    continuesOnNext,
  };
}

function layDown(from: RectPt, box: RectPt, mode: SectionWritingMode): Affine {
  if (mode === "sideways-lr")
    return {
      a: 0,
      b: 1,
      c: -1,
      d: 0,
      e: box.xPt + box.widthPt + from.yPt,
      f: box.yPt - from.xPt,
    };
  return {
    a: 0,
    b: -1,
    c: 1,
    d: 0,
    e: box.xPt - from.yPt,
    f: box.yPt + box.heightPt + from.xPt,
  };
}
