// Styles of tables. A style has a part for the whole table and others for its first row,
// its bands and so on; a cell takes each property from the strongest part that covers it
// and has it. Edges between cells differ from those around a part.

import type { Fill } from "@orvane/core/drawingml/drawing-records";
import type { DrawingContext, Sourced } from "../drawing/drawing-context.ts";
import { readFill, readThemeFill } from "../drawing/fills.ts";
import { themeLine } from "../drawing/lines.ts";
import { attribute, booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";
import { styleLook } from "./shape-text.ts";
import type { TextLook } from "./text/text-look.ts";

/** Rows and columns from the first to the last, both included. */
export interface Area {
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
}

/** A part of the style with the cells that it covers. */
export interface StyledArea extends Area {
  readonly part: XmlElement;
}

export interface TableShape {
  readonly rows: number;
  readonly columns: number;
  /** The `a:tblPr`, which switches parts of the style on. */
  readonly properties: XmlElement | undefined;
}

/** Gives the parts of the style that cover a cell, the weakest first. */
type StyledAreas = (row: number, column: number) => readonly StyledArea[];

export function styledAreas(
  style: XmlElement | undefined,
  { rows, columns, properties }: TableShape,
): StyledAreas {
  const has = (name: string) => booleanAttribute(properties, name) === true;
  const [first, last] = [has("firstRow"), has("lastRow")];
  const [head, tail] = [has("firstCol"), has("lastCol")];
  const [bandRow, bandColumn] = [has("bandRow"), has("bandCol")];
  const whole: Area = { top: 0, bottom: rows - 1, left: 0, right: columns - 1 };
  return (row, column) => {
    const inRow: Area = { ...whole, top: row, bottom: row };
    const inColumn: Area = { ...whole, left: column, right: column };
    const inBoth: Area = { top: row, bottom: row, left: column, right: column };
    const [isFirst, isLast] = [first && row === 0, last && row === rows - 1];
    const [isHead, isTail] = [head && column === 0, tail && column === columns - 1];
    const areas: StyledArea[] = [];
    const add = (isCovered: boolean, name: string, area: Area) => {
      const part = isCovered ? child(style, name) : undefined;
      if (part) areas.push({ part, ...area });
    };
    add(true, "a:wholeTbl", whole);
    add(bandColumn && !isHead && !isTail, bandName(column, head, "V"), inColumn);
    add(bandRow && !isFirst && !isLast, bandName(row, first, "H"), inRow);
    add(isHead, "a:firstCol", inColumn);
    add(isTail, "a:lastCol", inColumn);
    add(isFirst, "a:firstRow", inRow);
    add(isLast, "a:lastRow", inRow);
    add(isFirst && isHead, "a:nwCell", inBoth);
    add(isFirst && isTail, "a:neCell", inBoth);
    add(isLast && isHead, "a:swCell", inBoth);
    add(isLast && isTail, "a:seCell", inBoth);
    return areas;
  };
}

/** Bands are counted without the special first row or column. */
function bandName(index: number, isFirstSpecial: boolean, direction: "H" | "V"): string {
  return `a:band${((index + (isFirstSpecial ? 1 : 0)) % 2) + 1}${direction}`;
}

/** The fill that a part of a style, or its background, has. */
export function styleFill(part: XmlElement | undefined, context: DrawingContext): Fill | undefined {
  return (
    readFill(child(part, "a:fill"), context) ?? readThemeFill(child(part, "a:fillRef"), context)
  );
}

export function areaFill({ part }: StyledArea, context: DrawingContext): Fill | undefined {
  return styleFill(child(part, "a:tcStyle"), context);
}

export type Side = "left" | "right" | "top" | "bottom";

/** The line that a part of the style has on one side of a cell inside it. */
export function areaLine(
  area: StyledArea,
  cell: Area,
  side: Side,
  context: DrawingContext,
): Sourced | undefined {
  const isInside = cell[side] !== area[side];
  const isVertical = side === "left" || side === "right";
  const name = isInside ? (isVertical ? "insideV" : "insideH") : side;
  const border = child(child(child(area.part, "a:tcStyle"), "a:tcBdr"), `a:${name}`);
  const line = child(border, "a:ln");
  if (line) return { element: line, context };
  const reference = child(border, "a:lnRef");
  return reference && themeLine(reference, context);
}

export function areaText({ part }: StyledArea, context: DrawingContext): TextLook {
  const text = child(part, "a:tcTxStyle");
  if (!text) return {};
  const { fill: referenceFill, ...font } = styleLook(child(text, "a:fontRef"), context);
  const { fill = referenceFill } = styleLook(text, context);
  const flag = (name: string) => {
    const value = attribute(text, name);
    return value === undefined || value === "def" ? undefined : value === "on";
  };
  const [bold, italic] = [flag("b"), flag("i")];
  return {
    ...font,
    ...(fill && { fill }),
    ...(bold !== undefined && { bold }),
    ...(italic !== undefined && { italic }),
  };
}
