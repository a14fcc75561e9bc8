// What a style, or a paragraph itself, states about a paragraph. As with letters, the
// members of a stronger look replace those of a weaker one; tab stops add up.

import type { TextDirection } from "@orvane/core/models/word-section";
import type { Border, FramePr, Paragraph, TabStop } from "@orvane/core/models/word-text";
import type { ColorContext } from "../../drawing/colours.ts";
import { oneOf, roundPoints } from "../../drawing/measures.ts";
import {
  attribute,
  booleanAttribute,
  child,
  numberAttribute,
  type XmlElement,
} from "../../xml/xml-element.ts";
import { isOn, twipsAttribute, valueIn, wholeAttribute } from "../word-values.ts";
import { readSides } from "./borders.ts";
import { assignDefined } from "./run-look.ts";
import { readStatement, type Statement } from "./statements.ts";
import { readTextDirection } from "./text-direction.ts";
import { readShading, type Shading } from "./word-colours.ts";

/**
 * `borderNames` is checked against this union, so a side added here must get its element names
 * there.
 */
type BorderSide = "top" | "bottom" | "left" | "right" | "between" | "bar";

/** A length that a file may also give in characters or lines, for which it needs the font or grid. */
export interface Measure {
  /**
   * Missing when the file gives a count alone. It is then left out, not set to undefined, so that
   * spreading this measure over a weaker one keeps the weaker points.
   */
  readonly points?: number;
  /** The length in characters or lines. 0 says that it isn't counted in them: the points hold. */
  readonly units: number;
}

/**
 * A stop as the file states it. "clear" is no stop but an order to remove the one at the same
 * `pos`, and it stays in the list until `effectiveTabs` carries it out.
 */
export interface StatedTab {
  readonly pos: number;
  readonly alignment: TabStop["alignment"] | "clear";
  readonly leader?: TabStop["leader"];
}

/**
 * A member that is missing or undefined is unstated and lets the weaker look through. `false` and
 * 0 are statements and replace what lies below.
 */
export interface ParagraphLook {
  styleId?: string;
  numberingId?: number;
  listLevel?: number;
  /** Levels count from 0. Text that is no heading has 9. */
  outlineLevel?: number;
  alignment?: Paragraph["alignment"];
  bidi?: boolean;
  indentLeft?: Measure;
  indentRight?: Measure;
  /** Negative when it hangs. */
  indentFirst?: Measure;
  spaceBefore?: Measure;
  spaceAfter?: Measure;
  beforeAutospacing?: boolean;
  afterAutospacing?: boolean;
  contextualSpacing?: boolean;
  lineHeight?: number;
  lineRule?: "auto" | "exact" | "atLeast";
  /** The paragraph or its style says it, and not the document's defaults or a table. */
  isLineHeightStated?: boolean;
  pageBreakBefore?: boolean;
  keepNext?: boolean;
  keepLines?: boolean;
  widowControl?: boolean;
  suppressLineNumbers?: boolean;
  tabs?: readonly StatedTab[];
  snapToGrid?: boolean;
  adjustRightInd?: boolean;
  overflowPunct?: boolean;
  wordWrap?: boolean;
  kinsoku?: boolean;
  autoSpaceDE?: boolean;
  autoSpaceDN?: boolean;
  /** The attributes of a `w:framePr`. A paragraph states those that its style has otherwise. */
  frame?: XmlElement["attributes"];
  /** Counts in frames alone. */
  textDirection?: TextDirection;
  shading?: Shading;
  borders?: Partial<Record<BorderSide, Border>>;
}

/**
 * Shared by all paragraphs without properties, so a look that comes from `readParagraphLook` must
 * not be written to. `layParagraphs` builds a new object instead.
 */
export const plainParagraph: ParagraphLook = {};

/**
 * Picks the members that can hold any boolean, which lets `readParagraphLook` assign
 * `isOn(element)` by a name found at run time. `-?` keeps undefined out of the resulting union.
 */
type SwitchName = {
  [Name in keyof ParagraphLook]-?: boolean extends ParagraphLook[Name] ? Name : never;
}[keyof ParagraphLook];

/**
 * Looked up before `statements`, so a new on-or-off element needs just an entry here and a boolean
 * member in the look.
 */
const switches: ReadonlyMap<string, SwitchName> = new Map([
  ["w:bidi", "bidi"],
  ["w:contextualSpacing", "contextualSpacing"],
  ["w:pageBreakBefore", "pageBreakBefore"],
  ["w:keepNext", "keepNext"],
  ["w:keepLines", "keepLines"],
  ["w:widowControl", "widowControl"],
  ["w:suppressLineNumbers", "suppressLineNumbers"],
  ["w:snapToGrid", "snapToGrid"],
  ["w:adjustRightInd", "adjustRightInd"],
  ["w:overflowPunct", "overflowPunct"],
  ["w:wordWrap", "wordWrap"],
  ["w:kinsoku", "kinsoku"],
  ["w:autoSpaceDE", "autoSpaceDE"],
  ["w:autoSpaceDN", "autoSpaceDN"],
]);

/**
 * Left and right have two names each, as files may call them start and end.
 */
const borderNames = {
  top: ["w:top"],
  bottom: ["w:bottom"],
  left: ["w:left", "w:start"],
  right: ["w:right", "w:end"],
  between: ["w:between"],
  bar: ["w:bar"],
} satisfies Record<BorderSide, readonly string[]>;

/**
 * `as const` keeps the words as literal types, so that what `oneOf` picks from them fits
 * `alignment`.
 */
const alignments = [
  "left",
  "start",
  "center",
  "right",
  "end",
  "both",
  "distribute",
  "lowKashida",
  "mediumKashida",
  "highKashida",
  "thaiDistribute",
] as const;

/**
 * These readers work from their element alone and return a partial look. Indents and spacing
 * aren't here because they write to the look directly and keep what an earlier element of the same
 * name has set.
 */
const statements = new Map<string, Statement<ParagraphLook>>([
  ["w:pStyle", (element) => ({ styleId: valueIn(element) })],
  ["w:numPr", readNumbering],
  ["w:outlineLvl", (element) => ({ outlineLevel: wholeAttribute(element, "w:val") })],
  ["w:jc", (element) => ({ alignment: oneOf(valueIn(element), alignments) })],
  ["w:tabs", (element) => ({ tabs: element.children.flatMap(readTab) })],
  ["w:framePr", (element) => ({ frame: element.attributes })],
  ["w:textDirection", (element) => ({ textDirection: readTextDirection(valueIn(element)) })],
  ["w:shd", (element, context) => ({ shading: readShading(element, context) })],
  ["w:pBdr", (element, context) => ({ borders: readSides(element, borderNames, context) })],
]);

/** Reads a `w:pPr`. */
export function readParagraphLook(
  properties: XmlElement | undefined,
  context: ColorContext,
): ParagraphLook {
  if (!properties || properties.children.length === 0) return plainParagraph;
  const look: ParagraphLook = {};
  // File order counts: where two elements state the same member, the later one is written over the
  // earlier. A switch for which `isOn` gives undefined counts as unstated when looks are laid.
  for (const element of properties.children) {
    const name = switches.get(element.name);
    if (name) look[name] = isOn(element);
    else if (element.name === "w:ind") readIndents(look, element);
    else if (element.name === "w:spacing") readSpacing(look, element);
    else readStatement(look, element, statements, context);
  }
  return look;
}

/**
 * The two are stated apart. A paragraph that gives a level alone leaves `numberingId` undefined
 * and so keeps the list of its style.
 */
function readNumbering(element: XmlElement): ParagraphLook {
  return {
    numberingId: wholeAttribute(child(element, "w:numId"), "w:val"),
    listLevel: readListLevel(child(element, "w:ilvl")),
  };
}

const DEEPEST_LEVEL = 8;

/**
 * Brings the level into 0 to 8: "12" gives 8 and "-1" gives 0. Without a readable number the
 * result is undefined, not 0, so the level of a weaker look holds.
 */
function readListLevel(element: XmlElement | undefined): number | undefined {
  const level = Number.parseInt(valueIn(element) ?? "", 10);
  return Number.isNaN(level) ? undefined : Math.min(DEEPEST_LEVEL, Math.max(0, level));
}

/**
 * Points win over a count. `w:left` of 720 twips beside `w:leftChars` of 300 gives 36 points and 0
 * units, while a `w:leftChars` of 150 alone gives 1.5 units. The 0 matters when looks are laid,
 * since it cancels a count from below that `measureOf` would otherwise prefer.
 */
function readMeasure(
  element: XmlElement,
  name: string,
  unitsName = `${name}Chars`,
): Measure | undefined {
  const points = twipsAttribute(element, `w:${name}`);
  const units = numberAttribute(element, `w:${unitsName}`);
  // Files that count in characters or lines keep the length beside the count.
  if (points !== undefined) return { points, units: 0 };
  return units === undefined ? undefined : { units: units / 100 };
}

/**
 * Keeps `points` absent if it was absent. An undefined member would erase the points of the
 * measure that this one is spread over.
 */
function negative({ points, units }: Measure): Measure {
  return points === undefined ? { units: -units } : { points: -points, units };
}

function readIndents(look: ParagraphLook, element: XmlElement): void {
  // `start` is tried in both its forms before `left`, so even a `w:startChars` alone beats a
  // `w:left` in twips. The same goes for `end` and `right`.
  const left = readMeasure(element, "start") ?? readMeasure(element, "left");
  const right = readMeasure(element, "end") ?? readMeasure(element, "right");
  const hanging = readMeasure(element, "hanging");
  const firstLine = readMeasure(element, "firstLine");
  // Hanging wins, but is laid over the first line instead of replacing it. A `w:firstLine` of 240
  // with a `w:hangingChars` of 200 gives 12 points and -2 units, of which the units count; with a
  // `w:hangingChars` of 0 the 12 points hold.
  const first = hanging ? { ...firstLine, ...negative(hanging) } : firstLine;
  if (left) look.indentLeft = left;
  if (right) look.indentRight = right;
  if (first) look.indentFirst = first;
}

function readSpacing(look: ParagraphLook, element: XmlElement): void {
  const before = readMeasure(element, "before", "beforeLines");
  const after = readMeasure(element, "after", "afterLines");
  if (before) look.spaceBefore = before;
  if (after) look.spaceAfter = after;
  // An attribute that is missing here leaves what an earlier `w:spacing` of the same properties
  // has said.
  look.beforeAutospacing =
    booleanAttribute(element, "w:beforeAutospacing") ?? look.beforeAutospacing;
  look.afterAutospacing = booleanAttribute(element, "w:afterAutospacing") ?? look.afterAutospacing;
  const line = twipsAttribute(element, "w:line");
  const rule = oneOf(attribute(element, "w:lineRule"), ["auto", "exact", "atLeast"]);
  // The sign survives as the rule alone: -240 twips give a height of 12 and "exact", whatever
  // `w:lineRule` says. A height without a rule is stored as "auto", so that it doesn't take on the
  // rule of a weaker look. A rule without a height leaves the height to what lies below.
  if (line !== undefined) look.lineHeight = Math.abs(line);
  // A negative height is an exact one.
  if (line !== undefined && line < 0) look.lineRule = "exact";
  else if (line !== undefined || rule !== undefined) look.lineRule = rule ?? "auto";
}

const tabAlignments = [
  "left",
  "start",
  "center",
  "right",
  "end",
  "decimal",
  "bar",
  "num",
  "clear",
] as const;

/**
 * A leader outside this list is left out of the stop.
 */
export const tabLeaders = ["dot", "hyphen", "underscore", "heavy", "middleDot"] as const;

/**
 * Returns a list of one or none so that `flatMap` drops other elements and stops without a
 * position. An unknown alignment becomes "left", and the stop is kept.
 */
function readTab(element: XmlElement): StatedTab[] {
  const pos = twipsAttribute(element, "w:pos");
  if (element.name !== "w:tab" || pos === undefined) return [];
  const leader = oneOf(attribute(element, "w:leader"), tabLeaders);
  return [
    {
      pos,
      alignment: oneOf(attribute(element, "w:val"), tabAlignments) ?? "left",
      ...(leader && { leader }),
    },
  ];
}

/**
 * "inline" is no place on the page: `readFrame` takes it as the sign that a paragraph leaves the
 * frame of its style.
 */
const verticalPlaces = ["inline", "top", "center", "bottom", "inside", "outside"] as const;

/** Each of these stands for what the style below says in other words. */
const framePlaces = [
  ["w:x", "w:xAlign"],
  ["w:xAlign", "w:x"],
  ["w:y", "w:yAlign"],
  ["w:yAlign", "w:y"],
  ["w:h", "w:hRule"],
] as const;

/**
 * Own attributes replace those below by name, and also remove their counterparts. If the style has
 * `w:xAlign` and the paragraph `w:x`, only `w:x` remains; otherwise the alignment would stand
 * beside a position meant to replace it. Only the map below is thinned, so a paragraph that states
 * both keeps both.
 */
function layFrames(
  below: XmlElement["attributes"],
  own: XmlElement["attributes"],
): XmlElement["attributes"] {
  const kept = new Map(below);
  for (const [stated, replaced] of framePlaces) if (own.has(stated)) kept.delete(replaced);
  return new Map([...kept, ...own]);
}

/** Undefined for a paragraph that stands in the text though its style has a frame. */
export function readFrame({
  frame: attributes,
  textDirection,
}: Pick<ParagraphLook, "frame" | "textDirection">): FramePr | undefined {
  // An empty map still makes a frame; only a missing one means that there is none.
  if (!attributes) return undefined;
  // The attributes may be merged from several looks and belong to no element, so they are wrapped
  // in one for the readers, which take elements.
  const element = { name: "w:framePr", attributes, children: [], text: "" };
  const text = (name: string) => attribute(element, `w:${name}`);
  const length = (name: string) => twipsAttribute(element, `w:${name}`);
  const anchors = ["text", "margin", "page"] as const;
  const dropCap = oneOf(text("dropCap"), ["none", "drop", "margin"]) ?? "none";
  const [x, y] = [length("x"), length("y")];
  const yAlign = oneOf(text("yAlign"), verticalPlaces);
  if (dropCap === "none" && yAlign === "inline") return undefined;
  // A height that is stated without its anchor counts from the margin.
  const hasHeight = yAlign !== undefined || !!y;
  // The fallback for a missing `w:vAnchor`. A `w:y` of 720 gives "margin", but a `w:y` of 0 counts
  // as no height and gives "text", as does a drop cap.
  const vAnchor = dropCap === "none" && hasHeight ? "margin" : "text";
  // A width or height of 0 is dropped as if unstated, whereas positions and spaces keep their 0. A
  // text direction is passed on for frames but not for drop caps, and "lrTb" is left out as the
  // plain case.
  return {
    framed: dropCap === "none" ? "frame" : "dropCap",
    dropCap,
    lines: wholeAttribute(element, "w:lines"),
    hAnchor: oneOf(text("hAnchor"), anchors) ?? "text",
    vAnchor: oneOf(text("vAnchor"), anchors) ?? vAnchor,
    x,
    y,
    xAlign: oneOf(text("xAlign"), ["left", "center", "right", "inside", "outside"]),
    yAlign,
    w: length("w") || undefined,
    h: length("h") || undefined,
    hRule: oneOf(text("hRule"), ["auto", "atLeast", "exact"]),
    wrap: oneOf(text("wrap"), ["around", "auto", "none", "notBeside", "through", "tight"]),
    hSpace: length("hSpace"),
    vSpace: length("vSpace"),
    textDirection: dropCap === "none" && textDirection !== "lrTb" ? textDirection : undefined,
  };
}

/** The stronger look comes last. */
export function layParagraphs(...looks: readonly ParagraphLook[]): ParagraphLook {
  const result: ParagraphLook = {};
  for (const look of looks) {
    // Taken before `assignDefined`, which overwrites these members with those of the stronger
    // look. The lines after it join the two.
    const { tabs, borders, frame, indentLeft, indentRight, indentFirst } = result;
    assignDefined(result, look);
    // Indents are joined member by member. 36 points below and 2 units above give both, and
    // `measureOf` goes by the units; 0 units above let the 36 points hold.
    if (look.indentLeft) result.indentLeft = { ...indentLeft, ...look.indentLeft };
    if (look.indentRight) result.indentRight = { ...indentRight, ...look.indentRight };
    if (look.indentFirst) result.indentFirst = { ...indentFirst, ...look.indentFirst };
    // The weaker stops must come first, since `effectiveTabs` lets the later statement at a
    // position win.
    if (tabs && look.tabs) result.tabs = [...tabs, ...look.tabs];
    if (frame && look.frame) result.frame = layFrames(frame, look.frame);
    // A stronger look that has only `top` leaves the other sides as they are below.
    if (borders && look.borders) result.borders = { ...borders, ...look.borders };
  }
  return result;
}

/** Later statements replace earlier ones at the same place; cleared stops vanish. */
export function effectiveTabs(tabs: readonly StatedTab[] | undefined): TabStop[] {
  // Keyed by position, so a "clear" works only on exactly the same `pos` and only on stops before
  // it in the list. Left at 36, right at 72 and clear at 36 leave the stop at 72. A later stop
  // replaces the earlier one whole, its leader included.
  const stops = new Map<number, TabStop>();
  for (const { pos, alignment, leader } of tabs ?? []) {
    if (alignment === "clear") stops.delete(pos);
    else stops.set(pos, { pos, alignment, ...(leader && { leader }) });
  }
  return [...stops.values()].sort((one, other) => one.pos - other.pos);
}

/** Points; `unitPt` is the width of a character or the height of a line. */
export function measureOf(measure: Measure | undefined, unitPt: number): number | undefined {
  // A count other than 0 wins over points: 36 points and 2 units with a `unitPt` of 10 give 20.
  // With 0 units the 36 points are returned, and without a measure undefined.
  return measure?.units ? roundPoints(measure.units * unitPt) : measure?.points;
}
