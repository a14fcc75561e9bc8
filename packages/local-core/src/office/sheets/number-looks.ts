// How columns show their numbers: with as many decimals as they have, and money as its
// language writes it.

import { builtInFormat } from "@orvane/core/excel-number-format/built-in-formats";
import { getOrMake } from "@orvane/core/get-or-make";
import type { ValueKind } from "./cell-values.ts";

/** A format's code, or the number of one that every program has and shows in its language. */
export type NumberLook = string | number;

const PLAIN = 0;
const DATE_LOOK = 14;
const MOMENT_LOOK = 22;
/** Goes on after 24 hours, as hours of work add up to more than a day. */
const timeLook = "[h]:mm";

export const codeOf = (look: NumberLook): string =>
  typeof look === "number" ? builtInFormat(look) : look;

export interface LookedAt {
  readonly kind: ValueKind | undefined;
  readonly numbers: readonly number[];
  /** As many decimals are shown as were written, zeros included. */
  readonly decimals?: number;
  readonly currency: string | undefined;
  readonly language: string;
}

const MOST_DECIMALS = 4;
/** Programs write longer numbers as "1.2E+11" unless they are told otherwise. */
const LONG_NUMBER = 1e11;

/** So little is left where numbers should have cancelled each other out. */
const ROUNDING_REST = 1e-9;

/** Small numbers keep two of their digits, however many zeros stand before these. */
function decimalsOf(numbers: readonly number[], most = MOST_DECIMALS): number {
  return numbers.reduce((decimals, number) => {
    const text = String(Number(number.toPrecision(12)));
    const plain =
      text.includes("e-") && Math.abs(number) > ROUNDING_REST
        ? number.toFixed(15).replace(/0+$/, "")
        : text;
    const [, tenths = ""] = /\.(\d+)$/.exec(plain) ?? [];
    const zeros = Math.abs(number) < 1 ? (/^0*/.exec(tenths)?.[0].length ?? 0) : 0;
    return Math.max(decimals, Math.min(Math.max(most, zeros + 2), tenths.length));
  }, 0);
}

const withDecimals = (code: string, count: number) =>
  count === 0 ? code : `${code}.${"0".repeat(count)}`;

export function lookOf(looked: LookedAt): NumberLook {
  const { kind, numbers, currency, language } = looked;
  const decimals = Math.max(decimalsOf(numbers), Math.min(MOST_DECIMALS, looked.decimals ?? 0));
  switch (kind) {
    case "date":
      return numbers.every(Number.isInteger) ? DATE_LOOK : MOMENT_LOOK;
    case "time":
      return numbers.every(isOfMinutes) ? timeLook : `${timeLook}:ss`;
    case "percent":
      return `${withDecimals(
        "0",
        decimalsOf(
          numbers.map((number) => number * 100),
          2,
        ),
      )}%`;
    case "money":
      return moneyCode(currency, language);
    case "number": {
      const areYears = numbers.length > 0 && numbers.every((number) => isYear(number));
      return withDecimals(areYears ? "0" : "#,##0", decimals);
    }
    case undefined:
      if (decimals > 0) return withDecimals("#,##0", decimals);
      return numbers.some((number) => Math.abs(number) >= LONG_NUMBER) ? "0" : PLAIN;
  }
}

export interface Price {
  readonly number: number;
  /** Others are reckoned, and have more digits than anybody needs. */
  readonly isWritten: boolean;
}

/** A litre may cost 1.749, and a letter 0.000015. Longer prices are what a division left. */
function decimalsOfPrice({ number, isWritten }: Price): number {
  if (isWritten && decimalsOf([number], 12) <= MOST_DECIMALS) return decimalsOf([number]);
  return Math.abs(number) < 0.1 ? decimalsOf([Number(number.toPrecision(3))]) : 0;
}

/** The look with as many decimals as most of the prices need; undefined where it has them. */
export function lookOfPrices(usual: NumberLook, prices: readonly Price[]): NumberLook | undefined {
  const needs = prices.map(decimalsOfPrice).sort((one, other) => one - other);
  const needed = needs[Math.floor(needs.length / 2)] ?? 0;
  const digits = /#,##0(?:\.(0+))?/;
  const [, shown = ""] = digits.exec(codeOf(usual)) ?? [];
  return needed <= shown.length
    ? undefined
    : codeOf(usual).replace(digits, withDecimals("#,##0", needed));
}

/** Parts of a day are hardly ever exact. */
const isOfMinutes = (days: number) => Math.abs(days * 1440 - Math.round(days * 1440)) < 1e-3;

const isYear = (number: number) => Number.isInteger(number) && number >= 1900 && number <= 2100;

/** It takes long to ask how a language writes its prices. */
const moneyCodes = new Map<string, string>();

function moneyCode(currency: string | undefined, language: string): string {
  if (currency === undefined) return "#,##0.00";
  const make = () => readMoneyCode(currency, language);
  return getOrMake(moneyCodes, `${currency} ${language}`, make);
}

function readMoneyCode(currency: string, language: string): string {
  const parts = new Intl.NumberFormat(language, {
    style: "currency",
    currency,
    currencyDisplay: "narrowSymbol",
  }).formatToParts(1);
  const sign = parts.find(({ type }) => type === "currency")?.value ?? currency;
  const isFirst = parts[0]?.type === "currency" || parts[1]?.type === "currency";
  const space = parts.some(({ type, value }) => type === "literal" && /\s/.test(value)) ? " " : "";
  const digits = withDecimals(
    "#,##0",
    parts.find(({ type }) => type === "fraction")?.value.length ?? 0,
  );
  return isFirst ? `"${sign}${space}"${digits}` : `${digits}"${space}${sign}"`;
}
