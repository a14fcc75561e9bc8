// Gaussian blur in two passes, one along the rows and one along the columns. Colours
// are weighted by their alpha, and beyond the edges everything is transparent.

import { checkSides } from "../image-limits.ts";
import { type EffectGeometry, type EffectImage, pixelCount } from "./composite.ts";
import { checkActivePixels, MAX_EFFECT_WORK, workLimitError } from "./work-budget.ts";

export interface BlurPlan extends EffectGeometry {
  readonly work: number;
  /** That are held meanwhile, the image itself included. */
  readonly activePixels: number;
}

/** Radii in pixels. With `grow` the image becomes larger by what it spreads. */
export function blurPlan(
  { width, height, frame }: EffectGeometry,
  radiusX: number,
  radiusY: number,
  grow: boolean,
): BlurPlan {
  const [reachX, reachY] = [Math.ceil(radiusX), Math.ceil(radiusY)];
  const [marginX, marginY] = grow ? [reachX, reachY] : [0, 0];
  const blurred = {
    width: width + 2 * marginX,
    height: height + 2 * marginY,
    frame: { ...frame, x: frame.x + marginX, y: frame.y + marginY },
  };
  const taps = 2 * reachX + 2 * reachY + 2;
  const work = pixelCount(blurred) * (taps + 2) + 2 * taps;
  if (!(work <= MAX_EFFECT_WORK)) throw workLimitError(work);
  checkSides(blurred);
  const activePixels = width * height + 2 * pixelCount(blurred) + 2 * (taps + 4);
  checkActivePixels(activePixels);
  return { ...blurred, work, activePixels };
}

export function gaussianBlur(
  image: EffectImage,
  radiusX: number,
  radiusY: number,
  grow: boolean,
): EffectImage {
  if (radiusX === 0 && radiusY === 0) return image;
  const { width, height, frame } = blurPlan(image, radiusX, radiusY, grow);
  // Each pass turns rows into columns, so that both can run along rows.
  const turned = blurRows(image.data, image.width, image.height, radiusX, width, false);
  const data = blurRows(turned, image.height, width, radiusY, height, true);
  return { data, width, height, frame };
}

/** Colours come in or go out, as `isWeighted` tells, multiplied by their alpha. */
function blurRows(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  radius: number,
  blurredWidth: number,
  isWeighted: boolean,
): Uint8ClampedArray<ArrayBuffer> {
  const kernel = halfKernel(radius);
  const reach = kernel.length - 1;
  const margin = (blurredWidth - width) / 2 + reach;
  const row = new Float64Array((width + 2 * margin) * 4);
  const result = new Uint8ClampedArray(blurredWidth * height * 4);
  for (let y = 0; y < height; y++) {
    for (let x = 0, from = y * width * 4, to = margin * 4; x < width; x++, from += 4, to += 4) {
      const alpha = data[from + 3]!;
      const weight = isWeighted ? 1 : alpha / 255;
      row[to] = data[from]! * weight;
      row[to + 1] = data[from + 1]! * weight;
      row[to + 2] = data[from + 2]! * weight;
      row[to + 3] = alpha;
    }
    for (let x = 0, centre = reach * 4; x < blurredWidth; x++, centre += 4) {
      const middle = kernel[0]!;
      let red = row[centre]! * middle;
      let green = row[centre + 1]! * middle;
      let blue = row[centre + 2]! * middle;
      let alpha = row[centre + 3]! * middle;
      for (let tap = 1, left = centre - 4, right = centre + 4; tap <= reach; tap++) {
        const weight = kernel[tap]!;
        red += (row[left]! + row[right]!) * weight;
        green += (row[left + 1]! + row[right + 1]!) * weight;
        blue += (row[left + 2]! + row[right + 2]!) * weight;
        alpha += (row[left + 3]! + row[right + 3]!) * weight;
        left -= 4;
        right += 4;
      }
      if (alpha === 0) continue;
      const to = (x * height + y) * 4;
      const unweighted = isWeighted ? 255 / alpha : 1;
      result[to] = red * unweighted;
      result[to + 1] = green * unweighted;
      result[to + 2] = blue * unweighted;
      result[to + 3] = alpha;
    }
  }
  return result;
}

/** The weights run from the middle outwards. The radius is three standard deviations. */
function halfKernel(radius: number): Float64Array {
  const weights = Float64Array.from({ length: Math.ceil(radius) + 1 }, (_, tap) =>
    tap === 0 ? 1 : Math.exp(-0.5 * (tap / (radius / 3)) ** 2),
  );
  const sum = weights.reduce((total, weight) => total + 2 * weight, -1);
  return weights.map((weight) => weight / sum);
}
