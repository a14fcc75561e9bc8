// The body's question for each table, page after page: which part of it goes here, and
// where does it go on? Tables in the flow keep clear of floats; floating tables are floats
// themselves.

import type { TablePosition } from "@orvane/core/models/word-tables";
import type { DrawingNode } from "../anchors/drawing-node.ts";
import type { FloatScene } from "../anchors/float-registry.ts";
import { floatsBeyond } from "../anchors/object-floats.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import { fits, lineEndPt, markEndPt } from "../flow/fit-lines.ts";
import type { TableCursor } from "../flow/flow-cursor.ts";
import type { PageScene } from "../layout/layout-session.ts";
import { pageAnchorFrames } from "../layout/page-anchor-frames.ts";
import { buildFloatWrapExclusions } from "../paragraph/paragraph-wrap.ts";
import { least, leastKnown } from "../text/extremes.ts";
import type { RectPt } from "../text/rects.ts";
import type { AcquiredTable } from "./acquire-table.ts";
import { cutTable, type TableBand, type TableCut } from "./cut-table.ts";
import { floatingTableOrigin, keptOnPage, tableFloat } from "./floating-table-origin.ts";
import { cutClearOfFloats, meets } from "./keep-clear.ts";
import { startsPage } from "./kept-rows.ts";
import type { TableMeasurement, TableMeasureRequest } from "./table-measurement.ts";
import type { TableNode } from "./table-node.ts";

const TOLERANCE_PT = 0.01;
/** No line is lower. With so much less room than it needs, it moves on. */
const LEAST_LINE_PT = 1;

type TableScene = FloatScene & Pick<PageScene, "textSpan">;

/**
 * Floating tables go to `measureFloatingTable`. The others are cut anew at each height that
 * `cutClearOfFloats` tries, because a lower start leaves less room and so another fragment. Floats
 * are not registered here but handed back in the result.
 */
export function measureTable(
  acquired: AcquiredTable,
  request: TableMeasureRequest,
  scene: TableScene,
): TableMeasurement {
  const { tblpPr: position } = acquired.table;
  if (position) return measureFloatingTable(acquired, position, request, scene);
  const { yPt: placePt } = request.location.cursorPt;
  const { cut, startYPt } = cutClearOfFloats(
    placePt,
    request.location.availableBounds,
    (yPt) => cutInText(acquired, request, yPt),
    (fragment) => exclusionsAround(fragment, scene),
  );
  const { fragment, next } = cut;
  const floats = floatsBeyond(fragment);
  // A cursor without cells stands before a row that has not begun.
  const isNextOnPage = next?.cells.length === 0 && startsPage(acquired.table.rows[next.rowIndex]);
  // The gap above the table counts as well: asked for at 100, begun at 130 and 40 high, it takes
  // 70 points.
  return {
    layout: fragment,
    blockExtentPt: startYPt - placePt + fragment.advancePt,
    nextCursor: next,
    ...(next && fragment.rows.length === 0 && { requiresFreshFlowRegion: true }),
    ...(isNextOnPage && fragment.rows.length > 0 && { endsPhysicalPage: true }),
    ...(floats.length > 0 && { flowRegistryDelta: { floats, drawingCollisions: [] } }),
  };
}

/**
 * Cuts once to see what would stand here, and again if a row has to leave: one that begins a page,
 * or one with an object that hangs over the end. If there is neither, the first cut holds.
 */
function cutInText(acquired: AcquiredTable, request: TableMeasureRequest, yPt: number): TableCut {
  const { location, cursor, availableBlockExtentPt, freshPageBlockExtentPt } = request;
  const { followsKeepWithNext, endRowIndex: lastEnd } = request;
  const { flowDomainId, cursorPt } = location;
  // The end stays in place while the start moves down: with the cursor at 100 and 80 points of
  // room, a start at 130 leaves 50.
  const endPt = cursorPt.yPt + availableBlockExtentPt;
  const band = {
    flowDomainId,
    origin: { ...cursorPt, yPt },
    heightPt: Math.max(0, endPt - yPt),
    freshHeightPt: freshPageBlockExtentPt,
    mustTake: !request.pageHasContent,
    keepsRows: true,
    breaksRows: isInWidestColumn(location),
    followsKeepWithNext,
    endRowIndex: lastEnd,
  } as const;
  const cut = cutTable(acquired, band, cursor);
  // On a page that offers as much as a fresh one, moving the row on would gain nothing and could
  // be repeated for ever.
  const isFresh = band.mustTake || fits(band.freshHeightPt, band.heightPt);
  const overhang = isFresh ? undefined : overhangingRow(acquired, cut, endPt, cursor);
  const pageRowIndex = rowOfNextPage(acquired, cut);
  const endRowIndex = leastKnown(overhang?.rowIndex, pageRowIndex);
  if (endRowIndex === undefined) return cut;
  // Of a row that no page can hold, only the object goes on, and what is below it.
  if (overhang && endRowIndex !== pageRowIndex && !fitsPage(acquired, band, endRowIndex)) {
    // This is a point too little for the line with the object: if the line ends at 150 and the
    // table begins at 100, 49 points are given, and the line goes on.
    const heightPt = overhang.lineEndPt - LEAST_LINE_PT - yPt;
    const part = cutTable(acquired, { ...band, heightPt }, cursor);
    // Text in the middle of its cell rises in a lower row: the object may stay here after all.
    if (!overhangingRow(acquired, part, endPt, cursor)) return part;
  }
  return cutTable(acquired, { ...band, endRowIndex }, cursor);
}

/**
 * Cuts a fresh page from the start of this row. If the cursor then still points to the same row,
 * the page could not hold it.
 */
function fitsPage(acquired: AcquiredTable, band: TableBand, rowIndex: number): boolean {
  const page = { ...band, heightPt: band.freshHeightPt, mustTake: true };
  return cutTable(acquired, page, { rowIndex, cells: [] }).next?.rowIndex !== rowIndex;
}

/**
 * Of two columns 70 and 100 points wide only the wider one passes; columns of equal width all do.
 */
function isInWidestColumn({ section, availableBounds }: TableMeasureRequest["location"]): boolean {
  return section.columns.every(({ wPt }) => fits(wPt, availableBounds.widthPt));
}

function rowOfNextPage({ table }: AcquiredTable, { fragment }: TableCut): number | undefined {
  // The first row that isn't a repeated heading opens this part already. If it counted, the part
  // would end before it, and the row would never be placed.
  const [, ...later] = fragment.rows.filter(({ repeatedHeader }) => !repeatedHeader);
  return later.find((row) => startsPage(table.rows[row.logicalRowIndex]))?.logicalRowIndex;
}

/** What hangs in the table itself is not in its way. */
function exclusionsAround(fragment: TableNode, { floats }: FloatScene): readonly WrapExclusion[] {
  if (floats.length === 0) return [];
  // Objects of this table may be among the floats already, and would push it down again and again.
  const own = new Set(floatsBeyond(fragment).map(({ occurrenceId }) => occurrenceId));
  return buildFloatWrapExclusions(floats.filter(({ occurrenceId }) => !own.has(occurrenceId)));
}

interface OverhangingRow {
  readonly rowIndex: number;
  /** Where the first line ends of the highest paragraph with such an object. */
  readonly lineEndPt: number;
}

/** A row that states its least height takes objects along that would leave the page. */
function overhangingRow(
  { table }: AcquiredTable,
  { fragment }: TableCut,
  bottomPt: number,
  cursor: TableCursor | undefined,
): OverhangingRow | undefined {
  // Moving the row helps only where the place of the object belongs to its host in both
  // directions.
  const overhangs = ({ anchorLayer: layer, flowBounds }: DrawingNode) =>
    layer?.horizontalOwnership === "host" &&
    layer.verticalOwnership === "host" &&
    !layer.cellPlace &&
    !fits(flowBounds.yPt + flowBounds.heightPt, bottomPt);
  for (const { cells, repeatedHeader, logicalRowIndex: rowIndex } of fragment.rows) {
    const blocks = cells.flatMap((cell) => (cell.verticalText ? [] : cell.blocks));
    const hosts = blocks.flatMap(({ layout }) =>
      layout.kind === "paragraph" && layout.drawings.some(overhangs) ? layout : [],
    );
    if (hosts.length === 0) continue;
    const { heightRule, cantSplit } = table.rows[rowIndex] ?? {};
    const isBegun = cursor?.rowIndex === rowIndex && cursor.cells.length > 0;
    // The first row with such an object decides, and if it can't be moved, those below it are not
    // looked at. A row begun on an earlier page can't move as a whole.
    if (repeatedHeader || heightRule !== "atLeast" || cantSplit || isBegun) return undefined;
    const endsPt = hosts.map((host) =>
      host.lines[0] ? lineEndPt(host.lines[0]) : markEndPt(host),
    );
    return { rowIndex, lineEndPt: least(endsPt) };
  }
  return undefined;
}

/**
 * Cuts the table at the top of an imagined page to learn its size, finds its place from that, then
 * cuts it there. If the place won't do, no float is handed back, and the cursor says how to try
 * again. Otherwise the fragment becomes a float that takes no height in the flow.
 */
function measureFloatingTable(
  acquired: AcquiredTable,
  position: TablePosition,
  request: TableMeasureRequest,
  { floats, frozenAnchorFrames, textSpan }: TableScene,
): TableMeasurement {
  const { location, cursor, freshPageBlockExtentPt, pageHasContent } = request;
  const { availableBounds, section, pageIndex, flowDomainId } = location;
  const { table, source, frame } = acquired;
  const { overlap = "overlap" } = table;
  const isContinued = cursor?.floatingContinuationFrame === "fresh-text";
  const frames = pageAnchorFrames({ section, pageIndex, textSpan });
  const isOnPage = !isContinued && position.vertAnchor !== "text";
  const cutAt = (origin: Pick<RectPt, "xPt" | "yPt">, heightPt: number) =>
    cutTable(
      acquired,
      {
        flowDomainId,
        origin: { ...origin, xPt: origin.xPt - frame.offsetPt },
        heightPt,
        freshHeightPt: freshPageBlockExtentPt,
        mustTake: !pageHasContent,
        keepsRows: true,
        breaksRows: isInWidestColumn(location),
      },
      cursor,
    );

  // All that is higher than the page is placed alike, so its rest isn't asked for.
  const pagePt = frames.page.heightPt;
  const upright = cutAt({ xPt: 0, yPt: 0 }, pagePt);
  // What doesn't end within a page counts as two pages high, 400 points for a page of 200, so it
  // passes for too long in the comparisons below.
  const whole = {
    ...upright.fragment.flowBounds,
    ...(upright.next && { heightPt: 2 * pagePt }),
  };
  const name = `table:${source.path.join(".")}`;
  // A continued part is a float of its own; the name alone would be that of the first part.
  const occurrenceId = isContinued ? `${name}:${flowDomainId}` : name;
  const { notesTopPt } = request;
  const { margin } = frames;
  const textEndPt = Math.min(margin.yPt + margin.heightPt, notesTopPt);
  const wanted =
    frozenAnchorFrames.get(occurrenceId) ??
    floatingTableOrigin(table, position, whole, location, frames, floats, isContinued);
  const origin = isOnPage
    ? keptOnPage(wanted, whole.heightPt, frames, [margin.yPt, textEndPt])
    : wanted;
  const roomPt = request.availableBlockExtentPt;
  // It has room in the text here, but its own offset leads it further down.
  const isLedDown = !isOnPage && !isContinued && !position.yAlign && fits(whole.heightPt, roomPt);
  // It may reach into the margin as a whole, but what has to be cut ends with the text.
  const fitsPage =
    (isOnPage || isLedDown) && origin.yPt + whole.heightPt <= Math.min(pagePt, notesTopPt);
  // Take a page of 200 without notes, whose text ends at 180. A table of 20 that is led down to
  // 168 ends at 188 and may use the page to its end. One of 180 at 30 would end at 210, so it gets
  // only the 150 points down to 180.
  const bottomPt = fitsPage ? pagePt : Math.min(notesTopPt, availableBounds.yPt + roomPt);
  const { fragment, next } = cutAt(origin, bottomPt - origin.yPt);
  const endPt = fragment.flowBounds.yPt + fragment.advancePt;
  const isFirst = cursor?.floatingContinuationFrame === undefined;
  // On its second page it may reach into the margin, but never into notes.
  const limitPt = isFirst ? textEndPt : notesTopPt;
  const isShort = whole.heightPt <= freshPageBlockExtentPt;
  const isTooLow = isOnPage && isShort && endPt > limitPt + TOLERANCE_PT;
  // It is enough that one of the two tables forbids the overlap. The entry of this table itself is
  // left out, or it would collide with itself.
  const isOnOthers = floats.some(
    (float) =>
      float.kind === "table" &&
      float.occurrenceId !== occurrenceId &&
      (overlap === "never" || float.overlap === "never") &&
      meets(fragment.flowBounds, { wrap: "square", bounds: float.exclusionBounds }),
  );
  const isElsewhere = next !== undefined && fragment.rows.length === 0;
  if (isElsewhere || ((isTooLow || isOnOthers) && pageHasContent)) {
    // A table placed on the page tries its stated place once more on the next one. After that it
    // follows the text, where `isTooLow` no longer applies, so it isn't sent on for that reason
    // without end.
    const nextFrame = isOnPage && isFirst ? "authored" : "fresh-text";
    return {
      layout: fragment,
      blockExtentPt: 0,
      nextCursor: {
        ...(cursor ?? { rowIndex: 0, cells: [] }),
        floatingContinuationFrame: nextFrame,
      },
      requiresFreshFlowRegion: true,
      ...(isOnPage && { requiresFreshPage: true }),
    };
  }
  const { xPt, yPt } = fragment.flowBounds;
  const float = tableFloat(occurrenceId, table, position, fragment.flowBounds);
  // `framePt` leads from the cursor to the end of the first row here: with the cursor at 20 and a
  // row of 20 points that begins at 30, it is 30.
  return {
    layout: fragment,
    blockExtentPt: 0,
    ...(next && { nextCursor: { ...next, floatingContinuationFrame: "fresh-text" } }),
    flowRegistryDelta: { floats: [float], drawingCollisions: [] },
    placement: {
      xPt,
      yPt,
      sectionFlowOwnership: isOnPage ? "page" : "host-flow",
    },
    ...(!isOnPage &&
      !fitsPage && {
        framePt: yPt + (fragment.rows[0]?.heightPt ?? 0) - location.cursorPt.yPt,
      }),
  };
}
