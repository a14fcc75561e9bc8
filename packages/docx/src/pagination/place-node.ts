/*
 * Adds a measured block to the page, moves the cursor past it and puts its floats into the scene,
 * which later blocks are measured against.
 */
import { type FlowRegistryDelta, withFloats } from "../anchors/float-registry.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import type { TablePlacement } from "../tables/table-measurement.ts";
import { numberLines } from "./line-numbers.ts";
import type { PageDraft } from "./page-draft.ts";
import { moveCursor } from "./page-regions.ts";

/** Puts a measured block onto the page, and its floats before what comes after it. */
export function placeNode(
  { input }: LayoutSession,
  page: PageDraft,
  node: BlockNode,
  extentPt: number,
  delta: FlowRegistryDelta = { floats: [], drawingCollisions: [] },
  placement?: TablePlacement,
): void {
  // Only paragraphs without a placement are numbered, so frames and tables don't use up line
  // numbers here.
  page.nodes.push({
    node: node.kind === "paragraph" && !placement ? numberLines(input, page, node) : node,
    floats: delta.floats,
    placement,
  });
  moveCursor(page, extentPt);
  page.scene = withFloats(page.scene, delta);
}
