// A value and a format code in, the text to paint out. Nothing here throws: a
// code that makes no sense still gives some text, and "#" stands for a value
// that no section takes.

import { numberSeparators } from "../number-symbols/separators.ts";
import { resolveRegionalFormat } from "../regional-format.ts";
import { compileFormat } from "./compiled-format.ts";
import { formatDate } from "./date-section.ts";
import {
  asFormatted,
  type FormattedText,
  joinFormattedText,
  type TextFill,
} from "./formatted-text.ts";
import { generalCellText, generalText, isGeneralCode } from "./general-section.ts";
import { currencyText, unitAt } from "./lexer.ts";
import { formatNumberSection } from "./number-section.ts";
import { pickFormatSection } from "./section-choice.ts";

/** Charts and cells show a number without a format each in their own way. */
type GeneralRule = (value: number, decimal: string) => string;

export function formatNumberWithCode(
  value: number,
  code: string | undefined,
  date1904 = false,
  locale = resolveRegionalFormat(),
  inGeneral: GeneralRule = generalText,
): FormattedText {
  if (code === undefined || isGeneralCode(code)) {
    return asFormatted(inGeneral(value, numberSeparators(locale).decimal));
  }
  const choice = pickFormatSection(value, code);
  if (choice === null) return asFormatted(inGeneral(value, numberSeparators(locale).decimal));
  if (choice === "none") return asFormatted("#");

  const { program, divisor = 1 } = compileFormat(code).candidates[choice.index] ?? {};
  if (!program || program.kind === "empty") return asFormatted("");
  const divided = value / divisor;
  const shown = choice.useMagnitude ? Math.abs(divided) : divided;

  if (program.kind === "date") {
    return asFormatted(formatDate(shown, program.date, date1904, locale));
  }
  const separators = numberSeparators(locale);
  if (program.kind === "general") {
    const { prefix, suffix, percent } = program.general;
    const scaled = percent ? shown * 100 : shown;
    const sign = scaled < 0 ? "-" : "";
    const text = inGeneral(Math.abs(scaled), separators.decimal);
    return asFormatted(sign + prefix + (program.numerals?.count(text) ?? text) + suffix);
  }
  if (!Number.isFinite(shown)) return asFormatted("#");
  const digits = formatNumberSection(Math.abs(shown), program.number, separators);
  return shown < 0 ? joinFormattedText(["-", digits]) : digits;
}

const inCell: GeneralRule = (value, decimal) => generalCellText(value, decimal) ?? "";

/** Sums leave digits behind that no cell shows: 1.2649999999999997 is 1.265, and so 1.27. */
const withoutRests = (value: number) =>
  Number.isInteger(value) ? value : Number(value.toPrecision(15));

/** A number as a cell shows it that has room for it. */
export const formatCellNumber = (
  value: number,
  code: string | undefined,
  date1904?: boolean,
  locale?: string,
): FormattedText => formatNumberWithCode(withoutRests(value), code, date1904, locale, inCell);

export function formatNumberText(...args: Parameters<typeof formatNumberWithCode>): string {
  return formatNumberWithCode(...args).text;
}

export function formatGeneralNumber(value: number, locale = resolveRegionalFormat()): string {
  return generalText(value, numberSeparators(locale).decimal);
}

const decimalNumber =
  /^(?:[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?|0x[\da-f]+|0o[0-7]+|0b[01]+)$/i;

function readNumber(text: string): number | undefined {
  const trimmed = text.trim();
  const value = decimalNumber.test(trimmed) ? Number(trimmed) : Number.NaN;
  return Number.isFinite(value) ? value : undefined;
}

/** Some values arrive as text, such as the categories of a chart. */
export function formatTextValueWithCode(
  text: string,
  code: string | undefined,
  date1904 = false,
  numeric = false,
  locale = resolveRegionalFormat(),
): FormattedText {
  if (!code) {
    return asFormatted(localizeNumericText(text, numeric, locale));
  }
  const value = readNumber(text);
  return value === undefined
    ? asFormatted(text)
    : formatNumberWithCode(value, code, date1904, locale);
}

export function formatTextValue(...args: Parameters<typeof formatTextValueWithCode>): string {
  return formatTextValueWithCode(...args).text;
}

/** A numeric text with the decimal sign of the language. */
export function localizeNumericText(
  text: string,
  numeric: boolean,
  locale = resolveRegionalFormat(),
): string {
  if (!numeric || readNumber(text) === undefined) return text;
  return text.replace(".", numberSeparators(locale).decimal);
}

export interface FormattedCellText {
  readonly text: string;
  readonly fill?: TextFill;
  readonly color?: string;
}

/** A text that stands in a cell: `"Mr. "@` puts words before it, `;;;` hides it. */
export function formatCellText(text: string, code: string): FormattedCellText {
  const { text: section, textColor: color, candidates } = compileFormat(code);
  if (section === undefined) {
    // A single section without a place for anything says the same of everything.
    const [only, ...others] = candidates;
    const shape = only?.program.kind === "number" ? only.program.number.shape : undefined;
    return { text: others.length === 0 && shape?.kind === "text" ? shape.text.text : text };
  }
  let shown = "";
  let fill: TextFill | undefined;
  for (let at = 0; at < section.length; ) {
    const unit = unitAt(section, at);
    at = unit.end;
    if (unit.kind === "char" && unit.text === "@") shown += text;
    else if (unit.kind === "space") shown += " ";
    else if (unit.kind === "bracket") shown += currencyText(unit.text);
    else if (unit.kind === "fill") fill = { at: shown.length, text: unit.text };
    else shown += unit.text;
  }
  return { text: shown, ...(fill && { fill }), ...(color && { color }) };
}
