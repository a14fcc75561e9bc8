// Logical units come to the canvas in three stages: by the world transform, by a window that
// is laid over a viewport, and by the picture's frame, which is stretched over the canvas.

import { type Affine, determinant, multiply } from "../canvas/affine.ts";
import { type DeviceContext, type Mapping, report, type Target } from "./device-context.ts";

const TEXT_MODE = 1;
const ISOTROPIC_MODE = 7;
const ANISOTROPIC_MODE = 8;

/** The units of the modes 2 to 6, whose y axis runs upwards. */
const unitMillimetres = [0.1, 0.01, 25.4 / 100, 25.4 / 1000, 25.4 / 1440];

export function changeMapping(dc: DeviceContext, change: Partial<Mapping>): void {
  const mapping = equalise({ ...dc.now.mapping, ...change });
  dc.now.mapping = mapping;
  const toDevice = multiply(pageToDevice(dc, mapping), mapping.world);
  dc.now.toCanvas = multiply(deviceToCanvas(dc), toDevice);
}

export function setMapMode(dc: DeviceContext, mode: number): void {
  if (mode >= TEXT_MODE && mode <= ANISOTROPIC_MODE) changeMapping(dc, { mode });
  else report(dc, "SETMAPMODE invalid mode");
}

/** In the isotropic mode, the viewport shrinks until a unit is as high as it is wide. */
function equalise(mapping: Mapping): Mapping {
  if (mapping.mode !== ISOTROPIC_MODE) return mapping;
  const { windowExtent: from, viewportExtent: to } = mapping;
  const scale = Math.min(Math.abs(to.x / from.x), Math.abs(to.y / from.y));
  const viewportExtent = {
    x: Math.sign(to.x) * Math.abs(from.x) * scale,
    y: Math.sign(to.y) * Math.abs(from.y) * scale,
  };
  return { ...mapping, viewportExtent };
}

function pageToDevice({ pixelsPerMm }: DeviceContext, mapping: Mapping): Affine {
  const { mode, windowOrigin, windowExtent, viewportOrigin, viewportExtent } = mapping;
  const unit = unitMillimetres[mode - 2];
  let [a, d] = [viewportExtent.x / windowExtent.x, viewportExtent.y / windowExtent.y];
  if (mode === TEXT_MODE) [a, d] = [1, 1];
  else if (unit !== undefined) [a, d] = [unit * pixelsPerMm.x, -unit * pixelsPerMm.y];
  const e = viewportOrigin.x - windowOrigin.x * a;
  const f = viewportOrigin.y - windowOrigin.y * d;
  return { a, b: 0, c: 0, d, e, f };
}

export function deviceToCanvas({ frame, width, height }: Target): Affine {
  const [a, d] = [width / frame.width, height / frame.height];
  return { a, b: 0, c: 0, d, e: -frame.left * a, f: -frame.top * d };
}

/** Pixels of the canvas for a logical unit, in the middle of both directions. */
export function meanScale({ now }: DeviceContext): number {
  return Math.sqrt(Math.abs(determinant(now.toCanvas)));
}

export function isReflected({ now }: DeviceContext): boolean {
  return determinant(now.toCanvas) < 0;
}
