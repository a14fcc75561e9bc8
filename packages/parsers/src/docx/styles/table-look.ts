// What a table style or a table itself states about a table, its rows and its cells.

import type { TextDirection } from "@orvane/core/models/word-section";
import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { Border } from "@orvane/core/models/word-text";
import type { ColorContext } from "../../drawing/colours.ts";
import { oneOf } from "../../drawing/measures.ts";
import {
  attribute,
  booleanAttribute,
  numberAttribute,
  type XmlElement,
} from "../../xml/xml-element.ts";
import { isOn, twipsAttribute, valueIn, wholeAttribute } from "../word-values.ts";
import { readSides } from "./borders.ts";
import { readStatements, type Statement } from "./statements.ts";
import { readTextDirection } from "./text-direction.ts";
import { readShading, type Shading } from "./word-colours.ts";

type BorderSide = "top" | "right" | "bottom" | "left" | "insideH" | "insideV";
/**
 * A side that is missing here is not stated, which is not the same as a border that is switched
 * off.
 */
export type Borders = Partial<Record<BorderSide, Border>>;

/** A width in the units of the file: twentieths of a point, or fiftieths of a per cent. */
export interface Width {
  /**
   * The value means nothing without this: 2500 is 125 points as "dxa" but half of the whole as
   * "pct".
   */
  readonly type: "dxa" | "pct" | "auto" | "nil";
  readonly value: number;
}

export type MarginSide = "top" | "bottom" | "left" | "right";
/**
 * Unlike borders, margins keep "start" and "end" apart from "left" and "right", so whoever uses
 * them has to settle which side is meant.
 */
export type MarginSet = Partial<Record<MarginSide | "start" | "end", Width>>;

/**
 * A property that is missing was not stated, which lets the look of a lower style count.
 * `layTableLooks` names borders and cell margins apart from the rest, as they are sets of sides.
 */
export interface TableLook {
  styleId?: string;
  layout?: "fixed" | "autofit";
  width?: Width;
  justification?: Table["jc"];
  indent?: Width;
  isRightToLeft?: boolean;
  borders?: Borders;
  cellMargins?: MarginSet;
  cellSpacing?: Width;
  shading?: Shading;
  position?: TablePosition;
  overlap?: Table["overlap"];
  rowBandSize?: number;
  columnBandSize?: number;
  /**
   * Only the wish of the table; the parts themselves are in the `parts` of its `TableStyle`.
   */
  conditions?: TableConditions;
}

/** Which conditional parts of its style a table wants to use. */
export interface TableConditions {
  readonly firstRow: boolean;
  readonly lastRow: boolean;
  readonly firstColumn: boolean;
  readonly lastColumn: boolean;
  /**
   * Stated the other way round in the file, where `noHBand` and `noVBand` switch the bands off.
   */
  readonly rowBands: boolean;
  readonly columnBands: boolean;
}

export interface RowLook {
  /**
   * In points, unlike the widths below, which keep the units of the file.
   */
  height?: number;
  heightRule?: "auto" | "atLeast" | "exact";
  cantSplit?: boolean;
  isHeader?: boolean;
  isHidden?: boolean;
  /**
   * Columns of the grid that the row leaves empty before its first cell; `widthBefore` is the
   * width of that gap.
   */
  gridBefore?: number;
  gridAfter?: number;
  widthBefore?: Width;
  widthAfter?: Width;
  justification?: Table["jc"];
  cellSpacing?: Width;
}

export interface CellLook {
  width?: Width;
  columnSpan?: number;
  /**
   * A cell without the element has nothing here and is not merged; "continue" joins it to the cell
   * above.
   */
  verticalMerge?: "restart" | "continue";
  horizontalMerge?: "restart" | "continue";
  /**
   * The two additional ones are the diagonals, from the top left and from the top right corner.
   */
  borders?: Borders & { tl2br?: Border; tr2bl?: Border };
  shading?: Shading;
  margins?: MarginSet;
  noWrap?: boolean;
  verticalAlignment?: "top" | "center" | "bottom";
  textDirection?: TextDirection;
  hideMark?: boolean;
}

/**
 * Older and newer names of a side lead to the same key, so `w:start` counts as left whatever the
 * direction of the table. The `satisfies` makes the compiler refuse a side that is left out.
 */
const borderNames = {
  top: ["w:top"],
  left: ["w:left", "w:start"],
  bottom: ["w:bottom"],
  right: ["w:right", "w:end"],
  insideH: ["w:insideH"],
  insideV: ["w:insideV"],
} satisfies Record<BorderSide, readonly string[]>;

/**
 * Kept apart from the names for tables, so that diagonals are read for cells alone.
 */
const cellBorderNames = { ...borderNames, tl2br: ["w:tl2br"], tr2bl: ["w:tr2bl"] };

/**
 * Each entry gives a piece of a look that `readStatements` copies over what it has so far. A value
 * that is not known still sets its key to undefined, and so undoes an earlier statement of the
 * same property. `readLayout`, like `readHeight` below, is named before its definition, which
 * works only while it remains a function declaration.
 */
const tableStatements = new Map<string, Statement<TableLook>>([
  ["w:tblStyle", (element) => ({ styleId: valueIn(element) })],
  ["w:tblLayout", readLayout],
  ["w:tblW", (element) => ({ width: readWidth(element) })],
  ["w:jc", (element) => ({ justification: readJustification(element) })],
  ["w:tblInd", (element) => ({ indent: readWidth(element) })],
  ["w:bidiVisual", (element) => ({ isRightToLeft: isOn(element) })],
  ["w:tblBorders", (element, context) => ({ borders: readSides(element, borderNames, context) })],
  ["w:tblCellMar", (element) => ({ cellMargins: readMargins(element) })],
  ["w:tblCellSpacing", (element) => ({ cellSpacing: readWidth(element) })],
  ["w:shd", (element, context) => ({ shading: readShading(element, context) })],
  ["w:tblpPr", (element) => ({ position: readPosition(element) })],
  ["w:tblOverlap", (element) => ({ overlap: oneOf(valueIn(element), ["never", "overlap"]) })],
  ["w:tblStyleRowBandSize", (element) => ({ rowBandSize: wholeAttribute(element, "w:val") })],
  ["w:tblStyleColBandSize", (element) => ({ columnBandSize: wholeAttribute(element, "w:val") })],
  ["w:tblLook", (element) => ({ conditions: readConditions(element) })],
]);

/**
 * A row may state its own `w:jc` and `w:tblCellSpacing`, so both names occur here as well as among
 * those of tables. The exceptions in a `w:tblPrEx` do not come this way but go through the table's
 * statements.
 */
const rowStatements = new Map<string, Statement<RowLook>>([
  ["w:trHeight", readHeight],
  ["w:cantSplit", (element) => ({ cantSplit: isOn(element) })],
  ["w:tblHeader", (element) => ({ isHeader: isOn(element) })],
  ["w:hidden", (element) => ({ isHidden: isOn(element) })],
  ["w:gridBefore", (element) => ({ gridBefore: wholeAttribute(element, "w:val") })],
  ["w:gridAfter", (element) => ({ gridAfter: wholeAttribute(element, "w:val") })],
  ["w:wBefore", (element) => ({ widthBefore: readWidth(element) })],
  ["w:wAfter", (element) => ({ widthAfter: readWidth(element) })],
  ["w:jc", (element) => ({ justification: readJustification(element) })],
  ["w:tblCellSpacing", (element) => ({ cellSpacing: readWidth(element) })],
]);

/**
 * Both merges share `readMerge`, as their values are the same and only the direction differs.
 */
const cellStatements = new Map<string, Statement<CellLook>>([
  ["w:tcW", (element) => ({ width: readWidth(element) })],
  ["w:gridSpan", (element) => ({ columnSpan: wholeAttribute(element, "w:val") })],
  ["w:vMerge", (element) => ({ verticalMerge: readMerge(element) })],
  ["w:hMerge", (element) => ({ horizontalMerge: readMerge(element) })],
  [
    "w:tcBorders",
    (element, context) => ({ borders: readSides(element, cellBorderNames, context) }),
  ],
  ["w:shd", (element, context) => ({ shading: readShading(element, context) })],
  ["w:tcMar", (element) => ({ margins: readMargins(element) })],
  ["w:noWrap", (element) => ({ noWrap: isOn(element) })],
  ["w:vAlign", (element) => ({ verticalAlignment: readVerticalAlignment(element) })],
  ["w:textDirection", (element) => ({ textDirection: readTextDirection(valueIn(element)) })],
  ["w:hideMark", (element) => ({ hideMark: isOn(element) })],
]);

/** Reads a `w:tblPr` or `w:tblPrEx`. */
export const readTableLook = (
  properties: XmlElement | undefined,
  context: ColorContext,
): TableLook => readStatements(properties, tableStatements, context);

/** Reads a `w:trPr`. */
export const readRowLook = (properties: XmlElement | undefined, context: ColorContext): RowLook =>
  readStatements(properties, rowStatements, context);

/** Reads a `w:tcPr`. */
export const readCellLook = (properties: XmlElement | undefined, context: ColorContext): CellLook =>
  readStatements(properties, cellStatements, context);

/**
 * The element always states a layout: without a type, or with one that is not known, it is
 * "autofit" and so covers a "fixed" from a lower style.
 */
function readLayout(element: XmlElement): TableLook {
  return { layout: attribute(element, "w:type") === "fixed" ? "fixed" : "autofit" };
}

/**
 * A height of 400 twips without a rule becomes 20 points and "atLeast". The rule is stated even
 * where the height is missing.
 */
function readHeight(element: XmlElement): RowLook {
  const rule = oneOf(attribute(element, "w:hRule"), ["auto", "atLeast", "exact"]);
  return { height: twipsAttribute(element, "w:val"), heightRule: rule ?? "atLeast" };
}

/**
 * Files usually write a bare `w:vMerge` for the cells that go on, so a missing value has to mean
 * "continue".
 */
function readMerge(element: XmlElement): CellLook["verticalMerge"] {
  return valueIn(element) === "restart" ? "restart" : "continue";
}

/**
 * Text spread over the height is shown from the top; other unknown values state nothing.
 */
function readVerticalAlignment(element: XmlElement): CellLook["verticalAlignment"] {
  const value = valueIn(element);
  return value === "both" ? "top" : oneOf(value, ["top", "center", "bottom"]);
}

/**
 * "start" and "end" are passed on as they are, since the direction of the table is not known here.
 */
function readJustification(element: XmlElement): Table["jc"] {
  return oneOf(valueIn(element), ["left", "start", "center", "right", "end", "both"]);
}

/** Twips, or fiftieths of a per cent, as files have them; other units are turned into these. */
function readWidth(element: XmlElement): Width {
  // A missing width counts as nought, and a missing or unknown type as twips.
  const text = attribute(element, "w:w") ?? "0";
  const type = oneOf(attribute(element, "w:type"), ["dxa", "pct", "auto", "nil"]) ?? "dxa";
  // The sign wins over the type that is stated: "12.5%" gives 50 × 12.5 = 625 even beside "dxa".
  // Text that is no number gives 0 instead of NaN.
  if (text.endsWith("%")) return { type: "pct", value: 50 * (Number.parseFloat(text) || 0) };
  // A bare number is in fiftieths already, so 2500 stays 2500. It must not reach the next line,
  // which treats it as a length.
  if (type === "pct") return { type, value: numberAttribute(element, "w:w") ?? 0 };
  // The length comes in points and goes back to whole twips: "720" is 36 points and again 720, and
  // "1cm" is 28.3465 points and becomes 567.
  return { type, value: Math.round(20 * (twipsAttribute(element, "w:w") ?? 0)) };
}

const marginNames = ["top", "bottom", "left", "right", "start", "end"] as const;

function readMargins(element: XmlElement): MarginSet {
  // Children with other names give an empty list and so vanish. Where a side occurs twice, the
  // last one stays.
  return Object.fromEntries(
    element.children.flatMap((side) => {
      // Cuts off the prefix "w:", so that "w:start" is looked up as "start".
      const name = oneOf(side.name.slice(2), marginNames);
      return name ? [[name, readWidth(side)]] : [];
    }),
  );
}

/**
 * Lengths are in points and stay undefined where they are missing, while both anchors have a value
 * to fall back on. An offset and an alignment may both be there; nothing is chosen between them
 * here.
 */
function readPosition(element: XmlElement): TablePosition {
  const text = (name: string) => attribute(element, `w:${name}`);
  const length = (name: string) => twipsAttribute(element, `w:${name}`);
  const anchors = ["text", "margin", "page"] as const;
  return {
    horzAnchor: oneOf(text("horzAnchor"), anchors) ?? "text",
    vertAnchor: oneOf(text("vertAnchor"), anchors) ?? "margin",
    xPt: length("tblpX"),
    yPt: length("tblpY"),
    xAlign: oneOf(text("tblpXSpec"), ["left", "center", "right", "inside", "outside"]),
    yAlign: oneOf(text("tblpYSpec"), ["inline", "top", "center", "bottom", "inside", "outside"]),
    leftFromTextPt: length("leftFromText"),
    rightFromTextPt: length("rightFromText"),
    topFromTextPt: length("topFromText"),
    bottomFromTextPt: length("bottomFromText"),
  };
}

/** Newer files have an attribute for each condition, older ones one number of bits. */
function readConditions(element: XmlElement): TableConditions {
  // The number is written in hex: "04A0" is 0x400 + 0x80 + 0x20, which means first row, first
  // column and no bands of columns. Missing or unreadable text counts as no bits.
  const bits = Number.parseInt(attribute(element, "w:val") ?? "0", 16) || 0;
  // The attribute wins for its own condition even when it says false; the bit is asked only where
  // the attribute is missing, so a file may mix both forms.
  const flag = (name: string, bit: number) =>
    booleanAttribute(element, `w:${name}`) ?? (bits & bit) !== 0;
  // With neither bits nor attributes the four edges are off but both kinds of bands are on,
  // because their flags are turned round.
  return {
    firstRow: flag("firstRow", 0x20),
    lastRow: flag("lastRow", 0x40),
    firstColumn: flag("firstColumn", 0x80),
    lastColumn: flag("lastColumn", 0x100),
    rowBands: !flag("noHBand", 0x200),
    columnBands: !flag("noVBand", 0x400),
  };
}
