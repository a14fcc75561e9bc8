// Numbers, dates and links that somebody wrote as text: "1,200", "12%", "19,99 €" and
// "2026-01-15" are to be sorted and reckoned with.

import { dateToSerial } from "@orvane/core/excel-number-format/date-serials";
import { numberSeparators } from "@orvane/core/number-symbols/separators";

export type ValueKind = "number" | "percent" | "money" | "date" | "time";

export interface ReadValue {
  readonly kind: ValueKind;
  readonly number: number;
  /** The currency, as in "EUR". */
  readonly currency?: string;
  /** How many digits stand after the decimal sign, as in "1,250.00". */
  readonly decimals?: number;
}

const currencySigns: Readonly<Record<string, string>> = {
  "€": "EUR",
  $: "USD",
  "£": "GBP",
  "¥": "JPY",
  "₹": "INR",
  "₩": "KRW",
  "₽": "RUB",
  "₺": "TRY",
  "₴": "UAH",
  "₪": "ILS",
  "₫": "VND",
  "฿": "THB",
  "₱": "PHP",
  "₦": "NGN",
  US$: "USD",
  R$: "BRL",
  CA$: "CAD",
  A$: "AUD",
  kr: "SEK",
  zł: "PLN",
  円: "JPY",
  元: "CNY",
  원: "KRW",
  บาท: "THB",
  HK$: "HKD",
  NT$: "TWD",
  S$: "SGD",
  MX$: "MXN",
};

const currencies: ReadonlySet<string> = new Set(Intl.supportedValuesOf("currency"));

/** Reads what people write before or after a price. It is undefined for other words. */
export function currencyOf(sign: string, language: string): string | undefined {
  const name = sign.trim().replace("￥", "¥");
  // The yuan and the yen have the same sign.
  if (name === "¥" && /^zh\b/i.test(language)) return "CNY";
  if (Object.hasOwn(currencySigns, name)) return currencySigns[name];
  return currencies.has(name) ? name : undefined;
}

/** It can be read in two ways, and whoever wrote it is told how to write it instead. */
export interface UnclearValue {
  readonly kind: "unclear";
  readonly advice: string;
}

export interface NumberHabits {
  /** The sign between a whole number and its tenths. */
  readonly decimal: string;
  /** Months by their names and short names, in small letters. */
  readonly months: ReadonlyMap<string, number>;
  readonly language: string;
}

export const numberHabits = (language: string): NumberHabits => ({
  decimal: numberSeparators(language).decimal,
  months: new Map([...monthNames("en"), ...monthNames(language)]),
  language,
});

/** The names as they stand within a date, which some languages write in another case. */
function monthNames(language: string): readonly (readonly [string, number])[] {
  return (["long", "short"] as const).flatMap((month) => {
    const format = new Intl.DateTimeFormat(language, { month, day: "numeric", timeZone: "UTC" });
    return Array.from({ length: 12 }, (_, index) => {
      const parts = format.formatToParts(Date.UTC(2026, index, 1));
      const name = parts.find(({ type }) => type === "month")?.value ?? "";
      return [name.toLowerCase().replace(/\.$/, ""), index + 1] as const;
    });
  });
}

/** Undefined for what is a text and nothing else. */
export function readValue(
  text: string,
  habits: NumberHabits,
): ReadValue | UnclearValue | undefined {
  const words = withPlainDigits(text.trim());
  if (words.length > 40 || !/\d/.test(words)) return undefined;
  return readTime(words) ?? readDate(words, habits) ?? readAmount(words, habits);
}

/** Arabic and Persian have their own, and Japanese and Chinese have wide ones. */
const withPlainDigits = (text: string) =>
  text
    .replace(/[０-９][０-９，．％]*/g, (digits) => digits.normalize("NFKC"))
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) & 0xf))
    .replace(/(?<=\d)[٫٬](?=\d)/g, (sign) => (sign === "٫" ? "." : ","));

function readTime(words: string): ReadValue | undefined {
  const [, hours, minutes, seconds = 0, half] =
    /^(\d{1,3}):([0-5]\d)(?::([0-5]\d))?(?: ?([ap])\.?m\.?)?$/i.exec(words) ?? [];
  if (hours === undefined || (half && Number(hours) > 12)) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  const number = (hour * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400;
  return { kind: "time", number };
}

/** The year first, as in "2026-01-15T10:30" and "2026/1/15". */
const yearFirst = /^(\d{4})([-/.])(\d\d?)\2(\d\d?)(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:\.\d+)?)?Z?)?$/;
const yearLast = /^(\d\d?)([./])(\d\d?)\2(\d{4})$/;
const LAST_MONTH = 12;
/** These read "Jan 15, 2026", "15 January 2026", "3. März 2026" and "3 de marzo de 2026". */
const monthBefore = /^([\p{L}\p{M}]{3,12})\.? (\d\d?)(?:st|nd|rd|th)?, (\d{4})$/u;
const monthAfter =
  /^(\d\d?)(?:\.|º|st|nd|rd|th)? (?:de )?([\p{L}\p{M}]{3,12})\.?,? (?:de )?(\d{4})$/u;

/** The year first, in digits. */
function withoutMonthName(text: string, months: NumberHabits["months"]): string {
  const [, first, day, year] = monthBefore.exec(text) ?? [];
  const [, otherDay, second, otherYear] = monthAfter.exec(text) ?? [];
  const month = months.get((first ?? second ?? "").toLowerCase());
  return month === undefined ? text : `${year ?? otherYear}/${month}/${day ?? otherDay}`;
}

/** The years of the Buddhist calendar, which Thai people write, are so many more. */
const BUDDHIST_YEARS = 543;

function readDate(text: string, habits: NumberHabits): ReadValue | UnclearValue | undefined {
  const { months, language } = habits;
  const words = withoutMonthName(text, months).replace(
    /^(\d{4})(?:[年년] ?|\. )(\d\d?)(?:[月월] ?|\. )(\d\d?)[日일.]?$/,
    "$1/$2/$3",
  );
  const [, year, , month, day, ...time] = yearFirst.exec(words) ?? [];
  const [, first, sign, second, lastYear] = yearLast.exec(words) ?? [];
  // Some begin with the month, as in 1/15/2026. Before points stands the day.
  const isMonthFirst = sign === "/" && Number(second) > LAST_MONTH;
  const isEither = sign === "/" && !isMonthFirst && Number(first) <= LAST_MONTH;
  if (isEither && Number(first) !== Number(second))
    return { kind: "unclear", advice: 'write "2026-01-15"' };
  const parts = year
    ? [year, month, day]
    : [lastYear, ...(isMonthFirst ? [first, second] : [second, first])];
  const [written = 0, m = 0, d = 0] = parts.map((part) => Number(part ?? 0));
  const isBuddhist = /^th\b/i.test(language) && written > 2400 && written < 2700;
  const y = isBuddhist ? written - BUDDHIST_YEARS : written;
  const [hour = 0, minute = 0, seconds = 0] = time.map((part) => Number(part ?? 0));
  const moment = new Date(Date.UTC(y, m - 1, d, hour, minute, seconds));
  // There is no 30 February, and no day before 1900.
  if (moment.getUTCDate() !== d || moment.getUTCMonth() !== m - 1 || y < 1900) return undefined;
  return { kind: "date", number: dateToSerial(moment) };
}

const amount =
  /^(?<minus>[-−–(△▲])?\s?(?<before>[^\d\s.,()+-]{1,4})?\s?(?<minus2>[-−(])?(?<digits>\d[\d.,'’\s]*)(?<after>%|[^\d\s.,()%]{1,4})?\)?$/u;

function readAmount(words: string, habits: NumberHabits): ReadValue | UnclearValue | undefined {
  const { minus, before, minus2, digits = "", after } = amount.exec(words)?.groups ?? {};
  if ((minus === "(" || minus2 === "(") !== words.endsWith(")")) return undefined;
  const sign = before ?? after;
  const isShare = after === "%" && !before;
  const currency = before && after ? undefined : currencyOf(sign ?? "", habits.language);
  if (sign !== undefined && !isShare && currency === undefined) return undefined;
  const read = numberFrom(digits.trim(), habits.decimal, currency !== undefined);
  if (read === undefined || "kind" in read) return read;
  const { size, decimals } = read;
  const number = minus || minus2 ? -size : size;
  if (isShare) return { kind: "percent", number: shifted(number, -2) };
  return currency === undefined
    ? { kind: "number", number, decimals }
    : { kind: "money", number, currency };
}

/** The point is moved in decimal digits, as 0.07 * 100 is a bit more than 7. */
const shifted = (number: number, places: number): number =>
  Number(`${number}e${places}`) || number * 10 ** places;

/**
 * Whole thousands may stand in groups, and so may hundreds of them, as in "1,25,000"; a single
 * group after the decimal sign is none.
 */
const grouped =
  /^(?<whole>\d{1,3}(?<group>[.,'’\s])\d{3}(?:\k<group>\d{3})*|\d\d?(?:,\d\d)+,\d{3}(?!,)|\d+)(?:(?<point>[.,])(?<tenths>\d+))?$/;

function numberFrom(
  digits: string,
  decimal: string,
  isMoney: boolean,
): { readonly size: number; readonly decimals: number } | UnclearValue | undefined {
  // Numbers of houses, parts and people begin with zeros, or are too long to count with.
  if (/^0\d/.test(digits) || digits.replace(/\D/g, "").length > 15) return undefined;
  const { whole = "", group, point, tenths = "" } = grouped.exec(digits)?.groups ?? {};
  if (whole === "" || (group !== undefined && group === point)) return undefined;
  // A single group may be three decimals: models write numbers as in English everywhere.
  const isSingle = (group === "." || group === ",") && point === undefined && whole.length < 8;
  if (isSingle && (whole.startsWith("0") || (group === "." && decimal === "." && !isMoney)))
    return { size: Number(whole.replace(group, ".")), decimals: 3 };
  if (isSingle && (group === decimal || (group === "." && !isMoney)))
    return { kind: "unclear", advice: "write numbers without quotes and groups" };
  return { size: Number(`${whole.replace(/\D/g, "")}.${tenths}`), decimals: tenths.length };
}

export interface WrittenLink {
  readonly text: string;
  readonly address: string;
}

/** Some programs call the whole file damaged when it holds a longer one. */
const MOST_IN_ADDRESS = 2000;

/** An address, or a link as Markdown has it; undefined where more stands beside it. */
export function readLink(text: string): WrittenLink | undefined {
  const [, words, named] = /^\[([^\]]+)\]\(<?([^\s<>]+?)>?\)$/.exec(text.trim()) ?? [];
  const address = named ?? text.trim();
  if (!/^(?:https?:\/\/|mailto:)\S+$/.test(address) || !URL.canParse(address)) return undefined;
  const { href } = new URL(address);
  return href.length > MOST_IN_ADDRESS ? undefined : { text: words ?? address, address: href };
}
