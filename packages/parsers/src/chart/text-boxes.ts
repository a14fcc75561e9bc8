// Text boxes that an author drew on a chart. They lie in a part of their own, and their
// places are fractions of the chart.

import type { ChartTextBox, TextStyle } from "@orvane/core/chart/look-model";
import { emuAttribute } from "../drawing/measures.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import type { ChartScope } from "./chart-scope.ts";
import { readRichRuns } from "./chart-text.ts";
import { readNumber } from "./chart-values.ts";

export function readTextBoxes(scope: ChartScope): ChartTextBox[] {
  const { file, relationships, root } = scope;
  const part = relationships.partOf(attribute(child(root, "c:userShapes"), "r:id"));
  if (part === undefined) return [];
  return childrenOf(file.readXml(part), "cdr:relSizeAnchor").flatMap((anchor) => {
    const body = child(child(anchor, "cdr:sp"), "cdr:txBody");
    const box = body && readTextBox(anchor, body, scope);
    return box?.paragraphs.some(({ runs }) => runs.length > 0) ? [box] : [];
  });
}

function readTextBox(anchor: XmlElement, body: XmlElement, scope: ChartScope): ChartTextBox {
  const place = (corner: string, axis: string) =>
    readNumber(child(child(anchor, corner), axis)?.text) ?? 0;
  const [x, y] = [place("cdr:from", "cdr:x"), place("cdr:from", "cdr:y")];
  const frame = child(body, "a:bodyPr");
  const anchorSide = attribute(frame, "anchor");
  const look: TextStyle = {
    fontSizeHpt: 1100,
    color: scope.colors.text,
    fontFace: scope.text.fontFace,
  };
  return {
    x,
    y,
    w: place("cdr:to", "cdr:x") - x,
    h: place("cdr:to", "cdr:y") - y,
    lIns: emuAttribute(frame, "lIns"),
    rIns: emuAttribute(frame, "rIns"),
    tIns: emuAttribute(frame, "tIns"),
    bIns: emuAttribute(frame, "bIns"),
    wrap: attribute(frame, "wrap") === "none" ? "none" : "square",
    verticalAnchor: anchorSide === "ctr" || anchorSide === "b" ? anchorSide : "t",
    paragraphs: childrenOf(body, "a:p").map((paragraph) => {
      const align = attribute(child(paragraph, "a:pPr"), "algn");
      return {
        align: align === "ctr" || align === "r" ? align : "l",
        runs: readRichRuns({ ...body, children: [paragraph] }, look, scope.context),
      };
    }),
  };
}
