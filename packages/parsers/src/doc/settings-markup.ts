// What a document says about itself as a whole, as the markup of a settings part.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { numberFormat, setting } from "./word-markup.ts";

export interface SettingFacts {
  /** A `w:settings`. */
  readonly markup: XmlElement;
  /** Changes are shown, for print too. */
  readonly showsRevisions: boolean;
}

/** Programs lay out documents of this format as those of 2003 did. */
const COMPATIBILITY_MODE = 11;

const notePlaces = ["sectEnd", "pageBottom", "beneathText"];
const restarts = ["continuous", "eachSect", "eachPage"];
const justifications = [
  "doNotCompress",
  "compressPunctuation",
  "compressPunctuationAndJapaneseKana",
];

/** Where the formats of the numbers of footnotes and endnotes stand. */
const NOTE_FORMATS = 492;

/** The byte in which each switch stands, and its bit there. */
type Bits = readonly (readonly [name: string, byte: number, bit: number])[];

const switches: Bits = [
  ["evenAndOddHeaders", 0, 0],
  ["mirrorMargins", 6, 5],
  ["displayBackgroundShape", 598, 7],
];
/** These are on where their bit is off. */
const switchedOff: Bits = [
  ["bordersDoNotSurroundHeader", 411, 4],
  ["bordersDoNotSurroundFooter", 411, 5],
];

const compatibility: Bits = [
  ["noTabHangInd", 8, 0],
  ["doNotExpandShiftReturn", 9, 5],
  ["ulTrailSpace", 9, 6],
  ["balanceSingleByteDoubleByteWidth", 9, 7],
  ["lineWrapLikeWord6", 87, 1],
  ["doNotUseHTMLParagraphAutoSpacing", 510, 2],
  ["adjustLineHeightInTable", 510, 3],
  ["doNotUseIndentAsNumberingTabStop", 512, 3],
  ["ww11IndentRules", 512, 6],
];
/**
 * Settings are this long since 2007. Before, a paragraph that ended with a page break always had
 * its mark behind it, as an empty line of the next page; since then, there is a switch for it.
 */
const LENGTH_SINCE_2007 = 674;
/** Switched off by a bit, and only ever on in East Asian documents. */
const eastAsian: ReadonlySet<string> = new Set([
  "doNotExpandShiftReturn",
  "ulTrailSpace",
  "balanceSingleByteDoubleByteWidth",
  "adjustLineHeightInTable",
]);

export function readSettings(stored: StreamBytes, isEastAsian: boolean): SettingFacts {
  if (stored.length === 0) return { markup: element("w:settings"), showsRevisions: false };
  const isOn = (byte: number, bit: number) => ((stored.byte(byte) >> bit) & 1) === 1;
  const typography = stored.word(90);
  const signs = (count: number, at: number) => {
    const letters = stored.text(at, stored.word(count));
    return letters === "" ? undefined : letters;
  };
  /** The usual rules, the strict ones, or the author's own. */
  const kindOfRules = (typography >> 3) & 3;
  const rules = kindOfRules === 2 ? { before: signs(92, 96), after: signs(94, 298) } : {};
  const isMarkBehindBreak = stored.length < LENGTH_SINCE_2007 || isOn(513, 3);
  const markup = element("w:settings", {}, [
    ...switches.flatMap(([name, byte, bit]) => (isOn(byte, bit) ? setting(name) : [])),
    ...switchedOff.flatMap(([name, byte, bit]) => (isOn(byte, bit) ? [] : setting(name))),
    setting("defaultTabStop", stored.word(10)),
    setting("characterSpacingControl", justifications[(typography >> 1) & 3]),
    ...(kindOfRules === 1 ? [setting("strictFirstAndLastChars")] : []),
    ...(rules.before ? [setting("noLineBreaksBefore", rules.before)] : []),
    ...(rules.after ? [setting("noLineBreaksAfter", rules.after)] : []),
    element("w:footnotePr", {}, [
      setting("pos", notePlaces[(stored.byte(0) >> 5) & 3]),
      setting("numRestart", restarts[stored.byte(2) & 3]),
      setting("numStart", stored.word(2) >> 2),
      setting("numFmt", numberFormat(stored.word(NOTE_FORMATS))),
    ]),
    element("w:endnotePr", {}, [
      setting("pos", (stored.byte(54) & 3) === 0 ? "sectEnd" : "docEnd"),
      setting("numRestart", restarts[stored.byte(52) & 3]),
      setting("numStart", stored.word(52) >> 2),
      setting("numFmt", numberFormat(stored.word(NOTE_FORMATS + 2))),
    ]),
    element("w:compat", {}, [
      ...compatibility.flatMap(([name, byte, bit]) => {
        const holds = eastAsian.has(name) ? isEastAsian && !isOn(byte, bit) : isOn(byte, bit);
        return holds ? setting(name) : [];
      }),
      ...(isMarkBehindBreak ? [setting("splitPgBreakAndParaMark")] : []),
      element("w:compatSetting", {
        "w:name": "compatibilityMode",
        "w:val": COMPATIBILITY_MODE,
      }),
    ]),
  ]);
  return { markup, showsRevisions: isOn(7, 3) && isOn(7, 4) };
}
