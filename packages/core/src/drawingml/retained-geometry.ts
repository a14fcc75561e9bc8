// Geometry that a shape has carried along since its page was laid out. It may come
// from another thread or have been rebuilt on the way, so it is checked before it is
// painted: does it still belong to the shape, is it well formed, and is there no more
// of it than was paid for?

import {
  determinant,
  identity,
  isFiniteAffine,
  multiply,
  rotation,
  translation,
} from "../canvas/affine.ts";
import { WorkBudgetError } from "../errors/coded-errors.ts";
import type { Rect } from "./drawing-records.ts";
import { opsEnclosureBox } from "./enclosure-box.ts";
import { checkRetainedPathOps } from "./retained-path.ts";
import {
  type DrawingmlShape,
  isUsableFrame,
  type ResolvedArrow,
  type ResolvedShapeGeometry,
  type ResolvedShapePath,
  shapeTransform,
  sourceKeyOf,
} from "./shape-geometry.ts";
import { noLine, type ResolvedStroke } from "./stroke.ts";
import { WorkMeter } from "./work-meter.ts";

/** Geometry does not change, so one look at it is enough. */
const checked = new WeakSet<ResolvedShapeGeometry>();

/**
 * Hands out the geometry a shape carries, or throws. The cheap comparisons with the shape run on
 * every call, the walk through the paths just once for each geometry object.
 */
export function acquireRetainedGeometry(
  shape: DrawingmlShape,
  scale: number,
): ResolvedShapeGeometry {
  const { rect, transform, resolvedGeometry: geometry } = shape;
  // The shape may have lost fields on its way here, so a flip that is undefined is refused too,
  // not taken for false.
  const hasFlips = [transform.flipH, transform.flipV].every((flip) => typeof flip === "boolean");
  if (!isUsableFrame(shape, scale) || !hasFlips) {
    throw new RangeError("Invalid retained DrawingML frame");
  }
  // The comparisons are exact: geometry resolved at scale 2 is refused at scale 1, and so is
  // geometry whose frame has since become a little wider. The key stands for what the sizes do not
  // tell.
  if (
    !geometry ||
    geometry.width !== rect.w ||
    geometry.height !== rect.h ||
    geometry.scale !== scale ||
    geometry.sourceKey !== sourceKeyOf(shape)
  ) {
    throw new RangeError("Missing or stale retained DrawingML geometry");
  }
  // The set goes by identity, so a copy from another thread is a new object and is walked again.
  if (!checked.has(geometry)) {
    checkGeometry(geometry);
    // Comes after the check, so that geometry which failed is not remembered as good and throws
    // again the next time.
    checked.add(geometry);
  }
  return geometry;
}

/**
 * Goes from cheap to dear: plain numbers first, then the counts, then every operation.
 */
function checkGeometry(geometry: ResolvedShapeGeometry): void {
  const { originX, originY, paths, arrows, fillSilhouette, workUnits } = geometry;
  if (!Number.isFinite(originX) || !Number.isFinite(originY)) {
    throw new RangeError("Invalid retained DrawingML origin");
  }
  const isWork = Number.isSafeInteger(workUnits) && workUnits >= 1;
  if (!isWork || !Array.isArray(paths) || !Array.isArray(arrows)) {
    throw new RangeError("Invalid retained DrawingML work/scheduling");
  }
  // Every path and arrow counts as at least one unit. With 4 units, 3 paths and 2 arrows are
  // refused here, before any of their operations is read.
  if (paths.length + arrows.length > workUnits) {
    throw new WorkBudgetError("Retained geometry scheduling exceeds its acquired work");
  }
  // One meter serves the paths, the silhouette and the arrows, so together they have to stay
  // within the work units; none has an allowance of its own.
  const meter = new WorkMeter(workUnits, "Retained geometry paths exceed their acquired work");
  for (const path of paths) checkPath(path, meter);
  checkRetainedPathOps(fillSilhouette, meter.charge);
  for (const arrow of arrows) checkArrow(arrow, meter);
}

/**
 * Undefined is a member because a path may come without a fill mode. A fill rule, in the next set,
 * may not be missing.
 */
const pathFills: ReadonlySet<unknown> = new Set([
  undefined,
  "norm",
  "none",
  "lighten",
  "lightenLess",
  "darken",
  "darkenLess",
]);
const fillRules: ReadonlySet<unknown> = new Set(["nonzero", "evenodd"]);
const lineCaps: ReadonlySet<unknown> = new Set(["butt", "round", "square"]);
const lineJoins: ReadonlySet<unknown> = new Set(["round", "bevel", "miter"]);

function checkPath({ path, fill, fillRule, stroke }: ResolvedShapePath, meter: WorkMeter): void {
  checkRetainedPathOps(path, meter.charge);
  if (!pathFills.has(fill)) throw new RangeError("Invalid retained path fill");
  if (!fillRules.has(fillRule)) throw new RangeError("Invalid retained fill rule");
  if (stroke) checkStroke(stroke, meter);
}

/**
 * The dashes are not charged for, but their number is held against the budget before they are
 * looked at one by one. A line width of 0 passes; a miter limit of 0 does not.
 */
function checkStroke(stroke: ResolvedStroke, { budget }: WorkMeter): void {
  const { lineWidth, lineCap, lineJoin, miterLimit, dash } = stroke;
  const isValid =
    isLength(lineWidth) &&
    isLength(miterLimit) &&
    miterLimit > 0 &&
    lineCaps.has(lineCap) &&
    lineJoins.has(lineJoin) &&
    Array.isArray(dash) &&
    dash.length <= budget &&
    dash.every(isLength);
  if (!isValid) throw new RangeError("Invalid retained stroke geometry");
}

/**
 * Number.isFinite converts nothing, so a number that arrives as text fails here as well as NaN
 * does.
 */
function isLength(value: number): boolean {
  return Number.isFinite(value) && value >= 0;
}

/**
 * The stroke is checked even when the arrow is filled, so every arrow needs a well-formed one.
 */
function checkArrow({ tipX, tipY, angle, geometry }: ResolvedArrow, meter: WorkMeter): void {
  const { path, paint, stroke } = geometry;
  if (![tipX, tipY, angle].every(Number.isFinite) || (paint !== "fill" && paint !== "stroke")) {
    throw new RangeError("Invalid retained arrow frame");
  }
  checkRetainedPathOps(path, meter.charge);
  checkStroke(stroke, meter);
}

/** What the shape covers on a device that `base` leads to; nothing when it shows nothing. */
export function shapeEnclosureBox(shape: DrawingmlShape, base = identity): Rect | undefined {
  // Asks for scale 1, so a shape whose geometry was resolved at any other scale throws here.
  const { originX, originY, paths, arrows } = acquireRetainedGeometry(shape, 1);
  const { rect, fill } = shape;
  const turned = multiply(base, shapeTransform(shape));
  // Shifts the geometry so that its origin falls on the corner of the frame: with rect.x at 50 and
  // originX at 10, everything moves by 40.
  const placed = multiply(turned, translation(rect.x - originX, rect.y - originY));
  // An area of 0 means that the transform flattens the shape to a line or a point. That is an
  // error here, not an empty result.
  const area = determinant(placed);
  if (!isFiniteAffine(placed) || !Number.isFinite(area) || area === 0) {
    throw new RangeError("Invalid DrawingML geometry transform");
  }
  const isFilled = fill !== undefined && fill.fillType !== "none";
  // A path can add two boxes, one for its fill without a line and one for its stroke. Parts that
  // are not painted add undefined, which the union skips.
  return unionOf([
    ...paths.flatMap((path) => [
      isFilled && path.fill !== "none" ? opsEnclosureBox(path.path, placed, noLine) : undefined,
      path.stroke && opsEnclosureBox(path.path, placed, path.stroke),
    ]),
    ...arrows.map(({ tipX, tipY, angle, geometry: { path, paint, stroke } }) => {
      // Arrowheads are kept around their own origin, so each is turned by its angle and moved to
      // its tip within the placed shape.
      const atTip = multiply(placed, multiply(translation(tipX, tipY), rotation(angle)));
      return opsEnclosureBox(path, atTip, paint === "stroke" ? stroke : noLine);
    }),
  ]);
}

function unionOf(boxes: readonly (Rect | undefined)[]): Rect | undefined {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const box of boxes) {
    if (!box) continue;
    left = Math.min(left, box.x);
    top = Math.min(top, box.y);
    right = Math.max(right, box.x + box.w);
    bottom = Math.max(bottom, box.y + box.h);
  }
  // Still Infinity when there was no box at all. This has to be asked before the check below,
  // which would throw for the endless sides.
  if (left === Infinity) return undefined;
  const union = { x: left, y: top, w: right - left, h: bottom - top };
  // Sides that are finite can still lie too far apart: from -1e308 to 1e308 the width overflows to
  // Infinity.
  if (!Object.values(union).every(Number.isFinite)) {
    throw new RangeError("Non-finite DrawingML enclosure");
  }
  return union;
}
