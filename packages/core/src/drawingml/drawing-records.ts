// Fills and lines as the parsers deliver them, for every document format alike.
// Colours are RRGGBB or RRGGBBAA; angles are degrees, clockwise.

/** Insets as fractions of a rectangle; a missing side counts as 0. */
export interface Edges {
  readonly l?: number;
  readonly t?: number;
  readonly r?: number;
  readonly b?: number;
}

export interface SolidFill {
  readonly fillType: "solid";
  readonly color: string;
}

export interface GradientStop {
  readonly position: number;
  /** May carry a leading "#". */
  readonly color: string;
}

export interface GradientFill {
  readonly fillType: "gradient";
  readonly stops: readonly GradientStop[];
  /** "radial" runs along a path, anything else along a line. */
  readonly gradType: string;
  readonly angle: number;
  /** The angle belongs to a unit square that is stretched to the shape. */
  readonly scaled?: boolean;
  readonly path?: "circle" | "rect" | "shape";
  /** Where a path gradient begins. */
  readonly fillToRect?: Edges;
  /** All sides 0 or missing: not tiled. */
  readonly tileRect?: Edges;
  readonly flip?: "x" | "y" | "xy";
  /** Only false matters: the gradient stays upright when the shape turns. */
  readonly rotWithShape?: boolean;
}

export interface PatternFill {
  readonly fillType: "pattern";
  readonly preset: string;
  readonly fg: string;
  readonly bg: string;
}

/** Pictures are painted by their own road; here they only have to be told apart. */
export interface ImageFill {
  readonly fillType: "image";
}

export type Fill =
  { readonly fillType: "none" } | SolidFill | GradientFill | PatternFill | ImageFill;

export interface LineEnd {
  readonly type: "none" | "triangle" | "stealth" | "arrow" | "diamond" | "oval";
  readonly w?: "sm" | "med" | "lg";
  readonly len?: "sm" | "med" | "lg";
}

export interface Line {
  readonly width: number;
  readonly color?: string;
  /** Wins over `color`. */
  readonly fill?: Fill;
  /** On, off, on … in line widths; wins over `dashStyle`, even when empty. */
  readonly customDash?: readonly number[];
  readonly dashStyle?: string;
  readonly lineCap?: LineCap;
  readonly lineJoin?: LineJoin;
  readonly miterLimit?: number;
  readonly cmpd?: "sng" | "dbl" | "thinThick" | "thickThin" | "tri";
  readonly headEnd?: LineEnd;
  readonly tailEnd?: LineEnd;
}

export type LineCap = "butt" | "round" | "square";
export type LineJoin = "round" | "bevel" | "miter";

/** How a path of a shape takes the shape's fill; the shaded modes are painted over it. */
export type PathFill = "norm" | "none" | "lighten" | "lightenLess" | "darken" | "darkenLess";

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}
