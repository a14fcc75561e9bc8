// Table styles. Beside the look of the whole table a style has parts for its first and
// last rows and columns, the corners, and bands of rows or columns. What a cell looks
// like is laid together from the parts that its place in the table meets.

import type { ColorContext } from "../../drawing/colours.ts";
import { attribute, child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import {
  layParagraphs,
  type ParagraphLook,
  plainParagraph,
  readParagraphLook,
} from "./paragraph-look.ts";
import { layLooks, layRuns, plainRun, type RunLook, readRunLook } from "./run-look.ts";
import {
  type CellLook,
  type RowLook,
  readCellLook,
  readRowLook,
  readTableLook,
  type TableLook,
} from "./table-look.ts";

export interface TableStylePart {
  readonly run: RunLook;
  readonly paragraph: ParagraphLook;
  readonly table: TableLook;
  readonly row: RowLook;
  readonly cell: CellLook;
}

export interface TableStyle {
  readonly id?: string;
  readonly whole: TableStylePart;
  /** Parts go by their names in the file: "firstRow", "band1Horz", "nwCell" … */
  readonly parts: ReadonlyMap<string, TableStylePart>;
}

const plainPart: TableStylePart = {
  run: plainRun,
  paragraph: plainParagraph,
  table: {},
  row: {},
  cell: {},
};

export function readTableStyle(style: XmlElement, context: ColorContext): TableStyle {
  return {
    id: attribute(style, "w:styleId"),
    whole: readPart(style, context),
    parts: new Map(
      childrenOf(style, "w:tblStylePr").map((part) => [
        attribute(part, "w:type") ?? "",
        readPart(part, context),
      ]),
    ),
  };
}

function readPart(element: XmlElement, context: ColorContext): TableStylePart {
  return {
    run: readRunLook(child(element, "w:rPr"), context),
    paragraph: readParagraphLook(child(element, "w:pPr"), context),
    table: readTableLook(child(element, "w:tblPr"), context),
    row: readRowLook(child(element, "w:trPr"), context),
    cell: readCellLook(child(element, "w:tcPr"), context),
  };
}

/** The lowest first. */
export function layTableStyles(styles: readonly TableStyle[]): TableStyle {
  const names = new Set(styles.flatMap(({ parts }) => [...parts.keys()]));
  return {
    id: styles.at(-1)?.id,
    whole: layParts(styles.map(({ whole }) => whole)),
    parts: new Map(
      Array.from(names, (name) => [
        name,
        layParts(styles.flatMap(({ parts }) => parts.get(name) ?? [])),
      ]),
    ),
  };
}

export function layParts(parts: readonly TableStylePart[]): TableStylePart {
  if (parts.length <= 1) return parts[0] ?? plainPart;
  return {
    run: layRuns(...parts.map(({ run }) => run)),
    paragraph: layParagraphs(...parts.map(({ paragraph }) => paragraph)),
    table: layTableLooks(...parts.map(({ table }) => table)),
    row: layLooks(parts.map(({ row }) => row)),
    cell: layCells(parts.map(({ cell }) => cell)),
  };
}

export function layCells(looks: readonly CellLook[]): CellLook {
  return layLooks(looks, "borders", "margins");
}

export function layTableLooks(...looks: readonly TableLook[]): TableLook {
  return layLooks(looks, "borders", "cellMargins");
}
