// The tree behind sunbursts and treemaps. Each row of their data is a way from the root to
// a leaf; a branch weighs as much as its leaves together.

import { getOrMake } from "../../../get-or-make.ts";
import type { ChartModel, HierarchyRow } from "../../chart-model.ts";
import { ELEMENT_BUDGET } from "../element-count.ts";
import {
  type PointLabel,
  type PointLabelDefaults,
  resolvePointLabel,
} from "../labels/point-label.ts";

export interface HierarchyNode {
  readonly name: string;
  /**
   * The node's number in the order in which the data names them, from 0. Styles and labels
   * go by it.
   */
  readonly index: number;
  /** Its place among its siblings, from 0, which those without a value have too. */
  readonly place: number;
  /** 1 for the branches at the root. */
  readonly depth: number;
  readonly weight: number;
  /** The heaviest first. */
  readonly children: readonly HierarchyNode[];
}

export type HierarchyLayout =
  | {
      readonly kind: "ok";
      readonly branches: readonly HierarchyNode[];
      readonly labels: ReadonlyMap<HierarchyNode, PointLabel>;
    }
  | { readonly kind: "too-large" | "not-hierarchy" };

/** Far more than anybody could tell apart. Each one calls the next, to lay it out and paint it. */
const MOST_LEVELS = 200;

export function checkHierarchyLayout(chart: ChartModel): HierarchyLayout {
  const isSunburst = chart.chartType === "sunburst" && chart.chartexSunburst !== undefined;
  const isTreemap = chart.chartType === "treemap" && chart.chartexTreemap !== undefined;
  const rows = (isSunburst ? chart.chartexSunburst : isTreemap ? chart.chartexTreemap : undefined)
    ?.rows;
  if (!rows) return { kind: "not-hierarchy" };
  const nodeCount = rows.reduce((sum, { path }) => sum + path.length, 0);
  const isDeep = rows.some(({ path }) => path.length > MOST_LEVELS);
  if (nodeCount > ELEMENT_BUDGET || isDeep) return { kind: "too-large" };

  const branches = buildBranches(rows);
  const labels = new Map<HierarchyNode, PointLabel>();
  const open = [...branches];
  for (let node = open.pop(); node; node = open.pop()) {
    open.push(...node.children);
    const defaults = isSunburst ? { visible: false } : treemapDefaults(chart, node);
    if (!defaults) continue;
    const { index, name, weight } = node;
    const label = resolvePointLabel(chart, chart.series[0], index, name, weight, defaults);
    if (label) labels.set(node, label);
  }
  return { kind: "ok", branches, labels };
}

/** Nothing for names that would lie on those of the branch around them. */
function treemapDefaults(
  { chartexTreemap }: ChartModel,
  { children, depth }: HierarchyNode,
): PointLabelDefaults | undefined {
  if (children.length === 0) return { visible: false };
  const { parentLabelLayout = "overlapping" } = chartexTreemap ?? {};
  if (parentLabelLayout === "overlapping" && depth > 1) return undefined;
  return { visible: parentLabelLayout !== "none", showCatName: true };
}

interface OpenNode {
  readonly name: string;
  readonly index: number;
  value: number;
  readonly children: Map<string, OpenNode>;
}

function buildBranches(rows: readonly HierarchyRow[]): HierarchyNode[] {
  const root: OpenNode = { name: "", index: -1, value: 0, children: new Map() };
  let count = 0;
  for (const { path, value } of rows) {
    let node = root;
    for (const name of path) {
      // Shorter ways end with blanks.
      if (name === "") continue;
      const make = () => ({ name, index: count++, value: 0, children: new Map() });
      node = getOrMake(node.children, name, make);
    }
    if (node !== root && value !== null && value > 0) node.value += value;
  }
  return closeNodes(root, 1);
}

function closeNodes({ children }: OpenNode, depth: number): HierarchyNode[] {
  const nodes = [...children.values()].map((open, place): HierarchyNode => {
    const below = closeNodes(open, depth + 1);
    const weight = below.reduce((sum, child) => sum + child.weight, open.value);
    return { name: open.name, index: open.index, place, depth, weight, children: below };
  });
  return nodes
    .filter(({ weight }) => weight > 0)
    .sort((one, other) => other.weight - one.weight || one.index - other.index);
}
