// Equations as bitmaps that can be drawn, tinted and scaled like a run of glyphs.

import { createSurface, releaseSurface, type Surface } from "../canvas/surfaces.ts";
import { drawMathSvg, type EquationSvg } from "./equation-svg.ts";
import { fitWithinLimits } from "./image-targets.ts";

export interface EquationRaster {
  /** Far larger than text: draw it with `drawCroppedImage`, which shrinks smoothly. */
  readonly source: ImageBitmap;
  readonly widthPx: number;
  readonly heightPx: number;
}

export interface TintableEquation {
  readonly raster: EquationRaster;
  /** By colour. */
  readonly tinted: Map<string, EquationRaster>;
}

const pixelsPerEm = 128;
/** Drawn larger than it is kept, for smooth edges. */
const oversampling = 2;

export async function rasterizeMathSvg(
  { svg, widthEm, ascentEm, descentEm }: EquationSvg,
  color: string,
): Promise<EquationRaster> {
  // Depth below the baseline counts too: 2 em wide, 0.75 em up and 0.25 em down asks for 256 by
  // 128 pixels, before the limits are applied.
  const { width, height } = fitWithinLimits({
    width: widthEm * pixelsPerEm,
    height: (ascentEm + descentEm) * pixelsPerEm,
  });
  const [drawnWidth, drawnHeight] = [width * oversampling, height * oversampling];
  const drawn = createSurface(drawnWidth, drawnHeight);
  const kept = createSurface(width, height);
  if (!drawn || !kept || typeof Path2D === "undefined") {
    throw new Error("Math SVG rasterization requires Canvas 2D and Path2D support");
  }
  drawMathSvg(drawn.context, svg.replaceAll("currentColor", color), drawnWidth, drawnHeight);
  kept.context.imageSmoothingQuality = "high";
  // Each kept pixel blends about four drawn ones. The large drawing may be released only after
  // this copy.
  kept.context.drawImage(drawn.canvas, 0, 0, width, height);
  releaseSurface(drawn);
  return takeRaster(kept);
}

/**
 * A colour is painted once and then handed out from the map, so callers share one bitmap. Without
 * a surface the untinted raster comes back and nothing is remembered, so a later call tries again.
 */
export function tintedEquation(
  { raster, tinted }: TintableEquation,
  color: string,
): EquationRaster {
  const known = tinted.get(color);
  if (known) return known;
  const surface = createSurface(raster.widthPx, raster.heightPx);
  if (!surface) return raster;
  surface.context.drawImage(raster.source, 0, 0);
  // From here on a fill lands only where the equation is drawn and takes over its transparency, so
  // soft edges stay soft. Set before the picture is drawn, it would leave the canvas empty.
  surface.context.globalCompositeOperation = "source-in";
  surface.context.fillStyle = color;
  surface.context.fillRect(0, 0, raster.widthPx, raster.heightPx);
  const result = takeRaster(surface);
  tinted.set(color, result);
  return result;
}

function takeRaster({ canvas }: Surface): EquationRaster {
  // This takes the pixels away from the canvas, so all drawing has to be done by now.
  const source = canvas.transferToImageBitmap();
  return { source, widthPx: source.width, heightPx: source.height };
}
