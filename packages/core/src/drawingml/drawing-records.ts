// Fills and lines as the parsers deliver them, for every document format alike.
// Colours are RRGGBB or RRGGBBAA; angles are degrees, clockwise.

import type { PictureEffect } from "./effect-records.ts";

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

/** Fractions cut off each side; a negative one adds a transparent margin. */
export interface Crop {
  readonly l: number;
  readonly t: number;
  readonly r: number;
  readonly b: number;
}

/** The corner of the box that the first tile sits on; absent is "tl". */
export type TileCorner = "tl" | "t" | "tr" | "l" | "ctr" | "r" | "bl" | "b" | "br";

export interface Tile {
  /** 1 is the picture's own size. */
  readonly sx?: number;
  readonly sy?: number;
  /** Offsets in EMU. */
  readonly tx?: number;
  readonly ty?: number;
  readonly algn?: TileCorner;
  readonly flip?: "none" | "x" | "y" | "xy";
}

export interface Duotone {
  readonly clr1: string;
  readonly clr2: string;
}

/** A length of older vector markup: a fraction of the host's size, else points. */
export interface VmlLength {
  readonly value: number;
  readonly fraction?: boolean;
}

export interface VmlBrush {
  readonly size?: readonly [VmlLength, VmlLength];
  readonly aspect?: string;
  readonly position?: readonly [number, number];
  readonly origin?: readonly [number, number];
}

export interface ImageFill {
  readonly fillType: "image";
  readonly imagePath: string;
  readonly mimeType: string;
  /** The same picture as a vector drawing. */
  readonly svgImagePath?: string;
  readonly srcRect?: Crop;
  readonly fillRect?: Edges;
  /** Stands exactly where `tile` does not. */
  readonly stretch?: true;
  readonly tile?: Tile;
  /** Of a tiled picture; absent or not positive is 96. */
  readonly dpi?: number;
  readonly alpha?: number;
  readonly duotone?: Duotone;
  /** Applied to the picture before it fills anything. */
  readonly blipEffects?: readonly PictureEffect[];
  readonly rotWithShape?: boolean;
  readonly vml?: VmlBrush;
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
  /** Absent where the line lies half on either side of the path. */
  readonly align?: "in";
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

/** One path of a custom geometry; coordinates run from 0 to 1 across the frame. */
export type Subpath = readonly PathCommand[];
export type PathCommand =
  | { readonly cmd: "moveTo" | "lineTo"; readonly x: number; readonly y: number }
  | {
      readonly cmd: "quadTo";
      readonly x1: number;
      readonly y1: number;
      readonly x: number;
      readonly y: number;
    }
  | {
      readonly cmd: "cubicTo";
      readonly x1: number;
      readonly y1: number;
      readonly x2: number;
      readonly y2: number;
      readonly x: number;
      readonly y: number;
    }
  | { readonly cmd: "close" };

/** How the subpath of the same index is painted; absent members mean a normal fill and outline. */
export interface SubpathPaint {
  readonly fill?: PathFill;
  readonly stroke?: boolean;
  readonly fillRule?: "nonzero" | "evenodd";
}
