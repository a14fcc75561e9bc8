// "General" shows a number as it comes; a section may put text around it.

import { expandExponent, roundDecimalText, toFixedHalfUp } from "./decimal-text.ts";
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

/**
 * A cell without a format shows a number like this: all of it where `room` characters hold
 * it, else rounded, else as a power of ten. The answer is undefined where not even that
 * fits.
 */
export function generalCellText(value: number, decimal: string, room = 11): string | undefined {
  const sign = value < 0 ? "-" : "";
  const magnitude = Math.abs(value);
  const shown = (text: string) => sign + text.replace(".", decimal);
  const exact = expandExponent(String(magnitude));
  if (exact.length <= room) return shown(exact);
  const wholeLength = Math.trunc(magnitude).toString().length;
  if (magnitude >= 1e-4 && magnitude < 1e11 && wholeLength <= room) {
    const rounded = roundDecimalText(exact, Math.max(0, room - wholeLength - 1));
    const short = rounded.includes(".") ? rounded.replace(/\.?0+$/, "") : rounded;
    if (short.length <= room && /[1-9]/.test(short)) return shown(short);
  }
  const exponentLength = 4;
  const decimals = Math.min(5, room - exponentLength - 2);
  if (room < exponentLength + 1) return undefined;
  const [mantissa = "", power = ""] = magnitude.toExponential(Math.max(0, decimals)).split("e");
  const digits = mantissa.includes(".") ? mantissa.replace(/\.?0+$/, "") : mantissa;
  return shown(`${digits}E${power.charAt(0)}${power.slice(1).padStart(2, "0")}`);
}

export function generalText(value: number, decimal: string): string {
  const shortest = String(value);
  if (Number.isInteger(value) || !Number.isFinite(value)) return shortest.replace(".", decimal);
  // Six decimals would leave little or nothing of so small a number.
  if (Math.abs(value) < 1e-4) return generalCellText(value, decimal) ?? shortest;
  const point = shortest.indexOf(".");
  // Up to six decimals the shortest text is already the answer.
  const text =
    shortest.length - point <= 7 && !shortest.includes("e")
      ? shortest
      : toFixedHalfUp(value, 6).replace(/\.?0+$/, "");
  return text.replace(".", decimal);
}
