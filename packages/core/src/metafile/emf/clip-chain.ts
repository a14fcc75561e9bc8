// What an enhanced metafile clips its drawing to: a chain of layers whose overlap is
// left to draw on. Chains are never changed, so saved contexts share them. To widen a
// clip all remaining layers are applied anew; a budget bounds that work.

import type { Point } from "../../canvas/affine.ts";
import type { Context2d } from "../../canvas/context-2d.ts";
import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { mapDevicePoint, mapEmfPoint } from "./mapping.ts";
import {
  type EmfPlaybackState,
  type EmfRecordHandlers,
  maxClipWork,
  maxRecordPolygons,
} from "./playback-state.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

interface ClipLayer {
  /** Adds the layer's outline to the canvas path. */
  readonly build: (context: Context2d) => void;
  readonly rule: CanvasFillRule;
  /** Target pixels. */
  readonly dx: number;
  /**
   * How far the outline was moved since it was made. Moves add up here, and the outline itself
   * stays as built.
   */
  readonly dy: number;
  /**
   * What applying the layer once adds to the clip work; it is charged again each time the layer is
   * applied anew.
   */
  readonly cost: number;
}

export interface EmfClip {
  /**
   * The newest layer; the older ones follow through prev, and the length counts them all.
   */
  readonly region: ClipLayer;
  readonly prev: EmfClip | undefined;
  readonly length: number;
}

const maxLayers = 131_072;
/** With the even-odd rule, it turns an outline into everything around it. */
const farAway = 10_000_000;

const and = 1;
const difference = 4;
export const copyRegion = 5;

export const clipRecords: EmfRecordHandlers = {
  26: offsetClip,
  29: (state, cursor) => {
    // The corners are mapped now and kept as pixels, so a later change of the mapping does not
    // move the clip.
    const corners = readCorners(state, cursor);
    pushEmfClip(state, "evenodd", 10, (context) => buildOutside(context, corners));
  },
  30: (state, cursor) => {
    const corners = readCorners(state, cursor);
    pushEmfClip(state, "nonzero", 5, (context) => buildPolygon(context, corners));
  },
  75: selectRegion,
};

/**
 * The sum is checked before it is stored. It only grows: widening a clip gives no work back.
 */
export function chargeClipWork(state: EmfPlaybackState, count: number): void {
  const work = state.clipWork + count;
  if (work > maxClipWork) {
    throw new OoxmlDecodedImageLimitError("metafile-path-commands", maxClipWork, work);
  }
  state.clipWork = work;
}

export function pushEmfClip(
  state: EmfPlaybackState,
  rule: CanvasFillRule,
  buildCost: number,
  build: ClipLayer["build"],
): void {
  const length = (state.clip?.length ?? 0) + 1;
  // The limit and the work are both checked before the state or the canvas changes.
  if (length > maxLayers) {
    throw new OoxmlDecodedImageLimitError("metafile-record-polygons", maxLayers, length);
  }
  const region = { build, rule, dx: 0, dy: 0, cost: buildCost + 2 };
  chargeClipWork(state, region.cost);
  // The new link points to the old chain and leaves it as it is, so saved contexts that hold the
  // old one still find it.
  state.clip = { region, prev: state.clip, length };
  // A canvas clip can only shrink, and by overlap, so narrowing needs just the new layer.
  applyLayer(state.ctx, region);
}

export function setEmfClip(state: EmfPlaybackState, clip: EmfClip | undefined): void {
  // Chains are compared by identity, which is enough for the common case of a restored context
  // with the same clip, and costs no work.
  if (clip === state.clip) return;
  const layers = layersOf(clip);
  chargeClipWork(state, costOf(layers));
  applyChain(state, clip, layers);
}

/** The canvas has a saved state to go back to, from before any clip. */
function applyChain(
  state: EmfPlaybackState,
  clip: EmfClip | undefined,
  layers: readonly ClipLayer[],
): void {
  state.clip = clip;
  // Going back is the only way to widen a canvas clip. The save right after leaves a clean state
  // for the next time. Styles set on the canvas since the earlier save are lost as well, so they
  // must be set again before drawing.
  state.ctx.restore();
  state.ctx.save();
  for (const layer of layers) applyLayer(state.ctx, layer);
}

/** The oldest first. */
function layersOf(clip: EmfClip | undefined): ClipLayer[] {
  const layers: ClipLayer[] = [];
  for (let link = clip; link; link = link.prev) layers.push(link.region);
  return layers.reverse();
}

function costOf(layers: readonly ClipLayer[]): number {
  return layers.reduce((sum, { cost }) => sum + cost, 0);
}

function applyLayer(context: Context2d, { build, rule, dx, dy }: ClipLayer): void {
  context.beginPath();
  // Points take the matrix in force when they are added. The outline is thus moved, and moving the
  // matrix back does not move it again.
  context.translate(dx, dy);
  build(context);
  context.translate(-dx, -dy);
  context.clip(rule);
}

function buildPolygon(context: Context2d, corners: readonly Point[]): void {
  corners.forEach(({ x, y }, index) => {
    if (index === 0) context.moveTo(x, y);
    else context.lineTo(x, y);
  });
  context.closePath();
}

function buildOutside(context: Context2d, corners: readonly Point[]): void {
  // A point inside the polygon lies in both shapes, which the even-odd rule counts as outside;
  // everything around it lies in one and stays.
  context.rect(-farAway, -farAway, 2 * farAway, 2 * farAway);
  buildPolygon(context, corners);
}

function readCorners(state: EmfPlaybackState, cursor: EmfRecordCursor): Point[] {
  const [left, top, right, bottom] = [cursor.i32(), cursor.i32(), cursor.i32(), cursor.i32()];
  // All four corners are mapped, as a turned mapping does not leave the rectangle upright.
  return [
    mapEmfPoint(state, left, top),
    mapEmfPoint(state, right, top),
    mapEmfPoint(state, right, bottom),
    mapEmfPoint(state, left, bottom),
  ];
}

function selectRegion(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const size = cursor.u32();
  const mode = cursor.u32();
  // Copying without region data lifts the clip altogether.
  if (mode === copyRegion && size === 0) {
    setEmfClip(state, undefined);
    return;
  }
  // The region's header alone takes 32 bytes: the 8 and 20 that are skipped below, and the count
  // between them.
  if (size < 32 || size > cursor.remaining) throw new RangeError("Truncated EMF region");
  cursor.skip(8);
  const count = cursor.u32();
  cursor.skip(20);
  // A rectangle takes 16 bytes, so a size of 64 has room for two at most.
  if (count > Math.floor((size - 32) / 16)) throw new RangeError("Invalid EMF region");
  if (count > maxRecordPolygons) {
    throw new OoxmlDecodedImageLimitError("metafile-record-rectangles", maxRecordPolygons, count);
  }
  if (mode !== and && mode !== difference && mode !== copyRegion) {
    state.unsupported.add(`EMR_EXTSELECTCLIPRGN (mode ${mode})`);
    return;
  }
  // Regions are in device units, so they do not go through the world and window mapping that
  // readCorners uses.
  const rectangles = Array.from({ length: count }, () => {
    const [left, top, right, bottom] = [cursor.i32(), cursor.i32(), cursor.i32(), cursor.i32()];
    return [
      mapDevicePoint(state, left, top),
      mapDevicePoint(state, right, top),
      mapDevicePoint(state, right, bottom),
      mapDevicePoint(state, left, bottom),
    ];
  });
  if (mode === difference) {
    // One layer for each rectangle. In a single even-odd path, two that overlap would cancel out,
    // and their overlap could be drawn on again.
    for (const corners of rectangles) {
      pushEmfClip(state, "evenodd", 10, (context) => buildOutside(context, corners));
    }
    return;
  }
  if (mode === copyRegion) setEmfClip(state, undefined);
  // All rectangles make one layer, as drawing is allowed in any of them. With a count of 0 the
  // path is empty, and nothing is left to draw on.
  pushEmfClip(state, "nonzero", 5 * count, (context) => {
    for (const corners of rectangles) buildPolygon(context, corners);
  });
}

function offsetClip(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const x = cursor.i32();
  const y = cursor.i32();
  if (!state.clip) return;
  // An offset is a distance, so the shift in the mapping must drop out. With a scale of 2 and a
  // shift of 100, an x of 5 maps to 110 and 0 to 100, which leaves 10.
  const [origin, moved] = [mapEmfPoint(state, 0, 0), mapEmfPoint(state, x, y)];
  const [dx, dy] = [moved.x - origin.x, moved.y - origin.y];
  if (dx === 0 && dy === 0) return;
  const layers = layersOf(state.clip);
  chargeClipWork(state, costOf(layers));
  // Copies, since saved contexts may share the old layers. The outlines are not built anew; only
  // their distance grows.
  const movedLayers = layers.map((layer) => ({ ...layer, dx: layer.dx + dx, dy: layer.dy + dy }));
  // The layers come oldest first, so each link can point to the one made before it.
  const chain = movedLayers.reduce<EmfClip | undefined>(
    (prev, region) => ({ region, prev, length: (prev?.length ?? 0) + 1 }),
    undefined,
  );
  applyChain(state, chain, movedLayers);
}
