// The bullets of paragraphs as texts, with their numbers as each scheme writes them.

import type { SlideParagraph } from "@orvane/core/models/slide";
import {
  type AutonumberCounters,
  hasParagraphContent,
  nextAutonumber,
} from "@orvane/core/numerals/autonumber-count";
import { romanNumeral } from "@orvane/core/numerals/roman-numeral";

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

/** The text of a paragraph's bullet; nothing for pictures and for paragraphs without one. */
export function paragraphBulletLabel(
  paragraph: Pick<SlideParagraph, "runs" | "bullet" | "lvl">,
  counters: AutonumberCounters,
): string {
  const { bullet } = paragraph;
  const number = nextAutonumber(paragraph, counters);
  if (bullet.type === "autoNum")
    return number === undefined ? "" : autonumberLabel(number, bullet.numType);
  return bullet.type === "char" && hasParagraphContent(paragraph) ? bullet.char : "";
}
