// Surfaces for brushes that a 2D context cannot make by itself. Where the platform
// refuses one, a brush is left out or drawn more simply; picture effects cannot live
// with that and ask for the strict way, in which it is an error.

import { type Affine, isFiniteAffine } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import type { Surface } from "../canvas/surfaces.ts";
import { OoxmlError } from "../errors/coded-errors.ts";

let strictDepth = 0;

export function withStrictBrushSurfaces<Result>(work: () => Result): Result {
  strictDepth++;
  try {
    return work();
  } finally {
    strictDepth--;
  }
}

/** What a brush gives back when its surface is missing. */
export function brushSurfaceUnavailable(): undefined {
  if (strictDepth > 0) {
    throw new OoxmlError("unsupported-image-effect", "Brush surface unavailable");
  }
}

/** A pattern of the surface, placed by a transform from its pixels to the context's user space. */
export function surfacePattern(
  context: Context2d,
  { canvas }: Surface,
  repetition: "repeat" | "no-repeat",
  transform: Affine,
): CanvasPattern | undefined {
  const pattern = context.createPattern(canvas, repetition);
  if (!pattern || !isFiniteAffine(transform)) return undefined;
  pattern.setTransform(transform);
  return pattern;
}
