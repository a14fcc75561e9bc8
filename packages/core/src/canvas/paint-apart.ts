// What cannot be painted costs only itself. A painter that fails leaves the states behind that
// it has saved: their clips would cut off all that is painted afterwards.

import type { Context2d } from "./context-2d.ts";

/** No painter saves as many states. */
const MOST_STATES = 1000;
/** Marks a state: nobody else sets an offset of dashes as large. Contexts round larger ones. */
const FIRST_MARK = 1e6;
/** Those that are at work, one within the other. */
let painters = 0;

/** The painter has a state of its own. */
export function paintApart(
  context: Context2d,
  paint: () => void,
  onFailure: ((error: unknown) => void) | undefined,
): void {
  const leave = beginApart(context);
  try {
    paint();
  } catch (error) {
    onFailure?.(error);
  }
  leave();
}

/** Begins a state of its own, and gives what ends it. */
export function beginApart(context: Context2d): () => void {
  const { lineDashOffset } = context;
  const mark = FIRST_MARK + painters;
  painters += 1;
  context.lineDashOffset = mark;
  context.save();
  context.lineDashOffset = lineDashOffset;
  return () => {
    painters -= 1;
    for (let left = MOST_STATES; left > 0; left -= 1) {
      context.restore();
      if (context.lineDashOffset === mark) break;
    }
    context.lineDashOffset = lineDashOffset;
  };
}
