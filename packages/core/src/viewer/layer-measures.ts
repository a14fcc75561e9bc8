// Lengths inside the layers that lie over a unit.

/** A length as a share of the box that holds it, which is what survives zooming. */
export function percentOf(value: number, extent: number): string {
  return `${extent > 0 ? (value / extent) * 100 : 0}%`;
}

export type TextWidth = (text: string) => number;

/** Where a part of a text begins, and how wide it is. */
export function measureTextSlice(
  text: string,
  start: number,
  end: number,
  widthOf: TextWidth,
): { readonly x: number; readonly width: number } {
  const x = start > 0 ? widthOf(text.slice(0, start)) : 0;
  // The text is measured together with what stands before, so that kerning counts.
  return { x, width: widthOf(text.slice(0, end)) - x };
}
