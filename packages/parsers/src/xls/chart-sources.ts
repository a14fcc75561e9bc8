// Where the points of a series come from: cells of the workbook, or what the chart remembers.

import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import type { ChartSurroundings } from "./chart-looks.ts";
import { literalMarkup, pointsKey, type StoredPoints } from "./chart-points.ts";
import { type ChartNode, chartType, nodesOf } from "./chart-records.ts";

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
  readonly points: StoredPoints;
}

type ReferenceName = "c:numRef" | "c:strRef";

export function referenceMarkup(
  { node }: ListedSeries,
  kind: number,
  name: ReferenceName,
  { nameCells }: ChartSurroundings,
): XmlElement | undefined {
  const source = nodesOf(node, chartType.source).find(
    ({ record: { data } }) => data[0] === kind && data[1] === IS_REFERENCE,
  );
  const cells = source && nameCells(source.record.data.subarray(SOURCE_HEADER_BYTES));
  return cells === undefined ? undefined : element(name, {}, [element("c:f", {}, cells)]);
}

/** An element of the name `tag` with the points; nothing where there are none. */
export function pointsMarkup(
  tag: string,
  series: ListedSeries,
  kind: number,
  name: ReferenceName,
  surroundings: SeriesSurroundings,
): XmlElement | undefined {
  const reference = referenceMarkup(series, kind, name, surroundings);
  if (reference) return element(tag, {}, [reference]);
  const kept = surroundings.points.get(pointsKey(kind, series.index));
  const literal = name === "c:numRef" ? "c:numLit" : "c:strLit";
  return kept && element(tag, {}, [literalMarkup(literal, kept)]);
}
