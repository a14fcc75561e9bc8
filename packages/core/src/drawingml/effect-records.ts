// Effects of shapes, text and pictures as the parsers deliver them. Lengths are
// EMU, angles degrees clockwise, opacities 0 to 1.

import type { TileCorner } from "./drawing-records.ts";

export interface Shadow {
  readonly color: string;
  readonly alpha: number;
  readonly blur: number;
  readonly dist: number;
  readonly dir: number;
  readonly sx?: number;
  readonly sy?: number;
  readonly kx?: number;
  readonly ky?: number;
  readonly algn?: TileCorner;
  readonly rotWithShape?: boolean;
}
export interface Glow {
  readonly color: string;
  readonly radius: number;
  readonly alpha: number;
}
export interface SoftEdge {
  readonly radius: number;
}
export interface Reflection {
  readonly blur: number;
  readonly dist: number;
  readonly dir: number;
  readonly stA: number;
  readonly endA: number;
  readonly stPos: number;
  readonly endPos: number;
  readonly sx: number;
  readonly sy: number;
  readonly kx?: number;
  readonly ky?: number;
  readonly fadeDir?: number;
  readonly algn?: TileCorner;
  readonly rotWithShape?: boolean;
}

export interface ShapeEffects {
  readonly shadow?: Shadow;
  readonly innerShadow?: Shadow;
  readonly glow?: Glow;
  readonly softEdge?: SoftEdge;
  readonly reflection?: Reflection;
}

/** One step of a picture's recipe; `type` decides which other members it has. */
export interface PictureEffect {
  readonly type: string;
  readonly [parameter: string]: unknown;
}
