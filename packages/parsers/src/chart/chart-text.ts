// Texts of a chart and how they look. Markup says only what differs from the text around
// it; records say all of it.

import type { RichRun, TextStyle } from "@orvane/core/chart/look-model";
import { opaqueHex, readColor } from "../drawing/colours.ts";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { fractionAttribute } from "../drawing/measures.ts";
import { resolveTypeface } from "../drawing/theme.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  descendant,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";

/** The look of all letters in a `c:txPr` or its like, which holds an empty paragraph for them. */
export function textProperties(body: XmlElement | undefined): XmlElement | undefined {
  return descendant(body, "a:p", "a:pPr", "a:defRPr");
}

/** Reads an `a:rPr` or `a:defRPr`; `base` serves for what it leaves open. */
export function readTextStyle(
  properties: XmlElement | undefined,
  base: TextStyle,
  context: DrawingContext,
): TextStyle {
  if (!properties) return base;
  const typeface = attribute(child(properties, "a:latin"), "typeface");
  const color = readColor(child(properties, "a:solidFill"), context);
  return {
    fontSizeHpt: numberAttribute(properties, "sz") ?? base.fontSizeHpt,
    fontFace: resolveTypeface(context.theme, typeface) ?? base.fontFace,
    bold: booleanAttribute(properties, "b") ?? base.bold,
    italic: booleanAttribute(properties, "i") ?? base.italic,
    color: color ? opaqueHex(color) : base.color,
    baseline: fractionAttribute(properties, "baseline") ?? base.baseline,
  };
}

/** Paragraphs and breaks become line feeds. `fieldText` knows what the fields of labels show. */
export function readRichRuns(
  body: XmlElement | undefined,
  base: TextStyle,
  context: DrawingContext,
  fieldText: (field: XmlElement) => string | undefined = () => undefined,
): RichRun[] {
  const runs: RichRun[] = [];
  for (const [index, paragraph] of childrenOf(body, "a:p").entries()) {
    const style = readTextStyle(descendant(paragraph, "a:pPr", "a:defRPr"), base, context);
    if (index > 0) runs.push({ ...style, text: "\n" });
    for (const element of paragraph.children) {
      const own = () => readTextStyle(child(element, "a:rPr"), style, context);
      const text = child(element, "a:t")?.text ?? "";
      if (element.name === "a:br") runs.push({ ...own(), text: "\n" });
      if (element.name === "a:r") runs.push({ ...own(), text });
      if (element.name === "a:fld") runs.push({ ...own(), text: fieldText(element) ?? text });
    }
  }
  return runs.filter(({ text }) => text !== "");
}

export function plainTextOf(runs: readonly RichRun[]): string {
  return runs.map(({ text }) => text).join("");
}

/** How all the runs look, if they look alike. Line feeds look like anything. */
export function commonStyle(runs: readonly RichRun[]): TextStyle | undefined {
  const [first, ...others] = runs.filter(({ text }) => text !== "\n");
  if (!first) return {};
  const { text: _text, ...style } = first;
  const isAlike = others.every(
    (run) =>
      run.fontSizeHpt === style.fontSizeHpt &&
      run.fontFace === style.fontFace &&
      run.bold === style.bold &&
      run.italic === style.italic &&
      run.color === style.color &&
      run.baseline === style.baseline,
  );
  return isAlike ? style : undefined;
}
