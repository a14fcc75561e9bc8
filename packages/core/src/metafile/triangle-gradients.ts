// Triangles whose corners have colours of their own, which flow into each other. A canvas has
// no such filling, so the pixels are worked out one by one.

import type { Point } from "../canvas/affine.ts";
import { paintDeviceBitmap } from "./bitmap-painter.ts";
import { applyClip } from "./clip.ts";
import type { DeviceContext } from "./device-context.ts";

export interface ColoredPoint extends Point {
  readonly channels: readonly [red: number, green: number, blue: number];
}

export type Triangle = readonly [ColoredPoint, ColoredPoint, ColoredPoint];

const NANOSECONDS_A_PIXEL = 10;

/** Their corners are pixels of the canvas. */
export function fillTriangles(dc: DeviceContext, triangles: readonly Triangle[]): void {
  const { left, top, right, bottom } = boxOf(triangles.flat(), dc);
  const [width, height] = [right - left, bottom - top];
  if (!(width > 0 && height > 0)) return;
  applyClip(dc);
  const [from, to] = [
    { x: left, y: top },
    { x: right, y: bottom },
  ];
  dc.paintBudget.bitmap(from, to);
  const data = new Uint8ClampedArray(width * height * 4);
  for (const triangle of triangles) {
    const box = boxOf(triangle, dc);
    const pixels = Math.max(0, box.right - box.left) * Math.max(0, box.bottom - box.top);
    dc.paintBudget.charge(1000 + pixels * NANOSECONDS_A_PIXEL);
    for (let y = box.top; y < box.bottom; y++) {
      const row = ((y - top) * width - left) * 4;
      for (let x = box.left; x < box.right; x++) mixAt(data, row + x * 4, triangle, x, y);
    }
  }
  if (paintDeviceBitmap(dc.ctx, { width, height, data }, { from, to })) dc.drew = true;
}

function boxOf(corners: readonly Point[], { width, height }: DeviceContext) {
  const box = { left: width, top: height, right: 0, bottom: 0 };
  for (const { x, y } of corners) {
    box.left = Math.max(0, Math.min(box.left, Math.floor(x)));
    box.top = Math.max(0, Math.min(box.top, Math.floor(y)));
    box.right = Math.min(width, Math.max(box.right, Math.ceil(x)));
    box.bottom = Math.min(height, Math.max(box.bottom, Math.ceil(y)));
  }
  return box;
}

/** Neighbours share the pixels on their common side, so that no seam shows. */
function mixAt(data: Uint8ClampedArray, at: number, [a, b, c]: Triangle, x: number, y: number) {
  const area = (b.y - c.y) * (a.x - c.x) + (c.x - b.x) * (a.y - c.y);
  const [across, down] = [x + 0.5 - c.x, y + 0.5 - c.y];
  const first = ((b.y - c.y) * across + (c.x - b.x) * down) / area;
  const second = ((c.y - a.y) * across + (a.x - c.x) * down) / area;
  const third = 1 - first - second;
  // Corners on one line give no number.
  if (!(Math.min(first, second, third) > -1e-9)) return;
  for (let channel = 0; channel < 3; channel++) {
    data[at + channel] =
      a.channels[channel]! * first + b.channels[channel]! * second + c.channels[channel]! * third;
  }
  data[at + 3] = 255;
}
