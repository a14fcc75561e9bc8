// The formats of paragraphs and letters in the markup of newer slides.

import { parseColor } from "@orvane/core/drawingml/colours";
import { hexColor, rgbMarkup, type SchemeColor } from "../office-art/art-colors.ts";
import type { LinkedPicture } from "../office-art/art-pictures.ts";
import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import type { AddedBullet } from "./added-bullets.ts";
import type { LetterFormat, ParagraphFormat } from "./text-formats.ts";
import type { TextLevel } from "./text-levels.ts";

/**
 * Stored lengths count 576 units to an inch, so a unit is 1587.5 EMU and products need rounding.
 */
export const EMU_PER_UNIT = 914_400 / 576;

/** What formats refer to by number. */
export interface FormatSources {
  /** Their names. */
  readonly fonts: readonly (string | undefined)[];
  readonly schemeColor: SchemeColor;
  /** What a place in the scheme looks like, as RRGGBB. */
  readonly schemeHex: (index: number) => string | undefined;
  readonly bulletPictures: readonly (LinkedPicture | undefined)[];
}

/**
 * The scheme has eight places, 0 to 7. A top byte from 8 on marks a colour that is given by its
 * three lower bytes.
 */
const FROM_SCHEME = 8;

/** Red, green and blue from the lowest byte on, then the place in the scheme. */
function storedColor(value: number, { schemeColor }: FormatSources): XmlElement | undefined {
  // The unsigned shift keeps a high top byte positive: 0xFE000000 gives 254. A signed shift would
  // give -2, which would pass as a place in the scheme.
  const index = value >>> 24;
  if (index < FROM_SCHEME) return schemeColor(index);
  return rgbMarkup(hexColor(value));
}

function solidFill(color: number | undefined, sources: FormatSources): XmlElement | undefined {
  // Colour 0 is a real value, the first place of the scheme, so only undefined may mean that
  // nothing is stated.
  const known = color === undefined ? undefined : storedColor(color, sources);
  return known && element("a:solidFill", {}, [known]);
}

/** `below` are the letters of the level that these stand on. */
export function lettersMarkup(
  name: string,
  letters: LetterFormat,
  below: LetterFormat,
  sources: FormatSources,
  more: readonly XmlElement[] = [],
): XmlElement {
  // A number without a known font gives no element, so the font of the level below stays in force.
  const font = (kind: string, index: number | undefined) => {
    const typeface = index === undefined ? undefined : sources.fonts[index];
    return typeface === undefined ? undefined : element(kind, { typeface });
  };
  // Members that the letters do not state stay undefined here instead of getting a default, as a
  // default would override the level below. Sizes become hundredths of a point, so 36 is written
  // as 3600, and a raise of 30 percent as 30000.
  return element(
    name,
    {
      lang: letters.language,
      b: letters.bold,
      i: letters.italic,
      u: letters.underline === undefined ? undefined : letters.underline ? "sng" : "none",
      sz: letters.size === undefined ? undefined : letters.size * 100,
      baseline: letters.raised === undefined ? undefined : letters.raised * 1000,
    },
    [
      solidFill(letters.color, sources),
      shadowMarkup(letters, below, sources),
      font("a:latin", letters.font),
      font("a:ea", letters.eastAsianFont),
      font("a:sym", letters.symbolFont),
      ...more,
    ],
  );
}

const DARKEST_WITH_BLACK_SHADOW = 20;
/**
 * The top byte 1 is the second place of the scheme, the one for text.
 */
const USUAL_TEXT = 0x01_00_00_00;

/** Black, or light behind letters that are black themselves. */
function shadowMarkup(
  { shadow, color }: LetterFormat,
  below: LetterFormat,
  { schemeHex }: FormatSources,
): XmlElement | undefined {
  // The shadow's colour depends on that of the letters. Letters that state only a new colour must
  // therefore write the shadow of the level below once more; with neither stated, nothing is
  // written and that shadow holds as it is.
  const isOn = shadow ?? (color === undefined ? undefined : below.shadow);
  if (isOn === undefined) return undefined;
  // An empty list ends the shadow of the level below.
  if (!isOn) return element("a:effectLst");
  const stored = color ?? below.color ?? USUAL_TEXT;
  const index = stored >>> 24;
  // A place in the scheme is looked up first. A direct colour, or a place that the scheme cannot
  // tell, falls through to the three lower bytes.
  const { r, g, b } = parseColor((index < FROM_SCHEME && schemeHex(index)) || hexColor(stored));
  // The weights add up to 1, so a grey counts with its own value: 000000 gives 0 and gets the
  // light shadow.
  const isDark = 0.3 * r + 0.59 * g + 0.11 * b < DARKEST_WITH_BLACK_SHADOW;
  // Two points away, at 45 degrees: distances are in EMU and directions in 60,000ths of a degree.
  const place = { dist: 25_400, dir: 2_700_000 };
  return element("a:effectLst", {}, [
    element("a:outerShdw", place, [rgbMarkup(isDark ? "C0C0C0" : "000000")]),
  ]);
}

/**
 * In these three lists the position is the stored number, so their order must not change. A number
 * past the end gives undefined and thus no value.
 */
const alignments = ["l", "ctr", "r", "just", "dist", "thaiDist", "justLow"];
const fontAlignments = ["base", "t", "ctr", "b"];
const tabKinds = ["l", "ctr", "r", "dec"];

/** What the paragraph says itself; `below` is the level that it stands on. */
export function paragraphMarkup(
  name: string,
  own: ParagraphFormat,
  below: Pick<TextLevel, "paragraph" | "added">,
  sources: FormatSources,
  { level, added, letters }: ParagraphExtras = {},
): XmlElement {
  // The merged format serves only the place and the bullet, which are written as a whole and need
  // members that the paragraph leaves to its level. All else comes from `own`, so that inherited
  // values are not repeated.
  const all = { ...below.paragraph, ...own };
  const { left = 0, first = left } = all;
  // The indent is a difference, so a change of either number needs both written. With an own left
  // of 100 over an inherited first of 50, marL is 158750 and indent is -79375.
  const hasPlace = own.left !== undefined || own.first !== undefined;
  return element(
    name,
    {
      lvl: level || undefined,
      marL: hasPlace ? emu(left) : undefined,
      indent: hasPlace ? emu(first - left) : undefined,
      algn: own.alignment === undefined ? undefined : alignments[own.alignment],
      defTabSz: own.defaultTab === undefined ? undefined : emu(own.defaultTab),
      rtl: own.isRightToLeft,
      fontAlgn: own.fontAlignment === undefined ? undefined : fontAlignments[own.fontAlignment],
    },
    [
      spacing("a:lnSpc", own.lineSpacing),
      spacing("a:spcBef", own.spaceBefore),
      spacing("a:spcAft", own.spaceAfter),
      ...(added || tellsBullet(own) ? bulletMarkup(all, added ?? below.added, sources) : []),
      own.tabs &&
        element(
          "a:tabLst",
          {},
          own.tabs.map(({ place, kind }) =>
            element("a:tab", { pos: emu(place), algn: tabKinds[kind] }),
          ),
        ),
      letters,
    ],
  );
}

export interface ParagraphExtras {
  readonly level?: number;
  /**
   * Wins over the added bullet of the level below, and has the bullet written even if the
   * paragraph's own format does not mention one.
   */
  readonly added?: AddedBullet | undefined;
  /** The letters of a list level. */
  readonly letters?: XmlElement;
}

const emu = (units: number) => Math.round(units * EMU_PER_UNIT);

/**
 * Below zero the value is a length in units of 576 to an inch, else a percentage of the line. So
 * -96 becomes 1200, which is 12 points, and 90 becomes 90000, which is 90 percent.
 */
function spacing(name: string, value: number | undefined): XmlElement | undefined {
  if (value === undefined) return undefined;
  const kind =
    value < 0
      ? valueElement("a:spcPts", Math.round((-value * 72 * 100) / 576))
      : valueElement("a:spcPct", value * 1000);
  return element(name, {}, [kind]);
}

/**
 * The position is the stored number of the scheme, so 3 is arabicPeriod. Splitting at any white
 * space lets the list run over several lines.
 */
const numberings = `alphaLcPeriod alphaUcPeriod arabicParenR arabicPeriod romanLcParenBoth
romanLcParenR romanLcPeriod romanUcPeriod alphaLcParenBoth alphaLcParenR alphaUcParenBoth
alphaUcParenR arabicParenBoth arabicPlain romanUcParenBoth romanUcParenR ea1ChsPlain
ea1ChsPeriod circleNumDbPlain circleNumWdWhitePlain circleNumWdBlackPlain ea1ChtPlain
ea1ChtPeriod arabic1Minus arabic2Minus hebrew2Minus ea1JpnKorPlain ea1JpnKorPeriod
arabicDbPlain arabicDbPeriod thaiAlphaPeriod thaiAlphaParenR thaiAlphaParenBoth thaiNumPeriod
thaiNumParenR thaiNumParenBoth hindiAlphaPeriod hindiNumPeriod ea1JpnChsDbPeriod hindiNumParenR
hindiAlpha1Period`.split(/\s+/);

const USUAL_BULLET = 0x2022;
/** Where symbol fonts keep their signs. */
const FIRST_SYMBOL = 0xf000;

function tellsBullet(own: ParagraphFormat): boolean {
  // It is enough that the member is there: a paragraph that sets hasBullet to false must write its
  // bullet too, to end the one of its level.
  return Object.keys(own).some((member) => member.startsWith("bullet") || member === "hasBullet");
}

function bulletMarkup(
  all: ParagraphFormat,
  { numbering, picture = -1 }: AddedBullet = {},
  sources: FormatSources,
): (XmlElement | undefined)[] {
  // A number shows even where hasBullet is not set, whereas a picture needs it.
  if (!numbering && !all.hasBullet) return [element("a:buNone")];
  const color = all.bulletHasColor ? solidFill(all.bulletColor, sources)?.children : undefined;
  // Numbers are in the font of their text, whatever sign the bullet had before them.
  const hasFont = all.bulletHasFont && !numbering;
  // Neither -1 nor an unknown number finds a font, and the bullet then follows its text.
  const font = hasFont ? sources.fonts[all.bulletFont ?? -1] : undefined;
  // Sizes above zero are percentages of the text, others are points with the sign turned: -24 is
  // written as 2400 hundredths.
  const size = all.bulletHasSize ? (all.bulletSize ?? 100) : 100;
  // A stored sign of zero counts as none, hence `||` and not `??`.
  const char = all.bulletChar || USUAL_BULLET;
  const shown = sources.bulletPictures[picture];
  // Colour, size, font and sign come in the order that the DrawingML schema sets. Signs from
  // 0xF000 to 0xF0FF lose that offset, so 0xF0A7 becomes 0xA7.
  return [
    color ? element("a:buClr", {}, color) : element("a:buClrTx"),
    size > 0 ? valueElement("a:buSzPct", size * 1000) : valueElement("a:buSzPts", -size * 100),
    font ? element("a:buFont", { typeface: font }) : element("a:buFontTx"),
    numbering
      ? element("a:buAutoNum", {
          type: numberings[numbering.scheme] ?? "arabicPeriod",
          startAt: numbering.start > 1 ? numbering.start : undefined,
        })
      : shown
        ? element("a:buBlip", {}, [element("a:blip", { "r:embed": shown.link })])
        : element("a:buChar", {
            char: String.fromCharCode(
              char >= FIRST_SYMBOL && char < FIRST_SYMBOL + 0x100 ? char - FIRST_SYMBOL : char,
            ),
          }),
  ];
}

/** A list style: all of its levels. */
export function levelsMarkup(
  name: string,
  levels: readonly TextLevel[],
  sources: FormatSources,
): XmlElement {
  return element(
    name,
    {},
    levels.map(({ paragraph, letters, added }, index) => {
      // A list style has no level below it to inherit from, so a place that is not stated is
      // written as zero.
      const own = { left: 0, first: 0, ...paragraph };
      return paragraphMarkup(`a:lvl${index + 1}pPr`, own, { paragraph: {} }, sources, {
        added,
        letters: lettersMarkup("a:defRPr", letters, {}, sources),
      });
    }),
  );
}
