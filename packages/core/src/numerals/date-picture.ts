// Dates of text documents, in the pictures that fields and date pickers have: "d MMMM yyyy".

import { formatNumber } from "./number-formats.ts";

/**
 * Minutes are small, months are not; a backslash stands before what is meant as it is. Chinese
 * dates can have their numbers in words, and Japanese ones the years of an emperor.
 */
const dateFields =
  /'([^']*)'|\\(.)|am\/pm|AM\/PM|[dD]{1,4}|M{1,4}|[yY]{1,4}|H{1,2}|h{1,2}|m{1,2}|[sS]{1,2}|E{1,4}(?=年)|O(?=月)|A(?=日)|g{1,3}(?=e)|e{1,2}(?=年)/g;

export function dateInPicture(date: Date, picture: string, language: string | undefined): string {
  const inLanguage = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, options).format(date);
  const hasDay = /(?<!d)d{1,2}(?!d)/i.test(picture.replace(/'[^']*'|\\./g, ""));
  /** Many languages bend it beside a day: "март", but "5 марта". */
  const wholeMonth = () => {
    const besideDay = new Intl.DateTimeFormat(language, { month: "long", day: "numeric" });
    const bent = besideDay.formatToParts(date).find(({ type }) => type === "month")?.value ?? "";
    return hasDay && /^\p{L}+$/u.test(bent) ? bent : inLanguage({ month: "long" });
  };

  const padded = (value: number, { length }: string) => String(value).padStart(length, "0");
  return picture.replace(dateFields, (field, quotedText?: string, escaped?: string) => {
    const literal = quotedText ?? escaped;
    if (literal !== undefined) return literal;
    const letter = field.charAt(0);
    switch (letter) {
      case "d":
      case "D":
        if (field.length > 2) return inLanguage({ weekday: field.length === 3 ? "short" : "long" });
        return padded(date.getDate(), field);
      case "M":
        if (field.length === 3) return inLanguage({ month: "short" });
        if (field.length > 3) return wholeMonth();
        return padded(date.getMonth() + 1, field);
      case "E":
        return formatNumber(date.getFullYear(), "chineseCounting");
      case "O":
        return formatNumber(date.getMonth() + 1, "chineseCounting");
      case "g":
      case "e":
        return japaneseYear(date, letter === "g" ? "era" : "year");
      case "y":
      case "Y":
        return field.length > 2
          ? String(date.getFullYear())
          : padded(date.getFullYear() % 100, "yy");
      case "H":
        return padded(date.getHours(), field);
      case "h":
        return padded(date.getHours() % 12 || 12, field);
      case "m":
        return padded(date.getMinutes(), field);
      case "s":
      case "S":
        return padded(date.getSeconds(), field);
      default:
        if (field === "A") return formatNumber(date.getDate(), "chineseCounting");
        return date.getHours() < 12 ? "AM" : "PM";
    }
  });
}

function japaneseYear(date: Date, part: "era" | "year"): string {
  const parts = new Intl.DateTimeFormat("ja-JP-u-ca-japanese", { era: "short", year: "numeric" });
  return parts.formatToParts(date).find(({ type }) => type === part)?.value ?? "";
}
