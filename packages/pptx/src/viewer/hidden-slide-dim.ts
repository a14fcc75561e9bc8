// The veil over hidden slides, where they are shown dimmed.

export interface SlideDim {
  /** CSS. */
  readonly color: string;
  readonly opacity: number;
}

export function normalizeSlideDim({
  color = "#ffffff",
  opacity = 0.6,
}: Partial<SlideDim> = {}): SlideDim {
  if (!(opacity >= 0 && opacity <= 1)) {
    throw new RangeError("hiddenSlideDim.opacity must be a number from 0 to 1.");
  }
  return { color, opacity };
}
