// A sunburst has a ring for each level of its tree. A node spans the same angle as all
// that hangs from it.

import type { ChartPainting, ChartSurface } from "../chart-painting.ts";
import { type LabelBlock, paintLabel } from "../labels/label-block.ts";
import { chartAngle, type Ring, traceSlice } from "../radial/slices.ts";
import type { HierarchyNode } from "./hierarchy.ts";
import { paintHierarchyChart } from "./hierarchy-chart.ts";

/** Radians; what is narrower cannot be seen. */
const NARROWEST = 1e-4;

export function paintSunburstChart(painting: ChartPainting): void {
  const { context } = painting;
  paintHierarchyChart(painting, (plot) => {
    const { x, y, w, h } = plot.rect;
    const [cx, cy] = [x + w / 2, y + h / 2];
    const width = Math.min(w, h) / 2 / (levelsOf(plot.branches) + 0.5);
    const paintNodes = (nodes: readonly HierarchyNode[], start: number, sweep: number) => {
      const whole = nodes.reduce((sum, { weight }) => sum + weight, 0);
      let angle = start;
      for (const node of nodes) {
        const own = (node.weight / whole) * sweep;
        if (own > NARROWEST) {
          const holeRadius = (node.depth - 0.5) * width;
          const ring = { cx, cy, holeRadius, radius: holeRadius + width };
          traceSlice(context, ring, angle, angle + own);
          plot.fill(node);
          const block = plot.labelOf(node, Number.POSITIVE_INFINITY);
          if (block) paintOnRing(painting, block, ring, angle + own / 2, own);
          // Leaves above the last level weigh more than what hangs from them.
          const below = node.children.reduce((sum, { weight }) => sum + weight, 0);
          paintNodes(node.children, angle, (below / node.weight) * own);
        }
        angle += own;
      }
    };
    paintNodes(plot.branches, chartAngle(), 2 * Math.PI);
  });
}

function levelsOf(nodes: readonly HierarchyNode[]): number {
  return nodes.reduce((most, { children }) => Math.max(most, 1 + levelsOf(children)), 0);
}

/** Along the ring if it fits there, else across it, else not at all. */
function paintOnRing(
  { context, scale }: ChartSurface,
  block: LabelBlock,
  { cx, cy, radius, holeRadius }: Ring,
  angle: number,
  sweep: number,
): void {
  const middle = (radius + holeRadius) / 2;
  const across = radius - holeRadius;
  const chordAt = (distance: number) => 2 * distance * Math.sin(Math.min(Math.PI, sweep) / 2);
  const { width, height } = block;
  const isAlong = width < chordAt(middle) && height < across;
  if (!isAlong && !(width < across && height < chordAt(holeRadius))) return;
  // Texts are never upside down.
  const turned = angle + (isAlong ? Math.PI / 2 : 0);
  const upright = Math.cos(turned) < 0 ? turned + Math.PI : turned;
  context.save();
  context.translate(cx + middle * Math.cos(angle), cy + middle * Math.sin(angle));
  context.rotate(upright);
  const box = { x: -width / 2, y: -height / 2, w: width, h: height };
  paintLabel({ context, scale, rotation: 0 }, block, box);
  context.restore();
}
