// The one way to fill a height with blocks. Tables cut their cells by it.

import type { Paragraph } from "@orvane/core/models/word-text";
import { fits } from "../flow/fit-lines.ts";
import type { FlowCursor, FlowPart, FlowRoom } from "../flow/flow-cursor.ts";
import { joinBoxes } from "../paragraph/joined-boxes.ts";
import type { LayoutEnvironment } from "../paragraph/paragraph-layout-request.ts";
import { isPassedOver } from "../prepare/anchor-carriers.ts";
import { type FrameGroup, groupFrameParagraphs } from "../prepare/frame-groups.ts";
import {
  earlyScene,
  type FloatHints,
  learnFloats,
  noFloatHints,
  type PlacedNode,
} from "./early-floats.ts";
import { fillFrame } from "./fill-frame.ts";
import { fillParagraph } from "./fill-paragraph.ts";
import { fillTable } from "./fill-table.ts";
import type { BlockRoom, FilledBlock, Flow, FlowMemory, FlowState } from "./story-flow.ts";
import { objectsEndPt } from "./story-objects.ts";

/**
 * Objects and text can push each other on for ever. After so many tries, the last result is
 * kept.
 */
const MOST_TRIES = 4;

/**
 * Lays out the same stretch from the same start up to four times. Each round begins with a new
 * state, and the hints carry what the round before has learnt about floats; the first round has
 * none.
 */
export function fillFlow(
  flow: Flow,
  environment: LayoutEnvironment,
  start: FlowCursor,
  room: FlowRoom,
  memory: FlowMemory,
): FlowPart {
  let hints = noFloatHints;
  for (let tries = 1; ; tries += 1) {
    const { nodes, ...part } = fillOnce(flow, environment, hints, start, room, memory);
    const learnt = tries < MOST_TRIES ? learnFloats(hints, nodes) : undefined;
    // On the fourth try nothing is learnt any more, so the result stands. The memory is asked
    // last, when there is a reason to repeat, and its refusal keeps the present result although
    // floats would still want room.
    if (!learnt || !memory.mayTryAgain(flow.scene))
      return { ...part, blocks: joinBoxes(nodes.map(({ node }) => node)) };
    hints = learnt;
  }
}

interface FilledOnce extends Omit<FlowPart, "blocks"> {
  readonly nodes: readonly PlacedNode[];
}

function fillOnce(
  flow: Flow,
  environment: LayoutEnvironment,
  hints: FloatHints,
  start: FlowCursor,
  room: FlowRoom,
  memory: FlowMemory,
): FilledOnce {
  const { blocks, bounds } = flow;
  const { deferredAnchorIds } = hints;
  // Made anew for each round, since filling a block moves `yPt` down and adds to `beside`. Early
  // floats are in `beside` from the start, so that text above their anchor already avoids them.
  const state: FlowState = {
    yPt: bounds.yPt,
    beside: earlyScene(hints),
    deferredAnchorIds,
    environment,
  };
  const frames = framesOf(flow);
  // The first `settledCount` entries are final. Those behind them are floats that still wait for
  // text to follow.
  const nodes: PlacedNode[] = [];
  // Floats stand on the page of the text behind them.
  let settledCount = 0;
  let firstFloat: FlowCursor | undefined;
  const part = (next?: FlowCursor): FilledOnce => ({
    nodes,
    heightPt: Math.max(0, state.yPt - bounds.yPt),
    next,
  });
  // Ends the part before the floats that wait. With three settled nodes, floats from blocks 5 and
  // 6 and no room for block 7, `nodes` shrinks to three and the next part begins at block 5.
  const goOnWith = (cursor: FlowCursor): FilledOnce => {
    // Those that leave no room for any text have the page to themselves.
    if (room.mustTake && settledCount === 0) return part(cursor);
    nodes.length = settledCount;
    return part(firstFloat ?? cursor);
  };
  for (let blockIndex = start.blockIndex; blockIndex < blocks.length; blockIndex += 1) {
    // The first block alone can go on in its middle. Later ones start at their beginning.
    const cursor = blockIndex === start.blockIndex ? start : { blockIndex };
    const left: BlockRoom = {
      heightPt: room.heightPt - (state.yPt - bounds.yPt),
      freshHeightPt: room.freshHeightPt,
      mustTake: room.mustTake && settledCount === 0,
      isBesideFloats: nodes.length > settledCount,
    };
    const filled = fillBlock(flow, state, cursor, left, frames, memory);
    if (!filled) continue;
    const { placed } = filled;
    if (filled.kind === "float") {
      firstFloat ??= cursor;
      const { node, floats } = filled.placed;
      const isDeferred = floats.some((float) => deferredAnchorIds.has(float.occurrenceId));
      // A float is measured from the top of the flow against the whole room, not against what is
      // left below the text.
      const hasRoom = !isDeferred && fits(objectsEndPt(node) - bounds.yPt, room.heightPt);
      if (!hasRoom && !left.mustTake) return goOnWith(cursor);
      nodes.push(filled.placed);
      continue;
    }
    // Text settles the floats before it too, because they are already counted in `nodes.length`.
    if (placed) {
      nodes.push(placed);
      settledCount = nodes.length;
      firstFloat = undefined;
    }
    // If something was placed, the rest of the block opens the next part. If not, the waiting
    // floats move on with it.
    if (filled.next) return placed ? part(filled.next) : goOnWith(filled.next);
  }
  return part();
}

type Frames = ReadonlyMap<Paragraph, FrameGroup>;

/** Undefined for a block that nobody sees. */
function fillBlock(
  flow: Flow,
  state: FlowState,
  cursor: FlowCursor,
  room: BlockRoom,
  frames: Frames | undefined,
  memory: FlowMemory,
): FilledBlock | undefined {
  const { blockIndex } = cursor;
  const block = flow.blocks[blockIndex];
  if (block?.type === "table") return fillTable(flow, state, cursor, block, room, memory);
  if (block?.type !== "paragraph" || isPassedOver(flow.blocks, blockIndex)) return undefined;
  const frame = frames?.get(block);
  // A frame that can't be held falls through and is filled as an ordinary paragraph.
  const framed = frame && fillFrame(flow, state, frame, cursor, block, memory);
  if (framed) return { kind: "float", placed: framed };
  return fillParagraph(flow, state, cursor, block, room, memory);
}

/** A cell is no place for frames. */
function framesOf({ blocks, options }: Flow): Frames | undefined {
  return options.cell ? undefined : groupFrameParagraphs(blocks);
}
