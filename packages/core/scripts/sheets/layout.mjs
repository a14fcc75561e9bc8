// Where each shape stands on the sheets, for the page that draws them and for the
// deck that is drawn by others. Lengths are inches.

export const DOTS_PER_INCH = 100;
export const page = { w: 32, h: 24 };
export const fillColor = "4472C4";
export const lightColor = "B4C7E7";

/** Room for what hangs out of a shape's frame, such as the tail of a speech bubble. */
const CELL = 4;
const columns = page.w / CELL;
const rows = page.h / CELL;
const proportions = [
  { w: 2.4, h: 1.6 },
  { w: 1.2, h: 2.2 },
];

/**
 * @typedef {{ x: number, y: number, w: number, h: number }} Rect
 * @typedef {{ name: string, frame: Rect, cell: Rect }} Place
 */

/** Every shape beside itself in the other proportion. @param {readonly string[]} names */
export function placeShapes(names) {
  /** @type {Place[][]} */
  const pages = [];
  const shapes = names.flatMap((name) => proportions.map((size) => ({ name, size })));
  for (const [index, { name, size }] of shapes.entries()) {
    const onPage = index % (columns * rows);
    if (onPage === 0) pages.push([]);
    const x = (onPage % columns) * CELL;
    const y = Math.floor(onPage / columns) * CELL;
    pages.at(-1)?.push({
      name,
      frame: { x: x + (CELL - size.w) / 2, y: y + (CELL - size.h) / 2, ...size },
      cell: { x, y, w: CELL, h: CELL },
    });
  }
  return pages;
}
