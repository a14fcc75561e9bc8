// Plane projections, as a camera makes them: (x, y) goes where the affine part puts it,
// divided by its depth g·x + h·y + i. In a product the right side applies first.

import { type Affine, identity, type Point } from "./affine.ts";

export interface Projection extends Affine {
  readonly g: number;
  readonly h: number;
  readonly i: number;
}

/** What an affine transform has for a depth: the same everywhere. */
export const flat = Object.freeze({ g: 0, h: 0, i: 1 });

export const noProjection: Projection = Object.freeze({ ...identity, ...flat });

export function chain(left: Projection, right: Projection): Projection {
  return {
    a: left.a * right.a + left.c * right.b + left.e * right.g,
    b: left.b * right.a + left.d * right.b + left.f * right.g,
    c: left.a * right.c + left.c * right.d + left.e * right.h,
    d: left.b * right.c + left.d * right.d + left.f * right.h,
    e: left.a * right.e + left.c * right.f + left.e * right.i,
    f: left.b * right.e + left.d * right.f + left.f * right.i,
    g: left.g * right.a + left.h * right.b + left.i * right.g,
    h: left.g * right.c + left.h * right.d + left.i * right.h,
    i: left.g * right.e + left.h * right.f + left.i * right.i,
  };
}

/** Nothing for a point that lies beside or behind the camera. */
export function projectPoint(
  { a, b, c, d, e, f, g, h, i }: Projection,
  { x, y }: Point,
): Point | undefined {
  const depth = g * x + h * y + i;
  if (!(depth > 0)) return undefined;
  return { x: (a * x + c * y + e) / depth, y: (b * x + d * y + f) / depth };
}

/** The affine transform that does the same right around a point. */
export function tangentAt(projection: Projection, { x, y }: Point): Affine {
  const { g, h, i } = projection;
  const depth = g * x + h * y + i;
  const at = {
    x: (projection.a * x + projection.c * y + projection.e) / depth,
    y: (projection.b * x + projection.d * y + projection.f) / depth,
  };
  const a = (projection.a - g * at.x) / depth;
  const b = (projection.b - g * at.y) / depth;
  const c = (projection.c - h * at.x) / depth;
  const d = (projection.d - h * at.y) / depth;
  return { a, b, c, d, e: at.x - a * x - c * y, f: at.y - b * x - d * y };
}

/** The way back. Undefined for a plane that is seen from its edge. */
export function unproject(projection: Projection): Projection | undefined {
  const { a, b, c, d, e, f, g, h, i } = projection;
  const volume = a * (d * i - f * h) - c * (b * i - f * g) + e * (b * h - d * g);
  if (!Number.isFinite(volume) || volume === 0) return undefined;
  return {
    a: (d * i - f * h) / volume,
    c: (e * h - c * i) / volume,
    e: (c * f - e * d) / volume,
    b: (f * g - b * i) / volume,
    d: (a * i - e * g) / volume,
    f: (e * b - a * f) / volume,
    g: (b * h - d * g) / volume,
    h: (c * g - a * h) / volume,
    i: (a * d - c * b) / volume,
  };
}
