// What a row of modifiers says about a section, as the content of a `w:sectPr`.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readModifiers } from "./modifiers.ts";
import { attribute, type PartStatement, StatedMarkup, type Statement } from "./stated-markup.ts";
import {
  type Attributes,
  isOn,
  namedBy,
  numberFormat,
  type ReadValue,
  signedWordOf,
  wordOf,
} from "./word-markup.ts";

const starts = ["continuous", "nextColumn", "nextPage", "evenPage", "oddPage"];
const verticalPlaces = ["top", "center", "both", "bottom"];
const restarts = ["continuous", "eachSect", "eachPage"];
const lineRestarts = ["newPage", "newSection", "continuous"];
const chapterSeparators = ["hyphen", "period", "colon", "emDash", "enDash"];
const grids = ["default", "linesAndChars", "lines", "snapToChars"];
/**
 * The place in the list is the stored number, so lrTb has to stand twice: 2 means the same as 0,
 * and without it 3 would no longer give btLr.
 */
const flows = ["lrTb", "tbRl", "lrTb", "btLr", "lrTbV", "tbRlV"];
const notePlaces = ["sectEnd", "pageBottom", "beneathText"];
const borderPages = ["allPages", "firstPage", "notFirstPage"];

/**
 * Two codes exist for each side. StatedMarkup goes through them in the order in which they were
 * last stated, so the later one decides, and from 0xc000 on it reads the border in the newer form.
 */
const sides: ReadonlyMap<number, string> = new Map([
  [0x702b, "top"],
  [0x702c, "left"],
  [0x702d, "bottom"],
  [0x702e, "right"],
  [0xd234, "top"],
  [0xd235, "left"],
  [0xd236, "bottom"],
  [0xd237, "right"],
]);

/**
 * Formats of note numbers are read from two bytes, while 0x300e, for page numbers, reads one and
 * so doesn't use this.
 */
const numberFormatOf: ReadValue = (value) => numberFormat(value.word(0));

/** What states an element. */
const elements = new Map<number, Statement>([
  [0x3009, ["type", namedBy(starts)]],
  [0x300a, ["titlePg", isOn]],
  [0x301a, ["vAlign", namedBy(verticalPlaces)]],
  [0x5033, ["textDirection", (value) => textFlow(value.word(0))]],
  [0x3228, ["bidi", isOn]],
  [0x322a, ["rtlGutter", isOn]],
]);
const footnoteElements = new Map<number, Statement>([
  [0x303b, ["pos", namedBy(notePlaces)]],
  [0x303c, ["numRestart", namedBy(restarts)]],
  [0x503f, ["numStart", wordOf]],
  [0x5040, ["numFmt", numberFormatOf]],
]);
const endnoteElements = new Map<number, Statement>([
  [0x303e, ["numRestart", namedBy(restarts)]],
  [0x5041, ["numStart", wordOf]],
  [0x5042, ["numFmt", numberFormatOf]],
]);

/**
 * Each name needs an entry in usualParts, as StatedMarkup assigns attributes onto it.
 */
type Part = "pgSz" | "pgMar" | "cols" | "pgNumType" | "lnNumType" | "docGrid" | "pgBorders";

/** What states an attribute of one of the section's elements. */
const attributes = new Map<number, PartStatement<Part>>([
  [0xb01f, ["pgSz", attribute("w:w", wordOf)]],
  [0xb020, ["pgSz", attribute("w:h", wordOf)]],
  [
    0x301d,
    ["pgSz", attribute("w:orient", (value) => (value.byte(0) === 2 ? "landscape" : "portrait"))],
  ],
  [0xb021, ["pgMar", attribute("w:left", wordOf)]],
  [0xb022, ["pgMar", attribute("w:right", wordOf)]],
  [0x9023, ["pgMar", attribute("w:top", signedWordOf)]],
  [0x9024, ["pgMar", attribute("w:bottom", signedWordOf)]],
  [0xb017, ["pgMar", attribute("w:header", wordOf)]],
  [0xb018, ["pgMar", attribute("w:footer", wordOf)]],
  [0xb025, ["pgMar", attribute("w:gutter", wordOf)]],
  [0x500b, ["cols", attribute("w:num", (value) => value.word(0) + 1)]],
  [0x900c, ["cols", attribute("w:space", wordOf)]],
  [0x3005, ["cols", attribute("w:equalWidth", isOn)]],
  [0x3019, ["cols", attribute("w:sep", isOn)]],
  [0x3000, ["pgNumType", attribute("w:chapSep", namedBy(chapterSeparators))]],
  [0x3001, ["pgNumType", attribute("w:chapStyle", (value) => value.byte(0) || undefined)]],
  [0x300e, ["pgNumType", attribute("w:fmt", (value) => numberFormat(value.byte(0)))]],
  [0x501c, ["pgNumType", attribute("w:start", wordOf)]],
  [0x7044, ["pgNumType", attribute("w:start", (value) => value.long(0))]],
  [0x5015, ["lnNumType", attribute("w:countBy", wordOf)]],
  [0x501b, ["lnNumType", attribute("w:start", wordOf)]],
  [0x9016, ["lnNumType", attribute("w:distance", (value) => value.word(0) || undefined)]],
  [0x3013, ["lnNumType", attribute("w:restart", namedBy(lineRestarts))]],
  [0x5032, ["docGrid", attribute("w:type", (value) => grids[value.word(0)])]],
  [0x9031, ["docGrid", attribute("w:linePitch", signedWordOf)]],
  [0x522f, ["pgBorders", readBorderPlace]],
  [0x7030, ["docGrid", attribute("w:charSpace", (value) => value.signedLong(0))]],
]);

/**
 * In twentieths of a point, as w:pgMar counts: 1440 is an inch, 1800 an inch and a quarter, 720
 * half an inch.
 */
const USUAL_MARGIN = 1440;
const USUAL_SIDE_MARGIN = 1800;
const USUAL_DISTANCE = 720;

/**
 * A number outside the list falls back to the usual flow, so there is a result for any index.
 */
export function textFlow(index: number): string {
  return flows[index] ?? "lrTb";
}

/**
 * Starts from the usual values, lets the modifiers replace them in order, and afterwards drops or
 * completes what depends on several of them. An empty row therefore still gives pgSz, pgMar and
 * cols.
 */
export function readSection(bytes: Uint8Array): readonly XmlElement[] {
  const stated = new StatedMarkup<Part>(undefined, elements, usualParts(), attributes);
  // The keys become the names of the elements at the end. Notes have tables of their own because
  // numStart, numRestart and numFmt occur in both and would replace each other in a single map.
  const notes = {
    footnotePr: new StatedMarkup(undefined, footnoteElements, {}),
    endnotePr: new StatedMarkup(undefined, endnoteElements, {}),
  };
  // Widths and spaces are kept by the number of their column, as they come in separate modifiers.
  // A second one for the same column replaces the first.
  const widths = new Map<number, number>();
  const spaces = new Map<number, number>();
  for (const { code, value } of readModifiers(bytes)) {
    // All three get every modifier. A code that a table lacks changes no markup but is remembered,
    // which the questions about 0x3011 and the borders below rely on.
    for (const markup of [stated, ...Object.values(notes)]) markup.take(code, value);
    // The first byte is the number of the column, and the width follows in the two bytes after it.
    if (code === 0xf203) widths.set(value.byte(0), value.word(1));
    if (code === 0xf204) spaces.set(value.byte(0), value.word(1));
  }
  // These four can't go out as they are: two depend on further conditions, and the other two may
  // get children. The rest, pgSz, pgMar and docGrid, passes through.
  const { cols, pgNumType, lnNumType, pgBorders, ...parts } = stated.parts;
  const { "w:start": start = 1, ...format } = pgNumType;
  // A stated start counts only if 0x3011 is on: 5 with the switch off leaves no w:start, and the
  // switch without a number gives 1. A stated 0 stays 0, since the default replaces only
  // undefined.
  const pageNumbers = stated.isOn(0x3011) ? { ...format, "w:start": start } : format;
  // With w:countBy missing or 0, lines are not numbered, and a start, distance or restart alone
  // must not make an element. The empty object is skipped by markup.
  const lineNumbers = lnNumType["w:countBy"] ? lnNumType : {};
  // Widths count only where equal width was expressly switched off; undefined is not enough. The
  // columns come in the order in which their widths were first stated.
  const columns = cols["w:equalWidth"] === false ? [...widths] : [];
  const borders = stated.borders(sides);
  // The parts given to markup replace its own, and cols and pgBorders are missing from them on
  // purpose: they are built here with their children and would otherwise appear twice. Attributes
  // of pgBorders without a single border are dropped.
  return [
    ...stated.markup({ ...parts, pgNumType: pageNumbers, lnNumType: lineNumbers }),
    element(
      "w:cols",
      cols,
      columns.map(([index, width]) =>
        element("w:col", { "w:w": width, "w:space": spaces.get(index) }),
      ),
    ),
    ...(borders.length > 0 ? [element("w:pgBorders", pgBorders, borders)] : []),
    ...Object.entries(notes).flatMap(([name, { elements }]) =>
      elements.size > 0 ? element(`w:${name}`, {}, [...elements.values()]) : [],
    ),
  ];
}

/** What holds where a section says nothing else. */
const usualParts = (): Readonly<Record<Part, Attributes>> => ({
  pgSz: { "w:w": 12240, "w:h": 15840 },
  pgMar: {
    "w:top": USUAL_MARGIN,
    "w:bottom": USUAL_MARGIN,
    "w:left": USUAL_SIDE_MARGIN,
    "w:right": USUAL_SIDE_MARGIN,
    "w:header": USUAL_DISTANCE,
    "w:footer": USUAL_DISTANCE,
  },
  cols: { "w:space": USUAL_DISTANCE },
  pgNumType: {},
  lnNumType: {},
  docGrid: {},
  pgBorders: {},
});

/**
 * One word holds three answers: bits 0 to 2 choose the pages, 3 and 4 the depth, 5 to 7 what the
 * distance is measured from. So 0x21 gives firstPage, front and page. Page values from 3 on have
 * no name and give undefined.
 */
function readBorderPlace(value: StreamBytes): Attributes {
  const stated = value.word(0);
  return {
    "w:display": borderPages[stated & 7],
    "w:zOrder": stated & 0x18 ? "back" : "front",
    "w:offsetFrom": stated & 0xe0 ? "page" : "text",
  };
}
