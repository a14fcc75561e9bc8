// Fills and lines as the parsers deliver them, for every document format alike.
// Colours are RRGGBB or RRGGBBAA; angles are degrees, clockwise.

import type { PictureEffect } from "./effect-records.ts";

/** Insets are fractions of a rectangle's width and height. A missing side counts as 0. */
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
  /** Stops run from 0, where the gradient begins, to 1. */
  readonly position: number;
  /** Some parsers leave the "#" in front of the colour. */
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
  /** A path gradient begins at this rectangle and runs outwards. */
  readonly fillToRect?: Edges;
  /**
   * The gradient spans this part of the shape and is repeated around it. With all sides 0
   * or missing, it spans the whole shape once.
   */
  readonly tileRect?: Edges;
  readonly flip?: "x" | "y" | "xy";
  /** Only false matters: the gradient stays upright when the shape turns. */
  readonly rotWithShape?: boolean;
}

export interface PatternFill {
  readonly fillType: "pattern";
  /** The pattern goes by its name in files, such as "pct20". */
  readonly preset: string;
  readonly fg: string;
  readonly bg: string;
}

/** Fractions of the picture are cut off each side. A negative one adds a transparent margin. */
export interface Crop {
  readonly l: number;
  readonly t: number;
  readonly r: number;
  readonly b: number;
}

/** The corner of the box that the first tile sits on; absent is "tl". */
export type TileCorner = "tl" | "t" | "tr" | "l" | "ctr" | "r" | "bl" | "b" | "br";

export interface Tile {
  /** At 1 a tile is as wide as the picture itself. */
  readonly sx?: number;
  readonly sy?: number;
  /** Offsets are EMU, from the corner that `algn` names. */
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

/** A picture, wherever it stands in a document. */
export interface PictureRecord {
  readonly imagePath: string;
  readonly mimeType: string;
  /**
   * The file holds the same picture as a vector drawing, too. It is the one to paint where
   * it can be.
   */
  readonly svgImagePath?: string;
  readonly srcRect?: Crop;
  readonly alpha?: number;
  readonly duotone?: Duotone;
  /** Effects that change the picture before it fills anything. */
  readonly blipEffects?: readonly PictureEffect[];
}

export interface ImageFill extends PictureRecord {
  readonly fillType: "image";
  readonly fillRect?: Edges;
  /** The picture fills the whole rectangle. It is there exactly where `tile` is not. */
  readonly stretch?: true;
  readonly tile?: Tile;
  /**
   * A tiled picture is as large as its pixels at this resolution. Where none is known, it
   * is 96.
   */
  readonly dpi?: number;
  readonly rotWithShape?: boolean;
  /** The parts of a chart are filled with this colour where the picture can't be had. */
  readonly colorWithout?: string;
  /** Older vector markup has its own rules for the size and place of a picture. */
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
  /** A line can be painted with a gradient or a pattern, which wins over `color`. */
  readonly fill?: Fill;
  /**
   * Dashes and gaps take turns, in line widths. They win over `dashStyle`, even when the
   * list is empty.
   */
  readonly customDash?: readonly number[];
  readonly dashStyle?: string;
  readonly lineCap?: LineCap;
  readonly lineJoin?: LineJoin;
  readonly miterLimit?: number;
  /** The line lies inside the path. Without this, half of it lies on either side. */
  readonly align?: "in";
  /** A line may consist of several strokes side by side. */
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

export interface PresetGeometry {
  readonly kind: "preset";
  readonly name: string;
  /** The shape's settings in their order. A missing one means the shape's default. */
  readonly adjustments: readonly (number | null | undefined)[];
}

export interface CustomGeometry {
  readonly kind: "custom";
  readonly subpaths: readonly Subpath[];
  /** Counts only when it is as long as the subpaths. */
  readonly paint?: readonly SubpathPaint[];
}

/** How the lines of a text run. */
export type VerticalMode =
  "horz" | "vert" | "vert270" | "wordArtVert" | "wordArtVertRtl" | "eaVert" | "mongolianVert";
