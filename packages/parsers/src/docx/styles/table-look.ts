// What a table style or a table itself states about a table, its rows and its cells.

import type { TextDirection } from "@orvane/core/models/word-section";
import type { Table, TablePosition } from "@orvane/core/models/word-tables";
import type { Border } from "@orvane/core/models/word-text";
import type { ColorContext } from "../../drawing/colours.ts";
import { oneOf } from "../../drawing/measures.ts";
import { attribute, numberAttribute, type XmlElement } from "../../xml/xml-element.ts";
import { isOn, twipsAttribute, wholeAttribute } from "../word-values.ts";
import { readSides } from "./borders.ts";
import { readTextDirection } from "./text-direction.ts";
import { readShading, type Shading } from "./word-colours.ts";

type BorderSide = "top" | "right" | "bottom" | "left" | "insideH" | "insideV";
export type Borders = Partial<Record<BorderSide, Border>>;

/** A width in the units of the file: twentieths of a point, or fiftieths of a per cent. */
export interface Width {
  readonly type: "dxa" | "pct" | "auto" | "nil";
  readonly value: number;
}

export type MarginSide = "top" | "bottom" | "left" | "right";
export type MarginSet = Partial<Record<MarginSide | "start" | "end", Width>>;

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
  conditions?: TableConditions;
}

/** Which conditional parts of its style a table wants to use. */
export interface TableConditions {
  readonly firstRow: boolean;
  readonly lastRow: boolean;
  readonly firstColumn: boolean;
  readonly lastColumn: boolean;
  readonly rowBands: boolean;
  readonly columnBands: boolean;
}

export interface RowLook {
  height?: number;
  heightRule?: "auto" | "atLeast" | "exact";
  cantSplit?: boolean;
  isHeader?: boolean;
  isHidden?: boolean;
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
  verticalMerge?: "restart" | "continue";
  horizontalMerge?: "restart" | "continue";
  borders?: Borders & { tl2br?: Border; tr2bl?: Border };
  shading?: Shading;
  margins?: MarginSet;
  noWrap?: boolean;
  verticalAlignment?: "top" | "center" | "bottom";
  textDirection?: TextDirection;
  hideMark?: boolean;
}

const borderNames = {
  top: ["w:top"],
  left: ["w:left", "w:start"],
  bottom: ["w:bottom"],
  right: ["w:right", "w:end"],
  insideH: ["w:insideH"],
  insideV: ["w:insideV"],
} satisfies Record<BorderSide, readonly string[]>;

const cellBorderNames = { ...borderNames, tl2br: ["w:tl2br"], tr2bl: ["w:tr2bl"] };

/** Reads a `w:tblPr` or `w:tblPrEx`. */
export function readTableLook(
  properties: XmlElement | undefined,
  context: ColorContext,
): TableLook {
  const look: TableLook = {};
  for (const element of properties?.children ?? []) {
    const value = attribute(element, "w:val");
    switch (element.name) {
      case "w:tblStyle":
        look.styleId = value;
        break;
      case "w:tblLayout":
        look.layout = attribute(element, "w:type") === "fixed" ? "fixed" : "autofit";
        break;
      case "w:tblW":
        look.width = readWidth(element);
        break;
      case "w:jc":
        look.justification = readJustification(value);
        break;
      case "w:tblInd":
        look.indent = readWidth(element);
        break;
      case "w:bidiVisual":
        look.isRightToLeft = isOn(element);
        break;
      case "w:tblBorders":
        look.borders = readSides(element, borderNames, context);
        break;
      case "w:tblCellMar":
        look.cellMargins = readMargins(element);
        break;
      case "w:tblCellSpacing":
        look.cellSpacing = readWidth(element);
        break;
      case "w:shd":
        look.shading = readShading(element, context);
        break;
      case "w:tblpPr":
        look.position = readPosition(element);
        break;
      case "w:tblOverlap":
        look.overlap = oneOf(value, ["never", "overlap"]);
        break;
      case "w:tblStyleRowBandSize":
        look.rowBandSize = wholeAttribute(element, "w:val");
        break;
      case "w:tblStyleColBandSize":
        look.columnBandSize = wholeAttribute(element, "w:val");
        break;
      case "w:tblLook":
        look.conditions = readConditions(element);
        break;
    }
  }
  return look;
}

/** Reads a `w:trPr`. */
export function readRowLook(properties: XmlElement | undefined): RowLook {
  const look: RowLook = {};
  for (const element of properties?.children ?? []) {
    switch (element.name) {
      case "w:trHeight":
        look.height = twipsAttribute(element, "w:val");
        look.heightRule =
          oneOf(attribute(element, "w:hRule"), ["auto", "atLeast", "exact"]) ?? "atLeast";
        break;
      case "w:cantSplit":
        look.cantSplit = isOn(element);
        break;
      case "w:tblHeader":
        look.isHeader = isOn(element);
        break;
      case "w:hidden":
        look.isHidden = isOn(element);
        break;
      case "w:gridBefore":
        look.gridBefore = wholeAttribute(element, "w:val");
        break;
      case "w:gridAfter":
        look.gridAfter = wholeAttribute(element, "w:val");
        break;
      case "w:wBefore":
        look.widthBefore = readWidth(element);
        break;
      case "w:wAfter":
        look.widthAfter = readWidth(element);
        break;
      case "w:jc":
        look.justification = readJustification(attribute(element, "w:val"));
        break;
      case "w:tblCellSpacing":
        look.cellSpacing = readWidth(element);
        break;
    }
  }
  return look;
}

/** Reads a `w:tcPr`. */
export function readCellLook(properties: XmlElement | undefined, context: ColorContext): CellLook {
  const look: CellLook = {};
  for (const element of properties?.children ?? []) {
    const value = attribute(element, "w:val");
    switch (element.name) {
      case "w:tcW":
        look.width = readWidth(element);
        break;
      case "w:gridSpan":
        look.columnSpan = wholeAttribute(element, "w:val");
        break;
      case "w:vMerge":
        look.verticalMerge = value === "restart" ? "restart" : "continue";
        break;
      case "w:hMerge":
        look.horizontalMerge = value === "restart" ? "restart" : "continue";
        break;
      case "w:tcBorders":
        look.borders = readSides(element, cellBorderNames, context);
        break;
      case "w:shd":
        look.shading = readShading(element, context);
        break;
      case "w:tcMar":
        look.margins = readMargins(element);
        break;
      case "w:noWrap":
        look.noWrap = isOn(element);
        break;
      case "w:vAlign":
        look.verticalAlignment =
          value === "both" ? "top" : oneOf(value, ["top", "center", "bottom"]);
        break;
      case "w:textDirection":
        look.textDirection = readTextDirection(value);
        break;
      case "w:hideMark":
        look.hideMark = isOn(element);
        break;
    }
  }
  return look;
}

function readJustification(value: string | undefined): Table["jc"] {
  return oneOf(value, ["left", "start", "center", "right", "end", "both"]);
}

/** Twips, or fiftieths of a per cent, as files have them; other units are turned into these. */
function readWidth(element: XmlElement): Width {
  const text = attribute(element, "w:w") ?? "0";
  const type = oneOf(attribute(element, "w:type"), ["dxa", "pct", "auto", "nil"]) ?? "dxa";
  if (text.endsWith("%")) return { type: "pct", value: 50 * (Number.parseFloat(text) || 0) };
  if (type === "pct") return { type, value: numberAttribute(element, "w:w") ?? 0 };
  return { type, value: Math.round(20 * (twipsAttribute(element, "w:w") ?? 0)) };
}

const marginNames = ["top", "bottom", "left", "right", "start", "end"] as const;

function readMargins(element: XmlElement): MarginSet {
  return Object.fromEntries(
    element.children.flatMap((side) => {
      const name = oneOf(side.name.slice(2), marginNames);
      return name ? [[name, readWidth(side)]] : [];
    }),
  );
}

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
  const bits = Number.parseInt(attribute(element, "w:val") ?? "0", 16) || 0;
  const flag = (name: string, bit: number) => {
    const text = attribute(element, `w:${name}`);
    return text === undefined
      ? (bits & bit) !== 0
      : text === "1" || text === "true" || text === "on";
  };
  return {
    firstRow: flag("firstRow", 0x20),
    lastRow: flag("lastRow", 0x40),
    firstColumn: flag("firstColumn", 0x80),
    lastColumn: flag("lastColumn", 0x100),
    rowBands: !flag("noHBand", 0x200),
    columnBands: !flag("noVBand", 0x400),
  };
}
