// What is written beside the cells of a sheet: in text boxes, and on shapes.

import { child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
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
