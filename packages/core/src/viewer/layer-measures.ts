// Lengths inside the layers that lie over a unit.

/** A length as a share of the box that holds it, which is what survives zooming. */
export function percentOf(value: number, extent: number): string {
  return `${extent > 0 ? (value / extent) * 100 : 0}%`;
}

/** Makes an element fill its place in the box that holds it, at every zoom. */
export function placeElement(
  { style }: HTMLElement,
  { x, y, width, height }: Readonly<Record<"x" | "y" | "width" | "height", number>>,
  outerWidth: number,
  outerHeight: number,
): void {
  style.left = percentOf(x, outerWidth);
  style.top = percentOf(y, outerHeight);
  style.width = percentOf(width, outerWidth);
  style.height = percentOf(height, outerHeight);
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
