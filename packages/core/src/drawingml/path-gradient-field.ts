// How far each pixel of a raster lies between the focus of a gradient, at 0, and the
// outline, at 1. Each edge of the outline shades the quadrangle between itself and its
// image on the focus.

import { type Affine, type Point, transformPoint } from "../canvas/affine.ts";
import {
  patchScanlineSpans,
  pathGradientParameter,
  type Quad,
  type Span,
} from "./path-gradient-solver.ts";

/** Steps between the first and the last colour. */
export const SHADE_STEPS = 1024;

export interface Focus {
  readonly origin: Point;
  readonly size: Point;
}

export interface Edge {
  readonly start: Point;
  readonly end: Point;
}

/** The parameter of every pixel. Pixels are solved once; later edges jump over them. */
export class ParameterField {
  readonly #width: number;
  readonly #height: number;
  readonly #unitToRaster: Affine;
  readonly #rasterToUnit: Affine;
  readonly #focus: Focus;
  readonly #parameters: Float64Array;
  readonly #unsolved: UnsolvedColumns;
  #solves = 0;

  constructor(
    width: number,
    height: number,
    unitToRaster: Affine,
    rasterToUnit: Affine,
    focus: Focus,
  ) {
    this.#width = width;
    this.#height = height;
    this.#unitToRaster = unitToRaster;
    this.#rasterToUnit = rasterToUnit;
    this.#focus = focus;
    this.#parameters = new Float64Array(width * height).fill(Number.NaN);
    this.#unsolved = new UnsolvedColumns(width, height);
  }

  #focusImage({ x, y }: Point): Point {
    const { origin, size } = this.#focus;
    return transformPoint(this.#unitToRaster, {
      x: origin.x + size.x * x,
      y: origin.y + size.y * y,
    });
  }

  #set(column: number, row: number, parameter: number): true {
    this.#parameters[row * this.#width + column] = parameter;
    this.#unsolved.remove(column, row);
    return true;
  }

  /** The inside of the focus has the first colour throughout. */
  fillFocus(edges: readonly Edge[]): void {
    const images = edges.map(
      ({ start, end }) => [this.#focusImage(start), this.#focusImage(end)] as const,
    );
    for (let row = 0; row < this.#height; row++) {
      const y = row + 0.5;
      const crossings = images
        .filter(([from, to]) => from.y <= y !== to.y <= y)
        .map(([from, to]) => ({
          x: from.x + ((to.x - from.x) * (y - from.y)) / (to.y - from.y),
          turn: from.y < to.y ? 1 : -1,
        }))
        .sort((one, other) => one.x - other.x);
      let winding = 0;
      for (const [at, { x, turn }] of crossings.entries()) {
        winding += turn;
        const next = crossings[at + 1];
        if (winding === 0 || !next) continue;
        this.#visit([x, next.x], row, (column) => this.#set(column, row, 0));
      }
    }
  }

  /** False when the pixels take more work than there are pixels. */
  fillBands(edges: readonly Edge[]): boolean {
    for (const { start, end } of edges.toReversed()) {
      const edge = { x: end.x - start.x, y: end.y - start.y };
      if (edge.x === 0 && edge.y === 0) continue;
      const quad: Quad = [
        this.#focusImage(start),
        this.#focusImage(end),
        transformPoint(this.#unitToRaster, end),
        transformPoint(this.#unitToRaster, start),
      ];
      const shape = quadShape(quad);
      if (shape === "flat") continue;
      const ys = quad.map(({ y }) => y);
      const firstRow = Math.max(0, Math.ceil(Math.min(...ys) - 0.5));
      const lastRow = Math.min(this.#height - 1, Math.floor(Math.max(...ys) - 0.5));
      for (let row = firstRow; row <= lastRow; row++) {
        const y = row + 0.5;
        for (const span of shape === "convex" ? convexSpan(quad, y) : patchScanlineSpans(quad, y)) {
          const finished = this.#visit(span, row, (column) =>
            this.#solve(column, row, start, edge),
          );
          if (!finished) return false;
        }
      }
    }
    return true;
  }

  /** False once the work is spent. */
  #solve(column: number, row: number, edgeStart: Point, edge: Point): boolean {
    if (++this.#solves > this.#width * this.#height) return false;
    const pixel = transformPoint(this.#rasterToUnit, { x: column + 0.5, y: row + 0.5 });
    const { origin, size } = this.#focus;
    const parameter = pathGradientParameter(pixel, edgeStart, edge, origin, size);
    if (parameter >= 0) this.#set(column, row, parameter);
    return true;
  }

  /** Visits the unsolved pixels whose centres lie in the span, until the visitor says false. */
  #visit([from, to]: Span, row: number, visit: (column: number) => boolean): boolean {
    const last = Math.min(this.#width - 1, Math.floor(to - 0.5));
    let column = this.#unsolved.next(Math.max(0, Math.ceil(from - 0.5)), row);
    while (column <= last) {
      if (!visit(column)) return false;
      column = this.#unsolved.next(column + 1, row);
    }
    return true;
  }

  /** Pixels beyond the outline have the last colour. */
  paint(pixels: Uint8ClampedArray, shades: Uint8ClampedArray): void {
    for (let at = 0; at < this.#parameters.length; at++) {
      const parameter = this.#parameterNear(at);
      const shade =
        parameter <= 0
          ? 0
          : parameter < 1
            ? 1 + Math.min(SHADE_STEPS - 1, Math.floor(parameter * SHADE_STEPS))
            : SHADE_STEPS + 1;
      for (let channel = 0; channel < 4; channel++) {
        pixels[at * 4 + channel] = shades[shade * 4 + channel] ?? 0;
      }
    }
  }

  /** A pixel that the outline just passes by is seen at its edge, and looks like those inside. */
  #parameterNear(at: number): number {
    const own = this.#parameters[at]!;
    if (own >= 0) return own;
    for (const row of [0, -this.#width, this.#width]) {
      for (const column of [0, -1, 1]) {
        const near = this.#parameters[at + row + column]!;
        if (near >= 0) return near;
      }
    }
    return 1;
  }
}

/** Knows for each row which columns are still unsolved. Finding the next one skips all others. */
class UnsolvedColumns {
  readonly #stride: number;
  /** The column itself while unsolved, else one farther right; the last is a sentinel. */
  readonly #next: Uint32Array;

  constructor(width: number, height: number) {
    this.#stride = width + 1;
    this.#next = Uint32Array.from({ length: this.#stride * height }, (_, at) => at % this.#stride);
  }

  remove(column: number, row: number): void {
    this.#next[row * this.#stride + column] = column + 1;
  }

  next(column: number, row: number): number {
    const base = row * this.#stride;
    let found = Math.min(column, this.#stride - 1);
    while (this.#next[base + found] !== found) found = this.#next[base + found] ?? found;
    for (let at = Math.min(column, this.#stride - 1); at !== found; ) {
      const following = this.#next[base + at] ?? found;
      this.#next[base + at] = found;
      at = following;
    }
    return found;
  }
}

function quadShape(quad: Quad): "convex" | "twisted" | "flat" {
  const corners = quad.filter((point, at) => {
    const before = quad[(at + 3) % 4]!;
    return point.x !== before.x || point.y !== before.y;
  });
  const turns = corners.map((point, at) => {
    const before = corners.at(at - 1)!;
    const after = corners[(at + 1) % corners.length]!;
    return Math.sign(
      (point.x - before.x) * (after.y - point.y) - (point.y - before.y) * (after.x - point.x),
    );
  });
  const [left, right] = [turns.includes(1), turns.includes(-1)];
  return left && right ? "twisted" : left || right ? "convex" : "flat";
}

function convexSpan(quad: Quad, y: number): Span[] {
  const xs = quad.flatMap((from, at) => {
    const to = quad[(at + 1) % 4]!;
    if (from.y === to.y) return from.y === y ? [from.x, to.x] : [];
    const t = (y - from.y) / (to.y - from.y);
    return t >= 0 && t <= 1 ? [from.x + (to.x - from.x) * t] : [];
  });
  return xs.length > 0 ? [[Math.min(...xs), Math.max(...xs)]] : [];
}
