// A clip as a balanced tree of rectangles. Trees are never changed: operations return
// new nodes and share what stays, so saved contexts keep theirs. A few kilobytes of
// crossing strips could make millions of rectangles; their number and the nodes that
// are looked at have limits.

import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";

export interface RegionBounds {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

export interface WmfRegionTree {
  readonly bounds: RegionBounds;
  readonly height: number;
  readonly rectangles: number;
  /** Absent for a leaf, which is a rectangle. */
  readonly children?: readonly [WmfRegionTree, WmfRegionTree];
}

type Tree = WmfRegionTree | undefined;

const maxRectangles = 65_536;
const maxClipWork = 8_650_752;

export class ClipWorkBudget {
  #used = 0;

  charge(nodes: number): void {
    this.#used += nodes;
    if (this.#used > maxClipWork) {
      throw new OoxmlDecodedImageLimitError("metafile-path-commands", maxClipWork, this.#used);
    }
  }
}

export function checkRectangleCount(count: number): void {
  if (count > maxRectangles) {
    throw new OoxmlDecodedImageLimitError("metafile-record-rectangles", maxRectangles, count);
  }
}

export function regionLeaf(bounds: RegionBounds): WmfRegionTree {
  return { bounds, height: 1, rectangles: 1 };
}

export interface WmfRegion {
  readonly kind: "region";
  readonly valid: boolean;
  /** Absent for a region without area. */
  readonly tree?: WmfRegionTree | undefined;
}

/** From the coordinates of a clip to device pixels. */
interface ClipMapping {
  readonly scaleX: number;
  readonly scaleY: number;
  readonly x: number;
  readonly y: number;
}

export interface WmfClip {
  /** Absent when nothing is left to draw on. */
  readonly tree: WmfRegionTree | undefined;
  /** Absent for clips in device pixels. */
  readonly mapping?: ClipMapping | undefined;
  /** In device pixels, after the mapping. */
  readonly dx: number;
  readonly dy: number;
}

export const unclipped: WmfClip = {
  tree: regionLeaf({ x0: -Infinity, y0: -Infinity, x1: Infinity, y1: Infinity }),
  dx: 0,
  dy: 0,
};

export function buildRegionTree(rectangles: readonly RegionBounds[]): Tree {
  if (rectangles.length === 0) return undefined;
  if (rectangles.length === 1) return regionLeaf(rectangles[0]!);
  const middle = rectangles.length >> 1;
  return joinRegionTrees(
    buildRegionTree(rectangles.slice(0, middle)),
    buildRegionTree(rectangles.slice(middle)),
  );
}

function node(left: WmfRegionTree, right: WmfRegionTree): WmfRegionTree {
  return {
    bounds: {
      x0: Math.min(left.bounds.x0, right.bounds.x0),
      y0: Math.min(left.bounds.y0, right.bounds.y0),
      x1: Math.max(left.bounds.x1, right.bounds.x1),
      y1: Math.max(left.bounds.y1, right.bounds.y1),
    },
    height: 1 + Math.max(left.height, right.height),
    rectangles: left.rectangles + right.rectangles,
    children: [left, right],
  };
}

export function joinRegionTrees(left: WmfRegionTree, right: Tree): WmfRegionTree;
export function joinRegionTrees(left: Tree, right: WmfRegionTree): WmfRegionTree;
export function joinRegionTrees(left: Tree, right: Tree): Tree;
export function joinRegionTrees(left: Tree, right: Tree): Tree {
  if (!left) return right;
  if (!right) return left;
  if (left.children && left.height > right.height + 1) {
    const [outer, inner] = left.children;
    const joined = joinRegionTrees(inner, right);
    if (!joined.children || joined.height <= outer.height + 1) return node(outer, joined);
    const [near, far] = joined.children;
    if (far.height >= near.height || !near.children) return node(node(outer, near), far);
    return node(node(outer, near.children[0]), node(near.children[1], far));
  }
  if (right.children && right.height > left.height + 1) {
    const [inner, outer] = right.children;
    const joined = joinRegionTrees(left, inner);
    if (!joined.children || joined.height <= outer.height + 1) return node(joined, outer);
    const [far, near] = joined.children;
    if (far.height >= near.height || !near.children) return node(far, node(near, outer));
    return node(node(far, near.children[0]), node(near.children[1], outer));
  }
  return node(left, right);
}

/** The part of the region inside the rectangle, or with `exclude` the part outside. */
export function clipRegionTree(
  tree: Tree,
  rectangle: RegionBounds,
  exclude: boolean,
  budget: ClipWorkBudget,
): Tree {
  if (!tree) return undefined;
  budget.charge(1);
  const { bounds, children } = tree;
  const x0 = Math.max(bounds.x0, rectangle.x0);
  const y0 = Math.max(bounds.y0, rectangle.y0);
  const x1 = Math.min(bounds.x1, rectangle.x1);
  const y1 = Math.min(bounds.y1, rectangle.y1);
  if (!(x0 < x1 && y0 < y1)) return exclude ? tree : undefined;
  if (x0 === bounds.x0 && y0 === bounds.y0 && x1 === bounds.x1 && y1 === bounds.y1) {
    return exclude ? undefined : tree;
  }
  if (children) {
    const [first, second] = children;
    const left = clipRegionTree(first, rectangle, exclude, budget);
    const right = clipRegionTree(second, rectangle, exclude, budget);
    return left === first && right === second ? tree : joinRegionTrees(left, right);
  }
  if (!exclude) return regionLeaf({ x0, y0, x1, y1 });
  const around = [
    { ...bounds, y1: y0 },
    { x0: bounds.x0, y0, x1: x0, y1 },
    { x0: x1, y0, x1: bounds.x1, y1 },
    { ...bounds, y0: y1 },
  ];
  return buildRegionTree(around.filter((piece) => piece.x0 < piece.x1 && piece.y0 < piece.y1));
}
