// Pictures that letters are filled with. Text is painted piece by piece, and all pieces of
// a line show their part of one picture: what is painted for the first serves the others.

import { multiply, scaling, translation } from "@orvane/core/canvas/affine";
import { type Context2d, pixelsToUnit } from "@orvane/core/canvas/context-2d";
import { createSurface, type Surface } from "@orvane/core/canvas/surfaces";
import { surfacePattern } from "@orvane/core/drawingml/brush-surface";
import type { ShapePainting } from "@orvane/core/drawingml/draw-shape";
import type { ImageFill, Rect } from "@orvane/core/drawingml/drawing-records";
import type { Brush } from "@orvane/core/drawingml/fill-brush";

/** A picture needs no more pixels than this in either direction. */
const MOST_PIXELS = 4096;

export class LetterPictures {
  readonly #pictureOf: ShapePainting["pictureOf"];
  /** The last one of each fill, with the size that it was painted for. */
  readonly #painted = new Map<ImageFill, { readonly size: string; readonly surface: Surface }>();

  constructor(pictureOf: ShapePainting["pictureOf"]) {
    this.#pictureOf = pictureOf;
  }

  /** Letters that reach beyond the box find the picture there once more. */
  brush(context: Context2d, fill: ImageFill, { x, y, w, h }: Rect): Brush | undefined {
    if (!(w > 0 && h > 0)) return undefined;
    const pixels = pixelsToUnit(context);
    const pixelsAlong = (length: number) =>
      Math.min(MOST_PIXELS, Math.max(1, Math.ceil(length * pixels)));
    const surface = this.#surface(fill, w, h, pixelsAlong(w), pixelsAlong(h));
    if (!surface) return undefined;
    const { width, height } = surface.canvas;
    const place = multiply(translation(x, y), scaling(w / width, h / height));
    return surfacePattern(context, surface, "repeat", place);
  }

  #surface(
    fill: ImageFill,
    w: number,
    h: number,
    across: number,
    down: number,
  ): Surface | undefined {
    const size = [w, h, across, down].join(" ");
    const painted = this.#painted.get(fill);
    if (painted?.size === size) return painted.surface;
    const paint = this.#pictureOf?.(fill);
    const surface = paint && createSurface(across, down);
    if (!surface) return undefined;
    surface.context.scale(across / w, down / h);
    paint(surface.context, { x: 0, y: 0, w, h }, { rotationDeg: 0, flipH: false, flipV: false });
    this.#painted.set(fill, { size, surface });
    return surface;
  }
}
