import type { LayoutSession } from "../layout/layout-session.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import type { FlowRegistryDelta } from "../tables/float-registry.ts";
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
  page.nodes.push({
    node: node.kind === "paragraph" && !placement ? numberLines(input, page, node) : node,
    floats: delta.floats,
    ...(placement && { placement }),
  });
  moveCursor(page, extentPt);
  if (delta.floats.length === 0 && delta.drawingCollisions.length === 0) return;
  const { scene } = page;
  page.scene = {
    ...scene,
    floats: replaced(scene.floats, delta.floats),
    drawingCollisions: replaced(scene.drawingCollisions, delta.drawingCollisions),
  };
}

/** Objects that were known before their line came are the same objects still. */
function replaced<T extends { readonly occurrenceId: string }>(
  known: readonly T[],
  added: readonly T[],
): readonly T[] {
  const ids = new Set(added.map(({ occurrenceId }) => occurrenceId));
  return [...known.filter(({ occurrenceId }) => !ids.has(occurrenceId)), ...added];
}
