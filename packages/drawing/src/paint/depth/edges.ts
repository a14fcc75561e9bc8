// Where the edge of a silhouette runs, and which way it faces. It is found between the pixels,
// so that a bevel is as smooth as the shape and not as the pixels that it was painted with.

import type { Coverage } from "./silhouette.ts";

const HALF = 128;

/** One for each pixel that an edge runs past; column by column, and downwards in each of them. */
export interface Edges {
  /** The number of each column's first edge. After the last column follows that of all. */
  readonly columns: Int32Array;
  /** The nearest point on the edge, in pixels. */
  readonly x: Float32Array;
  readonly y: Float32Array;
  /** The direction outwards there, of length 1. */
  readonly outX: Float32Array;
  readonly outY: Float32Array;
  /** Those on either side of it on the same outline, or -1. */
  readonly before: Int32Array;
  readonly after: Int32Array;
}

/** The edges serve a bevel of that width. The outermost pixels count as empty. */
export function findEdges(coverage: Coverage, bevelWidth: number): Edges {
  const { values, width, height } = coverage;
  const found: number[] = [];
  const columns = new Int32Array(width + 1);
  for (let y = 1; y < height - 1; y++) {
    const end = (y + 1) * width - 1;
    for (let index = y * width + 1; index < end; index++) {
      if (
        values[index]! >= HALF &&
        (values[index - 1]! < HALF ||
          values[index + 1]! < HALF ||
          values[index - width]! < HALF ||
          values[index + width]! < HALF)
      ) {
        found.push(index);
        columns[index - y * width + 1]!++;
      }
    }
  }
  for (let column = 0; column < width; column++) columns[column + 1]! += columns[column]!;

  const count = found.length;
  const edges: Edges = {
    columns,
    x: new Float32Array(count),
    y: new Float32Array(count),
    outX: new Float32Array(count),
    outY: new Float32Array(count),
    before: new Int32Array(count).fill(-1),
    after: new Int32Array(count).fill(-1),
  };
  const next = columns.slice();
  const rows = new Int32Array(count);
  for (const index of found) {
    const column = index % width;
    const number = next[column]!++;
    rows[number] = (index - column) / width;
    placeEdge(edges, number, coverage, column, rows[number]!);
  }
  linkEdges(edges, rows);
  turnToOutline(edges);
  smoothDirections(edges, bevelWidth);
  return edges;
}

/** How far a point lies beside an edge, in the direction in which the outline runs on. */
export function distanceAlong(edges: Edges, edge: number, x: number, y: number): number {
  return (y - edges.y[edge]!) * edges.outX[edge]! - (x - edges.x[edge]!) * edges.outY[edge]!;
}

function linkEdges(edges: Edges, rows: Int32Array): void {
  const { columns } = edges;
  for (let column = 0; column + 1 < columns.length; column++) {
    const end = columns[column + 1]!;
    const nextEnd = columns[column + 2] ?? end;
    let beside = end;
    for (let edge = columns[column]!; edge < end; edge++) {
      const row = rows[edge]!;
      if (edge + 1 < end && rows[edge + 1] === row + 1) linkPair(edges, edge, edge + 1);
      while (beside < nextEnd && rows[beside]! < row - 1) beside++;
      for (let other = beside; other < nextEnd && rows[other]! <= row + 1; other++) {
        linkPair(edges, edge, other);
      }
    }
  }
}

function linkPair(edges: Edges, one: number, other: number): void {
  linkOne(edges, one, other);
  linkOne(edges, other, one);
}

/** The nearest on each side is kept. */
function linkOne(edges: Edges, edge: number, other: number): void {
  const away = distanceAlong(edges, edge, edges.x[other]!, edges.y[other]!);
  const side = away > 0 ? edges.after : edges.before;
  const known = side[edge]!;
  const nearest =
    known < 0 ? Infinity : Math.abs(distanceAlong(edges, edge, edges.x[known]!, edges.y[known]!));
  if (Math.abs(away) < nearest) side[edge] = other;
}

/** The way from edge to edge tells the direction better than the few pixels around each. */
function turnToOutline({ x, y, outX, outY, before, after }: Edges): void {
  for (let edge = 0; edge < outX.length; edge++) {
    const from = before[edge]!;
    const to = after[edge]!;
    if (from < 0 || to < 0) continue;
    const right = x[to]! - x[from]!;
    const down = y[to]! - y[from]!;
    const length = Math.sqrt(right * right + down * down);
    if (down * outX[edge]! - right * outY[edge]! < 0.9 * length) continue;
    outX[edge] = down / length;
    outY[edge] = -right / length;
  }
}

const MOST_ROUNDS = 100;
/** Pictures of nothing but specks have more edges than would ever be seen. */
const MOST_TURNS = 2_000_000;

/**
 * Curves are painted as short straight pieces. The broader a bevel, the better one would see
 * them on it, so that much farther edges take over the directions of each other.
 */
function smoothDirections({ outX, outY, before, after }: Edges, bevelWidth: number): void {
  const rounds = Math.min(MOST_ROUNDS, MOST_TURNS / outX.length, (bevelWidth * bevelWidth) / 20);
  for (let round = 0; round < rounds; round++) {
    const oldX = outX.slice();
    const oldY = outY.slice();
    for (let edge = 0; edge < outX.length; edge++) {
      let x = oldX[edge]!;
      let y = oldY[edge]!;
      for (const other of [before[edge]!, after[edge]!]) {
        // Not around a corner.
        if (other < 0 || oldX[edge]! * oldX[other]! + oldY[edge]! * oldY[other]! < 0.95) continue;
        x += oldX[other]!;
        y += oldY[other]!;
      }
      const length = Math.sqrt(x * x + y * y) || 1;
      outX[edge] = x / length;
      outY[edge] = y / length;
    }
  }
}

function placeEdge(edges: Edges, number: number, coverage: Coverage, x: number, y: number): void {
  let outX = 0;
  let outY = 0;
  for (let step = -1; step <= 1; step++) {
    const share = step === 0 ? 2 : 1;
    outX += share * (valueAt(coverage, x - 1, y + step) - valueAt(coverage, x + 1, y + step));
    outY += share * (valueAt(coverage, x + step, y - 1) - valueAt(coverage, x + step, y + 1));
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
