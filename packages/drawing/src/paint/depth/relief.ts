// The surface that a bevel gives to a flat silhouette. Each pixel faces away from the nearest
// edge, as steeply as the profile rises there.

import { profileHeight } from "./bevel-profiles.ts";
import { distanceAlong, type Edges, findEdges } from "./edges.ts";
import type { Coverage } from "./silhouette.ts";

export interface BevelShape {
  readonly widthPx: number;
  readonly heightPx: number;
  readonly prst: string;
}

const MOST_STEPS = 16;
const PARTS_PER_PIXEL = 8;
/** Pixels beside the shape face as its edge does, for those that are half covered. */
const OUTER_REACH = 2;

/** It is worked out row by row, from the top down. */
export class Relief {
  readonly #coverage: Coverage;
  readonly #reach: number;
  readonly #edges: Edges;
  /** The steepness for each part of a pixel, as far from the edge. */
  readonly #steepness: Float32Array;
  /** In each column, the edge that is nearest to the row. */
  readonly #inColumn: Int32Array;
  /** Of these, the ones that are nearest to some pixel of the row, how far up or down each is, */
  readonly #nearest: Int32Array;
  readonly #rises: Float64Array;
  /** and the pixel from which on it is. */
  readonly #starts: Float64Array;
  #count = 0;

  constructor(coverage: Coverage, bevel: BevelShape) {
    const { width, height } = coverage;
    this.#coverage = coverage;
    this.#reach = Math.min(bevel.widthPx, width + height) + 1;
    this.#edges = findEdges(coverage, bevel.widthPx);
    this.#steepness = steepnessOf(bevel, this.#reach);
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
    const reach = this.#reach;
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
    const reach = this.#reach;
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

  #writePixel(x: number, y: number, nearest: number, normals: Float32Array): void {
    const edges = this.#edges;
    const { values, width } = this.#coverage;
    if (
      values[y * width + x] === 0 &&
      (x - edges.x[nearest]!) ** 2 + (y - edges.y[nearest]!) ** 2 > OUTER_REACH * OUTER_REACH
    ) {
      return;
    }
    // Along the outline to where it faces the pixel, which is between two edges.
    let edge = nearest;
    let along = distanceAlong(edges, edge, x, y);
    let next = edge;
    let share = 0;
    for (let step = 0; step < MOST_STEPS; step++) {
      next = along > 0 ? edges.after[edge]! : edges.before[edge]!;
      if (next < 0) break;
      const rest = distanceAlong(edges, next, x, y);
      if (rest > 0 !== along > 0) {
        share = along / (along - rest);
        break;
      }
      if (Math.abs(rest) >= Math.abs(along)) break;
      edge = next;
      along = rest;
    }
    if (share === 0) next = edge;
    const outX = edges.outX[edge]! + (edges.outX[next]! - edges.outX[edge]!) * share;
    const outY = edges.outY[edge]! + (edges.outY[next]! - edges.outY[edge]!) * share;
    const length = Math.sqrt(outX * outX + outY * outY) || 1;
    const awayX = x - edges.x[edge]! - (edges.x[next]! - edges.x[edge]!) * share;
    const awayY = y - edges.y[edge]! - (edges.y[next]! - edges.y[edge]!) * share;
    const distance = -(awayX * outX + awayY * outY) / length;

    const part = Math.round(Math.max(0, distance) * PARTS_PER_PIXEL);
    if (part >= this.#steepness.length) return;
    const steepness = this.#steepness[part]! / length;
    normals[2 * x] = outX * steepness;
    normals[2 * x + 1] = outY * steepness;
  }
}

/**
 * How much of a normal leads outwards, divided by √(1 + z), on average over a pixel: where a
 * profile drops off, it does so between two pixels.
 */
function steepnessOf({ widthPx, heightPx, prst }: BevelShape, reach: number): Float32Array {
  const heightAt = profileHeight(prst);
  const width = widthPx * PARTS_PER_PIXEL;
  const parts = Float32Array.from({ length: Math.ceil(reach * PARTS_PER_PIXEL) }, (_, part) => {
    const rise = heightAt((part + 1) / width) - heightAt(part / width);
    const slope = rise * heightPx * PARTS_PER_PIXEL;
    const z = 1 / Math.sqrt(1 + slope * slope);
    return (slope * z) / Math.sqrt(1 + z);
  });
  return parts.map((_, part) => {
    const pixel = parts.subarray(
      Math.max(0, part - PARTS_PER_PIXEL / 2),
      part + PARTS_PER_PIXEL / 2,
    );
    return pixel.reduce((sum, steepness) => sum + steepness, 0) / pixel.length;
  });
}
