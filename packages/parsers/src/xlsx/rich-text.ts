// Texts of cells, and the fonts in which they and the cells are written.

import { definedOnly } from "@orvane/core/defined-only";
import { cjkLanguageOfCharset } from "@orvane/core/fonts/cjk-language";
import type { CellFont, RichText } from "@orvane/core/models/workbook";
import {
  attribute,
  booleanAttribute,
  child,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { CellColors } from "./cell-colors.ts";

/** A part with a font of its own is not marked as its cell is, nor raised. */
const unmarked = {
  bold: false,
  italic: false,
  underline: false,
  hasTwoUnderlines: false,
  strike: false,
  vertAlign: "baseline",
} as const;

/**
 * What a cell can hold. A small file that was made to harm has a text of many megabytes, and
 * thousands of cells that show it.
 */
const MOST_LETTERS = 32_767;

/** The text of a cell, with a sign where the rest of a longer one is left out. */
export function cellText(text: string): string {
  if (text.length <= MOST_LETTERS) return text;
  return `${text.slice(0, MOST_LETTERS - 1).replace(/[\ud800-\udbff]$/, "")}…`;
}

export function readRichText(item: XmlElement, colors: CellColors): RichText {
  const texts = item.children.filter(({ name }) => name === "x:t" || name === "x:r");
  const runs = texts.flatMap((element) => {
    if (element.name === "x:t") return { text: unescaped(element.text) };
    const text = unescaped(child(element, "x:t")?.text ?? "");
    // Any number of them fits into a text, and each cell that shows it goes through all.
    if (text === "") return [];
    const properties = child(element, "x:rPr");
    return {
      text,
      ...(properties && { font: { ...unmarked, ...readFont(properties, colors) } }),
    };
  });
  const whole = runs.map((run) => run.text).join("");
  const text = cellText(whole);
  if (text !== whole) return { text };
  return runs.some((run) => "font" in run) ? { text, runs } : { text };
}

/** What XML cannot hold is written as "_x000D_". */
export function unescaped(text: string): string {
  return text.replace(/_x([0-9a-f]{4})_/gi, (_, code) =>
    String.fromCharCode(Number.parseInt(code, 16)),
  );
}

/** Only what the element says. */
export function readFont(element: XmlElement, colors: CellColors): Partial<CellFont> {
  const isOn = (name: string) => {
    const found = child(element, name);
    return found && (booleanAttribute(found, "val") ?? true);
  };
  const underline = child(element, "x:u");
  const kind = attribute(underline, "val");
  const name = child(element, "x:name") ?? child(element, "x:rFont");
  const size = numberAttribute(child(element, "x:sz"), "val");
  const color = child(element, "x:color");
  const place = attribute(child(element, "x:vertAlign"), "val");
  return definedOnly({
    bold: isOn("x:b"),
    italic: isOn("x:i"),
    strike: isOn("x:strike"),
    underline: underline && kind !== "none",
    hasTwoUnderlines: kind?.startsWith("double") || undefined,
    size,
    name: attribute(name, "val"),
    cjkLanguage: cjkLanguageOfCharset(numberAttribute(child(element, "x:charset"), "val")),
    color: color && colors.read(color),
    vertAlign:
      place === "superscript" || place === "subscript" || place === "baseline" ? place : undefined,
  });
}
