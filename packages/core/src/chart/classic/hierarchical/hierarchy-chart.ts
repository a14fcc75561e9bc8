// What sunbursts and treemaps share: a colour for each branch at the root, which is also
// what their legend lists. What grows from a branch has its colour too, unless the author
// gave it one of its own.

import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { paintOverBudgetNotice } from "../chart-notice.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { type LabelBlock, measureLabel } from "../labels/label-block.ts";
import { pointOverride } from "../point-overrides.ts";
import { paintRadialChart } from "../radial/radial-chart.ts";
import { paletteColor } from "../styles/series-colors.ts";
import { checkHierarchyLayout, type HierarchyNode } from "./hierarchy.ts";

export interface HierarchyPlot {
  readonly rect: Rect;
  readonly branches: readonly HierarchyNode[];
  /** The label of a node that has one, no wider than there is room. */
  readonly labelOf: (node: HierarchyNode, maxWidth: number) => LabelBlock | undefined;
  /** Fills what was traced in the colour of the node. */
  readonly fill: (node: HierarchyNode) => void;
}

const TEXT_PT = 9;
const BORDER_PT = 1;

export function paintHierarchyChart(
  painting: ChartPainting,
  paintTree: (plot: HierarchyPlot) => void,
): void {
  const { context, chart, rect, scale } = painting;
  const layout = checkHierarchyLayout(chart);
  if (layout.kind === "too-large") paintOverBudgetNotice(context, chart, rect);
  if (layout.kind !== "ok") return;
  const { branches, labels } = layout;
  const named = branches.toSorted((one, other) => one.index - other.index);
  const colors = colorsOfNodes(chart, branches);
  const framed: ChartModel = {
    ...chart,
    chartType: "pie",
    categories: named.map(({ name }) => name),
    categoriesNumeric: false,
    series: [
      {
        values: named.map(({ weight }) => weight),
        dataPointColors: named.map((branch) => colors.get(branch) ?? null),
      },
    ],
  };
  const style = { fontSize: TEXT_PT * scale, color: "#ffffff" };
  paintRadialChart({ ...painting, chart: framed }, (plot) => {
    context.save();
    context.strokeStyle = "#ffffff";
    context.lineWidth = BORDER_PT * scale;
    paintTree({
      rect: plot.rect,
      branches,
      labelOf: (node, maxWidth) => {
        const label = labels.get(node);
        return label && measureLabel(painting, label, style, maxWidth);
      },
      fill: (node) => {
        context.fillStyle = colorToCss(colors.get(node) ?? paletteColor(0));
        context.fill();
        context.stroke();
      },
    });
    context.restore();
  });
}

function colorsOfNodes(
  { series: [series], chartexSunburst, chartexTreemap }: ChartModel,
  branches: readonly HierarchyNode[],
): Map<HierarchyNode, string> {
  const automatic = (chartexSunburst ?? chartexTreemap)?.branchColors;
  const colors = new Map<HierarchyNode, string>();
  const open = branches.map((node) => ({
    node,
    above: automatic?.[node.place] ?? paletteColor(node.place),
  }));
  for (let next = open.pop(); next; next = open.pop()) {
    const { node, above } = next;
    const color = pointOverride(series?.dataPointOverrides, node.index)?.color ?? above;
    colors.set(node, color);
    for (const child of node.children) open.push({ node: child, above: color });
  }
  return colors;
}
