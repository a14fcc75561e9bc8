// The room for a line beside floats. A line asks for the first window at or below its
// top that is wide enough; tops only ever grow, so a search always ends. Lengths are
// points, on the page.

import type { PointPt } from "../rects.ts";
import type {
  FloatExclusionSet,
  FloatRecord,
  LineWindow,
  LineWindowRequest,
  WrapFrame,
} from "./float-records.ts";
import { boundsOf, type Interval, mergeIntervals, outlineIntervals } from "./wrap-polygons.ts";

/** What sums of the same lengths may differ by. */
const TOLERANCE = 1e-9;
/** A line that touches a float by less than a quarter of a point stays above or below it. */
const TOUCH = 0.24;
/** The sides of an outline recede gradually: a line looks for room in steps. */
const OUTLINE_STEP = 1;
/** No page is higher than that. From there on, a line looks for room where an outline has a corner. */
const MOST_STEPS = 2000;
/** The search for a place between two steps ends at this distance. */
const FINEST_STEP = 0.01;

export function compileFloatExclusions(floats: readonly FloatRecord[]): FloatExclusionSet {
  return { floats, bottomPt: Math.max(-Infinity, ...floats.map((float) => float.yBottom)) };
}

export function floatLineWindow(
  exclusions: FloatExclusionSet,
  request: LineWindowRequest,
  frame: WrapFrame = {
    xLeftPt: request.paragraphXPt,
    xRightPt: request.paragraphXPt + request.maximumWidthPt,
    readingDirection: "ltr",
  },
): LineWindow {
  const { floats } = exclusions;
  let top = request.topYPt;
  let closedPt = top;
  for (let steps = 0; ; steps += 1) {
    const window = windowAt(floats, top, request, frame);
    if (window) {
      const isGradual =
        !frame.stepsBesideThrough &&
        floats.some((float) => float.authoredWrap === "through" && meetsBand(float, closedPt, top));
      return isGradual ? firstWindowBehind(closedPt, window, floats, request, frame) : window;
    }
    closedPt = top;
    top = nextTop(exclusions, top, request.probeHeightPt, steps < MOST_STEPS);
  }
}

/**
 * There is no room for the line at the one height, and there is at the next. The first
 * place lies between them.
 */
function firstWindowBehind(
  closedPt: number,
  found: LineWindow,
  floats: readonly FloatRecord[],
  request: LineWindowRequest,
  frame: WrapFrame,
): LineWindow {
  let [lowPt, first] = [closedPt, found];
  while (first.topYPt - lowPt > FINEST_STEP) {
    const middlePt = (lowPt + first.topYPt) / 2;
    const window = windowAt(floats, middlePt, request, frame);
    if (window) first = window;
    else lowPt = middlePt;
  }
  return first;
}

/** Text has to leave some bands free, one under the other. This is the first place below them. */
export function skipTopAndBottomWrapBands(
  yPt: number,
  { floats }: FloatExclusionSet,
  columnXPt: number,
  columnWidthPt: number,
): number {
  let y = yPt;
  for (;;) {
    const band = floats.find((float) => blocksColumn(float, y, y, columnXPt, columnWidthPt));
    if (!band) return y;
    y = band.yBottom;
  }
}

function windowAt(
  floats: readonly FloatRecord[],
  top: number,
  request: LineWindowRequest,
  frame: WrapFrame,
): LineWindow | undefined {
  const { paragraphXPt: left, maximumWidthPt, columnXPt, columnWidthPt } = request;
  const right = left + maximumWidthPt;
  const bottom = top + request.probeHeightPt;
  const blocked: Interval[] = [];
  for (const float of floats) {
    if (isExempt(float, top, columnXPt)) continue;
    if (blocksColumn(float, top, bottom, columnXPt, columnWidthPt)) return undefined;
    if (float.mode === "topAndBottom") continue;
    if (!meetsBand(float, top, bottom)) continue;
    if (float.xRight <= left + TOLERANCE || float.xLeft >= right - TOLERANCE) continue;
    blocked.push(...blockedIntervals(float, top, bottom, frame));
  }
  if (blocked.length === 0) return { topYPt: top, xOffsetPt: 0, maximumWidthPt };

  const gaps = gapsBetween(mergeIntervals(blocked), left, right);
  if (frame.readingDirection === "rtl") gaps.reverse();
  for (const gap of gaps) {
    const window = {
      topYPt: top,
      xOffsetPt: gap.from - left,
      maximumWidthPt: gap.to - gap.from,
    };
    const isWide = window.maximumWidthPt >= request.minimumStartWidthPt - TOLERANCE;
    if (isWide && (request.admitsWindow?.(window) ?? true)) return window;
  }
  return undefined;
}

/** The next top at which there may be more room. */
function nextTop(
  exclusions: FloatExclusionSet,
  top: number,
  probeHeight: number,
  isPatient: boolean,
): number {
  let next = Math.max(exclusions.bottomPt, top + TOLERANCE);
  const propose = (candidate: number | undefined) => {
    if (candidate !== undefined && candidate > top && candidate < next) next = candidate;
  };
  for (const float of exclusions.floats) {
    propose(float.yBottom);
    propose(float.exemptLinePt?.yPt);
    const outline = outlineOf(float);
    if (!outline || !meetsBand(float, top, top + probeHeight)) continue;
    if (isPatient) propose(top + OUTLINE_STEP);
    else for (const { yPt } of outline) propose(yPt);
  }
  return next;
}

function outlineOf({ authoredWrap, wrapPolygon }: FloatRecord): readonly PointPt[] | undefined {
  return authoredWrap && wrapPolygon?.length ? wrapPolygon : undefined;
}

function isExempt({ exemptLinePt: line }: FloatRecord, top: number, columnX: number): boolean {
  if (!line || Math.abs(line.xPt - columnX) > TOLERANCE) return false;
  return Math.abs(line.yPt - top) <= TOLERANCE;
}

function meetsBand(float: FloatRecord, top: number, bottom: number): boolean {
  return top < float.yBottom - TOUCH && bottom > float.yTop + TOUCH;
}

function blocksColumn(
  float: FloatRecord,
  top: number,
  bottom: number,
  columnX: number,
  columnWidth: number,
): boolean {
  return (
    float.mode === "topAndBottom" &&
    float.xRight > columnX + TOLERANCE &&
    float.xLeft < columnX + columnWidth - TOLERANCE &&
    top < float.yBottom - TOUCH &&
    (bottom > float.yTop + TOUCH || top >= float.yTop - TOLERANCE)
  );
}

function blockedIntervals(
  float: FloatRecord,
  top: number,
  bottom: number,
  frame: WrapFrame,
): readonly Interval[] {
  const covered = coveredIntervals(float, top, bottom);
  const first = covered[0];
  const last = covered.at(-1);
  if (!first || !last) return [];
  const side = float.side === "largest" ? largestSide(float, frame) : float.side;
  if (side === "left") return [{ from: first.from, to: Infinity }];
  if (side === "right") return [{ from: -Infinity, to: last.to }];
  return covered;
}

function largestSide(float: FloatRecord, frame: WrapFrame): "left" | "right" {
  return float.xLeft - frame.xLeftPt >= frame.xRightPt - float.xRight ? "left" : "right";
}

function coveredIntervals(float: FloatRecord, top: number, bottom: number): readonly Interval[] {
  const wrapPolygon = outlineOf(float);
  if (!wrapPolygon) return [{ from: float.xLeft, to: float.xRight }];
  const outline = boundsOf(wrapPolygon);
  const above = Math.max(0, outline.yPt - float.yTop);
  const below = Math.max(0, float.yBottom - outline.yPt - outline.heightPt);
  const before = Math.max(0, outline.xPt - float.xLeft);
  const behind = Math.max(0, float.xRight - outline.xPt - outline.widthPt);
  // A line without a height is still held off.
  const end = Math.max(bottom, top + TOLERANCE) + above;
  const inside = outlineIntervals(wrapPolygon, top - below, end).map(({ from, to }) => ({
    from: from - before,
    to: to + behind,
  }));
  const [first] = inside;
  // Text goes into the hollows of an outline only where it may pass through.
  return float.authoredWrap === "through" || !first
    ? inside
    : [{ from: first.from, to: inside.at(-1)!.to }];
}

function gapsBetween(blocked: readonly Interval[], left: number, right: number): Interval[] {
  const gaps: Interval[] = [];
  let from = left;
  for (const interval of blocked) {
    if (interval.from > from + TOLERANCE) gaps.push({ from, to: Math.min(interval.from, right) });
    from = Math.max(from, interval.to);
    if (from >= right) break;
  }
  if (from < right - TOLERANCE) gaps.push({ from, to: right });
  return gaps;
}
