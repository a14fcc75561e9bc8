// Where the points of a series come from: cells of the workbook, or what the chart remembers.

import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import type { ChartSurroundings } from "./chart-looks.ts";
import { literalMarkup, pointsKey, type StoredPoints } from "./chart-points.ts";
import { type ChartNode, chartType, nodesOf, numberAt } from "./chart-records.ts";

/** What a source is for. */
export const sourceOf = { name: 0, values: 1, categories: 2, sizes: 3 } as const;
const IS_REFERENCE = 2;
const SOURCE_HEADER_BYTES = 8;

export interface ListedSeries {
  readonly node: ChartNode;
  /** The place among all series of the chart. */
  readonly index: number;
}

export interface SeriesSurroundings extends ChartSurroundings {
  /** The texts of the chart. Those of labels say how these look. */
  readonly textBoxes: readonly ChartNode[];
  readonly points: StoredPoints;
}

/** Cells that hold texts are taken for such, whatever the reference is called. */
export function referenceMarkup(
  series: ListedSeries,
  kind: number,
  name: "c:numRef" | "c:strRef",
  { nameCells }: ChartSurroundings,
): XmlElement | undefined {
  const source = sourceNode(series, kind);
  const isReference = source?.record.data[1] === IS_REFERENCE;
  const cells = isReference
    ? nameCells(source.record.data.subarray(SOURCE_HEADER_BYTES))
    : undefined;
  return cells === undefined ? undefined : element(name, {}, [element("c:f", {}, cells)]);
}

function sourceNode({ node }: ListedSeries, kind: number): ChartNode | undefined {
  return nodesOf(node, chartType.source).find(({ record }) => record.data[0] === kind);
}

/** An element of the name `tag` with the points; nothing where there are none. */
export function pointsMarkup(
  tag: string,
  series: ListedSeries,
  kind: number,
  surroundings: SeriesSurroundings,
): XmlElement | undefined {
  const reference = referenceMarkup(series, kind, "c:numRef", surroundings);
  if (reference) return element(tag, {}, [reference]);
  const kept = surroundings.points.get(pointsKey(kind, series.index));
  const format = surroundings.formatOf(numberAt(sourceNode(series, kind), 4));
  return kept && element(tag, {}, [literalMarkup(kept, format)]);
}
