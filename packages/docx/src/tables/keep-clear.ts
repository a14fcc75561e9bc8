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

/** The table is cut where it ends once it has found its place beside floats or below them. */
export function cutClearOfFloats(
  placePt: number,
  cutAt: (yPt: number) => TableCut,
  exclusionsAround: (fragment: TableNode) => readonly WrapExclusion[],
  mayTryAgain: () => boolean = () => true,
): ClearCut {
  for (let startYPt = placePt; ; ) {
    const cut = cutAt(startYPt);
    const { flowBounds } = cut.fragment;
    const downPt = clearOf(flowBounds, exclusionsAround(cut.fragment)) - flowBounds.yPt;
    if (!(downPt > 0) || !mayTryAgain()) return { cut, startYPt };
    startYPt += downPt;
  }
}

/** The first height at or below the box's own at which nothing is in its way. */
export function clearOf(box: RectPt, exclusions: readonly WrapExclusion[]): number {
  let { yPt } = box;
  for (;;) {
    const inTheWay = exclusions.filter((one) => meets({ ...box, yPt }, one));
    if (inTheWay.length === 0) return yPt;
    yPt = inTheWay.reduce(
      (highest, { bounds }) => Math.min(highest, bounds.yPt + bounds.heightPt),
      Number.POSITIVE_INFINITY,
    );
  }
}

export function meets(
  box: RectPt,
  { wrap, bounds }: Pick<WrapExclusion, "wrap" | "bounds">,
): boolean {
  const { xPt, yPt, widthPt, heightPt } = bounds;
  const isBeside =
    wrap !== "topAndBottom" &&
    (box.xPt + box.widthPt <= xPt + TOLERANCE_PT || xPt + widthPt <= box.xPt + TOLERANCE_PT);
  const isAbove = yPt + heightPt <= box.yPt + TOLERANCE_PT;
  return !isBeside && !isAbove && box.yPt + box.heightPt > yPt + TOLERANCE_PT;
}
