// "General" shows a number as it comes; a section may put text around it.

import { toFixedHalfUp } from "./decimal-text.ts";
import { currencyText, unitAt } from "./lexer.ts";

export interface GeneralSection {
  readonly prefix: string;
  readonly suffix: string;
  readonly percent: boolean;
}

export function isGeneralCode(code: string | undefined): boolean {
  return code === undefined || code === "" || code.trim().toLowerCase() === "general";
}

const literals = new Set("$+-()/:!^&'~{}<>=");

export function parseGeneralSection(body: string): GeneralSection | null {
  let prefix: string | undefined;
  let text = "";
  let percent = false;
  for (let at = 0; at < body.length; ) {
    const unit = unitAt(body, at);
    if (unit.kind === "char" && body.slice(at, at + 7).toLowerCase() === "general") {
      if (prefix !== undefined) return null;
      prefix = text;
      text = "";
      at += 7;
      continue;
    }
    switch (unit.kind) {
      case "quoted":
      case "escape":
        text += unit.text;
        break;
      case "space":
        text += " ";
        break;
      case "fill":
        break;
      case "bracket":
        if (!unit.closed) return null;
        text += currencyText(unit.text);
        break;
      case "char":
        if (unit.text === "%") percent = true;
        else if (!literals.has(unit.text) && !/\s/.test(unit.text)) return null;
        text += unit.text;
    }
    at = unit.end;
  }
  return prefix === undefined ? null : { prefix, suffix: text, percent };
}

export function generalText(value: number, decimal: string): string {
  const shortest = String(value);
  if (Number.isInteger(value) || !Number.isFinite(value)) return shortest.replace(".", decimal);
  const point = shortest.indexOf(".");
  // Up to six decimals the shortest text is already the answer.
  const text =
    shortest.length - point <= 7 && !shortest.includes("e")
      ? shortest
      : toFixedHalfUp(value, 6).replace(/\.?0+$/, "");
  return text.replace(".", decimal);
}
