// Where the edge of a silhouette runs, and which way it faces. It is found between the pixels,
// so that a bevel is as smooth as the shape and not as the pixels that it was painted with.

import type { Coverage } from "./silhouette.ts";

const half = 128;

/** One for each pixel that an edge runs past; column by column, and downwards in each of them. */
export interface Edges {
  /** For each column the number of its first edge, and after the last column that of all. */
  readonly columns: Int32Array;
  /** The nearest point on the edge, in pixels. */
  readonly x: Float32Array;
  readonly y: Float32Array;
  /** The direction outwards there, of length 1. */
  readonly outX: Float32Array;
  readonly outY: Float32Array;
}

/** The outermost pixels count as empty. */
export function findEdges(coverage: Coverage): Edges {
  const { values, width, height } = coverage;
  const found: number[] = [];
  const columns = new Int32Array(width + 1);
  for (let y = 1; y < height - 1; y++) {
    const end = (y + 1) * width - 1;
    for (let index = y * width + 1; index < end; index++) {
      if (
        values[index]! >= half &&
        (values[index - 1]! < half ||
          values[index + 1]! < half ||
          values[index - width]! < half ||
          values[index + width]! < half)
      ) {
        found.push(index);
        columns[index - y * width + 1]!++;
      }
    }
  }
  for (let column = 0; column < width; column++) columns[column + 1]! += columns[column]!;

  const edges: Edges = {
    columns,
    ...{ x: new Float32Array(found.length), y: new Float32Array(found.length) },
    ...{ outX: new Float32Array(found.length), outY: new Float32Array(found.length) },
  };
  const next = columns.slice();
  for (const index of found) {
    const column = index % width;
    placeEdge(edges, next[column]!++, coverage, column, (index - column) / width);
  }
  return edges;
}

const around = 5;
const weights = Array.from({ length: 2 * around + 1 }, (_, at) =>
  Math.exp(-((at - around) ** 2) / 14),
);

function placeEdge(edges: Edges, number: number, coverage: Coverage, x: number, y: number): void {
  // Pixels are painted in few shades, too few to tell a direction from the next ones alone.
  let outX = 0;
  let outY = 0;
  for (let down = -around; down <= around; down++) {
    for (let right = -around; right <= around; right++) {
      const share =
        weights[down + around]! * weights[right + around]! * valueAt(coverage, x + right, y + down);
      outX -= share * right;
      outY -= share * down;
    }
  }
  const length = Math.sqrt(outX * outX + outY * outY) || 1;
  outX /= length;
  outY /= length;
  // However the edge cuts the pixels on the way outwards, what they cover adds up to its distance.
  let distance = -1.5;
  for (let step = -1; step <= 2; step++) {
    distance += valueBetween(coverage, x + step * outX, y + step * outY) / 255;
  }
  edges.x[number] = x + distance * outX;
  edges.y[number] = y + distance * outY;
  edges.outX[number] = outX;
  edges.outY[number] = outY;
}

function valueAt({ values, width, height }: Coverage, x: number, y: number): number {
  return x < 0 || y < 0 || x >= width || y >= height ? 0 : values[y * width + x]!;
}

function valueBetween(coverage: Coverage, x: number, y: number): number {
  const left = Math.floor(x);
  const top = Math.floor(y);
  const right = x - left;
  const down = y - top;
  const upper =
    valueAt(coverage, left, top) * (1 - right) + valueAt(coverage, left + 1, top) * right;
  const lower =
    valueAt(coverage, left, top + 1) * (1 - right) + valueAt(coverage, left + 1, top + 1) * right;
  return upper * (1 - down) + lower * down;
}
