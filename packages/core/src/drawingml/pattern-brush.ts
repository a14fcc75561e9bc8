// Preset patterns as brushes. A dot of a pattern is a point of the page, so the
// pattern repeats every 8 points however large it is shown.

import { type Affine, determinant, identity, multiply, scaling } from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import { createSurface, type Surface } from "../canvas/surfaces.ts";
import { forgetOldest } from "../forget-oldest.ts";
import { getOrMake } from "../get-or-make.ts";
import { surfacePattern } from "./brush-surface.ts";
import { colorToCss, parseColor, type Rgba, rgbaText } from "./colours.ts";
import type { PatternFill } from "./drawing-records.ts";
import { presetPatterns } from "./preset-patterns.ts";

const DOTS_PER_SIDE = 8;
/** Surface pixels to a dot, so that dots stay square when they are shown larger. */
const DOT_PIXELS = 8;
const CACHED_PATTERNS = 64;

/** The patterns of each context, the oldest first. */
const caches = new WeakMap<Context2d, Map<string, CanvasPattern>>();

/** `scale` is the context's user units to a point. */
export function patternBrush(
  { preset, fg, bg }: PatternFill,
  context: Context2d,
  scale: number,
  transform: Affine = identity,
): CanvasPattern | string {
  const { a, b, c, d, e, f } = transform;
  const shown = multiply(currentTransform(context) ?? identity, transform);
  const pixels = pixelsToDot(scale * Math.sqrt(Math.abs(determinant(shown))));
  const key = `${preset}|${fg}|${bg}|${scale}|${pixels}|${[a, b, c, d, e, f].join(",")}`;
  const cache = getOrMake(caches, context, () => new Map());
  const cached = cache.get(key);
  if (cached) return cached;

  const tile = shrink(patternTile(preset, fg, bg), DOTS_PER_SIDE * pixels);
  const dot = scale / pixels;
  const pattern =
    tile && surfacePattern(context, tile, "repeat", multiply(transform, scaling(dot, dot)));
  if (!pattern) return colorToCss(fg);
  cache.set(key, pattern);
  forgetOldest(cache, CACHED_PATTERNS);
  return pattern;
}

/** If dots are smaller than a pixel of the screen, whole lines of them would be left out. */
function pixelsToDot(shownPixels: number): number {
  if (!(shownPixels < 1)) return DOT_PIXELS;
  return Math.max(1 / DOTS_PER_SIDE, 2 ** Math.floor(Math.log2(shownPixels)));
}

/** Every halving makes one pixel of four, of their mean colour. */
function shrink(tile: Surface | undefined, side: number): Surface | undefined {
  let shrunk = tile;
  while (shrunk && shrunk.canvas.width > side) {
    const half = shrunk.canvas.width / 2;
    const next = createSurface(half, half);
    next?.context.drawImage(shrunk.canvas, 0, 0, half, half);
    shrunk = next;
  }
  return shrunk;
}

/** Nothing for presets that are not known, or without a surface. */
function patternTile(preset: string, fg: string, bg: string): Surface | undefined {
  const pattern = presetPatterns().get(preset);
  const side = DOTS_PER_SIDE * DOT_PIXELS;
  const surface = pattern && createSurface(side, side);
  if (!surface) return undefined;
  const [foreground, background] = [parseColor(fg), parseColor(bg)];
  const styles = {
    foreground: rgbaText(foreground),
    background: rgbaText(background),
    blend: rgbaText(blendOf(foreground, background)),
  };
  for (let row = 0; row < DOTS_PER_SIDE; row++) {
    for (let column = 0; column < DOTS_PER_SIDE; column++) {
      const bit = 0x80 >> column;
      const isForeground = (pattern.foreground[row] ?? 0) & bit;
      const isBlend = (pattern.blend[row] ?? 0) & bit;
      surface.context.fillStyle =
        styles[isForeground ? "foreground" : isBlend ? "blend" : "background"];
      surface.context.fillRect(column * DOT_PIXELS, row * DOT_PIXELS, DOT_PIXELS, DOT_PIXELS);
    }
  }
  return surface;
}

function blendOf(one: Rgba, other: Rgba): Rgba {
  return {
    r: Math.round((one.r + other.r) / 2),
    g: Math.round((one.g + other.g) / 2),
    b: Math.round((one.b + other.b) / 2),
    alpha: (one.alpha + other.alpha) / 2,
  };
}
