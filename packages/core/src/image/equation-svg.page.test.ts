/*
 * Paints small SVGs onto a real canvas and compares the pixels. The table wraps each fragment in a
 * picture of 4 by 3 units, and the helper turns its pixels into rows of "#" and "." by their
 * opacity alone. Colours are therefore checked apart, from the raw bytes.
 */
import { expect, test } from "vitest";
import { drawMathSvg } from "./equation-svg.ts";

/** One pixel a unit; "#" where something is drawn. */
function draw(width: number, height: number, svg: string): string[] {
  const context = new OffscreenCanvas(width, height).getContext("2d");
  if (!context) throw new Error("No 2D context");
  drawMathSvg(context, { svg }, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  // Each pixel has four bytes, the last its opacity: x 1, y 2 in a width of 4 is byte (2 * 4 + 1)
  // * 4 + 3 = 39.
  return Array.from({ length: height }, (_, y) =>
    Array.from({ length: width }, (_, x) =>
      data[(y * width + x) * 4 + 3]! > 127 ? "#" : ".",
    ).join(""),
  );
}

// In the first row the outline, 2 wide and 1 high, is flipped to y -1 to 0 and then moved to x 1
// to 3, y 1 to 2. The rectangle behind the closed groups must not move with it.
test.each([
  [
    "groups place what is in them",
    '<g transform="translate(1,2) scale(1,-1)"><g><path d="M0 0h2v1h-2z"></path></g></g><rect x="3" width="1" height="1"/>',
    ["...#", ".##.", "...."],
  ],
  [
    "lines are stroked, other shapes only when they are told to",
    '<g stroke="red" stroke-width="0"><line x1="0" x2="3" y1=".5" y2=".5" stroke-width="1"/><rect x="1" y="2" width="1" height="1"/></g>',
    ["###.", "....", ".#.."],
  ],
  [
    "inner pictures show no more than their frame",
    '<svg x="1" y="1" width="2" height="1" viewBox="0 5 4 2"><rect y="0" width="9" height="9"/></svg>',
    ["....", ".##.", "...."],
  ],
  [
    "unknown elements are passed over, but not what is in them",
    '<defs title="a > b"><rect width="1" height="1"/></defs><use href="#a"/>',
    ["#...", "....", "...."],
  ],
])("%s", (_name, content, expected) => {
  expect(draw(4, 3, `<svg viewBox="0 0 4 3">${content}</svg>`)).toEqual(expected);
});

// The box alone would end at -2. Stretched to 0 it is three units high, so each unit keeps one
// pixel.
test("what is shown reaches down to the baseline", () => {
  const svg = '<svg viewBox="0 -3 1 1"><rect y="-3" width="1" height="1"/></svg>';
  expect(draw(1, 3, svg)).toEqual(["#", ".", "."]);
});

test("an equation has the colour of its text, but for what has one of its own", () => {
  const context = new OffscreenCanvas(2, 1).getContext("2d")!;
  const own = '<g fill="#00ff00"><rect x="1" width="1" height="1"/></g>';
  const svg = `<svg viewBox="0 0 2 1"><rect width="1" height="1" fill="currentColor"/>${own}</svg>`;
  // The colour has to be set before the call, which takes it from the context as the meaning of
  // "currentColor".
  context.fillStyle = "#ff0000";
  drawMathSvg(context, { svg }, 2, 1);
  expect([...context.getImageData(0, 0, 2, 1).data]).toEqual([255, 0, 0, 255, 0, 255, 0, 255]);
});
