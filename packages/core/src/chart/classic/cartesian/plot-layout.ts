// Finds the plot: what is left of the chart when title, legend, labels and titles of the
// axes have their room. How many ticks an axis has, and so how wide its labels are,
// depends on the plot's own size, so the layout is tried until the size settles.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { CartesianData } from "./cartesian-data.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import { type LayoutGuess, prepareTrial } from "./layout-trial.ts";
import { plotInsets } from "./plot-insets.ts";
import { layoutSideways } from "./sideways-layout.ts";
import { layoutUpright } from "./upright-layout.ts";

const MOST_TRIALS = 5;

export function layoutCartesianPlot(
  context: Context2d,
  data: CartesianData,
  rect: Rect,
  scale: number,
): CartesianLayout {
  const insets = plotInsets(context, data, rect, scale);
  const { isHorizontal } = data.roles;
  const layoutFor = (guess: LayoutGuess) => {
    const trial = prepareTrial(context, data, insets, rect, scale, guess);
    return isHorizontal ? layoutSideways(trial) : layoutUpright(trial);
  };
  const learnedFrom = ({ plot, categoryLabels }: CartesianLayout): LayoutGuess => ({
    valueLength: isHorizontal ? plot.w : plot.h,
    categoryLength: isHorizontal ? plot.h : plot.w,
    labelOverhang: categoryLabels.overhang,
  });
  let guess: LayoutGuess = {
    valueLength: 0.7 * (isHorizontal ? rect.w : rect.h),
    categoryLength: 0.7 * (isHorizontal ? rect.h : rect.w),
    labelOverhang: { left: 0, right: 0 },
  };
  let layout = layoutFor(guess);
  for (let trial = 1; trial < MOST_TRIALS; trial++) {
    const next = learnedFrom(layout);
    if (next.valueLength <= 0 || isSettled(guess, next, scale)) break;
    guess = next;
    layout = layoutFor(guess);
  }
  return layout;
}

function isSettled(guess: LayoutGuess, next: LayoutGuess, scale: number): boolean {
  const isClose = (one: number, other: number) => Math.abs(one - other) < 0.5 * scale;
  return (
    isClose(guess.valueLength, next.valueLength) &&
    isClose(guess.labelOverhang.left, next.labelOverhang.left) &&
    isClose(guess.labelOverhang.right, next.labelOverhang.right)
  );
}
