// Pattern fills belong to the page, not to the shape: their dots are as large as a
// point of the page, and do not turn or grow with what they fill. Painters say here
// what a point and the page are on their context.

import { type Affine, invert, multiply } from "./affine.ts";
import { type Context2d, realContext } from "./context-2d.ts";

const pageTransforms = new WeakMap<Context2d, Affine>();

/** Patterns painted meanwhile keep to the page that `pageToDevice` places on the device. */
export function withPatternTransform<Result>(
  context: Context2d,
  pageToDevice: Affine,
  paint: () => Result,
): Result {
  const real = realContext(context);
  const outer = pageTransforms.get(real);
  pageTransforms.set(real, pageToDevice);
  try {
    return paint();
  } finally {
    if (outer) pageTransforms.set(real, outer);
    else pageTransforms.delete(real);
  }
}

/** Leads from the page to the units that the context draws in at the moment. */
export function patternTransformOf(context: Context2d): Affine | undefined {
  const pageToDevice = pageTransforms.get(realContext(context));
  const deviceToUser = pageToDevice && invert(context.getTransform());
  return deviceToUser && multiply(deviceToUser, pageToDevice);
}

/** The surface stands in for a part of `context`: patterns lie on it as they would there. */
export function paintWithPatternFrame(
  context: Context2d,
  surface: Context2d,
  deviceToSurface: Affine,
  paint: () => void,
): void {
  const pageToDevice = pageTransforms.get(realContext(context));
  if (pageToDevice) withPatternTransform(surface, multiply(deviceToSurface, pageToDevice), paint);
  else paint();
}
