// The lists of a web page, and what stands before their items.

import { entryOf } from "@orvane/core/entry-of";
import { formatNumber } from "@orvane/core/numerals/number-formats";
import { type MarkStyle, numberIn } from "./html-style.ts";

export interface PageList {
  /** As style sheets name it, or as the list itself does. */
  readonly kind: string;
  /** How many lists lie around this one. */
  readonly depth: number;
  count: number;
}

const numberFormats: Readonly<Record<string, string>> = {
  "1": "decimal",
  a: "lowerLetter",
  A: "upperLetter",
  i: "lowerRoman",
  I: "upperRoman",
  decimal: "decimal",
  "decimal-leading-zero": "decimalZero",
  "lower-alpha": "lowerLetter",
  "lower-latin": "lowerLetter",
  "upper-alpha": "upperLetter",
  "upper-latin": "upperLetter",
  "lower-roman": "lowerRoman",
  "upper-roman": "upperRoman",
};
const bullets: Readonly<Record<string, string>> = {
  disc: "\u2022",
  circle: "\u25e6",
  square: "\u25aa",
  none: "",
};
const usualBullets = ["disc", "circle", "square"];

export function beginList(name: string, style: MarkStyle, around: PageList | undefined): PageList {
  const depth = around ? around.depth + 1 : 0;
  const usual = name === "ol" ? "decimal" : usualBullets[Math.min(depth, 2)]!;
  return { kind: kindOf(style) ?? usual, depth, count: numberIn(style.attributes, "start") || 1 };
}

/** The label of the next item. It is empty where the page wants none. */
export function nextLabel(list: PageList | undefined, style: MarkStyle): string {
  const kind = kindOf(style) ?? list?.kind ?? "disc";
  const number = numberIn(style.attributes, "value") || (list?.count ?? 1);
  if (list) list.count = number + 1;
  const format = entryOf(numberFormats, kind);
  return format ? `${formatNumber(number, format)}.` : (entryOf(bullets, kind) ?? "");
}

function kindOf({ listStyle = "", attributes }: MarkStyle): string | undefined {
  const words = [...listStyle.split(/\s+/), attributes.get("type") ?? ""];
  return words.find((word) => entryOf(numberFormats, word) ?? entryOf(bullets, word) !== undefined);
}
