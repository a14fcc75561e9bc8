// Shows a small drawing as letters, so that a test can be read like a picture.

import type { Context2d } from "../canvas/context-2d.ts";

export const gridSide = 8;

const letters = new Map([
  ["255,0,0,255", "r"],
  ["0,0,0,255", "k"],
  ["255,255,255,255", "w"],
  ["0,0,255,255", "b"],
  ["0,0,0,0", "."],
]);

/** Every second pixel of every second row. */
export function pixelGrid(play: (context: Context2d) => void): string {
  const canvas = new OffscreenCanvas(gridSide, gridSide);
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  play(context);
  const { data } = context.getImageData(0, 0, gridSide, gridSide);
  const letterAt = (x: number, y: number) => {
    const start = 4 * (y * gridSide + x);
    return letters.get(data.slice(start, start + 4).join()) ?? "?";
  };
  return [1, 3, 5, 7].map((y) => [1, 3, 5, 7].map((x) => letterAt(x, y)).join("")).join(" ");
}
