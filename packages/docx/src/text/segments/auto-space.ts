// East Asian text keeps a quarter of an em from the Latin words and numbers inside it.
// Lines may take back some of it, as they do with spaces.

import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { cellRulePunctuation } from "./punctuation-sets.ts";
import { standsInOnePiece } from "./segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "./segment-records.ts";

/**
 * Goes through neighbouring texts once and writes each gap on the later of the two.
 * keepSpacesAfterMarks has to come after this, because it takes back the autoSpaceCompressible set
 * here.
 */
export function addAutoSpace(
  segments: readonly MeasuredSegment[],
  environment: SegmentEnvironment,
): void {
  if (!segments.some(isEastAsian)) return;
  const isCompressible = compressesSpaces(environment);
  let previous: TextSegment | undefined;
  for (const segment of segments) {
    if (segment.kind !== "text" || !takesAutoSpace(segment)) {
      // Texts on two sides of an object, or of a text that takes no gap, are not neighbours.
      previous = undefined;
      continue;
    }
    const after = classOf(firstCharacter.exec(segment.text)?.[0]);
    // A text that is empty or begins with a mark has no class. It is passed over and previous
    // stays, so the next text is compared with the one before it.
    if (!after) continue;
    if (previous && previous.rubyGroup === segment.rubyGroup) {
      const before = classOf(lastCharacter.exec(previous.text.slice(-MOST_MARKS))?.[0]);
      // Either order counts, and the East Asian side is picked because its font size sets the gap:
      // at 12 pt beside letters of 20 pt it is 3 pt, even when it is written on the letters.
      const eastAsian =
        (isParted(after, before, environment) && segment) ||
        (isParted(before, after, environment) && previous);
      if (eastAsian) {
        // Letter spacing on either side makes the gap rigid.
        const isSpaced = previous.style.charSpacing > 0 || segment.style.charSpacing > 0;
        segment.autoSpaceBeforePt = eastAsian.style.fontSize / 4;
        segment.autoSpaceCompressible = isCompressible && !isSpaced;
      }
    }
    previous = segment;
  }
}

function isEastAsian(segment: MeasuredSegment): boolean {
  return segment.kind === "text" && segment.script === "eastAsia";
}

function takesAutoSpace(segment: TextSegment): boolean {
  const { fitText, script, optionalHyphen } = segment;
  const isWhole = fitText !== undefined || standsInOnePiece(segment);
  return !isWhole && script !== "complexScript" && !optionalHyphen;
}

type CharacterClass = "eastAsian" | "latin" | "digit" | "other";

/** More never stand on one letter. */
const MOST_MARKS = 16;
/** Marks that stand on a character don't count. */
const firstCharacter = /^[^\p{M}\u200d]/u;
/**
 * Finds the last character that has nothing but marks behind it, such as the e of an e followed by
 * a combining acute.
 */
const lastCharacter = /[^\p{M}\u200d](?=[\p{M}\u200d]*$)/u;
const eastAsianLetter =
  /(?=\p{L})[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u;
/**
 * Full-width letters are left out and so count as "other", as does a Roman numeral such as Ⅷ,
 * which is of the Latin script but no letter.
 */
const latinLetter = /(?![\uff00-\uffef])(?=\p{L})\p{Script=Latin}/u;

function classOf(character: string | undefined): CharacterClass | undefined {
  if (character === undefined) return undefined;
  // ASCII digits only; a full-width ７ ends up as "other".
  if (/\d/.test(character)) return "digit";
  if (latinLetter.test(character)) return "latin";
  return eastAsianLetter.test(character) ? "eastAsian" : "other";
}

function isParted(
  one: CharacterClass | undefined,
  other: CharacterClass | undefined,
  { autoSpaceDE = true, autoSpaceDN = true }: SegmentEnvironment,
): boolean {
  // Tests one order alone, so the caller asks twice with the sides swapped. A setting that is
  // undefined counts as on.
  if (one !== "eastAsian") return false;
  return (other === "latin" && autoSpaceDE) || (other === "digit" && autoSpaceDN);
}

/** Lines of old documents narrow their spaces to take in one more word. */
export function compressesSpaces(environment: SegmentEnvironment): boolean {
  const { compat, verticalCJK } = environment;
  return (
    compat.compressedSpaceLineFitMode &&
    !compat.lineWrapLikeWord6 &&
    !verticalCJK &&
    compressesPunctuation(environment)
  );
}

export function compressesPunctuation({ characterSpacingControl }: SegmentEnvironment): boolean {
  return (
    characterSpacingControl === "compressPunctuation" ||
    characterSpacingControl === "compressPunctuationAndJapaneseKana"
  );
}

const markBeforeSpace = new RegExp(
  `[${[...cellRulePunctuation].join("")}][\\p{M}\\u200d]*[ ]`,
  "u",
);

/** A single space behind a full-width mark, and the paragraph keeps all its spaces. */
export function keepSpacesAfterMarks(segments: readonly MeasuredSegment[]): void {
  const texts = segments.filter((segment) => segment.kind === "text");
  const isAffected = texts.some(
    ({ mixedSpaceAverageWidthRatio, autoSpaceCompressible }) =>
      mixedSpaceAverageWidthRatio !== undefined || autoSpaceCompressible,
  );
  if (!isAffected) return;
  // An object takes the place of one character, so that a mark before it and a space behind it
  // don't meet.
  const text = segments.map((segment) => (segment.kind === "text" ? segment.text : "\ufffc"));
  if (!markBeforeSpace.test(text.join(""))) return;
  // One such place settles it for all texts. The gaps keep their width in autoSpaceBeforePt and
  // lose just the leave to shrink.
  for (const segment of texts) {
    segment.mixedSpaceAverageWidthRatio = undefined;
    segment.autoSpaceCompressible = undefined;
  }
}
