// Values that many modifiers share, told as word-processing markup writes them.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";

export type Attributes = Record<string, string | number | boolean | undefined>;

/** Most modifiers state one value, in one of these ways. */
export type ReadValue = (value: StreamBytes) => Attributes[string];

export const isOn = (value: StreamBytes): boolean => value.byte(0) !== 0;
export const wordOf = (value: StreamBytes): number => value.word(0);
export const signedWordOf = (value: StreamBytes): number => value.signedWord(0);
/**
 * A byte beyond the list gives undefined, so the order and the gaps of `names` must match the
 * stored numbers.
 */
export const namedBy =
  (names: readonly string[]): ReadValue =>
  (value) =>
    names[value.byte(0)];

/** `<w:sz w:val="20"/>` */
export function setting(name: string, value?: string | number | boolean): XmlElement {
  return element(`w:${name}`, { "w:val": value });
}

/** Marks and rows hold this element when they are deleted. Deleted text is wrapped in it. */
export function deletionMarkup(attributes: XmlElement["attributes"]): XmlElement {
  return { name: "w:del", attributes, children: [], text: "" };
}

/** Says that the look of letters ("r") or of a paragraph ("p") was changed, and by whom. */
export function formerLookMarkup(
  kind: "r" | "p",
  value: StreamBytes,
  author: (index: number) => string | undefined,
): XmlElement | undefined {
  // The first byte tells whether there was a change at all. Behind it lie the author's index in
  // two bytes and the date in four, seven bytes together.
  if (value.byte(0) === 0) return undefined;
  const attributes = { "w:author": author(value.word(1)), "w:date": readDate(value.long(3)) };
  return element(`w:${kind}PrChange`, attributes);
}

/** The sixteen colours of older files; 0 is the automatic one. */
const numberedColors = [
  ...["auto", "000000", "0000FF", "00FFFF", "00FF00", "FF00FF", "FF0000", "FFFF00", "FFFFFF"],
  ...["000080", "008080", "008000", "800080", "800000", "808000", "808080", "C0C0C0"],
];

/**
 * Numbers beyond the table fall back to the automatic colour, so a damaged index still gives a
 * valid value.
 */
export function numberedColor(index: number): string {
  return numberedColors[index] ?? "auto";
}

const IS_AUTOMATIC = 0xff;

/** Red, green, blue, and a mark for the automatic colour. */
export function readColor(stored: StreamBytes, at = 0): string {
  // The fourth byte is looked at first: when it marks the colour as automatic, the other three are
  // ignored.
  if (stored.byte(at + 3) === IS_AUTOMATIC) return "auto";
  const hex = (index: number) =>
    stored
      .byte(at + index)
      .toString(16)
      .padStart(2, "0");
  // Each byte is padded to two digits, or small values would shorten the colour: 255, 10 and 0
  // give "FF0A00".
  return (hex(0) + hex(1) + hex(2)).toUpperCase();
}

/**
 * Keys are the stored style numbers. 0 is missing because `borderMarkup` writes it as "none"; 4
 * and other numbers without a name become "single" there, so an unknown line is still drawn.
 */
const borderStyles: Readonly<Record<number, string>> = {
  1: "single",
  2: "thick",
  3: "double",
  5: "single",
  6: "dotted",
  7: "dashed",
  8: "dotDash",
  9: "dotDotDash",
  10: "triple",
  11: "thinThickSmallGap",
  12: "thickThinSmallGap",
  13: "thinThickThinSmallGap",
  14: "thinThickMediumGap",
  15: "thickThinMediumGap",
  16: "thinThickThinMediumGap",
  17: "thinThickLargeGap",
  18: "thickThinLargeGap",
  19: "thinThickThinLargeGap",
  20: "wave",
  21: "doubleWave",
  22: "dashSmallGap",
  23: "dashDotStroked",
  24: "threeDEmboss",
  25: "threeDEngrave",
  26: "outset",
  27: "inset",
};

const UNSET = 0xffffffff;
const NO_BORDER = 0xff;

/** A border is stored in four bytes with a numbered colour, or in eight. */
export function borderMarkup(side: string, stored: StreamBytes, at = 0, isNew = false): XmlElement {
  const name = `w:${side}`;
  // The newer form puts a colour of four bytes in front, then width, style and the byte of extras.
  // The older one holds width, style, a numbered colour and the extras, so width and style are
  // found alike once `look` is moved.
  const look = isNew ? at + 4 : at;
  const [width, style] = [stored.byte(look), stored.byte(look + 1)];
  // Four bytes that are all 0xff mean "no border" only in the older form. In the newer one the
  // first four bytes are just the colour, so the style alone decides.
  if ((!isNew && stored.long(at) === UNSET) || style === NO_BORDER) {
    return element(name, { "w:val": "nil" });
  }
  // The low five bits are the space to the text, the next two are switches: 0x24 gives a space of
  // 4 and a shadow, but no frame.
  const more = stored.byte(isNew ? look + 2 : look + 3);
  return element(name, {
    "w:val": style === 0 ? "none" : (borderStyles[style] ?? "single"),
    "w:sz": width,
    "w:space": more & 0x1f,
    "w:color": isNew ? readColor(stored, at) : numberedColor(stored.byte(look + 2)),
    ...(more & 0x20 && { "w:shadow": true }),
    ...(more & 0x40 && { "w:frame": true }),
  });
}

/**
 * Their order fixes the pattern numbers below: 0 and 1 are "clear" and "solid", 2 to 13 the
 * shares, 14 to 17 stripes, 18 and 19 crosses, 20 to 25 the thin ones. An entry put in between
 * would shift all that follow.
 */
const stripes = ["horz", "vert", "reverseDiag", "diag"];
const crosses = ["horz", "diag"];
const patterns = [
  ...["clear", "solid"],
  ...[5, 10, 20, 25, 30, 40, 50, 60, 70, 75, 80, 90].map((share) => `pct${share}`),
  ...stripes.map((stripe) => `${stripe}Stripe`),
  ...crosses.map((cross) => `${cross}Cross`),
  ...stripes.map((stripe) => `thin${capital(stripe)}Stripe`),
  ...crosses.map((cross) => `thin${capital(cross)}Cross`),
];
/** Further shares, in per cent. */
const finerPatterns = [
  ...[2, 7, 12, 15, 17, 22, 27, 32, 35, 37, 42, 45, 47, 52, 55, 57, 62, 65, 67, 72, 77, 82, 85],
  ...[87, 92, 95, 97],
];
/**
 * The numbers 26 to 34 have no name in either list and come out as "clear".
 */
const FIRST_FINER = 35;

/**
 * Has to stay a function declaration: `patterns` calls it while the module loads, before this line
 * is reached.
 */
function capital(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}

/**
 * Index 37 is not in `patterns`, but 37 - 35 = 2 picks 12 from the finer ones and gives "pct12".
 * For an index below 35 the difference is negative and finds nothing.
 */
function patternName(index: number): string {
  const share = finerPatterns[index - FIRST_FINER];
  return patterns[index] ?? (share === undefined ? "clear" : `pct${share}`);
}

const NO_PATTERN = 0xffff;

/** Two colours and a pattern, in ten bytes. */
export function shadingMarkup(stored: StreamBytes, at = 0): XmlElement {
  // The pattern lies behind both colours, which take four bytes each.
  const pattern = stored.word(at + 8);
  return element("w:shd", {
    "w:val": pattern === NO_PATTERN ? "nil" : patternName(pattern),
    "w:color": readColor(stored, at),
    "w:fill": readColor(stored, at + 4),
  });
}

/** Reads shading that older files keep in two bytes. */
export function olderShadingMarkup(stated: number): XmlElement {
  // Here the whole value must be 0xffff, as pattern and colours share it. Otherwise the low five
  // bits are the pattern's colour, the next five the fill and the rest the pattern: 0x0506 is
  // "solid" with FF0000 on FFFFFF.
  if (stated === NO_PATTERN) return element("w:shd", { "w:val": "nil" });
  return element("w:shd", {
    "w:val": patternName(stated >> 10),
    "w:color": numberedColor(stated & 0x1f),
    "w:fill": numberedColor((stated >> 5) & 0x1f),
  });
}

/** Minute, hour, day, month and years since 1900 in one number; nothing where it is 0. */
export function readDate(stated: number): string | undefined {
  if (stated === 0) return undefined;
  // Cuts out `bits` bits from `shift` on. The fields lie from the minute upwards, six bits for it
  // and five for the hour; a year field of 103 becomes 2003. The top three bits are not read.
  const field = (shift: number, bits: number) => (stated >>> shift) & (2 ** bits - 1);
  const two = (value: number) => String(value).padStart(2, "0");
  const day = `${1900 + field(20, 9)}-${two(field(16, 4))}-${two(field(11, 5))}`;
  return `${day}T${two(field(6, 5))}:${two(field(0, 6))}:00`;
}

/**
 * A format's number is its position here, so "decimal" at 40 must stay although it is also at 0;
 * without it every later format would move.
 */
const numberFormats = [
  ...["decimal", "upperRoman", "lowerRoman", "upperLetter", "lowerLetter", "ordinal"],
  ...["cardinalText", "ordinalText", "hex", "chicago", "ideographDigital", "japaneseCounting"],
  ...["aiueo", "iroha", "decimalFullWidth", "decimalHalfWidth", "japaneseLegal"],
  ...["japaneseDigitalTenThousand", "decimalEnclosedCircle", "decimalFullWidth2"],
  ...["aiueoFullWidth", "irohaFullWidth", "decimalZero", "bullet", "ganada", "chosung"],
  ...["decimalEnclosedFullstop", "decimalEnclosedParen", "decimalEnclosedCircleChinese"],
  ...["ideographEnclosedCircle", "ideographTraditional", "ideographZodiac"],
  ...["ideographZodiacTraditional", "taiwaneseCounting", "ideographLegalTraditional"],
  ...["taiwaneseCountingThousand", "taiwaneseDigital", "chineseCounting"],
  ...["chineseLegalSimplified", "chineseCountingThousand", "decimal", "koreanDigital"],
  ...["koreanCounting", "koreanLegal", "koreanDigital2", "hebrew1", "arabicAlpha", "hebrew2"],
  ...["arabicAbjad", "hindiVowels", "hindiConsonants", "hindiNumbers", "hindiCounting"],
  ...["thaiLetters", "thaiNumbers", "thaiCounting", "vietnameseCounting", "numberInDash"],
  ...["russianLower", "russianUpper"],
];

/**
 * 0xff is no position but states that no number is shown. Other numbers beyond the list count as
 * "decimal".
 */
export function numberFormat(index: number): string {
  return index === 0xff ? "none" : (numberFormats[index] ?? "decimal");
}
