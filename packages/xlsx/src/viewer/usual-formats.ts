// Number formats for spreadsheets that take only formats which they have themselves, each in the
// language that it is at home in. One that comes near says far more than none: a date without
// any is a number.

/** The languages go by the numbers that files have for them. */
const ENGLISH = 1033;
const BRITISH = 2057;
const GERMAN = 1031;
const JAPANESE = 1041;

/** The language and the code. Undefined for a number that is best shown as it comes. */
export function usualFormat(code: string): string | undefined {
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
  return usualNumber(first, /\$(?!€)/.test(code.replace(/\[\$([^\]-]*)[^\]]*\]/g, "$1")));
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

function usualNumber(section: string, isDollars: boolean): string | undefined {
  if (/e[+-]/i.test(section)) return `${ENGLISH};0.00E+00`;
  if (section.includes("/")) return `${ENGLISH};# ?/?`;
  const decimals = /\.([0#?]*)/.exec(section)?.[1]?.length ?? 0;
  // Digits that the author wanted to see would be gone.
  if (decimals > 2 || !/[0#?]/.test(section)) return undefined;
  const fraction = decimals > 0 ? ".00" : "";
  if (section.includes("%")) return `${ENGLISH};0${fraction}%`;
  if (isDollars) return `${ENGLISH};[$$-409]#,##0.00;[RED]-[$$-409]#,##0.00`;
  const isGrouped = /[0#?],[0#?]/.test(section);
  return `${ENGLISH};${isGrouped ? "#,##0" : "0"}${fraction}`;
}
