// Moves, scales and skews an image about the corner of its frame. The result is as
// large as it needs to be.

import { type Affine, invert, transformPoint } from "../../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { checkSides } from "../image-limits.ts";
import {
  type EffectGeometry,
  type EffectImage,
  pixelCount,
  transparentImage,
} from "./composite.ts";
import { MAX_EFFECT_WORK, workLimitError } from "./work-budget.ts";

/**
 * At four bytes a pixel this allows 8,388,608 pixels.
 */
const MAX_TRANSFORMED_BYTES = 2 ** 25;

export function effectTransformGeometry(
  { width, height, frame }: EffectGeometry,
  matrix: Affine,
): EffectGeometry {
  // The matrix works about the frame's corner, which lies at `frame` inside the image. An image
  // that grew by 2 pixels to the left has a frame.x of 2, so its own edge is at -2.
  const [left, top] = [-frame.x, -frame.y];
  const corners = [
    { x: left, y: top },
    { x: left + width, y: top },
    { x: left, y: top + height },
    { x: left + width, y: top + height },
  ].map((corner) => transformPoint(matrix, corner));
  // All four corners count, because a mirror or skew can make any of them the outermost. Four
  // pixels mirrored by sx -1 span -4 to 0, which gives a width of 4 and a frame.x of 4.
  const across = span(corners.map(({ x }) => x));
  const down = span(corners.map(({ y }) => y));
  const transformed = {
    width: across.length,
    height: down.length,
    frame: { ...frame, x: -across.start, y: -down.start },
  };
  const pixels = pixelCount(transformed);
  // Written as a negation so that NaN, which compares false with everything, is refused too.
  if (!(pixels <= MAX_EFFECT_WORK)) throw workLimitError(pixels);
  checkSides(transformed);
  if (pixels * 4 > MAX_TRANSFORMED_BYTES) {
    throw new OoxmlDecodedImageLimitError("image-pixels", MAX_TRANSFORMED_BYTES, pixels * 4);
  }
  return transformed;
}

/** Whole pixels, at least one. */
function span(ends: readonly number[]): { readonly start: number; readonly length: number } {
  const start = Math.floor(Math.min(...ends));
  return { start, length: Math.max(1, Math.ceil(Math.max(...ends)) - start) };
}

/** Each pixel takes its colour from the four that it falls between, weighted by their alpha. */
export function resampleAffine(image: EffectImage, matrix: Affine): EffectImage {
  const result = transparentImage(effectTransformGeometry(image, matrix));
  const back = invert(matrix);
  // A matrix that flattens the image has no inverse; its result stays transparent, at least one
  // pixel wide and high.
  if (!back) return result;
  const { data, width, height } = image;
  for (let y = 0, to = 0; y < result.height; y++) {
    const start = transformPoint(back, { x: 0.5 - result.frame.x, y: y + 0.5 - result.frame.y });
    for (let x = 0; x < result.width; x++, to += 4) {
      // Stepping by `back.a` and `back.b` spares a full transform for each pixel. Subtracting 0.5
      // turns a position into an index, where a whole number is a pixel's centre. Moved right by
      // 1.5 pixels, the first result pixel reads from -0.5 and gets half the alpha of column 0.
      const fromX = start.x + x * back.a + image.frame.x - 0.5;
      const fromY = start.y + x * back.b + image.frame.y - 0.5;
      const [left, top] = [Math.floor(fromX), Math.floor(fromY)];
      // At -1 the right or lower neighbour is still inside the image, so only what lies further
      // out is skipped.
      if (left < -1 || top < -1 || left >= width || top >= height) continue;
      let [red, green, blue, alpha] = [0, 0, 0, 0];
      for (let row = Math.max(0, top); row <= top + 1 && row < height; row++) {
        const weightY = 1 - Math.abs(fromY - row);
        for (let column = Math.max(0, left); column <= left + 1 && column < width; column++) {
          const from = (row * width + column) * 4;
          const weight = weightY * (1 - Math.abs(fromX - column)) * data[from + 3]!;
          red += data[from]! * weight;
          green += data[from + 1]! * weight;
          blue += data[from + 2]! * weight;
          alpha += weight;
        }
      }
      if (alpha === 0) continue;
      // The sums are weighted by alpha, so dividing by it restores the plain colour, and
      // transparent neighbours do not darken an edge.
      result.data[to] = red / alpha;
      result.data[to + 1] = green / alpha;
      result.data[to + 2] = blue / alpha;
      result.data[to + 3] = alpha;
    }
  }
  return result;
}
