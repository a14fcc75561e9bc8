// What the marks of a web page say about the text within them.

import { POINTS_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { entryOf } from "@orvane/core/entry-of";
import { isWebOrMail } from "@orvane/core/web-or-mail";
import type { Token } from "parse5";
import { lengthOf, type StyleText } from "../../vml/style-text.ts";
import { colorIn, readLineHeight, readLines, readMargins, readRoom } from "./html-box.ts";
import { cascade, type MarkNames, readDeclarations } from "./html-sheet.ts";
import type {
  LetterLook,
  ParagraphShape,
  WrittenCell,
  WrittenLine,
  WrittenSides,
} from "./text-writer.ts";

/**
 * What readMarkStyle finds for one mark. `look` and `shape` hold what is said of this mark itself;
 * what lies around it only serves to work out its size.
 */
export interface MarkStyle extends Pick<WrittenCell, "vertical"> {
  readonly names: MarkNames;
  readonly look: LetterLook;
  readonly shape: ParagraphShape;
  /**
   * True for "pre" marks, and for "pre", "pre-wrap" and "pre-line" in a style.
   */
  readonly keepsSpaces: boolean;
  readonly beginsPage: boolean;
  /** What follows begins one. */
  readonly endsPage: boolean;
  /** A block with the same room at both sides, however much there is. */
  readonly isInMiddle: boolean;
  readonly lines: WrittenSides<WrittenLine> | undefined;
  /** Of a table, around all of its cells. */
  readonly hasGrid: boolean;
  /** Between the lines and what they surround. */
  readonly room: WrittenSides<number>;
  /** In pixels; 0 where it isn't said. */
  readonly width: number;
  /** Of what is around it; 0 where it isn't said. */
  readonly widthPercent: number;
  /**
   * In pixels; 0 where it isn't said or is a share.
   */
  readonly height: number;
  /** What stands before the items of a list. */
  readonly listStyle?: string | undefined;
  /**
   * As written, for those who need more than the style: lists read "start" and "value" here,
   * tables "colspan" and "cellpadding".
   */
  readonly attributes: ReadonlyMap<string, string>;
}

const bold = { isBold: true };
const italic = { isItalic: true };
const underlined = { isUnderlined: true };
const struck = { isStruck: true };
const typed = { family: "Courier New" };
/**
 * The headings follow the numbered sizes below, from the sixth down: h1 has 24 points, h6 has 7.5.
 */
const looks: Readonly<Record<string, LetterLook>> = {
  b: bold,
  strong: bold,
  th: bold,
  h1: { isBold: true, sizePt: 24 },
  h2: { isBold: true, sizePt: 18 },
  h3: { isBold: true, sizePt: 13.5 },
  h4: { isBold: true, sizePt: 12 },
  h5: { isBold: true, sizePt: 10 },
  h6: { isBold: true, sizePt: 7.5 },
  i: italic,
  em: italic,
  cite: italic,
  var: italic,
  dfn: italic,
  address: italic,
  u: underlined,
  ins: underlined,
  s: struck,
  strike: struck,
  del: struck,
  sup: { place: "superscript" },
  sub: { place: "subscript" },
  code: typed,
  kbd: typed,
  samp: typed,
  tt: typed,
  pre: typed,
  mark: { ground: "FFFF00" },
};

/**
 * The look that a name brings by itself. readMarkStyle doesn't include it in its `look`, so
 * whoever wants both must join them.
 */
export function lookOfMark(name: string): LetterLook | undefined {
  return entryOf(looks, name);
}

const LINK_COLOR = "0563C1";
/** Points of the sizes that fonts go by. */
const numberedSizes = [7.5, 10, 12, 13.5, 18, 24, 36];
const alignments: Readonly<Record<string, string>> = {
  left: "left",
  center: "center",
  right: "right",
  justify: "both",
};
/**
 * "vertical-align" serves both cells and letters. Each table knows only its own words, so "super"
 * sets no height here and "middle" no place below.
 */
const heights: Readonly<Record<string, WrittenCell["vertical"]>> = {
  top: "top",
  middle: "center",
  bottom: "bottom",
};
const places: Readonly<Record<string, LetterLook["place"]>> = {
  super: "superscript",
  sub: "subscript",
};
const USUAL_SIZE_PT = 12;
/** Documents have no larger letters. */
const MOST_SIZE_PT = 1638;

/** `sheet` tells what is said of it elsewhere. */
export function readMarkStyle(
  name: string,
  written: readonly Token.Attribute[],
  outer: LetterLook,
  sheet: (names: MarkNames) => StyleText,
): MarkStyle {
  const attributes = new Map(written.map(({ name, value }) => [name, value]));
  // Lower case, because HtmlSheet lowers its sheets before it reads them. The set drops repeated
  // classes, whose rules would otherwise be looked up twice.
  const names: MarkNames = {
    name,
    id: attributes.get("id")?.toLowerCase(),
    classes: [...new Set(attributes.get("class")?.toLowerCase().split(/\s+/))],
  };
  // The mark's own style comes last and so wins over the sheets, whatever the weight of their
  // rules.
  const rules = cascade([sheet(names), readDeclarations(attributes.get("style") ?? "")]);
  // A length in the style goes first and is turned from points into pixels. A bare attribute
  // counts as pixels already: width="200" gives 200, while "50%" gives 0 and is left to
  // `widthPercent`.
  const pixelsOf = (name: string) => {
    const points = lengthOf(rules.get(name));
    if (points && points > 0) return points / POINTS_PER_PIXEL;
    // Shares of something else aren't known here.
    return /[%*]/.test(attributes.get(name) ?? "") ? 0 : numberIn(attributes, name);
  };
  const alignment =
    entryOf(alignments, rules.get("text-align")) ??
    entryOf(alignments, attributes.get("align")?.toLowerCase());
  const direction = rules.get("direction") ?? attributes.get("dir")?.toLowerCase();
  const isDirected = direction === "ltr" || direction === "rtl";
  // Stays empty where no direction is said, so that unsaid differs from left to right.
  const order = isDirected ? { isRightToLeft: direction === "rtl" } : {};
  // The older "page-break-" property wins where both are given; "avoid" counts as no break.
  const breaksPage = (side: string) =>
    /^(?:always|page)$/.test(rules.get(`page-break-${side}`) ?? rules.get(`break-${side}`) ?? "");
  const height = entryOf(
    heights,
    rules.get("vertical-align") ?? attributes.get("valign")?.toLowerCase(),
  );
  return {
    names,
    ...(height && { vertical: height }),
    look: {
      ...readLook(name, attributes, rules, outer),
      ...order,
      // The ground of a whole page lies behind more than its letters.
      ...(/^(?:html|body)$/.test(name) && { ground: undefined }),
    },
    shape: {
      ...(alignment !== undefined && { alignment }),
      ...order,
      ...readMargins(rules),
      ...readLineHeight(rules.get("line-height")),
    },
    keepsSpaces: name === "pre" || (rules.get("white-space") ?? "").startsWith("pre"),
    beginsPage: breaksPage("before"),
    endsPage: breaksPage("after"),
    isInMiddle: /auto/.test(rules.get("margin-left") ?? rules.get("margin") ?? ""),
    lines: readLines(rules),
    hasGrid: numberIn(attributes, "border") > 0,
    room: readRoom(rules),
    width: pixelsOf("width"),
    widthPercent: percentIn(rules.get("width") ?? attributes.get("width")),
    height: pixelsOf("height"),
    listStyle: rules.get("list-style-type") ?? rules.get("list-style"),
    attributes,
  };
}

type Texts = ReadonlyMap<string, string>;

/** Size and families in one rule, as pages have it where they fill the gap behind a list's label. */
const shortFont = /(?:^|\s)([\d.]{1,9}[a-z]{2})(?:\/\S+)?\s+(\S.*)/;

/**
 * Collects only what this mark states, leaving out the rest. A style goes before the attribute
 * with the same meaning, such as "color" or "face".
 */
function readLook(
  name: string,
  attributes: Texts,
  rules: StyleText,
  outer: LetterLook,
): LetterLook {
  const address = attributes.get("href") ?? "";
  const isLink = isWebOrMail(address);
  const weight = rules.get("font-weight") ?? /\bbold\b/.exec(rules.get("font") ?? "")?.[0];
  const place = entryOf(places, rules.get("vertical-align"));
  const slant = rules.get("font-style");
  const line = rules.get("text-decoration") ?? rules.get("text-decoration-line");
  // "bold 12pt/14pt arial" gives the size "12pt" and the families "arial".
  const [, shortSize, shortFamilies] = shortFont.exec(rules.get("font") ?? "") ?? [];
  const usualSize = entryOf(usualSizes, name);
  const statedSize = sizeOf(rules.get("font-size") ?? shortSize ?? usualSize, outer.sizePt);
  // size="3" takes the third entry, 12 points. A missing attribute counts as 0 and asks for entry
  // -1, which is undefined.
  const size = statedSize ?? numberedSizes[numberIn(attributes, "size") - 1];
  const families = rules.get("font-family") ?? shortFamilies ?? attributes.get("face");
  const family = familyOf(families);
  const color = colorIn(rules.get("color") ?? attributes.get("color"));
  const background = rules.get("background-color") ?? rules.get("background");
  const ground = colorIn(background ?? attributes.get("bgcolor"));
  // Documents make raised and lowered letters smaller by themselves.
  const isRaised = (place ?? lookOfMark(name)?.place ?? outer.place) !== undefined;
  // In text of 12 points, a raised 8 is dropped, or the letters would shrink twice; a raised 14 is
  // kept.
  const isOwnSize = size && !(isRaised && size < (outer.sizePt ?? USUAL_SIZE_PT));
  // The link comes first so that later entries can replace its look: "text-decoration: none" takes
  // its line away, and a stated color replaces its blue.
  return {
    ...(isLink && { link: address, isUnderlined: true, color: LINK_COLOR }),
    ...(weight && { isBold: /^bold|^[6-9]\d\d$/.test(weight) }),
    ...(slant && { isItalic: /italic|oblique/.test(slant) }),
    ...(line && { isUnderlined: /underline/.test(line), isStruck: /line-through/.test(line) }),
    ...(rules.get("display") === "none" && { isHidden: true }),
    ...(isOwnSize && { sizePt: size }),
    ...(place && { place }),
    ...readCapitals(rules),
    ...(family && { family }),
    ...(color && { color }),
    ...(ground && { ground }),
  };
}

function readCapitals(rules: StyleText): LetterLook {
  const transform = rules.get("text-transform");
  if (transform === "uppercase") return { capitals: "caps" };
  if (/small-caps/.test(rules.get("font-variant") ?? "")) return { capitals: "smallCaps" };
  // An empty result says nothing. Any other transform, such as "none", sets the key to undefined,
  // which overwrites an earlier value when spread over it.
  return transform === undefined ? {} : { capitals: undefined };
}

/** What pages call the fonts of whichever system they are on. */
const systemFamilies: Readonly<Record<string, string>> = {
  serif: "Times New Roman",
  "sans-serif": "Arial",
  monospace: "Courier New",
};

/** The first that is the name of a font. */
function familyOf(families = ""): string | undefined {
  // Names past the twentieth are ignored, which bounds the work on very long lists. "system-ui,
  // 'my font', serif" gives "my font".
  const names = families.split(",", 20).map((name) => name.replace(/["']/g, "").trim());
  const name = names.find((one) => one !== "" && !/^(?:-|ui-|system-ui|blinkmac)/.test(one));
  return name && (entryOf(systemFamilies, name) ?? name);
}

function percentIn(text: string | undefined): number {
  // Drops the fraction and stops at 100: "33.3%" gives 33, "150%" gives 100. Anything but a
  // percentage gives 0.
  const [, percent] = /^\s*(\d{1,3})(?:\.\d{1,9})?%/.exec(text ?? "") ?? [];
  return Math.min(100, Number(percent ?? 0));
}

export function numberIn(texts: Texts, name: string): number {
  // Reads leading digits, so "12px" gives 12. Missing, unreadable and zero all give 0, which
  // callers replace by their own default, as beginList does with 1.
  return Number.parseInt(texts.get(name) ?? "", 10) || 0;
}

const usualSizes: Readonly<Record<string, string>> = { small: "smaller", big: "larger" };
/** In the order of the numbers that fonts go by. */
const namedSizes = "x-small small medium large x-large xx-large xxx-large".split(" ");
const relativeSizes: Readonly<Record<string, number>> = { smaller: 1 / 1.2, larger: 1.2 };

/** Some sizes are shares of that around them. */
function sizeOf(size: string | undefined, outerPt = USUAL_SIZE_PT): number | undefined {
  // "medium" is third in both lists and gives 12 points; an unknown word is at -1 and gives
  // undefined.
  const named = numberedSizes[namedSizes.indexOf(size ?? "")];
  const step = entryOf(relativeSizes, size);
  if (named || step) return named ?? outerPt * (step ?? 1);
  const [, share, unit] = /^([\d.]{1,9})(r?em|%)$/.exec(size ?? "") ?? [];
  // Around text of 10 points, "1.5em" and "150%" both give 15, while "1.5rem" gives 18, as it goes
  // by the usual size.
  const ofPt = unit === "rem" ? USUAL_SIZE_PT : unit === "%" ? outerPt / 100 : outerPt;
  const points = share === undefined ? lengthOf(size) : Number(share) * ofPt;
  // Zero, negative and unreadable sizes count as unsaid; "1.2.3em" becomes NaN and ends here too.
  return points && points > 0 ? Math.min(points, MOST_SIZE_PT) : undefined;
}
