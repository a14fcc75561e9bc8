// From logical units to target pixels in three stages: the world transform, the window
// and viewport of the map mode, and the picture's frame over the target.

import { identity, multiply, type Point } from "../../canvas/affine.ts";
import type { EmfPlaybackState, EmfRecordHandlers, EmfTarget } from "./playback-state.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

const text = 1;
const isotropic = 7;
const anisotropic = 8;
const millimetresPerInch = 25.4;
/**
 * About 3.78, for files whose header gave no usable device size.
 */
const usualPixelsPerMm = 96 / millimetresPerInch;

/** Of modes 2 to 6, whose y axis runs upwards. */
const unitMillimetres = [
  0.1,
  0.01,
  millimetresPerInch / 100,
  millimetresPerInch / 1000,
  millimetresPerInch / 1440,
];

export const mappingRecords: EmfRecordHandlers = {
  // A zero extent keeps the former value of that axis, because the page scale divides by the
  // window's extents.
  9: (state, cursor) => {
    state.winExtX = cursor.i32() || state.winExtX;
    state.winExtY = cursor.i32() || state.winExtY;
  },
  10: (state, cursor) => {
    state.winOrgX = cursor.i32();
    state.winOrgY = cursor.i32();
  },
  11: (state, cursor) => {
    state.vpExtX = cursor.i32() || state.vpExtX;
    state.vpExtY = cursor.i32() || state.vpExtY;
  },
  12: (state, cursor) => {
    state.vpOrgX = cursor.i32();
    state.vpOrgY = cursor.i32();
  },
  17: (state, cursor) => setEmfMapMode(state, cursor.u32()),
  // Four numbers follow one another: numerator and denominator for x, then the same for y. The
  // order of the two calls therefore matters.
  31: (state, cursor) => {
    state.vpExtX *= readRatio(cursor);
    state.vpExtY *= readRatio(cursor);
  },
  32: (state, cursor) => {
    state.winExtX *= readRatio(cursor);
    state.winExtY *= readRatio(cursor);
  },
  35: (state, cursor) => {
    state.wt = cursor.xform();
  },
  36: modifyWorldTransform,
};

/**
 * Both numbers are read before the check, so the cursor is in place for the next ratio. A zero
 * denominator leaves the extent unchanged.
 */
function readRatio(cursor: EmfRecordCursor): number {
  const numerator = cursor.i32();
  const denominator = cursor.i32();
  return denominator === 0 ? 1 : numerator / denominator;
}

/**
 * Modes outside 1 to 8 are ignored and the former one stays. The page scales rely on this range
 * when they look up a unit by mode - 2.
 */
export function setEmfMapMode(state: EmfPlaybackState, mode: number): void {
  if (mode >= text && mode <= anisotropic) state.mapMode = mode;
}

function modifyWorldTransform(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  // The matrix comes before the mode in the record, so it is read even when mode 1 then drops it.
  const change = cursor.xform();
  switch (cursor.u32()) {
    case 1:
      state.wt = identity;
      break;
    case 2:
      // The order of the operands decides which transform acts first, so modes 2 and 3 cannot
      // share a case.
      state.wt = multiply(state.wt, change);
      break;
    case 3:
      state.wt = multiply(change, state.wt);
      break;
    case 4:
      state.wt = change;
  }
}

/** Device pixels for one unit of the page. */
function pageScaleX({ mapMode, vpExtX, winExtX, vpExtY, winExtY, devPxPerMmX }: EmfPlaybackState) {
  if (mapMode === text) return 1;
  // Modes 7 and 8 fall past the end of the list and go on to the extents. Mode 2 gives 0.1 * 3.78,
  // about 0.38 pixels a unit, at the usual density.
  const unit = unitMillimetres[mapMode - 2];
  if (unit !== undefined) return unit * (devPxPerMmX || usualPixelsPerMm);
  const scale = vpExtX / winExtX;
  if (mapMode !== isotropic) return scale;
  // Both axes take the smaller magnitude, but each keeps its own sign. With a viewport of 200 by
  // 100 over a window of 100 by 100, the scales 2 and 1 both become 1.
  return Math.sign(scale) * Math.min(Math.abs(scale), Math.abs(vpExtY / winExtY));
}

function pageScaleY({ mapMode, vpExtX, winExtX, vpExtY, winExtY, devPxPerMmY }: EmfPlaybackState) {
  if (mapMode === text) return 1;
  const unit = unitMillimetres[mapMode - 2];
  // Negative, because the y axis of these modes runs upwards while that of the device runs down.
  if (unit !== undefined) return -unit * (devPxPerMmY || usualPixelsPerMm);
  const scale = vpExtY / winExtY;
  if (mapMode !== isotropic) return scale;
  return Math.sign(scale) * Math.min(Math.abs(scale), Math.abs(vpExtX / winExtX));
}

/**
 * The window's origin is taken off before scaling, in page units; the viewport's is added after
 * it, in device pixels.
 */
export function mapEmfPoint(state: EmfPlaybackState, x: number, y: number): Point {
  const { a, b, c, d, e, f } = state.wt;
  const pageX = a * x + c * y + e;
  const pageY = b * x + d * y + f;
  return mapDevicePoint(
    state,
    (pageX - state.winOrgX) * pageScaleX(state) + state.vpOrgX,
    (pageY - state.winOrgY) * pageScaleY(state) + state.vpOrgY,
  );
}

/**
 * Needs only the frame and the target, no map mode or world transform. With left 10, boundsW 200
 * and W 400, x = 60 lands on 50 * 400 / 200 = 100.
 */
export function mapDevicePoint(
  { left, top, boundsW, boundsH, W, H }: EmfTarget,
  x: number,
  y: number,
): Point {
  return { x: ((x - left) * W) / boundsW, y: ((y - top) * H) / boundsH };
}

/** The signed area that a unit square takes on the target; negative when mirrored. */
function unitArea(state: EmfPlaybackState): number {
  const origin = mapEmfPoint(state, 0, 0);
  const right = mapEmfPoint(state, 1, 0);
  const down = mapEmfPoint(state, 0, 1);
  // Taking the differences cancels all origins and offsets, so just scale, rotation, shear and
  // mirroring count.
  return (right.x - origin.x) * (down.y - origin.y) - (right.y - origin.y) * (down.x - origin.x);
}

export function isReflected(state: EmfPlaybackState): boolean {
  return unitArea(state) < 0;
}

/** The thinnest line is a pixel wide. */
export function emfPenWidthPx(state: EmfPlaybackState, width: number): number {
  // The root of the area is one mean scale for both axes: a unit that becomes 4 by 1 pixels gives
  // 2, so a pen of width 3 is drawn 6 wide.
  return width === 0 ? 1 : Math.max(1, width * Math.sqrt(Math.abs(unitArea(state))));
}

/** Target pixels for the height of a logical unit. */
export function verticalScale(state: EmfPlaybackState): number {
  // The length of the transformed y unit, so a rotation by itself does not change the height of
  // text.
  const world = Math.hypot(state.wt.c, state.wt.d);
  return (world * Math.abs(pageScaleY(state)) * state.H) / state.boundsH;
}
