// Formulas as files hold them: with commas, in English, and with a prefix before functions
// that came after the format.

import { isSameSheet } from "@orvane/core/formulas/sheet-names";
import { markedName } from "./later-functions.ts";

/** Outside of texts, which may hold anything. */
export function outsideTexts(formula: string, change: (part: string) => string): string {
  return formula
    .split(/("(?:[^"]|"")*")/)
    .map((part, index) => (index % 2 === 0 ? change(part) : part))
    .join("");
}

/**
 * Takes the sign of equality away, the semicolons of countries with decimal commas, the sign
 * that newer programs show before a single cell, and spaces behind names of functions.
 */
export const writtenFormula = (text: string): string =>
  outsideTexts(text.trim().replace(/^=\s*/, ""), (part) =>
    (part.includes("{") ? part : part.replaceAll(";", ","))
      .replace(/@(?=[$a-z])/gi, "")
      .replace(/(?<![\w.$])([a-z]{2}[a-z\d.]*)\s+\(/gi, "$1("),
  );

/** Some write the name of the only sheet before its cells. */
export const withoutSheetName = (formula: string, sheetName: string): string =>
  outsideTexts(formula, (part) =>
    part.replace(
      /'([^']{1,99})'!|(?<![\p{L}\p{N}_])([\p{L}_][\p{L}\p{N}_]{0,40})!/gu,
      (all, ...names) => {
        const name = String(names[0] ?? names[1]);
        return isSameSheet(name, sheetName) || isSameSheet(name, "Sheet1") ? "" : all;
      },
    ),
  );

const outside =
  /\b(?:WEBSERVICE|IMAGE|STOCKHISTORY|INDIRECT|DDE|RTD|CALL|REGISTER(?:\.ID)?|IMPORT(?:DATA|FEED|HTML|RANGE|XML))\s*\(|[|[\]\\]/i;

/**
 * It asks other computers, files or programs once the sheet opens. What a model has read may
 * have told it to send something away like that. INDIRECT makes addresses of texts, and some
 * programs take those of other files and servers.
 */
export function reachesOutside(formula: string): boolean {
  let isOutside = false;
  // What counts is the formula as it will stand in the file.
  outsideTexts(storedFormula(formula), (part) => {
    isOutside ||= outside.test(part);
    return part;
  });
  return isOutside;
}

const called = /(?<![\w.])[A-Z][A-Z\d.]*(?=\()/gi;
const marks = /_xlfn\.(?:_xlws\.)?|_xlpm\./gi;

export function storedFormula(formula: string): string {
  const stored = outsideTexts(formula, (part) =>
    part.replace(marks, "").replace(called, (name) => markedName(name)),
  );
  const whole = /_xlfn\.(?:LET|LAMBDA)\(/.test(stored) ? withMarkedNames(stored) : stored;
  return whole.replace(/"(?:[^"]|"")*"/g, withShortTexts);
}

/** Formulas hold no longer texts, but may join several. */
const MOST_IN_TEXT = 255;

function withShortTexts(text: string): string {
  if (text.length <= MOST_IN_TEXT) return text;
  const parts = text.slice(1, -1).match(/(?:""|[^"]){1,250}/g) ?? [];
  return `(${parts.map((part) => `"${part}"`).join("&")})`;
}

/** The formula as people write it. */
export const readableFormula = (stored: string): string =>
  outsideTexts(stored, (part) => part.replace(marks, ""));

/** Errors are no words, though they hold letters. */
const word =
  /#N\/A|#DIV\/0!|#[A-Z]+[!?]|(?<![\w.$!':])([\p{L}_][\p{L}\p{N}_]*)(?![\w.!:])(\s*\()?/gu;
const noName = /^(?:true|false|[a-z]{1,3}\d+)$/i;
const namedFunction = /([\p{L}_][\p{L}\p{N}_]*)\s*,\s*_xlfn\.LAMBDA\(/gu;

/**
 * Names that hold within the formula are the only ones here, as the file itself has none. Some
 * are those of functions, too: in "LET(max,MAX(A:A),max)", the call of MAX stays as it is.
 */
function withMarkedNames(formula: string): string {
  const [values, functions] = [new Set<string>(), new Set<string>()];
  outsideTexts(formula, (part) => {
    for (const [, name, call] of part.matchAll(word))
      if (name !== undefined && !call && !noName.test(name)) values.add(name.toLowerCase());
    for (const [, name = ""] of part.matchAll(namedFunction)) functions.add(name.toLowerCase());
    return part;
  });
  return outsideTexts(formula, (part) =>
    part.replace(word, (found, name?: string, call?: string) => {
      const isOwn = (call ? functions : values).has(name?.toLowerCase() ?? "");
      return isOwn ? `_xlpm.${found}` : found;
    }),
  );
}
