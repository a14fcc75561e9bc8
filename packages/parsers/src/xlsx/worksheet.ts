// Everything of a sheet but its cells: widths, merged cells, frozen panes, and the
// pictures and charts that lie over it.

import type {
  AnchorCorner,
  CellRange,
  SheetAnchor,
  SheetImage,
  Worksheet,
} from "@orvane/core/models/workbook";
import { readChart } from "../chart/read-chart.ts";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { readCrop } from "../drawing/fills.ts";
import { readFrame } from "../drawing/frames.ts";
import { emuAttribute } from "../drawing/measures.ts";
import { readBlip } from "../drawing/picture-effects.ts";
import { isDamage } from "../source/coded-failure.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  descendant,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { readCellComments } from "./cell-comments.ts";
import { readCellLinks } from "./cell-links.ts";
import { LAST_COLUMN, readCellPlace, readCellRange } from "./cell-places.ts";
import { readConditionalFormats } from "./conditional-formats.ts";
import { cellReader } from "./referenced-cells.ts";
import { readTables } from "./sheet-tables.ts";
import { readSparklines } from "./sparklines.ts";
import type { WorkbookFile } from "./workbook-file.ts";
import {
  emptyWorksheet,
  frozenPart,
  type SheetObjects,
  usualColumnWidth,
} from "./worksheet-units.ts";

export function readWorksheet(
  workbook: WorkbookFile,
  root: XmlElement,
  part: string,
  name: string,
): Worksheet {
  const format = child(root, "x:sheetFormatPr");
  const view = child(child(root, "x:sheetViews"), "x:sheetView");
  const tables = readTables(workbook, root, part);
  const sparklines = readSparklines(root, workbook.colors);
  const links = readCellLinks(workbook, part, root);
  const comments = unlessDamaged(() => readCellComments(workbook, part));
  const merged = childrenOf(child(root, "x:mergeCells"), "x:mergeCell");
  return {
    name,
    rows: [],
    ...readColumns(root),
    defaultColWidth:
      numberAttribute(format, "defaultColWidth") ??
      usualColumnWidth(numberAttribute(format, "baseColWidth")),
    defaultRowHeight:
      numberAttribute(format, "defaultRowHeight") ?? emptyWorksheet.defaultRowHeight,
    mergeCells: merged
      .map((cell) => readCellRange(attribute(cell, "ref")))
      .filter((range): range is CellRange => range !== undefined),
    ...readFrozenPanes(child(view, "x:pane"), attribute(view, "topLeftCell")),
    ...(booleanAttribute(view, "rightToLeft") && { isRightToLeft: true }),
    ...(booleanAttribute(view, "showGridLines") === false && { hidesGridLines: true }),
    ...(booleanAttribute(view, "showZeros") === false && { hidesZeros: true }),
    conditionalFormats: readConditionalFormats(root, workbook.colors),
    ...(tables.length > 0 && { tables }),
    ...(sparklines.length > 0 && { sparklines }),
    ...(links.length > 0 && { links }),
    ...(comments.length > 0 && { comments }),
    ...(root.name === "x:chartsheet" && { isChart: true }),
    images: [],
    charts: [],
  };
}

/** The cells can be shown without what is said about them. */
function unlessDamaged<Item>(read: () => readonly Item[]): readonly Item[] {
  try {
    return read();
  } catch (failure) {
    if (!isDamage(failure)) throw failure;
    return [];
  }
}

function readColumns(root: XmlElement): Pick<Worksheet, "colWidths" | "colStyles"> {
  const colWidths: Record<number, number> = {};
  const colStyles: Record<number, number> = {};
  /** Each column is described once at most. */
  let left = LAST_COLUMN;
  for (const column of childrenOf(child(root, "x:cols"), "x:col")) {
    const first = Math.max(1, numberAttribute(column, "min") ?? 1);
    const last = Math.min(LAST_COLUMN, first + left - 1, numberAttribute(column, "max") ?? first);
    left -= Math.max(0, last - first + 1);
    const width = booleanAttribute(column, "hidden") ? 0 : numberAttribute(column, "width");
    const style = numberAttribute(column, "style");
    for (let index = first; index <= last; index += 1) {
      if (width !== undefined) colWidths[index] = width;
      if (style) colStyles[index] = style;
    }
  }
  return { colWidths, ...(Object.keys(colStyles).length > 0 && { colStyles }) };
}

function readFrozenPanes(pane: XmlElement | undefined, topLeft: string | undefined) {
  const isFrozen = attribute(pane, "state")?.startsWith("frozen") ?? false;
  const count = (name: string) => (isFrozen ? (numberAttribute(pane, name) ?? 0) : 0);
  return frozenPart(readCellPlace(topLeft) ?? { row: 1, col: 1 }, count("ySplit"), count("xSplit"));
}

export function readObjects(workbook: WorkbookFile, sheetPart: string): SheetObjects {
  const { file } = workbook;
  const cells = cellReader(workbook);
  const part = file.relationshipsOf(sheetPart).firstPart("drawing");
  if (part === undefined) return { images: [], charts: [] };
  const context = workbook.drawingContextOf(part);
  const relationships = file.relationshipsOf(part);
  const images: Worksheet["images"][number][] = [];
  const charts: Worksheet["charts"][number][] = [];
  for (const element of file.readXml(part).children) {
    const anchor = readAnchor(element);
    if (!anchor) continue;
    const image = readImage(child(element, "xdr:pic"), context);
    if (image) images.push({ ...image, anchor });
    const data = descendant(child(element, "xdr:graphicFrame"), "a:graphic", "a:graphicData");
    const link = attribute(data?.children[0], "r:id");
    const chart = link && readChart(file, relationships.partOf(link), context, cells);
    if (chart) charts.push({ chart, anchor });
  }
  return { images, charts };
}

function readImage(
  picture: XmlElement | undefined,
  context: DrawingContext,
): Omit<SheetImage, "anchor"> | undefined {
  const source = child(picture, "xdr:blipFill");
  const blip = readBlip(child(source, "a:blip"), context);
  if (!blip) return undefined;
  const srcRect = readCrop(source);
  const { rotation, flipH, flipV } = readFrame(descendant(picture, "xdr:spPr", "a:xfrm")) ?? {};
  return {
    ...blip,
    ...(srcRect && { srcRect }),
    ...(rotation && { rotation }),
    ...(flipH && { flipH }),
    ...(flipV && { flipV }),
  };
}

function readAnchor(element: XmlElement): SheetAnchor | undefined {
  const size = child(element, "xdr:ext");
  const width = emuAttribute(size, "cx");
  const height = emuAttribute(size, "cy");
  const extent = { ...(width !== undefined && { width }), ...(height !== undefined && { height }) };
  const to = child(element, "xdr:to");
  switch (element.name) {
    case "xdr:twoCellAnchor":
    case "xdr:oneCellAnchor":
      return {
        from: readCorner(child(element, "xdr:from")),
        ...(to && { to: readCorner(to) }),
        ...extent,
      };
    case "xdr:absoluteAnchor": {
      const place = child(element, "xdr:pos");
      const colOff = emuAttribute(place, "x") ?? 0;
      const rowOff = emuAttribute(place, "y") ?? 0;
      return { from: { col: 0, colOff, row: 0, rowOff }, ...extent };
    }
    default:
      return undefined;
  }
}

function readCorner(corner: XmlElement | undefined): AnchorCorner {
  const number = (name: string) => Math.max(0, Number(child(corner, name)?.text) || 0);
  return {
    col: number("xdr:col"),
    colOff: number("xdr:colOff"),
    row: number("xdr:row"),
    rowOff: number("xdr:rowOff"),
  };
}
