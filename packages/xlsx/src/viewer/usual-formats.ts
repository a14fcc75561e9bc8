// Number formats for spreadsheets that take only formats which they have themselves, each in the
// language that it is at home in. One that comes near says far more than none: a date without
// any is a number. All of them are among the few that every language has there: what a language has
// beyond these may become the currency of another one.

import { entryOf } from "@orvane/core/entry-of";
import { numberSeparators } from "@orvane/core/number-symbols/separators";

/** The languages go by the numbers that files have for them. */
const ENGLISH = 1033;
const BRITISH = 2057;
const GERMAN = 1031;
const JAPANESE = 1041;
const BRAZILIAN = 1046;

/** By the sign that is written with an amount. Each has a form without decimals, too. */
const currencies: Readonly<Record<string, readonly [language: number, code: string]>> = {
  $: [ENGLISH, "$#,##0.00"],
  "£": [BRITISH, "£#,##0.00"],
  "€": [1082, "€#,##0.00"],
  "¥": [JAPANESE, "￥#,##0.00"],
  "￥": [JAPANESE, "￥#,##0.00"],
  "₩": [1042, "￦#,##0.00"],
  "￦": [1042, "￦#,##0.00"],
  "฿": [1054, "฿#,##0.00"],
  "₹": [16393, "₹#,##0.00"],
};
/** The same where people write a comma before the decimals. */
const currenciesWithComma: typeof currencies = {
  "€": [1134, "#.##0,00 €"],
  R$: [BRAZILIAN, "R$ #.##0,00"],
};

/**
 * The language and the code. A number that is best shown as it comes has none. `region` is that of
 * the reader, who would take 1,234 for another number if it were written as elsewhere.
 */
export function usualFormat(code: string, region: string): string {
  if (code === "@") return `${ENGLISH};@`;
  const [first = ""] = withoutTexts(code).split(";");
  const signs = first.toLowerCase();
  const isLong = /\[h+\]/.test(signs);
  const hasTime = isLong || /[hs]/.test(signs);
  // Between hours and seconds the letter stands for minutes.
  const hasDate = /[yd]/.test(signs) || (signs.includes("m") && !hasTime);
  if (hasDate) return usualDate(signs, hasTime);
  if (isLong) return `${ENGLISH};[hh]:mm:ss`;
  if (hasTime)
    return `${ENGLISH};hh:mm${signs.includes("s") ? ":ss" : ""}${signs.includes("am/pm") ? " AM/PM" : ""}`;
  return usualNumber(first, signOf(code), numberSeparators(region).decimal === ",");
}

/** What stands beside the digits of an amount. */
function signOf(code: string): string {
  return (code.split(";")[0] ?? "")
    .replace(/\[\$([^\]-]*)[^\]]*\]/g, "$1")
    .replace(/\[[^\]]*\]|[_*][\s\S]|[-+#0?.,()"\\\s]/g, "");
}

/** Colours, countries, and what is written beside a number. */
function withoutTexts(code: string): string {
  return code
    .replace(/"[^"]*"/g, " ")
    .replace(/\[(?!h+\]|m+\]|s+\])[^\]]*\]/gi, "")
    .replace(/[\\_*]([\s\S])/g, (sign, next) =>
      sign[0] === "\\" && /[./-]/.test(next) ? next : " ",
    );
}

function usualDate(signs: string, hasTime: boolean): string {
  const seconds = signs.includes("s") ? ":SS" : "";
  const time = hasTime ? ` HH:MM${seconds}` : "";
  if (/^\s*d{1,2}\s*\.\s*m{1,2}\s*\.\s*y/.test(signs)) return `${GERMAN};DD.MM.YYYY${time}`;
  if (/^\s*d{1,2}([/-])m{1,2}\1y/.test(signs)) return `${BRITISH};DD/MM/YYYY${time}`;
  if (/^\s*m{1,2}\/d{1,2}\/y/.test(signs))
    return `${ENGLISH};MM/DD/YYYY${hasTime ? " HH:MM:SS" : ""}`;
  if (/^\s*y+\/m{1,2}\/d{1,2}\s*$/.test(signs)) return `${JAPANESE};YYYY/MM/DD`;
  return `${ENGLISH};yyyy-mm-dd${hasTime ? " hh:mm:ss" : ""}`;
}

function usualNumber(section: string, sign: string, hasComma: boolean): string {
  const written = (code: string) =>
    hasComma
      ? `${BRAZILIAN};${code.replace(/[.,]/g, (mark) => (mark === "." ? "," : "."))}`
      : `${ENGLISH};${code}`;
  if (/e[+-]/i.test(section)) return written("0.00E+00");
  if (section.includes("/")) return `${ENGLISH};# ?/?`;
  const decimals = /\.([0#?]*)/.exec(section)?.[1]?.length ?? 0;
  // Digits that the author wanted to see would be gone.
  if (decimals > 2 || !/[0#?]/.test(section)) return "";
  const fraction = decimals > 0 ? ".00" : "";
  if (section.includes("%")) return written(`0${fraction}%`);
  const own = hasComma ? entryOf(currenciesWithComma, sign) : undefined;
  const currency = own ?? entryOf(currencies, sign);
  if (currency) {
    const [language, full] = currency;
    // With its decimals, an amount is understood wherever it comes from.
    const isWhole = decimals === 0 && hasComma === (own !== undefined);
    const amount = isWhole ? full.replace(/[.,]00/, "") : full;
    return `${language};${amount};-${amount}`;
  }
  const isGrouped = /[0#?],[0#?]/.test(section);
  return written(`${isGrouped ? "#,##0" : "0"}${fraction}`);
}
