// What a row of modifiers says about a paragraph, as the content of a `w:pPr`, and what it
// says about the paragraph's place in a table.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readModifiers } from "./modifiers.ts";
import { OLDER_LIST_MARK } from "./older-lists.ts";
import type { NameLists } from "./run-markup.ts";
import { type PartStatement, StatedMarkup, type Statement } from "./stated-markup.ts";
import {
  type Attributes,
  formerLookMarkup,
  isOn,
  olderShadingMarkup,
  setting,
  shadingMarkup,
} from "./word-markup.ts";

export interface ParagraphFacts {
  readonly properties: readonly XmlElement[];
  /** How many tables it stands in. */
  readonly depth: number;
  /** Ends a cell of an inner table; those of outer ones end with a sign. */
  readonly endsInnerCell: boolean;
  /** Stands for the end of a row, and holds what the row looks like. */
  readonly endsRow: boolean;
  /** The look of its label, where the file knows no lists. */
  readonly olderList?: StreamBytes;
}

/** Lines run to the left. Where a paragraph doesn't say, its style may. */
export const RIGHT_TO_LEFT = 0x2441;

/** What states an element. */
const elements = new Map<number, Statement>([
  [0x2405, ["keepLines", isOn]],
  [0x2406, ["keepNext", isOn]],
  [0x2407, ["pageBreakBefore", isOn]],
  [0x240c, ["suppressLineNumbers", isOn]],
  [0x2431, ["widowControl", isOn]],
  [0x2433, ["kinsoku", isOn]],
  [0x2434, ["wordWrap", isOn]],
  [0x2435, ["overflowPunct", isOn]],
  [0x2437, ["autoSpaceDE", isOn]],
  [0x2438, ["autoSpaceDN", isOn]],
  [RIGHT_TO_LEFT, ["bidi", isOn]],
  [0x2447, ["snapToGrid", isOn]],
  [0x2448, ["adjustRightInd", isOn]],
  [0x246d, ["contextualSpacing", isOn]],
  [0x2640, ["outlineLvl", (value) => value.byte(0)]],
  [0x442d, ["shd", (value) => olderShadingMarkup(value.word(0))]],
  [0xc64d, ["shd", (value) => shadingMarkup(value)]],
]);

const sides: ReadonlyMap<number, string> = new Map([
  [0x6424, "top"],
  [0x6425, "left"],
  [0x6426, "bottom"],
  [0x6427, "right"],
  [0x6428, "between"],
  [0x6629, "bar"],
  [0xc64e, "top"],
  [0xc64f, "left"],
  [0xc650, "bottom"],
  [0xc651, "right"],
  [0xc652, "between"],
  [0xc653, "bar"],
]);

/** Alignments follow the reading direction, unless the file only knows sides. */
const paperAlignments = ["left", "center", "right", "both", "distribute"];
const kashidas = ["mediumKashida", "both", "highKashida", "lowKashida", "thaiDistribute"];
const alignments = [...paperAlignments, ...kashidas];
const turned: Readonly<Record<string, string>> = { left: "right", right: "left" };

/** What lies at the paper's left is where lines that run to the left end. */
export function turnedSide(side: string | undefined, isRightToLeft: boolean): string | undefined {
  return isRightToLeft ? (turned[side ?? ""] ?? side) : side;
}

/** The second counts from the paper's left and right, whatever the reading direction. */
type Part = "ind" | "paperInd" | "spacing" | "framePr";

/** What states attributes of an element that several modifiers make up. */
const attributes = new Map<number, PartStatement<Part>>([
  [0x840e, ["paperInd", (value) => ({ "w:right": value.signedWord(0) })]],
  [0x840f, ["paperInd", (value) => ({ "w:left": value.signedWord(0) })]],
  [0x845d, ["ind", (value) => ({ "w:right": value.signedWord(0) })]],
  [0x845e, ["ind", (value) => ({ "w:left": value.signedWord(0) })]],
  [0x8411, ["ind", (value) => ({ "w:firstLine": value.signedWord(0) })]],
  [0x8460, ["ind", (value) => ({ "w:firstLine": value.signedWord(0) })]],
  [0x4455, ["ind", (value) => ({ "w:rightChars": value.signedWord(0) })]],
  [0x4456, ["ind", (value) => ({ "w:leftChars": value.signedWord(0) })]],
  [0x4457, ["ind", (value) => ({ "w:firstLineChars": value.signedWord(0) })]],
  [0xa413, ["spacing", (value) => ({ "w:before": value.word(0) })]],
  [0xa414, ["spacing", (value) => ({ "w:after": value.word(0) })]],
  [0x245b, ["spacing", (value) => ({ "w:beforeAutospacing": isOn(value) })]],
  [0x245c, ["spacing", (value) => ({ "w:afterAutospacing": isOn(value) })]],
  [0x6412, ["spacing", readLineHeight]],
  [0x261b, ["framePr", (value) => readFrames(value, ["w:vAnchor", "w:hAnchor"])]],
  [0x8418, ["framePr", (value) => readPlace(value.signedWord(0), ["w:x", "w:xAlign"], true)]],
  [0x8419, ["framePr", (value) => readPlace(value.signedWord(0), ["w:y", "w:yAlign"], false)]],
  [0x841a, ["framePr", (value) => ({ "w:w": value.word(0) })]],
  [0x442b, ["framePr", readFrameHeight]],
  [0x2423, ["framePr", (value) => ({ "w:wrap": wraps[value.byte(0)] })]],
  [0x442c, ["framePr", readDropCap]],
  [0x842e, ["framePr", (value) => ({ "w:vSpace": value.word(0) })]],
  [0x842f, ["framePr", (value) => ({ "w:hSpace": value.word(0) })]],
]);

export function readParagraph(
  bytes: Uint8Array,
  isRightToLeftBelow = false,
  author: NameLists["author"] = () => undefined,
): ParagraphFacts {
  const parts = { ind: {}, paperInd: {}, spacing: {}, framePr: {} };
  const stated = new StatedMarkup<Part>(undefined, elements, parts, attributes);
  const tabs: XmlElement[] = [];
  let endsRow = false;
  for (const { code, value } of readModifiers(bytes)) {
    stated.take(code, value);
    if (code === 0xc60d) tabs.push(...readTabs(value, 2));
    if (code === 0xc615) tabs.push(...readTabs(value, 4));
    if (code === 0x2417 || code === 0x244c) endsRow ||= isOn(value);
  }
  const list = stated.value(0x460b)?.signedWord(0);
  const isOlder = list === undefined || list === OLDER_LIST_MARK;
  const olderList = isOlder ? stated.value(0xc63e) : undefined;
  const depth = stated.value(0x6649)?.signedLong(0) ?? 0;
  return {
    properties: [...propertiesOf(stated, tabs, list, isRightToLeftBelow, author)],
    depth: Math.max(stated.isOn(0x2416) ? 1 : 0, depth),
    endsInnerCell: stated.isOn(0x244b),
    endsRow,
    ...(olderList && { olderList }),
  };
}

function* propertiesOf(
  stated: StatedMarkup<Part>,
  tabs: readonly XmlElement[],
  list: number | undefined,
  isRightToLeftBelow: boolean,
  author: NameLists["author"],
): Generator<XmlElement> {
  const isRightToLeft = stated.isOn(RIGHT_TO_LEFT, isRightToLeftBelow);
  const { paperInd, ind, ...parts } = stated.parts;
  yield* stated.markup({ ...parts, ind: { ...turnedIndents(paperInd, isRightToLeft), ...ind } });
  const change = stated.value(0xc63f);
  const former = change && formerLookMarkup("p", change, author);
  if (former) yield former;
  const paperSide = paperAlignments[stated.value(0x2403)?.byte(0) ?? -1];
  const jc =
    alignments[stated.value(0x2461)?.byte(0) ?? -1] ?? turnedSide(paperSide, isRightToLeft);
  if (jc !== undefined) yield setting("jc", jc);
  if (tabs.length > 0) yield element("w:tabs", {}, tabs);
  const borders = stated.borders(sides);
  if (borders.length > 0) yield element("w:pBdr", {}, borders);
  const level = stated.value(0x260a)?.byte(0);
  if (level !== undefined || list !== undefined) {
    yield element("w:numPr", {}, [
      ...(level === undefined ? [] : [setting("ilvl", level)]),
      // Numbers below 0 take a paragraph out of its list.
      ...(list === undefined ? [] : [setting("numId", Math.max(0, list))]),
    ]);
  }
}

/** Stops that are removed come first, then those that are added, with their kinds. */
function* readTabs(value: StreamBytes, removedBytes: number): Generator<XmlElement> {
  const removed = value.byte(0);
  for (let index = 0; index < removed; index++)
    yield tabMarkup("clear", value.signedWord(1 + index * 2));
  const at = 1 + removed * removedBytes;
  const added = value.byte(at);
  for (let index = 0; index < added; index++) {
    const kind = value.byte(at + 1 + added * 2 + index);
    yield tabMarkup(tabKinds[kind & 7], value.signedWord(at + 1 + index * 2), leaders[kind >> 3]);
  }
}

const tabMarkup = (kind = "left", place: number, leader?: string): XmlElement =>
  element("w:tab", { "w:val": kind, "w:pos": place, "w:leader": leader });

function turnedIndents(paperIndents: Attributes, isRightToLeft: boolean): Attributes {
  const { "w:left": left, "w:right": right } = paperIndents;
  return {
    ...(left !== undefined && { [isRightToLeft ? "w:right" : "w:left"]: left }),
    ...(right !== undefined && { [isRightToLeft ? "w:left" : "w:right"]: right }),
  };
}

const tabKinds = ["left", "center", "right", "decimal", "bar", "num"];
const leaders = [undefined, "dot", "hyphen", "underscore", "heavy", "middleDot"];

const horizontalFrames = ["text", "margin", "page"];
const verticalFrames = ["margin", "page", "text"];
/** Negative numbers, four apart, stand for places that follow the frame. */
const horizontalPlaces = ["left", "center", "right", "inside", "outside"];
const verticalPlaces = ["inline", "top", "center", "bottom", "inside", "outside"];

/** A place by its name, or a length, of which files store one more. */
export function readPlace(
  stated: number,
  [lengthName, placeName]: readonly [string, string],
  isHorizontal: boolean,
): Attributes {
  const names = isHorizontal ? horizontalPlaces : verticalPlaces;
  const name = stated <= 0 && stated % 4 === 0 ? names[-stated / 4] : undefined;
  return name === undefined ? { [lengthName]: stated - 1 } : { [placeName]: name };
}

/** How a frame or a table beside the text counts its places, down and across. */
export function readFrames(
  value: StreamBytes,
  [down, across]: readonly [string, string],
): Attributes {
  return {
    [down]: verticalFrames[(value.byte(0) >> 4) & 3],
    [across]: horizontalFrames[value.byte(0) >> 6],
  };
}

/**
 * The height is stored in 240ths of a line, or as a length: a negative one is exact, any other is
 * the least.
 */
function readLineHeight(value: StreamBytes): Attributes {
  const height = value.signedWord(0);
  if (value.word(2) !== 0) return { "w:line": height, "w:lineRule": "auto" };
  return { "w:line": Math.abs(height), "w:lineRule": height < 0 ? "exact" : "atLeast" };
}

function readFrameHeight(value: StreamBytes): Attributes {
  const height = value.word(0);
  const rule = height === 0 ? "auto" : height & 0x8000 ? "atLeast" : "exact";
  return { "w:h": height & 0x7fff, "w:hRule": rule };
}

const wraps = ["auto", "notBeside", "around", "none", "tight", "through"];
const dropCaps = ["none", "drop", "margin"];

function readDropCap(value: StreamBytes): Attributes {
  return { "w:dropCap": dropCaps[value.byte(0) & 7], "w:lines": value.byte(0) >> 3 };
}
