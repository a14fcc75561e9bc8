// What a style, or a run itself, states about letters. Looks are laid over one another:
// a member that a stronger look has replaces the weaker one's. Toggles are different,
// since a toggle in a style turns over what the styles below it say.

import type { Shadow } from "@orvane/core/drawingml/effect-records";
import type { Border, CombinedText, RunFormat } from "@orvane/core/models/word-text";
import { withoutSorting } from "@orvane/core/regional-format";
import type { ColorContext } from "../../drawing/colours.ts";
import { oneOf, roundPoints } from "../../drawing/measures.ts";
import { attribute, booleanAttribute, child, type XmlElement } from "../../xml/xml-element.ts";
import { halfPointsAttribute, isOn, twipsAttribute, valueIn } from "../word-values.ts";
import { readBorder } from "./borders.ts";
import { highlightColor } from "./highlight-colours.ts";
import {
  type LetterOutline,
  readLetterFill,
  readLetterOutline,
  readLetterShadow,
} from "./letter-outline.ts";
import { readStatement, type Statement } from "./statements.ts";
import {
  lineColor,
  readShading,
  readWordColor,
  type Shading,
  textColor,
  type WordColor,
} from "./word-colours.ts";

/** A font by its name, or by what it is to the theme ("minorHAnsi"), which wins. */
export interface FontChoice {
  /**
   * A stronger look replaces the whole choice, so a name stated there isn't beaten by a theme font
   * from below.
   */
  readonly name?: string;
  readonly theme?: string;
}

/**
 * Undefined means that a style doesn't mention the toggle; `false` means that it does.
 * `layStyledRuns` needs the difference, so don't fill in defaults here.
 */
interface Toggles {
  bold?: boolean;
  boldCs?: boolean;
  italic?: boolean;
  italicCs?: boolean;
  allCaps?: boolean;
  smallCaps?: boolean;
  strikethrough?: boolean;
  hidden?: boolean;
  outlined?: boolean;
  embossed?: boolean;
  engraved?: boolean;
  shadowed?: boolean;
}

/**
 * Several members have a "none" or "baseline" beside undefined, because a stronger look must be
 * able to cancel what a weaker one states.
 */
export interface RunLook extends Toggles {
  /** The character style that the run names; a style itself has none. */
  styleId?: string;
  ascii?: FontChoice;
  highAnsi?: FontChoice;
  eastAsia?: FontChoice;
  complexScript?: FontChoice;
  fontHint?: "default" | "eastAsia" | "cs";
  fontSize?: number;
  fontSizeCs?: number;
  rtl?: boolean;
  cs?: boolean;
  lang?: string;
  langEastAsia?: string;
  langBidi?: string;
  color?: WordColor;
  underline?: string;
  underlineColor?: WordColor;
  doubleStrikethrough?: boolean;
  highlight?: string | "none";
  shading?: Shading;
  border?: Border & { shadow?: boolean; frame?: boolean };
  vertAlign?: "superscript" | "subscript" | "baseline";
  position?: number;
  charSpacing?: number;
  /**
   * A share and not a percentage: 1 is the usual width.
   */
  charScale?: number;
  kerning?: number;
  snapToGrid?: boolean;
  emphasisMark?: RunFormat["emphasisMark"] | "none";
  letterOutline?: LetterOutline | "none";
  letterShadow?: Shadow | "none";
  /**
   * `false` is stated by a text fill other than `w14:noFill`, and so cancels a weaker look's
   * `true`.
   */
  isUnfilled?: boolean;
  /**
   * A width of 0 cancels the fitting of a weaker look; `runFormat` leaves it out.
   */
  fitText?: { readonly widthTwips: number; readonly id?: string };
  eastAsianLayout?: UprightText | CombinedText | "none";
}

/** Letters that stand side by side in a vertical line. */
interface UprightText {
  /**
   * Present in this kind alone, which is how `runFormat` tells it from `CombinedText`.
   */
  readonly isUpright: true;
  readonly isCompressed: boolean;
  /** Neighbouring runs of one id stand there together. */
  readonly id?: string;
}

/**
 * An entry here does two things: the element is read as on or off, and its member is counted
 * across styles by `layStyledRuns`. `w:dstrike` is therefore kept apart in `statements`, where the
 * stronger look simply replaces the weaker.
 */
const toggles: ReadonlyMap<string, keyof Toggles> = new Map([
  ["w:b", "bold"],
  ["w:bCs", "boldCs"],
  ["w:i", "italic"],
  ["w:iCs", "italicCs"],
  ["w:caps", "allCaps"],
  ["w:smallCaps", "smallCaps"],
  ["w:strike", "strikethrough"],
  ["w:vanish", "hidden"],
  ["w:outline", "outlined"],
  ["w:emboss", "embossed"],
  ["w:imprint", "engraved"],
  ["w:shadow", "shadowed"],
]);

const heights = ["superscript", "subscript", "baseline"] as const;
const emphasisMarks = ["none", "dot", "comma", "circle", "underDot"] as const;

/**
 * Taken from the map, so a new toggle joins the counting without a second list to keep.
 */
const toggleNames: readonly (keyof Toggles)[] = [...toggles.values()];

/**
 * Shared by all runs without properties and so must not be written to; `layLooks` starts from a
 * new object.
 */
export const plainRun: RunLook = {};

/**
 * For elements whose reading doesn't depend on what the look already has. Those that fall back on
 * an earlier value are in `readProperty`.
 */
const statements = new Map<string, Statement<RunLook>>([
  ["w:rStyle", (element) => ({ styleId: valueIn(element) })],
  ["w:rtl", (element) => ({ rtl: isOn(element) })],
  ["w:cs", (element) => ({ cs: isOn(element) })],
  ["w:dstrike", (element) => ({ doubleStrikethrough: isOn(element) })],
  ["w:highlight", (element) => ({ highlight: highlightColor(valueIn(element)) })],
  ["w:shd", (element, context) => ({ shading: readShading(element, context) })],
  ["w:bdr", (element, context) => ({ border: readTextBorder(element, context) })],
  ["w:vertAlign", (element) => ({ vertAlign: oneOf(valueIn(element), heights) })],
  ["w:position", (element) => ({ position: halfPointsAttribute(element, "w:val") })],
  ["w:spacing", (element) => ({ charSpacing: twipsAttribute(element, "w:val") })],
  ["w:w", (element) => ({ charScale: readScale(valueIn(element)) })],
  ["w:kern", (element) => ({ kerning: halfPointsAttribute(element, "w:val") })],
  ["w:snapToGrid", (element) => ({ snapToGrid: isOn(element) })],
  ["w:em", (element) => ({ emphasisMark: oneOf(valueIn(element), emphasisMarks) })],
  [
    "w14:textOutline",
    (element, context) => ({ letterOutline: readLetterOutline(element, context) }),
  ],
  ["w14:shadow", (element, context) => ({ letterShadow: readLetterShadow(element, context) })],
  ["w:fitText", (element) => ({ fitText: readFitText(element) })],
  ["w:eastAsianLayout", (element) => ({ eastAsianLayout: readEastAsianLayout(element) })],
]);

/** Reads a `w:rPr`. */
export function readRunLook(properties: XmlElement | undefined, context: ColorContext): RunLook {
  if (!properties || properties.children.length === 0) return plainRun;
  const look: RunLook = {};
  // File order matters where two elements set one member. `w:color` and `w14:textFill` both write
  // `color`, and the last one with a readable colour wins.
  for (const element of properties.children) readProperty(look, element, context);
  return look;
}

function readProperty(look: RunLook, element: XmlElement, context: ColorContext): void {
  const toggle = toggles.get(element.name);
  if (toggle) {
    // A toggle for which `isOn` gives no answer counts as on, so an element that is present always
    // states something.
    look[toggle] = isOn(element) ?? true;
    return;
  }
  const value = valueIn(element);
  // Where one of these says nothing that is known, what was stated before it still counts.
  switch (element.name) {
    case "w:rFonts":
      readFonts(look, element);
      break;
    case "w:sz":
      look.fontSize = readSize(element) ?? look.fontSize;
      break;
    case "w:szCs":
      look.fontSizeCs = readSize(element) ?? look.fontSizeCs;
      break;
    case "w:lang":
      look.lang = withoutSorting(value) ?? look.lang;
      look.langEastAsia = withoutSorting(attribute(element, "w:eastAsia")) ?? look.langEastAsia;
      look.langBidi = withoutSorting(attribute(element, "w:bidi")) ?? look.langBidi;
      break;
    case "w:color":
      look.color = readWordColor(element, textColor, context) ?? look.color;
      break;
    case "w:u":
      // A `w:u` that gives only a colour keeps the underline stated before it in these properties,
      // or else becomes "single". The colour has no such fallback: a `w:u` without one drops that
      // of an earlier `w:u`.
      look.underline = value ?? look.underline ?? "single";
      look.underlineColor = readWordColor(element, lineColor, context);
      break;
    case "w14:textFill":
      look.isUnfilled = child(element, "w14:noFill") !== undefined;
      // A fill of several colours gives undefined here, which leaves the colour from an earlier
      // `w:color` standing for all.
      look.color = readLetterFill(element, context) ?? look.color;
      break;
    default:
      readStatement(look, element, statements, context);
  }
}

/**
 * The two flags are added only when they are true, so a missing one means off.
 */
function readTextBorder(element: XmlElement, context: ColorContext): RunLook["border"] {
  return {
    ...readBorder(element, context),
    ...(booleanAttribute(element, "w:shadow") && { shadow: true }),
    ...(booleanAttribute(element, "w:frame") && { frame: true }),
  };
}

/**
 * `twipsAttribute` gives points, hence the 20 to get back to twips: 1440 is read as 72 and becomes
 * 1440 again. A missing or negative width gives 0.
 */
function readFitText(element: XmlElement): RunLook["fitText"] {
  const widthTwips = Math.max(0, (twipsAttribute(element, "w:val") ?? 0) * 20);
  return { widthTwips, id: attribute(element, "w:id") };
}

function readFonts(look: RunLook, element: XmlElement): void {
  // Empty attributes, and names of blanks alone, count as missing. Name and theme are both kept if
  // both are there. With neither the result is undefined, and the `??` below keep the earlier
  // choice for that script.
  const choice = (name: string, themeName: string): FontChoice | undefined => {
    const theme = attribute(element, themeName) || undefined;
    const direct = attribute(element, name)?.trim() || undefined;
    if (theme === undefined && direct === undefined) return undefined;
    return { ...(direct !== undefined && { name: direct }), ...(theme !== undefined && { theme }) };
  };
  look.ascii = choice("w:ascii", "w:asciiTheme") ?? look.ascii;
  look.highAnsi = choice("w:hAnsi", "w:hAnsiTheme") ?? look.highAnsi;
  look.eastAsia = choice("w:eastAsia", "w:eastAsiaTheme") ?? look.eastAsia;
  look.complexScript = choice("w:cs", "w:cstheme") ?? look.complexScript;
  look.fontHint =
    oneOf(attribute(element, "w:hint"), ["default", "eastAsia", "cs"]) ?? look.fontHint;
}

const LARGEST_SIZE = 1638;

/**
 * The file counts in half points: 24 gives 12, and 4000 would be 2000 but is cut to 1638. Sizes of
 * 0 or less give undefined, so the size stated before or below holds.
 */
function readSize(element: XmlElement): number | undefined {
  const size = halfPointsAttribute(element, "w:val");
  return size === undefined || size <= 0 ? undefined : Math.min(size, LARGEST_SIZE);
}

/**
 * "150%" and "150" both give 1.5. Text that is no number becomes NaN, which fails both comparisons
 * and so ends as undefined, like values outside 1 to 600.
 */
function readScale(value: string | undefined): number | undefined {
  const percent = Number(value?.replace("%", "") ?? Number.NaN);
  return percent >= 1 && percent <= 600 ? roundPoints(percent / 100) : undefined;
}

/**
 * Upright is tested first and wins if the element asks for both kinds. An element that asks for
 * neither gives "none", not undefined, so that it cancels a layout from a weaker look.
 */
function readEastAsianLayout(element: XmlElement): RunLook["eastAsianLayout"] {
  const id = attribute(element, "w:id");
  if (booleanAttribute(element, "w:vert")) {
    return {
      isUpright: true,
      isCompressed: booleanAttribute(element, "w:vertCompress") === true,
      id,
    };
  }
  if (!booleanAttribute(element, "w:combine")) return "none";
  return {
    id,
    brackets: oneOf(attribute(element, "w:combineBrackets"), ["round", "square", "angle", "curly"]),
  };
}

/** The stronger look comes last. Members without a value leave what lies below. */
export function layRuns(...looks: readonly RunLook[]): RunLook {
  return layLooks(looks);
}

/** The same for any look. Members that are `joined` are laid side by side. */
export function layLooks<Look extends object>(
  looks: readonly Look[],
  ...joined: readonly (keyof Look)[]
): Look {
  const result = {} as Look;
  for (const look of looks) {
    // Read before `assignDefined` replaces them. A joined member is merged only if both looks have
    // it, one level deep, with the stronger look's entries winning; otherwise the one that exists
    // is taken as it is.
    const below = joined.map((name) => result[name]);
    assignDefined(result, look);
    for (const [index, name] of joined.entries())
      if (below[index] && look[name]) result[name] = { ...below[index], ...look[name] };
  }
  return result;
}

/**
 * Undefined in `source` never erases a value, while `false`, 0 and "none" overwrite. Nested
 * objects are passed on by reference, not copied, so the laid look shares them with its sources.
 */
export function assignDefined<Look extends object>(target: Look, source: Look): void {
  for (const name in source) {
    if (source[name] !== undefined) target[name] = source[name];
  }
}

/**
 * Looks of a table style, a paragraph style and a character style over the document's
 * defaults. A toggle is on when an odd number of the styles has it, or the defaults do.
 */
export function layStyledRuns(defaults: RunLook, ...styles: readonly RunLook[]): RunLook {
  // Settles the other members, for which the strongest look wins. The toggles it lays are only
  // right where no style states them, and the loop replaces the rest.
  const result = layRuns(defaults, ...styles);
  for (const name of toggleNames) {
    // Bold in both a paragraph style and a character style makes two, so the letters aren't bold,
    // unless the defaults are. A stated `false` isn't counted: `true` below and `false` above make
    // one, which is on. A run's own look passed as a style would be counted too.
    const stating = styles.filter((style) => style[name] !== undefined);
    // With no style to count, the value that `layRuns` took from the defaults stays, even if it is
    // undefined.
    if (stating.length === 0) continue;
    const isOdd = stating.filter((style) => style[name]).length % 2 === 1;
    result[name] = defaults[name] === true || isOdd;
  }
  return result;
}
