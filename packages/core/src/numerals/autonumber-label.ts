// The numbers of paragraphs on slides, as each scheme writes them.

import { romanNumeral } from "./roman-numeral.ts";

const numerals: Readonly<Record<string, (number: number) => string>> = {
  arabic: String,
  arabicDb: (number) =>
    String(number).replace(/\d/g, (digit) => String.fromCodePoint(0xff10 + Number(digit))),
  alphaLc: (number) => letter(number, "a"),
  alphaUc: (number) => letter(number, "A"),
  romanLc: (number) => romanNumeral(number).toLowerCase(),
  romanUc: romanNumeral,
};

/** The numbers themselves go on behind the last letter. */
function letter(number: number, first: string): string {
  const isLetter = number >= 1 && number <= 26;
  return isLetter ? String.fromCodePoint(first.codePointAt(0)! + number - 1) : String(number);
}

const schemes =
  /^(arabicDb(?!Paren)|arabic|alphaLc|alphaUc|romanLc|romanUc)(Plain|Period|ParenR|ParenBoth)$/;

/** Schemes that nobody knows count as "arabicPeriod". */
export function autonumberLabel(number: number, scheme: string | undefined): string {
  const [, numeral = "arabic", frame] = schemes.exec(scheme ?? "") ?? [];
  const text = numerals[numeral]!(number);
  switch (frame) {
    case "Plain":
      return text;
    case "ParenR":
      return `${text})`;
    case "ParenBoth":
      return `(${text})`;
    default:
      return `${text}.`;
  }
}
