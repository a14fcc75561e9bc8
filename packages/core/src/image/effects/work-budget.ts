// What the effects of one picture may cost. A unit of work is about one pixel that is
// read or written; the most that is allowed takes a second or two.

import { OoxmlDecodedImageLimitError, OoxmlError } from "../../errors/coded-errors.ts";
import { isCount } from "../../errors/record-checks.ts";
import { MAX_RETAINED_PIXELS } from "../image-limits.ts";

export const MAX_EFFECTS = 64;
export const MAX_EFFECT_WORK = 2 ** 27;

export class ImageEffectWorkBudget {
  readonly limit: number;
  used = 0;

  constructor(limit = MAX_EFFECT_WORK) {
    this.limit = limit;
  }

  charge(units: number): void {
    const used = this.used + units;
    if (!isCount(units) || used > this.limit) throw workLimitError(used, this.limit);
    this.used = used;
  }
}

export function workLimitError(
  observed: number,
  limit = MAX_EFFECT_WORK,
): OoxmlDecodedImageLimitError {
  return new OoxmlDecodedImageLimitError(
    "image-effect-work",
    limit,
    isCount(observed) ? observed : Number.MAX_SAFE_INTEGER,
  );
}

/** Pixels that are held at once. */
export function checkActivePixels(pixels: number): void {
  if (!(pixels <= MAX_RETAINED_PIXELS)) {
    const [limit, observed] = [MAX_RETAINED_PIXELS * 4, Math.ceil(pixels * 4)];
    throw new OoxmlDecodedImageLimitError("active-decoded-bytes", limit, observed);
  }
}

export function unsupportedEffect(message: string): OoxmlError {
  return new OoxmlError("unsupported-image-effect", message);
}
