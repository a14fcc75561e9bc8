// The numbers of numbered paragraphs. A text body keeps one count for each level. A
// paragraph ends the counts of deeper levels, and that of its own level when it does not
// belong to the same list.

import type { SlideParagraph } from "@orvane/core/models/slide";
import { romanNumeral } from "@orvane/core/numerals/roman-numeral";

interface ListCount {
  readonly scheme: string;
  readonly startAt: number;
  readonly last: number;
}

/** The counters go by the level of the paragraph. */
export type AutonumberCounters = Map<number, ListCount>;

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

/** Whether the paragraph shows anything that a bullet could stand before. */
export function hasParagraphContent({ runs }: Pick<SlideParagraph, "runs">): boolean {
  return runs.some((run) => run.type === "math" || (run.type === "text" && run.text !== ""));
}

/** The text of a paragraph's bullet; nothing for pictures and for paragraphs without one. */
export function paragraphBulletLabel(
  paragraph: Pick<SlideParagraph, "runs" | "bullet" | "lvl">,
  counters: AutonumberCounters,
): string {
  const { bullet, lvl = 0 } = paragraph;
  const hasContent = hasParagraphContent(paragraph);
  // An empty paragraph neither takes a number nor ends a list.
  if (bullet.type === "autoNum" && !hasContent) return "";
  for (const level of counters.keys()) if (level > lvl) counters.delete(level);
  if (bullet.type !== "autoNum") {
    counters.delete(lvl);
    return bullet.type === "char" && hasContent ? bullet.char : "";
  }
  const { numType: scheme, startAt = 1 } = bullet;
  const count = counters.get(lvl);
  const isSameList = count?.scheme === scheme && count.startAt === startAt;
  const number = isSameList ? count.last + 1 : startAt;
  counters.set(lvl, { scheme, startAt, last: number });
  return autonumberLabel(number, scheme);
}
