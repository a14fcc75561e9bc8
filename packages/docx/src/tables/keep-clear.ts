// Tables do not flow around floats: they stand beside them, or begin below.

import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { RectPt } from "../text/rects.ts";
import type { TableCut } from "./cut-table.ts";
import type { TableNode } from "./table-node.ts";

const TOLERANCE_PT = 0.01;

interface ClearCut {
  readonly cut: TableCut;
  /** The table begins here, or where it was asked to. */
  readonly startYPt: number;
}

type Column = Pick<RectPt, "xPt" | "widthPt">;

/** The table is cut where it ends once it has found its place beside floats or below them. */
export function cutClearOfFloats(
  placePt: number,
  column: Column,
  cutAt: (yPt: number) => TableCut,
  exclusionsAround: (fragment: TableNode) => readonly WrapExclusion[],
  mayTryAgain: () => boolean = () => true,
): ClearCut {
  for (let startYPt = placePt; ; ) {
    const cut = cutAt(startYPt);
    const { flowBounds } = cut.fragment;
    const exclusions = exclusionsAround(cut.fragment);
    const downPt = clearOf(flowBounds, column, exclusions) - flowBounds.yPt;
    if (!(downPt > 0) || !mayTryAgain()) return { cut, startYPt };
    startYPt += downPt;
  }
}

/** The first height at or below the box's own at which nothing is in its way. */
export function clearOf(box: RectPt, column: Column, exclusions: readonly WrapExclusion[]): number {
  let { yPt } = box;
  for (;;) {
    const inTheWay = exclusions.filter((one) => meets({ ...box, yPt }, one, column));
    if (inTheWay.length === 0) return yPt;
    yPt = inTheWay.reduce(
      (highest, { bounds }) => Math.min(highest, bounds.yPt + bounds.heightPt),
      Number.POSITIVE_INFINITY,
    );
  }
}

/** Beside some floats nothing stands in their column. */
export function meets(
  box: RectPt,
  { wrap, bounds }: Pick<WrapExclusion, "wrap" | "bounds">,
  column: Column = box,
): boolean {
  const { yPt, heightPt } = bounds;
  const isBeside =
    standsBeside(bounds, box) && (wrap !== "topAndBottom" || standsBeside(bounds, column));
  const isAbove = yPt + heightPt <= box.yPt + TOLERANCE_PT;
  return !isBeside && !isAbove && box.yPt + box.heightPt > yPt + TOLERANCE_PT;
}

function standsBeside(one: Column, other: Column): boolean {
  return (
    other.xPt + other.widthPt <= one.xPt + TOLERANCE_PT ||
    one.xPt + one.widthPt <= other.xPt + TOLERANCE_PT
  );
}
