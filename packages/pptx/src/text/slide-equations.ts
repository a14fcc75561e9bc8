// Equations are typeset before a slide is painted, once for each tree of nodes. Layout
// then takes them for objects of known size.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { MathNode } from "@orvane/core/models/equation";

import type { EquationBox } from "./equation-items.ts";
import type { TextStyle } from "./text-style.ts";

/** Per em. */
export interface EquationExtent {
  readonly widthEm: number;
  readonly ascentEm: number;
  readonly descentEm: number;
}

const laidOut = new WeakMap<readonly MathNode[], EquationExtent>();

/** Nothing for equations that could not be typeset. */
export function laidOutEquation(nodes: readonly MathNode[]): EquationExtent | undefined {
  return laidOut.get(nodes);
}

export function drawEquation(
  _context: Context2d,
  _equation: EquationBox,
  _style: TextStyle,
  _x: number,
  _top: number,
): void {}
