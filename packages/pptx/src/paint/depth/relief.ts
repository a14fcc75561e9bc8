// The surface that a bevel gives to a flat silhouette. Each pixel faces away from the nearest
// edge, as steeply as the profile rises there.

import { profileSlope } from "./bevel-profiles.ts";
import { type Edges, findEdges } from "./edges.ts";
import type { Coverage } from "./silhouette.ts";

export interface BevelShape {
  readonly widthPx: number;
  readonly heightPx: number;
  readonly prst: string;
}

/** An edge speaks for this much of the outline to each side of it. */
const edgeReach = 0.75;
/** Pixels beside the shape face as its edge does, for those that are half covered. */
const outerReach = 2;

/** It is worked out row by row, from the top down. */
export class Relief {
  readonly #coverage: Coverage;
  readonly #bevel: BevelShape;
  readonly #edges: Edges;
  readonly #slopeBetween: (from: number, to: number) => number;
  /** For each column the edge that is nearest to the row. */
  readonly #inColumn: Int32Array;
  /** Of these, the ones that are nearest to some pixel of the row, how far up or down each is, */
  readonly #nearest: Int32Array;
  readonly #rises: Float64Array;
  /** and the pixel from which on it is. */
  readonly #starts: Float64Array;
  #count = 0;

  constructor(coverage: Coverage, bevel: BevelShape) {
    const { width } = coverage;
    this.#coverage = coverage;
    this.#bevel = bevel;
    this.#edges = findEdges(coverage);
    this.#slopeBetween = profileSlope(bevel.prst);
    this.#inColumn = this.#edges.columns.slice(0, width);
    this.#nearest = new Int32Array(width);
    this.#rises = new Float64Array(width);
    this.#starts = new Float64Array(width + 1);
  }

  /**
   * Writes two numbers for each pixel: the x and y of its normal, divided by √(1 + z). Both are
   * 0 wherever the silhouette is level.
   */
  writeRow(y: number, normals: Float32Array): void {
    normals.fill(0);
    this.#findNearest(y);
    const { width } = this.#coverage;
    const reach = this.#bevel.widthPx + 1;
    for (let at = 0; at < this.#count; at++) {
      const edge = this.#nearest[at]!;
      const place = this.#edges.x[edge]!;
      const span = Math.sqrt(Math.max(0, reach * reach - this.#rises[at]!));
      const from = Math.max(0, Math.ceil(Math.max(place - span, this.#starts[at]!)));
      const end = at + 1 < this.#count ? this.#starts[at + 1]! : width;
      const to = Math.min(end, place + span);
      for (let x = from; x < to; x++) this.#writePixel(x, y, edge, normals);
    }
  }

  #findNearest(y: number): void {
    const { columns, x: places, y: heights } = this.#edges;
    const { width } = this.#coverage;
    const reach = this.#bevel.widthPx + 1;
    this.#count = 0;
    for (let column = 0; column < width; column++) {
      const end = columns[column + 1]!;
      let edge = this.#inColumn[column]!;
      if (edge === end) continue;
      while (edge + 1 < end && Math.abs(heights[edge + 1]! - y) <= Math.abs(heights[edge]! - y)) {
        edge++;
      }
      this.#inColumn[column] = edge;
      const rise = heights[edge]! - y;
      if (Math.abs(rise) <= reach) this.#add(edge, places[edge]!, rise * rise);
    }
  }

  /** Edges come from left to right; those that are nowhere the nearest drop out. */
  #add(edge: number, place: number, rise: number): void {
    let start = -Infinity;
    for (; this.#count > 0; this.#count--) {
      const last = this.#count - 1;
      const lastPlace = this.#edges.x[this.#nearest[last]!]!;
      const lastRise = this.#rises[last]!;
      if (place > lastPlace) {
        start =
          (rise + place * place - lastRise - lastPlace * lastPlace) / (2 * (place - lastPlace));
        if (start > this.#starts[last]!) break;
        start = -Infinity;
      } else if (rise >= lastRise) return;
    }
    this.#nearest[this.#count] = edge;
    this.#rises[this.#count] = rise;
    this.#starts[this.#count] = start;
    this.#count++;
  }

  #writePixel(x: number, y: number, edge: number, normals: Float32Array): void {
    const { values, width } = this.#coverage;
    const { widthPx, heightPx } = this.#bevel;
    const outX = this.#edges.outX[edge]!;
    const outY = this.#edges.outY[edge]!;
    let awayX = x - this.#edges.x[edge]!;
    let awayY = y - this.#edges.y[edge]!;
    const along = Math.min(edgeReach, Math.max(-edgeReach, awayY * outX - awayX * outY));
    awayX += along * outY;
    awayY -= along * outX;
    let distance = Math.sqrt(awayX * awayX + awayY * awayY);
    if (values[y * width + x] === 0 && distance > outerReach) return;
    const inwards = -(awayX * outX + awayY * outY);
    if (distance < 0.5 || inwards < 0) {
      distance = Math.max(0, inwards);
      awayX = -outX;
      awayY = -outY;
    } else {
      awayX /= distance;
      awayY /= distance;
    }
    const from = Math.max(0, distance - 0.5) / widthPx;
    if (from >= 1) return;
    const slope = (this.#slopeBetween(from, (distance + 0.5) / widthPx) * heightPx) / widthPx;
    const z = 1 / Math.sqrt(1 + slope * slope);
    const steepness = (-slope * z) / Math.sqrt(1 + z);
    normals[2 * x] = awayX * steepness;
    normals[2 * x + 1] = awayY * steepness;
  }
}
