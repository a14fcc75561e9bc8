// What metafiles draw with. Fonts have a file of their own.

import { blendColors } from "./color-ref.ts";
import type { LogicalFont } from "./text/logical-font.ts";

export interface Pen {
  readonly kind: "pen";
  /** Absent for pens that draw nothing. */
  readonly color?: string | undefined;
  /** Logical units; 0 for the thinnest line. */
  readonly width: number;
  /** Lines and gaps, in widths of the pen. */
  readonly dashes?: readonly number[] | undefined;
  /** Those of a pen that measures them itself, in logical units. */
  readonly ownDashes?: readonly number[];
  readonly cap: CanvasLineCap;
  readonly join: CanvasLineJoin;
}

export interface Brush {
  readonly kind: "brush";
  /** Absent for brushes that paint nothing. */
  readonly color?: string | undefined;
  /**
   * A pattern without colours of its own has the background's and the text's. This is the
   * background's share.
   */
  readonly backShare?: number;
  /** The preset pattern of a brush that draws lines in its colour, and leaves gaps. */
  readonly hatch?: string | undefined;
}

export interface Region {
  readonly kind: "region";
  /** Left, top, right and bottom of each rectangle, in logical units. */
  readonly rectangles: ArrayLike<number>;
}

/** It only takes its place in the table. */
interface OtherObject {
  readonly kind: "other";
}

export type DeviceObject = Pen | Brush | LogicalFont | Region | OtherObject;

const NULL_PEN = 5;
const NULL_BRUSH = 1;
const HATCHED_BRUSH = 2;
const hatches = ["horz", "vert", "dnDiag", "upDiag", "cross", "diagCross"];
const caps = ["round", "square", "butt"] as const;
const joins = ["round", "bevel", "miter"] as const;

/** Dashes, dots, and both, by pen style. */
const dashesByStyle: readonly (readonly number[] | undefined)[] = [
  undefined,
  [3, 1],
  [1, 1],
  [3, 1, 1, 1],
  [3, 1, 1, 1, 1, 1],
];

export function createPen(style: number, width: number, color: string): Pen {
  const lineStyle = style & 0xff;
  const dashes = dashesByStyle[lineStyle];
  return {
    kind: "pen",
    color: lineStyle === NULL_PEN ? undefined : color,
    width: Math.abs(width),
    dashes,
    cap: dashes ? "butt" : (caps[(style >>> 8) & 15] ?? "round"),
    join: joins[(style >>> 12) & 15] ?? "round",
  };
}

export function createBrush(style: number, color: string, hatch: number): Brush {
  if (style === HATCHED_BRUSH) return { kind: "brush", color, hatch: hatches[hatch] };
  return solidBrush(style === NULL_BRUSH ? undefined : color);
}

export function solidBrush(color?: string): Brush {
  return { kind: "brush", color };
}

/** A pattern in two colours takes those of the moment. */
export function brushColor(
  { color, backShare }: Brush,
  textColor: string,
  backColor: string,
): string | undefined {
  return backShare === undefined ? color : blendColors(backColor, textColor, backShare);
}

const stockFont = (face: string): LogicalFont => ({
  kind: "font",
  height: -13,
  width: 0,
  escapement: 0,
  weight: 400,
  italic: false,
  underline: false,
  strikeout: false,
  charset: 0,
  pitchAndFamily: 0,
  face,
});

/** Objects that every file has without creating them. Their numbers have the highest bit. */
const stockObjects: ReadonlyMap<number, DeviceObject> = new Map<number, DeviceObject>([
  [0, solidBrush("#ffffff")],
  [1, solidBrush("#c0c0c0")],
  [2, solidBrush("#808080")],
  [3, solidBrush("#404040")],
  [4, solidBrush("#000000")],
  [5, solidBrush()],
  [6, createPen(0, 0, "#ffffff")],
  [7, createPen(0, 0, "#000000")],
  [8, createPen(NULL_PEN, 0, "#000000")],
  [10, stockFont("Courier New")],
  [11, stockFont("Courier New")],
  [12, stockFont("Arial")],
  [13, stockFont("Arial")],
  [14, stockFont("Arial")],
  [16, stockFont("Courier New")],
  [17, stockFont("Arial")],
  [18, solidBrush("#ffffff")],
  [19, createPen(0, 0, "#000000")],
]);

export function stockObject(index: number): DeviceObject | undefined {
  return index < 0 ? stockObjects.get(index & 0x7fffffff) : undefined;
}
