// Charts that only name the cells of their data, as scripts write them: before such a
// chart is read, its markup gets the points that other files store beside the name.

import { child, type XmlElement } from "../xml/xml-element.ts";

export interface CellPoint {
  /** Undefined for an empty cell. */
  readonly text: string | undefined;
  readonly isNumeric: boolean;
  readonly formatCode: string;
}

/** The cells that a formula names, column by column; empty when it names none. */
export type CellReader = (formula: string) => readonly (readonly CellPoint[])[];

const references = new Set(["c:numRef", "c:strRef", "c:multiLvlStrRef"]);
const noAttributes: ReadonlyMap<string, string> = new Map();

export function withCellPoints(element: XmlElement, readCells: CellReader): XmlElement {
  if (references.has(element.name)) return filledReference(element, readCells);
  let isChanged = false;
  const children = element.children.map((before) => {
    const after = withCellPoints(before, readCells);
    isChanged ||= after !== before;
    return after;
  });
  return isChanged ? { ...element, children } : element;
}

function filledReference(reference: XmlElement, readCells: CellReader): XmlElement {
  const formula = child(reference, "c:f");
  const isFilled = reference.children.some(({ name }) => name.endsWith("Cache"));
  if (!formula || isFilled) return reference;
  const columns = readCells(formula.text);
  const points = columns.length === 1 ? columns[0]! : columns.flat();
  if (points.length === 0) return reference;
  const fill = (name: string, cache: XmlElement) => ({
    ...reference,
    name,
    children: [formula, cache],
  });
  if (reference.name === "c:multiLvlStrRef") {
    const levels = columns.toReversed().map((level) => node("c:lvl", pointNodes(level)));
    const count = node("c:ptCount", [], "", String(columns[0]!.length));
    return fill("c:multiLvlStrRef", node("c:multiLvlStrCache", [count, ...levels]));
  }
  // Some writers take every reference for one to numbers, whatever the cells hold.
  const isNumeric = points.every((point) => point.isNumeric || point.text === undefined);
  const count = node("c:ptCount", [], "", String(points.length));
  if (reference.name === "c:strRef" || !isNumeric)
    return fill("c:strRef", node("c:strCache", [count, ...pointNodes(points)]));
  const format = node(
    "c:formatCode",
    [],
    points.find(({ text }) => text !== undefined)?.formatCode,
  );
  return fill("c:numRef", node("c:numCache", [format, count, ...pointNodes(points)]));
}

function pointNodes(points: readonly CellPoint[]): XmlElement[] {
  return points.flatMap(({ text }, index) =>
    text === undefined
      ? []
      : [
          {
            ...node("c:pt", [node("c:v", [], text)]),
            attributes: new Map([["idx", String(index)]]),
          },
        ],
  );
}

function node(
  name: string,
  children: readonly XmlElement[],
  text = "",
  value?: string,
): XmlElement {
  const attributes = value === undefined ? noAttributes : new Map([["val", value]]);
  return { name, attributes, children, text };
}
