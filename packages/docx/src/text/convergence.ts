// Some places depend on the layout that they decide: lines on the floats beside them, a
// text box on the page that it lands on. Such a step is repeated until it confirms
// itself. Where it never does, the last pass stands: a page with one thing out of place
// is worth more than none. Lengths are points.

import type { Rect } from "./float-records.ts";
import type { Point } from "./placement-records.ts";

/** Nobody sees a smaller difference. */
const leastStep = 0.001;

export interface ConvergenceRequest<Value> {
  /** Given the value of the pass before. */
  readonly step: (previous: Value | undefined, pass: number) => Value;
  readonly stateOf: (value: Value) => string;
  readonly limit: number;
  /** What the first pass may confirm. */
  readonly seedState?: string;
}

export interface Converged<Value> {
  readonly value: Value;
  readonly passes: number;
  readonly outcome: "settled" | "cycle" | "limit";
}

export function convergeExactly<Value>(request: ConvergenceRequest<Value>): Converged<Value> {
  const { step, stateOf, limit, seedState } = request;
  const seen = new Set<string | undefined>([seedState]);
  let state = seedState;
  let value = step(undefined, 1);
  for (let passes = 1; ; passes++) {
    const next = stateOf(value);
    if (next === state) return { value, passes, outcome: "settled" };
    if (seen.has(next)) return { value, passes, outcome: "cycle" };
    if (passes >= limit) return { value, passes, outcome: "limit" };
    seen.add(next);
    state = next;
    value = step(value, passes + 1);
  }
}

/** Looks for the number that a step gives back unchanged. */
export function convergeNumericFixedPoint<Value>(
  start: number,
  step: (at: number) => { readonly value: Value; readonly implied: number },
  limit: number,
): Value {
  const tried = new Set<number>();
  const isOpen = (at: number) => Number.isFinite(at) && !tried.has(at);
  const propose = bracketingSecant(isOpen);
  let at = start;
  for (let pass = 1; ; pass++) {
    tried.add(at);
    const { value, implied } = step(at);
    if (Math.abs(implied - at) < leastStep || pass >= limit) return value;
    at = propose(at, implied);
    if (!isOpen(at)) return value;
  }
}

/** The page as a text box sees it, which moves when the box does. */
export interface MovingFrames {
  readonly page: Rect;
  readonly margin: Rect;
  /** Moves against the others. */
  readonly storyFlowPt?: Point;
}

/** A step without next frames is content with those that it got. */
export function iterateAnchorFrame<Value>(
  start: MovingFrames,
  step: (frames: MovingFrames) => { readonly value: Value; readonly next?: MovingFrames },
  limit: number,
): Value {
  const tried = new Set<string>();
  const isOpen = (frames: MovingFrames) => !tried.has(framesKey(frames));
  let axis: Axis | undefined;
  const framesAt = (shift: number) => moveFrames(start, axis ?? "x", shift);
  const propose = bracketingSecant((shift) => Number.isFinite(shift) && isOpen(framesAt(shift)));
  let frames = start;
  for (let pass = 1; ; pass++) {
    const key = framesKey(frames);
    tried.add(key);
    const { value, next } = step(frames);
    if (!next || framesKey(next) === key || pass >= limit) return value;
    axis ??= movedAxis(start, next);
    const current = axis && shiftAlong(axis, start, frames);
    const implied = axis && shiftAlong(axis, start, next);
    frames =
      current === undefined || implied === undefined ? next : framesAt(propose(current, implied));
    if (!isOpen(frames)) return value;
  }
}

type Axis = "x" | "y";

function framesKey({ page, margin, storyFlowPt }: MovingFrames): string {
  const flow = storyFlowPt ? [storyFlowPt.xPt, storyFlowPt.yPt] : [];
  return [page, margin]
    .flatMap((rect) => [rect.xPt, rect.yPt, rect.widthPt, rect.heightPt])
    .concat(flow)
    .map((length) => Math.round(length / leastStep))
    .join();
}

function movedAxis(start: MovingFrames, frames: MovingFrames): Axis | undefined {
  const isMovedX = frames.page.xPt !== start.page.xPt;
  if (isMovedX === (frames.page.yPt !== start.page.yPt)) return undefined;
  return isMovedX ? "x" : "y";
}

/** Undefined when the frames are more than those at the start, moved along the axis. */
function shiftAlong(axis: Axis, start: MovingFrames, frames: MovingFrames): number | undefined {
  const shift = axis === "x" ? frames.page.xPt - start.page.xPt : frames.page.yPt - start.page.yPt;
  return framesKey(moveFrames(start, axis, shift)) === framesKey(frames) ? shift : undefined;
}

function moveFrames(frames: MovingFrames, axis: Axis, shift: number): MovingFrames {
  const move = <Place extends Point>(place: Place, by: number): Place =>
    axis === "x" ? { ...place, xPt: place.xPt + by } : { ...place, yPt: place.yPt + by };
  const { page, margin, storyFlowPt } = frames;
  return {
    page: move(page, shift),
    margin: move(margin, shift),
    ...(storyFlowPt && { storyFlowPt: move(storyFlowPt, -shift) }),
  };
}

/**
 * Proposes what to try next. Once a value was too small and another too large, the
 * answer is looked for between them.
 */
function bracketingSecant(isOpen: (at: number) => boolean) {
  const history: Trial[] = [];
  let tookImplied = false;
  let reach = 1;
  return (current: number, implied: number): number => {
    const last = { at: current, residual: implied - current };
    history.push(last);
    let bracket: readonly [at: number, at: number, secant: number] | undefined;
    for (const below of history) {
      if (below.residual <= 0) continue;
      for (const above of history) {
        if (above.residual >= 0) continue;
        if (bracket && Math.abs(above.at - below.at) >= bracket[1] - bracket[0]) continue;
        const low = Math.min(below.at, above.at);
        bracket = [low, Math.max(below.at, above.at), secantOf(below, above)];
      }
    }
    if (bracket) {
      const [low, high, secant] = bracket;
      const isInside = (at: number) => at > low && at < high && isOpen(at);
      tookImplied = !tookImplied && isInside(implied);
      if (tookImplied) return implied;
      return isInside(secant) ? secant : (low + high) / 2;
    }
    const before = history.at(-2);
    if (!before) return implied;
    reach *= 2;
    const secant = secantOf(before, last);
    const isAhead = Number.isFinite(secant) && (secant - last.at) * last.residual > 0;
    return isAhead ? secant : last.at + reach * last.residual;
  };
}

interface Trial {
  readonly at: number;
  readonly residual: number;
}
function secantOf(from: Trial, to: Trial): number {
  return from.at - (from.residual * (to.at - from.at)) / (to.residual - from.residual);
}
