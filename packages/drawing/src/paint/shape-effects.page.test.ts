/*
 * Paints a red square through the shape effects and checks single pixels, so that an effect is
 * judged by where its colour lands. `canvas` gives a surface of two pixels to a unit, turned about
 * the square's middle; `paint` is the callback with which the effects draw the shape; `colourAt`
 * reads the result back. The table runs them for outer effects, and two tests after it cover inner
 * shadows and an environment without OffscreenCanvas.
 */
import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import { paintInnerShadow, paintWithEffects } from "@orvane/core/drawingml/shape-effects";
import { afterEach, expect, test, vi } from "vitest";

/** A red shape of 20 × 20 in the middle of 100 × 100 pixels; an EMU is half a pixel. */
const frame = { x: 20, y: 20, w: 10, h: 10 };
/**
 * A distance of 40 becomes 40 × 0.25 = 10 units, which the context's doubling turns into 20
 * pixels. The ink equals the frame because `paint` draws nothing outside it.
 */
const placement = { frame, ink: frame, scale: 0.25 };

function canvas(degrees = 0) {
  const context = new OffscreenCanvas(100, 100).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  context.scale(2, 2);
  // Turning about (25, 25), the middle of the frame, keeps the square centred on pixel (50, 50) at
  // every angle.
  context.translate(25, 25);
  context.rotate((degrees * Math.PI) / 180);
  context.translate(-25, -25);
  return context;
}

function paint(context: Context2d): void {
  context.fillStyle = "#f00";
  context.fillRect(frame.x, frame.y, frame.w, frame.h);
}

/** The colour at a point, its channels one digit each and a dot where nothing is. */
function colourAt(context: ReturnType<typeof canvas>, x: number, y: number): string {
  // getImageData ignores the context's transform, so points are device pixels even on a turned
  // canvas. Its channels aren't multiplied by alpha, so a half faded red still reads "900".
  const [r = 0, g = 0, b = 0, alpha = 0] = context.getImageData(x, y, 1, 1).data;
  return alpha < 10 ? "." : [r, g, b].map((value) => Math.round((value / 255) * 9)).join("");
}

afterEach(() => {
  vi.unstubAllGlobals();
});

const shadow = { color: "0000FF", alpha: 1, blur: 0, dist: 40, dir: 0 };
const mirrored = { blur: 0, dist: 0, dir: 0, sx: 1, sy: -1, stPos: 0, endPos: 1 } as const;

// The unturned square covers pixels 40 to 60 both ways. A shadow at distance 20 moves by 10 pixels
// to 50–70, so 62 is blue while 55 is still hidden by the square. A quarter turn sends the default
// shadow down the page to (50, 70), unless it keeps upright.
test.each<[string, ShapeEffects, degrees: number, [x: number, y: number, colour: string][]]>([
  [
    "a shadow falls behind",
    { shadow: { ...shadow, dist: 20 } },
    0,
    [
      [62, 50, "009"],
      [55, 50, "900"],
    ],
  ],
  [
    "it turns with its shape",
    { shadow },
    90,
    [
      [50, 70, "009"],
      [70, 50, "."],
    ],
  ],
  [
    "or keeps upright",
    { shadow: { ...shadow, rotWithShape: false } },
    90,
    [
      [70, 50, "009"],
      [50, 70, "."],
    ],
  ],
  [
    "it grows from the corner that it is anchored to",
    { shadow: { ...shadow, dist: 0, sx: 2, sy: 2, algn: "tl" } },
    0,
    [
      [75, 75, "009"],
      [35, 50, "."],
    ],
  ],
  [
    "a glow is strongest at the edge",
    { glow: { color: "00FF00", alpha: 1, radius: 40 } },
    0,
    [
      [61, 50, "090"],
      [85, 50, "."],
    ],
  ],
  [
    "a reflection fades away from its shape",
    { reflection: { ...mirrored, stA: 1, endA: 0, algn: "b" } },
    0,
    [
      [50, 61, "900"],
      [50, 79, "."],
      [50, 38, "."],
    ],
  ],
  [
    "it begins to fade at the edge of a turned shape",
    { reflection: { ...mirrored, stA: 1, endA: 0, endPos: 0.25, algn: "b" } },
    45,
    [
      [41, 58, "900"],
      [35, 64, "."],
    ],
  ],
  [
    "an upright one hangs below a turned shape",
    { reflection: { ...mirrored, stA: 1, endA: 1, algn: "b", rotWithShape: false } },
    45,
    [
      [50, 68, "900"],
      [50, 88, "900"],
      [37, 65, "."],
    ],
  ],
  [
    "a blur reaches beyond the shape",
    { blur: { radius: 40, grow: true } },
    0,
    [
      [50, 50, "900"],
      [64, 50, "900"],
      [85, 50, "."],
    ],
  ],
  [
    "or stays within it",
    { blur: { radius: 40, grow: false } },
    45,
    [
      [50, 50, "900"],
      [66, 50, "."],
    ],
  ],
  [
    "a fill is laid over the shape alone, and its shadow stays as it is",
    { fillOverlay: { fill: { fillType: "solid", color: "00FF00" }, blend: "screen" }, shadow },
    0,
    [
      [50, 50, "990"],
      [38, 50, "."],
      [70, 50, "009"],
    ],
  ],
  [
    "soft edges soften the shadow too",
    { softEdge: { radius: 20 }, shadow },
    0,
    [
      [41, 41, "."],
      [61, 41, "."],
      [70, 50, "009"],
    ],
  ],
])("%s", (_name, effects, degrees, expected) => {
  const context = canvas(degrees);
  paintWithEffects(context, effects, placement, paint);
  expect(expected.map(([x, y]) => [x, y, colourAt(context, x, y)])).toEqual(expected);
});

test("an inner shadow lies on the side that it comes from, as the shape is turned", () => {
  const context = canvas(90);
  paint(context);
  // After the quarter turn, direction 0 points down the page, and 10 EMU are 5 pixels. The shadow
  // thus covers 40 to 45 at the top: 42 is blue, 50 stays red and 38, outside the shape, stays
  // empty.
  paintInnerShadow(context, { ...shadow, dist: 10 }, placement, paint);
  expect([colourAt(context, 50, 42), colourAt(context, 50, 50)]).toEqual(["009", "900"]);
  expect(colourAt(context, 50, 38)).toBe(".");
});

test("without surfaces a shape is painted without its effects", () => {
  // Made before the stub, since `canvas` itself needs OffscreenCanvas.
  const context = canvas();
  vi.stubGlobal("OffscreenCanvas", undefined);
  paintWithEffects(context, { shadow }, placement, paint);
  expect([colourAt(context, 50, 50), colourAt(context, 70, 50)]).toEqual(["900", "."]);
});
