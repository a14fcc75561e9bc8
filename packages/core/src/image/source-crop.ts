// A document crops a picture by fractions cut off its sides; a negative one adds a
// transparent margin. The crop says which window of the picture is visible, and
// where in the shown rectangle that window lands, both as fractions.

import type { Crop } from "../drawingml/drawing-records.ts";
import type { Size } from "./image-limits.ts";

export interface SourceCrop {
  readonly sourceX: number;
  readonly sourceY: number;
  readonly sourceWidth: number;
  readonly sourceHeight: number;
  readonly dxFraction: number;
  readonly dyFraction: number;
  readonly dwFraction: number;
  readonly dhFraction: number;
}

const nothing: SourceCrop = Object.freeze({
  sourceX: 0,
  sourceY: 0,
  sourceWidth: 0,
  sourceHeight: 0,
  dxFraction: 0,
  dyFraction: 0,
  dwFraction: 0,
  dhFraction: 0,
});

/** Undefined when the whole picture is shown. */
export function resolveSourceCrop(srcRect: Crop | undefined): SourceCrop | undefined {
  if (!isCropped(srcRect)) return undefined;
  const across = visibleSpan(srcRect.l, srcRect.r);
  const down = visibleSpan(srcRect.t, srcRect.b);
  if (!across || !down) return nothing;
  return {
    sourceX: across.start,
    sourceY: down.start,
    sourceWidth: across.length,
    sourceHeight: down.length,
    dxFraction: across.landsAt,
    dyFraction: down.landsAt,
    dwFraction: across.landedLength,
    dhFraction: down.landedLength,
  };
}

export function isCropped(srcRect: Crop | undefined): srcRect is Crop {
  if (!srcRect) return false;
  const edges = [srcRect.l, srcRect.t, srcRect.r, srcRect.b];
  return edges.every(Number.isFinite) && edges.some((edge) => edge !== 0);
}

/** How much of the picture's width and height is shown; more than 1 with a margin. */
export function visibleFraction(srcRect: Crop | undefined): Size {
  if (!isCropped(srcRect)) return { width: 1, height: 1 };
  return { width: 1 - srcRect.l - srcRect.r, height: 1 - srcRect.t - srcRect.b };
}

function visibleSpan(before: number, after: number) {
  const window = 1 - after - before;
  const start = Math.max(0, before);
  const length = Math.min(1, 1 - after) - start;
  if (!(window > 0 && length > 0)) return undefined;
  return { start, length, landsAt: (start - before) / window, landedLength: length / window };
}
