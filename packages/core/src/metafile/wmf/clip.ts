// What a Windows metafile clips its drawing to. Rectangles are worked into the clip in
// the coordinates in which it was made; the canvas is clipped only when something is
// drawn after a change.

import type { Point } from "../../canvas/affine.ts";
import type { WmfDeviceContext, WmfRecordHandler } from "./device-context.ts";
import { horizontalScale, mapWmfPoint, verticalScale } from "./mapping.ts";
import { type WmfCursor, WmfRecordType } from "./records.ts";
import {
  buildRegionTree,
  type ClipWorkBudget,
  checkRectangleCount,
  clipRegionTree,
  type RegionBounds,
  unclipped,
  type WmfRegion,
  type WmfRegionTree,
} from "./region-tree.ts";

/**
 * Each handler that changes the clip puts a new object in state.clip rather than altering the old
 * one, because settingsOf copies only the reference and `unclipped` is shared.
 */
export const clipRecords: Readonly<Record<number, WmfRecordHandler>> = {
  [WmfRecordType.CREATEREGION]: (state, parameters) => {
    const region = readWmfRegion(parameters, state.clipBudget);
    // A region that can't be read still takes its place in the table, so that the objects after it
    // keep the numbers by which later records call them.
    if (!region.valid) state.unsupported.add("META_CREATEREGION malformed");
    state.objects.add(region);
  },
  [WmfRecordType.SELECTCLIPREGION]: selectClipRegion,
  [WmfRecordType.INTERSECTCLIPRECT]: (state, parameters) => clipToRect(state, parameters, false),
  [WmfRecordType.EXCLUDECLIPRECT]: (state, parameters) => clipToRect(state, parameters, true),
  [WmfRecordType.OFFSETCLIPRGN]: offsetClip,
};

/**
 * Stands in until a region is selected: the clip is then kept in device pixels.
 */
const noMapping = { scaleX: 1, scaleY: 1, x: 0, y: 0 };
const invalidRegion: WmfRegion = { kind: "region", valid: false };

/**
 * The header takes 22 bytes, of which only the type and the number of scans are used. Each scan is
 * a count of x values, its top and bottom, the x values in pairs, and the count once more. Any
 * mismatch makes the whole region invalid, so no half-read region gets into a clip.
 */
export function readWmfRegion(parameters: WmfCursor, budget: ClipWorkBudget): WmfRegion {
  if (parameters.size < 22) return invalidRegion;
  parameters.skip(2);
  const type = parameters.i16();
  parameters.skip(6);
  const scanCount = parameters.i16();
  parameters.skip(10);
  if (type !== 6 || scanCount < 0) return invalidRegion;
  const rectangles: RegionBounds[] = [];
  for (let scan = 0; scan < scanCount; scan++) {
    if (parameters.remaining < 8) return invalidRegion;
    const count = parameters.u16();
    const y0 = parameters.u16();
    const y1 = parameters.u16();
    // A count of 4 means two pairs: 8 bytes, and 2 more for the repeated count.
    if (count % 2 !== 0 || parameters.remaining < count * 2 + 2) return invalidRegion;
    for (let pair = 0; pair < count / 2; pair++) {
      const x0 = parameters.u16();
      const x1 = parameters.u16();
      // Empty rectangles are dropped without making the region invalid.
      if (x0 < x1 && y0 < y1) rectangles.push({ x0, y0, x1, y1 });
    }
    checkRectangleCount(rectangles.length);
    if (parameters.u16() !== count) return invalidRegion;
  }
  if (parameters.remaining > 0) return invalidRegion;
  budget.charge(rectangles.length);
  return { kind: "region", valid: true, tree: buildRegionTree(rectangles) };
}

/**
 * An invalid or missing region leaves the clip as it was. A valid one replaces it, along with any
 * earlier offset.
 */
function selectClipRegion(state: WmfDeviceContext, parameters: WmfCursor): void {
  const region = parameters.size === 2 ? state.objects.get(parameters.u16()) : undefined;
  if (region?.kind !== "region" || !region.valid) {
    state.unsupported.add("META_SELECTCLIPREGION invalid region");
    return;
  }
  // The mapping is frozen here, so later changes of window or viewport don't move the clip. With a
  // scale of 2 and a window origin of 10, x is -20, and 30 in the region lands on pixel 40.
  const scale = { scaleX: horizontalScale(state), scaleY: verticalScale(state) };
  const mapping = { ...scale, ...mapWmfPoint(state, 0, 0) };
  state.clip = { tree: region.tree, mapping, dx: 0, dy: 0 };
  state.clipDirty = true;
}

function clipToRect(state: WmfDeviceContext, parameters: WmfCursor, exclude: boolean): void {
  if (parameters.size !== 8) {
    state.unsupported.add("WMF clip rectangle malformed");
    return;
  }
  const bottom = parameters.i16();
  const right = parameters.i16();
  const top = parameters.i16();
  const left = parameters.i16();
  const { clip } = state;
  const { scaleX, scaleY, x, y } = clip.mapping ?? noMapping;
  // Undoes what addToPath does: with a scale of 2, x at -20 and dx at 5, pixel 45 goes back to 30.
  // The corners are mapped to pixels by today's mapping first, since that may differ from the one
  // the clip was made in.
  const toClip = (corner: Point): Point => ({
    x: (corner.x - clip.dx - x) / scaleX,
    y: (corner.y - clip.dy - y) / scaleY,
  });
  const rectangle = boundsBetween(
    toClip(mapWmfPoint(state, left, top)),
    toClip(mapWmfPoint(state, right, bottom)),
  );
  const tree = clipRegionTree(clip.tree, rectangle, exclude, state.clipBudget);
  checkRectangleCount(tree?.rectangles ?? 0);
  state.clip = { ...clip, tree };
  state.clipDirty = true;
}

function offsetClip(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (parameters.size !== 4) {
    state.unsupported.add("META_OFFSETCLIPRGN malformed");
    return;
  }
  const y = parameters.i16();
  const x = parameters.i16();
  const { clip } = state;
  // Without a clip there is nothing to move.
  if (clip === unclipped) return;
  // Offsets are kept in device pixels, at the scale in force now: 3 units at a scale of 2 add 6.
  const dx = clip.dx + x * horizontalScale(state);
  const dy = clip.dy + y * verticalScale(state);
  state.clip = { ...clip, dx, dy };
  state.clipDirty = true;
}

/** The canvas has a saved state to go back to, from before any clip. */
export function applyWmfClip(state: WmfDeviceContext): void {
  if (!state.clipDirty) return;
  const { ctx, clip } = state;
  // A canvas clip can only be narrowed, so the old one is dropped by going back to the saved
  // state, which is saved again at once for the next change. Other canvas settings made since then
  // are lost as well.
  ctx.restore();
  ctx.save();
  ctx.beginPath();
  if (clip.tree) addToPath(state, clip.tree);
  // An empty path hides everything, which is right for a clip with nothing left in it. All
  // rectangles run the same way round, so "nonzero" gives their union even where they overlap.
  ctx.clip("nonzero");
  state.clipDirty = false;
}

/**
 * Only leaves become rectangles; the bounds of an inner node serve to skip its whole branch when
 * it lies off the canvas. Each visited node is charged to the budget.
 */
function addToPath(state: WmfDeviceContext, { bounds, children }: WmfRegionTree): void {
  state.clipBudget.charge(1);
  const { clip, width, height } = state;
  const { scaleX, scaleY, x, y } = clip.mapping ?? noMapping;
  const box = boundsBetween(
    { x: bounds.x0 * scaleX + x + clip.dx, y: bounds.y0 * scaleY + y + clip.dy },
    { x: bounds.x1 * scaleX + x + clip.dx, y: bounds.y1 * scaleY + y + clip.dy },
  );
  const left = Math.max(box.x0, 0);
  const top = Math.max(box.y0, 0);
  const right = Math.min(box.x1, width);
  const bottom = Math.min(box.y1, height);
  if (!(left < right && top < bottom)) return;
  if (children) for (const child of children) addToPath(state, child);
  else state.ctx.rect(left, top, right - left, bottom - top);
}

/**
 * Sorts the corners, since a negative scale swaps left with right or top with bottom.
 */
function boundsBetween(from: Point, to: Point): RegionBounds {
  return {
    x0: Math.min(from.x, to.x),
    y0: Math.min(from.y, to.y),
    x1: Math.max(from.x, to.x),
    y1: Math.max(from.y, to.y),
  };
}
