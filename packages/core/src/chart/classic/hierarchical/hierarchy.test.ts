/*
 * Tests how rows of paths become weighed branches, which of their nodes get a label, and how an
 * area is divided among weights. Most cases go through `layout`, which builds a chart around the
 * given fields and hands on the branches and labels of a tree that could be laid out. The test of
 * the limits calls `checkHierarchyLayout` itself, since there the refusal is the result. The last
 * test gives `squarify` nodes made by hand, so it depends on no tree.
 */
import { describe, expect, test } from "vitest";
import type { ChartModel, HierarchyRow } from "../../chart-model.ts";
import { squarify } from "../hierarchical/treemap.ts";
import { testChart, testSeries } from "../test-chart.fixture.ts";
import { checkHierarchyLayout } from "./hierarchy.ts";

/**
 * The blank in the third path makes no node, so Tea is a leaf that weighs 9. The negative value
 * counts for nothing, which leaves its node at weight 0 and out of the tree.
 */
const rows: HierarchyRow[] = [
  { path: ["Food", "Sweet", "Cake"], value: 2 },
  { path: ["Food", "Sweet", "Pie"], value: 3 },
  { path: ["Drinks", "Tea", ""], value: 9 },
  { path: ["Drinks", "Nothing"], value: -4 },
];

/**
 * Throws on a refusal, so that the tests get the type that has branches and labels.
 */
function layout(fields: Partial<ChartModel>) {
  const result = checkHierarchyLayout(testChart({ series: [testSeries([])], ...fields }));
  if (result.kind !== "ok") throw new Error(result.kind);
  return result;
}

test("branches weigh what hangs from them, and the heaviest comes first", () => {
  const { branches } = layout({ chartType: "treemap", chartexTreemap: { rows } });
  expect(branches.map(({ name, weight }) => [name, weight])).toEqual([
    ["Drinks", 9],
    ["Food", 5],
  ]);
  expect(branches[0]?.children.map(({ name }) => name)).toEqual(["Tea"]);
});

describe("labels name", () => {
  // Sorted, because the labels come in the order in which the tree is walked.
  const names = (fields: Partial<ChartModel>) =>
    [...layout(fields).labels.values()].map(({ text }) => text).sort();
  const shown = [testSeries([], { seriesDataLabels: { showCatName: true } })];
  test.each<[string, Partial<ChartModel>, string[]]>([
    ["the outer branches", { chartexTreemap: { rows } }, ["Drinks", "Food"]],
    [
      "all branches on banners",
      { chartexTreemap: { rows, parentLabelLayout: "banner" } },
      ["Drinks", "Food", "Sweet"],
    ],
    ["none when there are to be none", { chartexTreemap: { rows, parentLabelLayout: "none" } }, []],
    [
      "everything in a sunburst that asks for it",
      { chartType: "sunburst", chartexSunburst: { rows }, series: shown },
      ["Cake", "Drinks", "Food", "Pie", "Sweet", "Tea"],
    ],
  ])("%s", (_name, fields, expected) => {
    // `fields` comes last, so that the sunburst case can replace the chart type.
    expect(names({ chartType: "treemap", ...fields })).toEqual(expected);
  });
});

test("a tree with too many nodes or levels is not laid out", () => {
  // Two names in each of 5001 paths count as 10002 nodes, though the "a" is shared. The single
  // path of `deep` breaks the limit on levels.
  const many = Array.from({ length: 5001 }, (_, at) => ({ path: ["a", String(at)], value: 1 }));
  const deep = [{ path: many.map(({ path }) => path[1]!), value: 1 }];
  for (const rows of [many, deep]) {
    const chart = testChart({ chartType: "treemap", chartexTreemap: { rows } });
    expect(checkHierarchyLayout(chart).kind).toBe("too-large");
  }
  expect(checkHierarchyLayout(testChart()).kind).toBe("not-hierarchy");
});

test("rectangles are as large as their nodes weigh, and no slivers", () => {
  // The weights add up to 24 and the area is 240,000, hence 10,000 for each unit of weight.
  const nodes = [6, 6, 4, 3, 2, 2, 1].map((weight, index) => ({
    name: "",
    index,
    place: index,
    depth: 1,
    weight,
    children: [],
  }));
  for (const [{ weight }, { w, h }] of squarify(nodes, { x: 0, y: 0, w: 600, h: 400 })) {
    expect(w * h).toBeCloseTo(weight * 10_000, 6);
    expect(Math.max(w / h, h / w)).toBeLessThan(3);
  }
});
