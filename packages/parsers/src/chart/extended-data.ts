// The data of the newer charts stand apart from their series, as lists of texts and of
// numbers; categories may have several levels, the innermost first.

import type { ChartModel, HierarchyRow } from "@orvane/core/chart/chart-model";
import type { ChartSeries } from "@orvane/core/chart/series-model";
import { getOrMake } from "@orvane/core/get-or-make";
import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { readNumber, textValue } from "./chart-values.ts";
import { readExtendedCode } from "./number-formats.ts";
import { listByPlace } from "./stored-points.ts";

export interface ExtendedData {
  /**
   * The names of the categories, level by level. There is at least one level, which may be
   * empty.
   */
  readonly levels: readonly [innermost: readonly string[], ...outer: (readonly string[])[]];
  readonly values: readonly (number | null)[];
  readonly formatCode?: string;
}

const MOST_LEVELS = 16;

export function readExtendedData(
  root: XmlElement,
  series: XmlElement,
  limit: number,
): ExtendedData {
  const id = textValue(series, "cx:dataId");
  const data = childrenOf(child(root, "cx:chartData"), "cx:data").find(
    (candidate) => attribute(candidate, "id") === id,
  );
  const names = data?.children.find((list) => attribute(list, "type") === "cat");
  const numbers = childrenOf(data, "cx:numDim").find((list) => list !== names);
  const [innermost = [], ...outer] = childrenOf(names, "cx:lvl")
    .slice(0, MOST_LEVELS)
    .map((level) => readLevel(level, limit));
  const values = child(numbers, "cx:lvl");
  return {
    levels: [innermost, ...outer],
    values: readLevel(values, limit).map((text) => readNumber(text) ?? null),
    formatCode: readExtendedCode(values),
  };
}

function readLevel(level: XmlElement | undefined, limit: number): string[] {
  const count = numberAttribute(level, "ptCount");
  return listByPlace(childrenOf(level, "cx:pt"), (point) => point.text, count, limit);
}

/** A group's name may stand at its first row only; branches may end before the last level. */
export function hierarchyRows({ levels, values }: ExtendedData): HierarchyRow[] {
  const fromRoot = levels.toReversed();
  let above: readonly string[] = [];
  return values.map((value, row) => {
    const own = fromRoot.map((level) => level[row] ?? "");
    const depth = own.findLastIndex((name) => name !== "") + 1;
    // A new group has nothing of the one before it.
    const first = own.findIndex((name, level) => name !== "" && name !== above[level]);
    const path = own
      .slice(0, depth)
      .map((name, level) => name || (first < 0 || level < first ? (above[level] ?? "") : ""));
    above = path;
    return { path, value };
  });
}

/** The values of each category, in the order in which the categories first appear. */
function valuesByCategory({ levels: [names], values }: ExtendedData): Map<string, number[]> {
  const groups = new Map<string, number[]>();
  for (const [row, value] of values.entries()) {
    if (value === null) continue;
    getOrMake(groups, names[row] ?? "", () => []).push(value);
  }
  return groups;
}

/**
 * Adds up the values of each category, for charts whose columns stand for categories and
 * not for rows.
 */
export function sumsByCategory(data: ExtendedData): ExtendedData {
  const groups = valuesByCategory(data);
  const named = data.values.map((_, row) => data.levels[0][row] ?? "");
  const names = [...new Set(named)].filter((name) => name !== "" || groups.has(name));
  return {
    ...data,
    levels: [names],
    values: names.map((name) => groups.get(name)?.reduce((sum, value) => sum + value, 0) ?? null),
  };
}

const noValues: readonly number[] = [];

type BoxSeries = NonNullable<ChartModel["chartexBox"]>["series"][number];
export type BoxLook = Omit<BoxSeries, "name" | "color" | "valuesByCategory">;

export function boxData(
  series: readonly {
    readonly look: BoxLook;
    readonly data: ExtendedData;
    readonly series: Pick<ChartSeries, "name" | "color">;
  }[],
): NonNullable<ChartModel["chartexBox"]> {
  const groups = series.map(({ data }) => valuesByCategory(data));
  const categories = [...new Set(groups.flatMap((group) => [...group.keys()]))];
  return {
    categories,
    series: series.map(({ series: { name, color }, look }, index) => ({
      ...look,
      name,
      color,
      valuesByCategory: categories.map((category) => groups[index]?.get(category) ?? noValues),
    })),
  };
}
