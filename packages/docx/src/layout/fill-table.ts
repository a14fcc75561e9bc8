// As much of a table as has room below the blocks before it, or a table that stands beside
// the text.

import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import { withFloats } from "../anchors/float-registry.ts";
import { floatsBeyond } from "../anchors/object-floats.ts";
import { fits } from "../flow/fit-lines.ts";
import type { FlowCursor, FlowRoom, TableCursor } from "../flow/flow-cursor.ts";
import { buildFloatWrapExclusions } from "../paragraph/paragraph-wrap.ts";
import type { AcquiredTable } from "../tables/acquire-table.ts";
import { assembleFragment } from "../tables/assemble-fragment.ts";
import { cutTable, type TableCut } from "../tables/cut-table.ts";
import { clearOf, cutClearOfFloats } from "../tables/keep-clear.ts";
import { floatInStory } from "../tables/story-floating-tables.ts";
import {
  anchorFramesOf,
  type BlockRoom,
  type FilledBlock,
  type Flow,
  type FlowMemory,
  type FlowState,
  sourceAt,
} from "./story-flow.ts";
import { objectsEndPt, placeInStory } from "./story-objects.ts";

/**
 * Height of the thin strip that stands for a first row when looking for a place clear of floats.
 */
const LEAST_ROW_PT = 0.1;

/**
 * Tries the table as a float first, if it has a position, and otherwise cuts it into the text. A
 * float leaves `yPt` and `previous` alone, so the text behind it goes on as if the table were not
 * there.
 */
export function fillTable(
  flow: Flow,
  state: FlowState,
  cursor: FlowCursor,
  table: Table,
  { isBesideFloats, ...room }: BlockRoom,
  memory: FlowMemory,
): FilledBlock {
  const { blockIndex } = cursor;
  const { context, scene } = flow;
  const source = sourceAt(flow, blockIndex);
  const { bandTranslationPt: originPt, lines } = flow.options;
  const { widthPt } = flow.bounds;
  const asked = { table, source, widthPt, scene, context, originPt, lines };
  const acquired = memory.tables.acquire(asked);
  // A table that was already cut stays in the text, so its later parts are not asked for a
  // position.
  const position = cursor.table ? undefined : placeInStory(table, context);
  const float = position && floatTable(flow, state, acquired, position, room);
  if (float) {
    state.beside = withFloats(state.beside, { floats: [float.float], drawingCollisions: [] });
    return { kind: "float", placed: { node: float.node, floats: [float.float] } };
  }
  // Beside waiting floats the table need not take any room. It may come back without rows, and the
  // floats then keep the page while it begins the next one.
  const mustTake = room.mustTake && !isBesideFloats;
  const left = { ...room, mustTake };
  const cut = cutInText(flow, state, acquired, left, cursor.table, memory);
  const { fragment, next } = cut;
  // No row had room. The cursor goes back as it came, so that no part without rows is placed.
  if (next && fragment.rows.length === 0) return { kind: "text", next: cursor };
  state.yPt += fragment.advancePt;
  // Spaces of paragraphs do not overlap across a table, so the next one starts without a neighbour
  // above.
  state.previous = undefined;
  const floats = floatsBeyond(fragment);
  state.beside = withFloats(state.beside, { floats, drawingCollisions: [] });
  return {
    kind: "text",
    placed: { node: fragment, floats },
    ...(next && { next: { blockIndex, table: next } }),
  };
}

function cutInText(
  { bounds, flowDomainId, scene }: Flow,
  state: FlowState,
  acquired: AcquiredTable,
  room: FlowRoom,
  cursor: TableCursor | undefined,
  memory: FlowMemory,
): TableCut {
  const { beside, yPt } = state;
  const exclusions = buildFloatWrapExclusions(beside.floats);
  // The lower end is fixed before the table moves down past floats. From 100 with 500 left it is
  // 600; if the table then starts at 160, the cut gets 440.
  const endPt = yPt + room.heightPt;
  const placeAt = (startYPt: number) => ({
    flowDomainId,
    origin: { xPt: bounds.xPt, yPt: startYPt },
  });
  // Each cut asks for the tables inside, so that none is made where not even a row could stand.
  const { flowBounds: start } = assembleFragment(acquired, [], [], placeAt(yPt));
  // An empty fragment shows where the table's upper edge would stand, without cutting any rows. If
  // the strip there at 100 is clear of floats from 160 on, the table moves down by 60.
  const downPt = clearOf({ ...start, heightPt: LEAST_ROW_PT }, bounds, exclusions) - start.yPt;
  const { cut, startYPt } = cutClearOfFloats(
    yPt + downPt,
    bounds,
    (topPt) => cutTable(acquired, { ...room, ...placeAt(topPt), heightPt: endPt - topPt }, cursor),
    () => exclusions,
    () => memory.mayTryAgain(scene),
  );
  // The caller adds the fragment's advance to `yPt`, so this has to be the place where the cut
  // really began.
  state.yPt = startYPt;
  return cut;
}

/** Undefined for one that no page can hold: it has to be cut, and stands in the text. */
function floatTable(
  flow: Flow,
  { yPt, beside }: FlowState,
  acquired: AcquiredTable,
  position: TablePosition,
  { freshHeightPt }: FlowRoom,
): ReturnType<typeof floatInStory> | undefined {
  const { bounds, flowDomainId, options, context } = flow;
  const room = { heightPt: freshHeightPt, freshHeightPt, mustTake: true };
  const place = { flowDomainId, origin: { ...bounds, yPt } };
  // Cut as if it had a fresh page to itself. If rows are still left over, the table is too high to
  // float.
  const { fragment, next } = cutTable(acquired, { ...room, ...place });
  if (next) return undefined;
  const frames = anchorFramesOf(flow);
  const { unplaced, cellPt } = options;
  const column = { ...bounds, yPt };
  const isEnclosed = context.containers.some(({ kind }) => kind !== "note");
  const text = { column, frames, unplaced, cellPt, isEnclosed };
  const float = floatInStory(acquired.table, position, fragment, text, beside);
  // Objects in the table may reach below its own edge, so the deeper of the two ends counts.
  const neededPt = Math.max(float.node.flowBounds.heightPt, objectsEndPt(float.node) - yPt);
  return fits(neededPt, freshHeightPt) ? float : undefined;
}
