// Where each shape stands on the sheets, for the page that draws them and for the
// deck that is drawn by others. Lengths are inches.

export const dotsPerInch = 100;
export const page = { w: 32, h: 24 };
export const fillColor = "4472C4";
export const lightColor = "B4C7E7";

/** Room for what hangs out of a shape's frame, such as the tail of a speech bubble. */
const cell = 4;
const columns = page.w / cell;
const rows = page.h / cell;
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
    const x = (onPage % columns) * cell;
    const y = Math.floor(onPage / columns) * cell;
    pages.at(-1)?.push({
      name,
      frame: { x: x + (cell - size.w) / 2, y: y + (cell - size.h) / 2, ...size },
      cell: { x, y, w: cell, h: cell },
    });
  }
  return pages;
}
