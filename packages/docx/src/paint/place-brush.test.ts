/*
 * Checks where a picture of 75 by 37.5 points comes to lie in a shape 200 points square when it
 * covers, fits or tiles it.
 */
import type { ImageFill, VmlBrush } from "@orvane/core/drawingml/drawing-records";
import { expect, test } from "vitest";
import { placeBrush } from "./place-brush.ts";

const picture = { fillType: "image", imagePath: "p", mimeType: "image/png" } as const;
/** 75 by 37.5 points. */
const pixels = { width: 100, height: 50 };
const corner = { origin: [-0.5, -0.5], position: [-0.5, -0.5] } as const;

// To cover, the larger of 200 / 75 and 200 / 37.5 is taken: the picture becomes 400 by 200, and
// half the shape's width hangs over at either side. To fit, the smaller makes it 200 by 100.
test.each<[string, VmlBrush, Partial<ImageFill>, object]>([
  [
    "covers its shape without being stretched, and is cut at both sides",
    { aspect: "atleast" },
    {},
    { fillRect: { l: -0.5, t: 0, r: -0.5, b: 0 } },
  ],
  [
    "is shown whole, from the corner on",
    { aspect: "atmost", ...corner },
    {},
    { fillRect: { l: 0, t: 0, r: 0, b: 0.5 } },
  ],
  [
    "repeats at the size that is asked for",
    { size: [{ value: 0.5, fraction: true }, { value: 75 }], ...corner },
    { tile: {} },
    { tile: { sx: 4 / 3, sy: 2, algn: "ctr", tx: -50 * 12_700, ty: -62.5 * 12_700 } },
  ],
])("a picture %s", (_name, vml, members, expected) => {
  const placed = placeBrush({ ...picture, ...members, vml }, { w: 200, h: 200 }, pixels);
  expect(placed).toMatchObject(expected);
});
