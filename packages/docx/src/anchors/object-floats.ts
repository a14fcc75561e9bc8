// The objects of a paragraph that text of the page flows around, and those that a table's
// cells hold but do not enclose: a letterhead's logo often hangs in a table.

import type { BlockNode, ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { TableNode } from "../tables/table-node.ts";
import type { RectPt } from "../text/rects.ts";
import type { AnchorCollision } from "./anchor-records.ts";
import type { FlowRegistryDelta, ShapeFloat } from "./float-registry.ts";

/**
 * Turns the wrap areas of laid-out paragraphs into floats that a flow can add to its scene.
 * paragraphFloats does so for one paragraph; floatsBeyond runs it on the paragraphs in a table and
 * keeps the floats that stick out. Neither changes the layout it reads.
 */
const noFloats: FlowRegistryDelta = { floats: [], drawingCollisions: [] };

export function paragraphFloats(layout: ParagraphNode): FlowRegistryDelta {
  const collisions: readonly AnchorCollision[] = layout.anchorCollisions;
  if (collisions.length === 0) return noFloats;
  const byOccurrence = new Map(collisions.map((one) => [one.occurrenceId, one]));
  const floats = layout.exclusions.flatMap((exclusion): ShapeFloat[] => {
    // An exclusion counts only together with the collision of the same occurrence, which supplies
    // the object's own bounds and ownership.
    const own = byOccurrence.get(exclusion.anchorOccurrenceId ?? "");
    if (!own) return [];
    const { bounds, horizontalOwnership, verticalOwnership } = own;
    return [
      {
        kind: "shape",
        occurrenceId: own.occurrenceId,
        bounds,
        exclusionBounds: exclusion.bounds,
        exclusion,
        horizontalOwnership,
        verticalOwnership,
      },
    ];
  });
  // Collisions without an exclusion are passed on too, so this list can be longer than the floats.
  return { floats, drawingCollisions: collisions };
}

/** Text inside the table has made room for them already. */
export function floatsBeyond(table: TableNode): readonly ShapeFloat[] {
  const found: ShapeFloat[] = [];
  const collect = (block: BlockNode) => {
    if (block.kind === "paragraph") {
      if (block.drawings.length === 0) return;
      for (const float of paragraphFloats(block).floats)
        if (float.kind === "shape" && !encloses(table.flowBounds, float.bounds)) found.push(float);
      return;
    }
    // Tables within cells are searched as well, but still measured against the outermost table.
    // Cells with vertical text or a clip are left out with all they hold.
    for (const { cells } of block.rows)
      for (const { blocks, verticalText, clipBounds } of cells)
        if (!verticalText && !clipBounds) for (const { layout } of blocks) collect(layout);
  };
  collect(table);
  return found;
}

function encloses(outer: RectPt, inner: RectPt): boolean {
  // One point of overhang is tolerated on each side: in a table that ends at 300, an object
  // reaching 300.8 is still enclosed, one reaching 302 is not.
  return (
    inner.xPt >= outer.xPt - 1 &&
    inner.yPt >= outer.yPt - 1 &&
    inner.xPt + inner.widthPt <= outer.xPt + outer.widthPt + 1 &&
    inner.yPt + inner.heightPt <= outer.yPt + outer.heightPt + 1
  );
}
