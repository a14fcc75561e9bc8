// What stood in the cells of a chart when it was saved, for those that can't be asked: cells
// of other workbooks, and names that would have to be calculated.

import { getOrMake } from "@orvane/core/get-or-make";
import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ChartNode, chartType, numberAt, valuesOf } from "./chart-records.ts";
import { recordType } from "./xls-records.ts";
import { readText, type TextEdition } from "./xls-text.ts";

interface PointList {
  readonly points: XmlElement[];
  /** None of them is a text. */
  isNumeric: boolean;
}

/** By what they are for and their series. */
export type StoredPoints = ReadonlyMap<string, PointList>;

export const pointsKey = (kind: number, series: number) => `${kind} ${series}`;

/** They stand beside the chart, as cells do: a row for each point, a column for each series. */
export function readStoredPoints(nodes: readonly ChartNode[], edition: TextEdition): StoredPoints {
  const lists = new Map<string, PointList>();
  let kind = 0;
  for (const node of nodes) {
    const { type } = node.record;
    if (type === chartType.storedKind) kind = numberAt(node, 0);
    const isNumber = type === recordType.number;
    const reader = isNumber || type === recordType.label ? valuesOf(node) : undefined;
    if (!reader) continue;
    const [idx, series] = [reader.u16(), reader.u16()];
    reader.skip(2);
    const text = isNumber ? String(reader.float()) : readText(reader, edition, 2).text;
    const point = element("c:pt", { idx }, [element("c:v", {}, text)]);
    const key = pointsKey(kind, series);
    const list = getOrMake(lists, key, () => ({ points: [], isNumeric: true }));
    list.points.push(point);
    list.isNumeric &&= isNumber;
  }
  return lists;
}

export function literalMarkup({ points, isNumeric }: PointList, formatCode: string): XmlElement {
  return element(isNumeric ? "c:numLit" : "c:strLit", {}, [
    isNumeric ? element("c:formatCode", {}, formatCode) : undefined,
    valueElement("c:ptCount", points.length),
    ...points,
  ]);
}
