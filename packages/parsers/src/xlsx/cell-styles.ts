// The looks that a workbook's cells choose from by number.

import type { GradientFill } from "@orvane/core/drawingml/drawing-records";
import type {
  CellBorder,
  CellBorders,
  CellChange,
  CellFill,
  CellFont,
  CellFormat,
  WorkbookStyles,
} from "@orvane/core/models/workbook";
import { extensionOf } from "../xml/extensions.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { CellColors } from "./cell-colors.ts";
import { readFont } from "./rich-text.ts";

/**
 * The plain looks stand in for a list that is missing or empty. This one also fills in what a font
 * in the list leaves unsaid.
 */
export const plainFont: CellFont = {
  bold: false,
  italic: false,
  underline: false,
  strike: false,
  size: 11,
  color: null,
  name: "Calibri",
};
export const plainFill: CellFill = { patternType: "none", fgColor: null, bgColor: null };
export const plainBorders: CellBorders = { left: null, right: null, top: null, bottom: null };
export const plainFormat: CellFormat = {
  fontId: 0,
  fillId: 0,
  borderId: 0,
  numFmtId: 0,
  alignH: null,
  alignV: null,
  wrapText: false,
};

/**
 * Formats refer to fonts, fills and borders by position, with 0 for a missing number. These lists
 * and that of the formats therefore have at least one record, so that 0 finds something. Number
 * formats and changes may be empty lists.
 */
export function readStyles(root: XmlElement | undefined, colors: CellColors): WorkbookStyles {
  // Takes the children in order, whatever their names, as leaving one out would shift the numbers
  // of those behind it.
  const list = <Record>(name: string, plain: Record, read: (element: XmlElement) => Record) => {
    const records = child(root, name)?.children.map(read) ?? [];
    return records.length > 0 ? records : [plain];
  };
  return {
    fonts: list("x:fonts", plainFont, (font) => ({ ...plainFont, ...readFont(font, colors) })),
    fills: list("x:fills", plainFill, (fill) => readFill(fill, colors)),
    borders: list("x:borders", plainBorders, (borders) => readBorders(borders, colors)),
    cellXfs: list("x:cellXfs", plainFormat, readFormat),
    numFmts: childrenOf(child(root, "x:numFmts"), "x:numFmt").map((format) => ({
      numFmtId: numberAttribute(format, "numFmtId") ?? 0,
      formatCode: attribute(format, "formatCode") ?? "General",
    })),
    dxfs: childrenOf(child(root, "x:dxfs"), "x:dxf").map((change) => readChange(change, colors)),
  };
}

/**
 * Holds only what the change states. Its font isn't laid over the plain one as in readStyles,
 * because that would reset properties the change doesn't mention.
 */
export function readChange(change: XmlElement, colors: CellColors): CellChange {
  const font = child(change, "x:font");
  const fill = child(change, "x:fill");
  const numberFormat = attribute(child(change, "x:numFmt"), "formatCode");
  return {
    ...(font && { font: readFont(font, colors) }),
    ...(fill && { fill: changedFill(readFill(fill, colors)) }),
    borders: stated(readBorders(child(change, "x:border"), colors)),
    ...(numberFormat && { numberFormat }),
  };
}

/** The sides that a change has a line for; it leaves the others as they are. */
export function stated(borders: CellBorders): Partial<CellBorders> | undefined {
  const lines = Object.entries(borders).filter(([, line]) => line !== null);
  return lines.length > 0 ? Object.fromEntries(lines) : undefined;
}

/** A changed ground without a pattern is solid. Its colour is the one behind a pattern. */
export function changedFill(fill: CellFill): CellFill {
  // With "solid", a front of FF0000 and a back of 00FF00, the result is solid 00FF00; without a
  // back, the front stays. Other patterns and gradients are returned as they are.
  const { patternType, fgColor, bgColor } = fill;
  const isSolid = patternType === "none" || patternType === "solid";
  return isSolid ? { patternType: "solid", fgColor: bgColor ?? fgColor, bgColor: null } : fill;
}

function readFill(fill: XmlElement, colors: CellColors): CellFill {
  const pattern = child(fill, "x:patternFill");
  const gradient = child(fill, "x:gradientFill");
  // A gradient wins over a pattern. The colour of its first stop also serves as the front colour,
  // or null if it has no stops.
  if (gradient) {
    const read = readGradient(gradient, colors);
    const { color = null } = read.stops[0] ?? {};
    return { patternType: "gradient", fgColor: color, bgColor: null, gradient: read };
  }
  return {
    patternType: attribute(pattern, "patternType") ?? "none",
    fgColor: colors.read(child(pattern, "x:fgColor")),
    bgColor: colors.read(child(pattern, "x:bgColor")),
  };
}

/** A path runs from the rectangle inside to the edges. */
function readGradient(gradient: XmlElement, colors: CellColors): GradientFill {
  const stops = childrenOf(gradient, "x:stop").map((stop) => ({
    position: numberAttribute(stop, "position") ?? 0,
    color: colors.read(child(stop, "x:color")) ?? "FFFFFF",
  }));
  const angle = numberAttribute(gradient, "degree") ?? 0;
  if (attribute(gradient, "type") !== "path") {
    return { fillType: "gradient", stops, gradType: "linear", angle };
  }
  const side = (name: string) => numberAttribute(gradient, name) ?? 0;
  // The file measures all four sides from the left and top, but fillToRect measures right and
  // bottom from their own edges. A right of 0.8 thus becomes 0.2, and 0.5 on all sides is the
  // centre. Without any sides, the result is the upper left corner: 0, 0, 1, 1.
  const [l, t, r, b] = [side("left"), side("top"), 1 - side("right"), 1 - side("bottom")];
  return {
    fillType: "gradient",
    stops,
    gradType: "radial",
    angle,
    path: "rect",
    fillToRect: { l, t, r, b },
  };
}

/** Null where there is none. */
export function readLine(line: XmlElement | undefined, colors: CellColors): CellBorder | null {
  const style = attribute(line, "style");
  if (!style || style === "none") return null;
  return { style, color: colors.read(child(line, "x:color")) };
}

function readBorders(borders: XmlElement | undefined, colors: CellColors): CellBorders {
  // Takes the first name that is there, so x:left goes before x:start when a border has both.
  const side = (...names: readonly string[]) => {
    const line = names.map((name) => child(borders, name)).find((found) => found);
    return readLine(line, colors);
  };
  // There is one diagonal line, and two flags say which way it runs. Both may be set, which gives
  // a cross; with neither, the line is dropped.
  const diagonal = side("x:diagonal");
  return {
    left: side("x:left", "x:start"),
    right: side("x:right", "x:end"),
    top: side("x:top"),
    bottom: side("x:bottom"),
    ...(diagonal && booleanAttribute(borders, "diagonalDown") && { falling: diagonal }),
    ...(diagonal && booleanAttribute(borders, "diagonalUp") && { rising: diagonal }),
  };
}

function readFormat(format: XmlElement): CellFormat {
  const alignment = child(format, "x:alignment");
  const textRotation = numberAttribute(alignment, "textRotation");
  const indent = numberAttribute(alignment, "indent");
  const readingOrder = numberAttribute(alignment, "readingOrder");
  // A rotation, indent or reading order of 0 is left out, just like a missing one, so readers of
  // the format must treat absence as 0.
  return {
    fontId: numberAttribute(format, "fontId") ?? 0,
    fillId: numberAttribute(format, "fillId") ?? 0,
    borderId: numberAttribute(format, "borderId") ?? 0,
    numFmtId: numberAttribute(format, "numFmtId") ?? 0,
    alignH: attribute(alignment, "horizontal") ?? null,
    alignV: attribute(alignment, "vertical") ?? null,
    wrapText: booleanAttribute(alignment, "wrapText") ?? false,
    ...(textRotation && { textRotation }),
    ...(indent && { indent }),
    ...(booleanAttribute(alignment, "shrinkToFit") && { shrinkToFit: true }),
    ...(readingOrder && { readingOrder }),
    ...(extensionOf(format, "xfpb:xfComplement") && { hasCheckBox: true }),
  };
}
