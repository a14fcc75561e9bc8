// What text boxes and other shapes of a sheet show of its cells.

import { type CellPoint, pointName } from "../chart/cell-points.ts";
import { attribute, type XmlElement } from "../xml/xml-element.ts";

/** Shapes may show what stands in a cell, and keep a copy that may be old. */
export function withLinkedTexts(
  element: XmlElement,
  readCell: (range: string) => CellPoint | undefined,
  date1904: boolean,
): XmlElement {
  const link = element.name === "p:sp" ? attribute(element, "textlink") : undefined;
  const cell = link ? readCell(link) : undefined;
  if (!cell) {
    const inner = element.children.map((one) => withLinkedTexts(one, readCell, date1904));
    return { ...element, children: inner };
  }
  return withField(element, pointName(cell, date1904) ?? "");
}

function withField(element: XmlElement, text: string): XmlElement {
  const isText = element.name === "a:fld";
  const children = element.children.map((one) =>
    isText && one.name === "a:t" ? { ...one, text } : withField(one, text),
  );
  return { ...element, children };
}
