// What is written beside the cells of a sheet: in text boxes, and on shapes.

import { type CellPoint, shownText } from "../chart/cell-points.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import type { WorkbookFile } from "./workbook-file.ts";

export function readTextBoxes({ file }: WorkbookFile, sheetPart: string): string[] {
  const part = file.relationshipsOf(sheetPart).firstPart("drawing");
  return part === undefined ? [] : textsIn(file.readXml(part));
}

/** Shapes may stand in groups. */
function textsIn(element: XmlElement): string[] {
  if (element.name !== "p:txBody") return element.children.flatMap(textsIn);
  const paragraphs = childrenOf(element, "a:p").map(({ children }) =>
    children.map((run) => (run.name === "a:br" ? "\n" : (child(run, "a:t")?.text ?? ""))).join(""),
  );
  const text = paragraphs.join("\n");
  return text.trim() === "" ? [] : [text.trim()];
}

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
  return withField(element, shownText(cell, date1904) ?? "");
}

function withField(element: XmlElement, text: string): XmlElement {
  const isText = element.name === "a:fld";
  const children = element.children.map((one) =>
    isText && one.name === "a:t" ? { ...one, text } : withField(one, text),
  );
  return { ...element, children };
}
