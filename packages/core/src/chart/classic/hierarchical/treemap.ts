// A treemap shares a rectangle out among the nodes of its tree, each as large as it
// weighs and as square as can be.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartPainting, ChartSurface } from "../chart-painting.ts";
import { type LabelBlock, paintLabel } from "../labels/label-block.ts";
import { traceRect } from "../styles/area-fill.ts";
import type { HierarchyNode } from "./hierarchy.ts";
import { paintHierarchyChart } from "./hierarchy-chart.ts";

/** Points between a label and the edges of its rectangle. */
const PADDING = 4;

/**
 * Walks the tree from the root, dividing each box among the children of its node. Leaves are
 * filled on the way, branches only where they have a banner, and names wait until all boxes are
 * painted.
 */
export function paintTreemapChart(painting: ChartPainting): void {
  const { context, chart, scale } = painting;
  const isBanner = chart.chartexTreemap?.parentLabelLayout === "banner";
  const gap = PADDING * scale;
  paintHierarchyChart(painting, (plot) => {
    // Held back because boxes painted later would cover the name of a branch that they lie in.
    const names: (() => void)[] = [];
    const paintNodes = (nodes: readonly HierarchyNode[], area: Rect) => {
      for (const [node, box] of squarify(nodes, area)) {
        const isParent = node.children.length > 0;
        // A box narrower than its padding would otherwise give a negative width.
        const block = plot.labelOf(node, Math.max(1, box.w - 2 * gap));
        const isFitting = block && block.width + gap <= box.w && block.height + gap <= box.h;
        // Height taken from the top of a branch for its name. Where the name does not fit it is 0,
        // and the children get the whole box.
        const banner = isBanner && isParent && isFitting ? block.height + gap : 0;
        // A branch without a banner needs no fill: its children share out the whole box, even if
        // the branch has a value of its own.
        if (!isParent || banner > 0) {
          traceRect(context, box);
          plot.fill(node);
        }
        // Names of branches lie on their leaves, so those have theirs at the bottom.
        if (isFitting) {
          names.push(() => paintInCorner(painting, block, box, isParent, gap));
        }
        const inner = { ...box, y: box.y + banner, h: box.h - banner };
        // A leaf has no children, so `squarify` returns nothing and the walk ends there.
        paintNodes(node.children, inner);
      }
    };
    paintNodes(plot.branches, plot.rect);
    for (const paintName of names) paintName();
  });
}

function paintInCorner(
  { context, scale }: ChartSurface,
  block: LabelBlock,
  box: Rect,
  isAtTop: boolean,
  gap: number,
): void {
  // Half the gap lies above and half below the text, which centres it in a banner of `block.height
  // + gap`.
  const { width: w, height: h } = block;
  const y = isAtTop ? box.y + gap / 2 : box.y + box.h - h - gap / 2;
  paintLabel({ context, scale, rotation: 0 }, block, { x: box.x + gap, y, w, h });
}

/** `nodes` come with the heaviest first. */
export function squarify(
  nodes: readonly HierarchyNode[],
  area: Rect,
): (readonly [HierarchyNode, Rect])[] {
  const placed: (readonly [HierarchyNode, Rect])[] = [];
  // What is still to be placed. It shrinks together with `rest`, so the area for a unit of weight
  // stays the same from row to row.
  let weight = nodes.reduce((sum, node) => sum + node.weight, 0);
  let rest = area;
  for (let start = 0; start < nodes.length; ) {
    // A row runs along the shorter side, which keeps its rectangles from getting long.
    const side = Math.min(rest.w, rest.h);
    const unit = (rest.w * rest.h) / weight;
    // A row takes in nodes as long as that makes its worst rectangle squarer.
    let end = start + 1;
    let sum = nodes[start]!.weight;
    // The worst ratio of sides in a row. Only the heaviest and the lightest node can have it,
    // which is why the nodes must come sorted.
    const worst = (first: number, last: number, total: number) => {
      const thickness = (total * unit) / side;
      return Math.max((first * unit) / thickness ** 2, thickness ** 2 / (last * unit));
    };
    const first = sum;
    // With weights 6, 6, 4, 3, 2, 2, 1 in 600 by 400, one node gives 2.67, two give 1.5 and three
    // would give 4. The first row thus ends after two, each 300 by 200.
    while (
      end < nodes.length &&
      worst(first, nodes[end]!.weight, sum + nodes[end]!.weight) <=
        worst(first, nodes[end - 1]!.weight, sum)
    ) {
      sum += nodes[end++]!.weight;
    }
    const isColumn = rest.w >= rest.h;
    const share = sum / weight;
    let offset = 0;
    for (const node of nodes.slice(start, end)) {
      const part = node.weight / sum;
      const box = isColumn
        ? { x: rest.x, y: rest.y + offset * rest.h, w: rest.w * share, h: rest.h * part }
        : { x: rest.x + offset * rest.w, y: rest.y, w: rest.w * part, h: rest.h * share };
      placed.push([node, box]);
      offset += part;
    }
    rest = isColumn
      ? { ...rest, x: rest.x + rest.w * share, w: rest.w * (1 - share) }
      : { ...rest, y: rest.y + rest.h * share, h: rest.h * (1 - share) };
    // Only now, since `share` and `rest` need the weight from before this row.
    weight -= sum;
    start = end;
  }
  return placed;
}
