// Sections of the body: page, margins, columns, and the headers and footers that each
// has. A kind of header that a section does not state comes from the section before it.

import { definedOnly } from "@orvane/core/defined-only";
import type { StorySet } from "@orvane/core/models/word-document";
import type {
  ChapterNumbering,
  Columns,
  FinalSection,
  LineNumbering,
  PageBorders,
  PageGeometry,
  SectionBreak,
  SectionPlacement,
} from "@orvane/core/models/word-section";
import type { ColorContext } from "../drawing/colours.ts";
import { oneOf } from "../drawing/measures.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { DocumentFile } from "./document-file.ts";
import { readSides } from "./styles/borders.ts";
import { readTextDirection } from "./styles/text-direction.ts";
import { propertyValue, switchOf, twipsAttribute, wholeAttribute } from "./word-values.ts";

/**
 * Lengths are in points, 72 to the inch: a page of 8.5 by 11 inches, margins of one inch, and half
 * an inch to the header and footer.
 */
export const defaultGeometry: PageGeometry = {
  pageWidth: 612,
  pageHeight: 792,
  marginTop: 72,
  marginRight: 72,
  marginBottom: 72,
  marginLeft: 72,
  headerDistance: 36,
  footerDistance: 36,
};

const starts = ["continuous", "nextPage", "nextColumn", "evenPage", "oddPage"] as const;

/**
 * Picked from both records at once, so that one reader can fill these fields for a break and for
 * the last section alike.
 */
type SharedFields = Pick<
  SectionBreak & FinalSection,
  "columns" | "textDirection" | "pageNumType" | "titlePage"
>;

/** Reads the section that ends with a paragraph. */
export function readSectionBreak(
  properties: XmlElement,
  stories: { readonly headers: StorySet; readonly footers: StorySet },
  { main, styles }: DocumentFile,
): SectionBreak {
  // Unlike the last section, a break gets no default geometry: its placement holds only the page
  // sizes and margins that the file states. The headers and footers come ready from the caller.
  return {
    type: "sectionBreak",
    kind: oneOf(propertyValue(properties, "w:type"), starts),
    ...readSharedFields(properties, styles),
    ...stories,
    __sectionPlacement: readPlacement(properties, main.drawing),
  };
}

/** Reads the last section. Nothing is stated where the body ends without one. */
export function readFinalSection(
  properties: XmlElement | undefined,
  evenAndOddHeaders: boolean,
  { main, styles }: DocumentFile,
): FinalSection {
  // This is the shared constant itself, not a copy, so nobody may write to the result.
  if (!properties) return defaultGeometry;
  const placement = readPlacement(properties, main.drawing);
  const { vAlign, lineNumbering, docGridType, docGridLinePitch, docGridCharSpace } = placement;
  // The order matters: stated geometry replaces the defaults key by key. A page width of 11906
  // twips without margins gives 595.3 points wide and keeps the margins of 72. This works only
  // because readGeometry leaves out undefined keys, which would otherwise blot out a default.
  return {
    ...defaultGeometry,
    ...placement.pageGeometry,
    sectionStart: oneOf(propertyValue(properties, "w:type"), starts),
    ...readSharedFields(properties, styles),
    evenAndOddHeaders: evenAndOddHeaders || undefined,
    vAlign,
    lineNumbering,
    docGridType,
    docGridLinePitch,
    docGridCharSpace,
    pageBorders: placement.pageBorders,
    __sectionPlacement: placement,
  };
}

function readSharedFields(properties: XmlElement, styles: DocumentFile["styles"]): SharedFields {
  const numbers = child(properties, "w:pgNumType");
  const [start, fmt] = [wholeAttribute(numbers, "w:start"), attribute(numbers, "w:fmt")];
  // The chapter is undefined both without w:pgNumType and where its heading style is not found; a
  // stated start or format is kept in either case.
  const chapter = numbers && readChapterNumbering(numbers, styles);
  const direction = readTextDirection(propertyValue(properties, "w:textDirection"));
  // Usual values are left out: the direction "lrTb", and a title page that is off. The start is
  // compared with undefined, so numbering that begins at 0 still gets its record.
  return {
    columns: readColumns(child(properties, "w:cols")),
    textDirection: direction === "lrTb" ? undefined : direction,
    ...((start !== undefined || fmt !== undefined || chapter) && {
      pageNumType: { start, fmt, ...(chapter && { chapter }) },
    }),
    titlePage: switchOf(properties, "w:titlePg") || undefined,
  };
}

/**
 * The hyphen is not listed, since it is what readChapterNumbering falls back on.
 */
const chapterSeparators: ReadonlyMap<string, string> = new Map([
  ["period", "."],
  ["colon", ":"],
  ["emDash", "\u2014"],
  ["enDash", "\u2013"],
]);

function readChapterNumbering(
  numbers: XmlElement,
  styles: DocumentFile["styles"],
): ChapterNumbering | undefined {
  // A missing level counts as 0 and means no chapter numbers. Level 2 looks for the paragraph
  // style named "heading 2".
  const level = wholeAttribute(numbers, "w:chapStyle") ?? 0;
  const styleId = level > 0 ? styles.paragraphStyleNamed(`heading ${level}`) : undefined;
  if (styleId === undefined) return undefined;
  const separator = chapterSeparators.get(attribute(numbers, "w:chapSep") ?? "") ?? "-";
  return { styleId, separator };
}

/**
 * Serves both kinds of section, and fills in no defaults: its geometry may lack any side, and
 * readFinalSection completes it.
 */
function readPlacement(properties: XmlElement, context: ColorContext): SectionPlacement {
  const grid = child(properties, "w:docGrid");
  const borders = child(properties, "w:pgBorders");
  return {
    sectionBidi: switchOf(properties, "w:bidi") || undefined,
    vAlign: oneOf(propertyValue(properties, "w:vAlign"), ["top", "center", "both", "bottom"]),
    lineNumbering: readLineNumbering(child(properties, "w:lnNumType")),
    docGridType: oneOf(attribute(grid, "w:type"), [
      "default",
      "lines",
      "linesAndChars",
      "snapToChars",
    ]),
    docGridLinePitch: twipsAttribute(grid, "w:linePitch"),
    docGridCharSpace: wholeAttribute(grid, "w:charSpace"),
    gutterPt: twipsAttribute(child(properties, "w:pgMar"), "w:gutter"),
    rtlGutter: switchOf(properties, "w:rtlGutter") || undefined,
    pageBorders: borders && readPageBorders(borders, context),
    pageGeometry: readGeometry(properties),
    pageOrient: oneOf(attribute(child(properties, "w:pgSz"), "w:orient"), [
      "portrait",
      "landscape",
    ]),
  };
}

/**
 * Holds a key only for what is stated, so the result can be spread over a full geometry. Without
 * properties it is empty. Margins are taken as read; only the page sides must be greater than 0.
 */
export function readGeometry(properties: XmlElement | undefined): Partial<PageGeometry> {
  const size = child(properties, "w:pgSz");
  const margins = child(properties, "w:pgMar");
  return definedOnly({
    pageWidth: pageSide(size, "w:w"),
    pageHeight: pageSide(size, "w:h"),
    marginTop: twipsAttribute(margins, "w:top"),
    marginRight: twipsAttribute(margins, "w:right"),
    marginBottom: twipsAttribute(margins, "w:bottom"),
    marginLeft: twipsAttribute(margins, "w:left"),
    headerDistance: twipsAttribute(margins, "w:header"),
    footerDistance: twipsAttribute(margins, "w:footer"),
  });
}

/** A side without any length is none: the usual one holds. */
function pageSide(size: XmlElement | undefined, name: string): number | undefined {
  const length = twipsAttribute(size, name) ?? 0;
  return length > 0 ? length : undefined;
}

/**
 * Holds for the list of single columns and for the stated number alike.
 */
const MOST_COLUMNS = 45;

function readColumns(element: XmlElement | undefined): Columns | undefined {
  if (!element) return undefined;
  const equalWidth = booleanAttribute(element, "w:equalWidth");
  const columns = childrenOf(element, "w:col").slice(0, MOST_COLUMNS);
  // Single widths count only where equalWidth is expressly false and at least one w:col is there;
  // a missing attribute means equal columns.
  const isUnequal = equalWidth === false && columns.length > 0;
  // Where widths differ, the list decides and w:num is ignored: three w:col elements beside a
  // w:num of 2 make three columns. Otherwise w:num holds, or 1 without it.
  const count = isUnequal ? columns.length : (wholeAttribute(element, "w:num") ?? 1);
  // One column is the same as no columns, so neither a spacing nor a separator is kept for it. A
  // count of 0 or less ends here too.
  if (count <= 1) return undefined;
  return {
    count: Math.min(count, MOST_COLUMNS),
    spacePt: twipsAttribute(element, "w:space"),
    sep: booleanAttribute(element, "w:sep") || undefined,
    ...(isUnequal && {
      equalWidth: false,
      cols: columns.map((column) => ({
        widthPt: Math.max(0, twipsAttribute(column, "w:w") ?? 0),
        spacePt: twipsAttribute(column, "w:space"),
      })),
    }),
  };
}

function readLineNumbering(element: XmlElement | undefined): LineNumbering | undefined {
  // Without the element, or without an interval above 0, no lines are numbered, whatever else is
  // stated.
  const countBy = wholeAttribute(element, "w:countBy") ?? 0;
  if (countBy <= 0) return undefined;
  // Kept apart from 0, which is a stated value: a stored 0 becomes 1 and a stored 4 becomes 5,
  // while a missing start stays undefined.
  const start = wholeAttribute(element, "w:start");
  return {
    countBy,
    // Files store the number before the first one.
    start: start === undefined ? undefined : start + 1,
    restart: oneOf(attribute(element, "w:restart"), ["newPage", "newSection", "continuous"]),
    distancePt: twipsAttribute(element, "w:distance"),
  };
}

/**
 * The keys name the sides in the result, the values the elements that readSides looks for.
 */
const borderNames = {
  top: ["w:top"],
  bottom: ["w:bottom"],
  left: ["w:left"],
  right: ["w:right"],
} as const;

/**
 * Any offset other than "page" is measured from the text. Sides that are not stated have no key at
 * all, because readSides adds only those it finds.
 */
function readPageBorders(element: XmlElement, context: ColorContext): PageBorders {
  return {
    offsetFrom: attribute(element, "w:offsetFrom") === "page" ? "page" : "text",
    zOrder: attribute(element, "w:zOrder") === "back" ? "back" : undefined,
    display: oneOf(attribute(element, "w:display"), ["allPages", "firstPage", "notFirstPage"]),
    ...readSides(element, borderNames, context),
  };
}

const kinds = ["default", "first", "even"] as const;

/** Parts of the headers or footers that hold in a section, by kind. */
export type StoryParts = Readonly<Partial<Record<(typeof kinds)[number], string>>>;

/** What each section states, completed by the sections before it. */
export function headerParts(
  sections: readonly XmlElement[],
  reference: "w:headerReference" | "w:footerReference",
  partOf: (id: string | undefined) => string | undefined,
): StoryParts[] {
  // Carried from one section to the next, so the sections must come in document order.
  let inherited: StoryParts = {};
  return sections.map((section) => {
    // A reference without a type is the default one. One with an unknown type, or whose part is
    // not found, adds nothing, and the inherited part of that kind stays.
    const stated = childrenOf(section, reference).flatMap((element) => {
      const kind = oneOf(attribute(element, "w:type") ?? "default", kinds);
      const part = partOf(attribute(element, "r:id"));
      return kind && part !== undefined ? [[kind, part] as const] : [];
    });
    // Makes a new object each time, so the results of earlier sections do not change. If the first
    // section states default A and first B, and the second only default C, the second gets C and
    // B. Where a section states a kind twice, the last one holds.
    inherited = { ...inherited, ...Object.fromEntries(stated) };
    return inherited;
  });
}
