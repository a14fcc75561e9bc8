/*
 * Checks the brushes that fills turn into by painting with them and measuring pixels. Most cases
 * pass a fill through the helper that makes a brush for a box and fills that box with it. The
 * gradients run from black to white, so a pixel's brightness is its position along the gradient
 * and can be worked out by hand. Other cases look at the kind of brush that comes back, which
 * shows whether a surface was needed for it.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { rotationAbout } from "../canvas/affine.ts";
import { withPatternTransform } from "../canvas/pattern-frame.ts";
import { withStrictBrushSurfaces } from "./brush-surface.ts";
import type { Fill, GradientFill } from "./drawing-records.ts";
import { fillBrush } from "./fill-brush.ts";
import { presetPatterns } from "./preset-patterns.ts";

function canvas(width = 200, height = 100) {
  // Pixels are read back one at a time, and the hint lets the platform keep the canvas where
  // reading is cheap.
  const context = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  return context;
}

type Context = ReturnType<typeof canvas>;
/**
 * For cases whose result does not depend on the size of the shape.
 */
const unitSquare = { x: 0, y: 0, w: 1, h: 1 };

function fillWith(
  context: Context,
  fill: Fill,
  x: number,
  y: number,
  w: number,
  h: number,
  rotation = 0,
) {
  // The rotation is in degrees and only informs the brush. The caller has to turn the context
  // itself by the same angle.
  const brush = fillBrush(fill, context, { rect: { x, y, w, h }, rotation, patternScale: 1 });
  // A canvas ignores an undefined fill style and would go on with the previous one, so a missing
  // brush must stop the test here.
  if (!brush) throw new Error("No brush");
  context.fillStyle = brush;
  context.fillRect(x, y, w, h);
}

function pixel(context: Context, x: number, y: number): number[] {
  return [...context.getImageData(x, y, 1, 1).data];
}

/** How far from black to white, 0 to 1. */
function whiteness(context: Context, x: number, y: number): number {
  // One channel is enough for greys. Opacity is not looked at: a pixel that was never painted also
  // reads as 0.
  return (pixel(context, x, y)[0] ?? 0) / 255;
}

/**
 * One colour is written with a hash and one without, so both forms are exercised.
 */
const blackToWhite: GradientFill = {
  fillType: "gradient",
  gradType: "linear",
  angle: 0,
  stops: [
    { position: 0, color: "000000" },
    { position: 1, color: "#FFFFFF" },
  ],
};
const radial: GradientFill = { ...blackToWhite, gradType: "radial", path: "circle" };
/**
 * Insets from the right and the bottom leave the upper left quarter as the tile, 100 by 50 on the
 * usual canvas.
 */
const half = { l: 0, t: 0, r: 0.5, b: 0.5 };

afterEach(() => {
  vi.unstubAllGlobals();
});

describe("gradients", () => {
  // Points are x, y and the expected whiteness on a box of 200 by 100. At 45 degrees the position
  // is (x + y) / 300, so (100, 0) gives 1/3; in the stretched square it is (x / 200 + y / 100) /
  // 2, so the far end of a side gives 0.5. A circle ends at the corner, hypot(100, 50) = 111.8
  // away, so the side's middle reaches 0.89. With tiles of 100 by 50, (125, 60) is 25 into the
  // second tile: 0.25, or 0.75 when mirrored.
  test.each<[string, GradientFill, [x: number, y: number, whiteness: number][]]>([
    [
      "a level one runs from side to side",
      blackToWhite,
      [
        [0, 5, 0],
        [50, 95, 0.25],
        [100, 50, 0.5],
        [199, 50, 1],
      ],
    ],
    [
      "a slanted one runs from corner to corner",
      { ...blackToWhite, angle: 45 },
      [
        [0, 0, 0],
        [100, 0, 1 / 3],
        [0, 99, 1 / 3],
        [199, 99, 1],
      ],
    ],
    [
      "a scaled one has its angle in the stretched square",
      { ...blackToWhite, angle: 45, scaled: true },
      [
        [0, 0, 0],
        [199, 0, 0.5],
        [0, 99, 0.5],
        [100, 50, 0.5],
      ],
    ],
    [
      "a circle reaches the farthest corner",
      radial,
      [
        [100, 50, 0],
        [199, 50, 100 / Math.hypot(100, 50)],
        [0, 0, 1],
      ],
    ],
    [
      "a circle grows from its focus",
      { ...radial, fillToRect: { r: 1, b: 1 } },
      [
        [0, 0, 0],
        [199, 99, 1],
        [100, 50, 0.5],
      ],
    ],
    [
      "a rectangle grows from a point towards all sides",
      { ...radial, path: "rect", fillToRect: { l: 0.5, t: 0.5, r: 0.5, b: 0.5 } },
      [
        [100, 50, 0],
        [150, 50, 0.5],
        [150, 75, 0.5],
        [100, 75, 0.5],
      ],
    ],
    [
      "a tile begins anew",
      { ...blackToWhite, tileRect: half },
      [
        [25, 10, 0.25],
        [125, 60, 0.25],
        [175, 90, 0.75],
      ],
    ],
    [
      "a mirrored tile runs back",
      { ...blackToWhite, tileRect: half, flip: "xy" },
      [
        [25, 10, 0.25],
        [125, 60, 0.75],
        [175, 90, 0.25],
      ],
    ],
    [
      "an outline is followed from the focus outwards",
      { ...radial, path: "shape", fillToRect: { l: 0.25, t: 0.25, r: 0.25, b: 0.25 } },
      [
        [60, 30, 0],
        [100, 50, 0],
        [25, 50, 0.5],
        [100, 12, 0.5],
        [199, 3, 0.99],
      ],
    ],
  ])("%s", (_name, fill, points) => {
    const context = canvas();
    fillWith(context, fill, 0, 0, 200, 100);
    for (const [x, y, expected] of points) {
      // The tolerance of 0.02 is about 5 of 255 levels and covers rounding and the half pixel
      // between a pixel's corner and its centre.
      expect(Math.abs(whiteness(context, x, y) - expected)).toBeLessThan(0.02);
    }
  });

  test.each([
    ["a straight one", blackToWhite],
    ["a tiled one", { ...blackToWhite, tileRect: { l: -0.5 } }],
    [
      "one that follows the outline",
      { ...radial, path: "shape", fillToRect: { l: 0.2, t: 0.4, r: 0.6, b: 0.4 } },
    ],
  ] as const)("%s keeps upright on a turned shape, mirrored or not", (_name, fill) => {
    // The gradient must stay with the page while the shape turns, which the brush can only do by
    // undoing the rotation that it is told.
    const upright = { ...fill, rotWithShape: false };
    const straight = canvas(100, 100);
    fillWith(straight, upright, 0, 0, 100, 100);
    for (const mirror of [1, -1]) {
      const turned = canvas(100, 100);
      // A quarter turn about the middle maps the square onto itself, so the same pixels can be
      // compared with the straight canvas.
      turned.translate(50, 50);
      turned.rotate(Math.PI / 2);
      turned.scale(mirror, 1);
      turned.translate(-50, -50);
      fillWith(turned, upright, 0, 0, 100, 100, 90);
      for (const [x, y] of [
        [20, 30],
        [70, 40],
        [45, 85],
      ] as const) {
        // A mirrored shape shows its upright gradient mirrored from left to right: what the
        // straight canvas has in column 20 is expected in column 99 - 20 = 79.
        const seen = mirror === 1 ? x : 99 - x;
        expect(Math.abs(whiteness(turned, seen, y) - whiteness(straight, x, y))).toBeLessThan(0.03);
      }
    }
  });

  // The focus shrinks to the upper left corner, as the insets from the right and the bottom take
  // the full width and height.
  const fromTopLeft = { ...radial, path: "rect", fillToRect: { r: 1, b: 1 } } as const;

  test.each([
    ["a straight one", blackToWhite],
    ["one from a corner", fromTopLeft],
  ])("%s that keeps upright runs from end to end of a turned shape", (_name, fill) => {
    const turned = canvas(100, 100);
    turned.translate(50, 50);
    turned.rotate(Math.PI / 2);
    turned.translate(-50, -50);
    // The box is 20 wide and 100 high, and lies as 100 by 20 after the turn. A gradient measured
    // on the box before its turn would be done after 20 pixels instead of 100.
    fillWith(turned, { ...fill, rotWithShape: false }, 40, 0, 20, 100, 90);
    for (const x of [5, 50, 95]) {
      // Row 41 is just inside the upper edge at 40. For the gradient from the corner the way down
      // then counts for about 1.5 / 20 = 0.075, which matters only at x = 5 and stays within the
      // tolerance there.
      expect(Math.abs(whiteness(turned, x, 41) - x / 100)).toBeLessThan(0.06);
    }
  });

  test("the sides beside the corner that a gradient starts from have no line of its end", () => {
    const context = canvas();
    // The box begins at 0.6, past the centre of the first pixel at 0.5. If the brush wrapped round
    // at its edge, that row and column would show the white end. Without wrapping, halfway along
    // the width gives no more than about 50 / 199 = 0.25.
    fillWith(context, fromTopLeft, 0.6, 0.6, 199, 99);
    expect(whiteness(context, 50, 0)).toBeLessThan(0.3);
    expect(whiteness(context, 0, 25)).toBeLessThan(0.3);
  });

  test("a level line shows the colours of an upright gradient", () => {
    const context = canvas();
    // The box has no height, so the gradient has no length. The stroke covers 45 to 55, and what
    // is above 50 must take the first colour, what is below it the last.
    const brush = fillBrush({ ...blackToWhite, angle: 90 }, context, {
      rect: { x: 0, y: 50, w: 200, h: 0 },
    });
    context.strokeStyle = brush ?? "";
    context.lineWidth = 10;
    context.beginPath();
    context.moveTo(0, 50);
    context.lineTo(200, 50);
    context.stroke();
    expect(pixel(context, 100, 46)).toEqual([0, 0, 0, 255]);
    expect(pixel(context, 100, 53)).toEqual([255, 255, 255, 255]);
  });

  test("one stop is a colour, none is nothing", () => {
    const context = canvas();
    const stops = [{ position: 0.5, color: "12345680" }];
    // The last two of the eight digits are the opacity and are handed on as they are.
    expect(fillBrush({ ...blackToWhite, stops }, context, { rect: unitSquare })).toBe("#12345680");
    expect(
      fillBrush({ ...blackToWhite, stops: [] }, context, { rect: unitSquare }),
    ).toBeUndefined();
  });

  test("an outline that cannot be seen from the centre is shaded as a circle", () => {
    const fill: GradientFill = { ...radial, path: "shape" };
    const context = canvas();
    // The second arc runs back along a circle about (75, 50) with radius 40. The centre of the
    // box, (50, 50), is only 25 away from there and so lies in the bite, outside the shape.
    const crescent = (path: { arc: CanvasPath["arc"] }) => {
      path.arc(50, 50, 50, 0.5, 5.8);
      path.arc(75, 50, 40, 5.2, 1, true);
    };
    const brush = (draw: typeof crescent) =>
      fillBrush(fill, context, { rect: { x: 0, y: 0, w: 100, h: 100 }, drawOutline: draw });
    expect(brush(crescent)).toBeInstanceOf(CanvasGradient);
    // An arc from 0 to 7 is more than a full turn of 6.28, hence a whole circle. Its centre sees
    // the entire outline, and the gradient comes as a pattern.
    expect(brush((path) => path.arc(50, 50, 50, 0, 7))).toBeInstanceOf(CanvasPattern);
  });
});

describe("patterns", () => {
  test("all 54 match their bitmaps, and repeat every 8 points", () => {
    expect(presetPatterns().size).toBe(54);
    const context = canvas(32, 32);
    for (const [preset, { foreground, blend }] of presetPatterns()) {
      // Half opaque red over opaque blue: red stays high where there is foreground, also where a
      // pixel is a blend of both colours, and is 0 on plain background.
      fillWith(
        context,
        { fillType: "pattern", preset, fg: "FF000080", bg: "0000FFFF" },
        0,
        0,
        32,
        32,
      );
      const { data } = context.getImageData(0, 0, 32, 32);
      const reds = Array.from({ length: 32 * 32 }, (_, at) => (data[at * 4] ?? 0) > 100);
      const wanted = Array.from({ length: 32 * 32 }, (_, at) => {
        // Each bitmap row is a byte whose highest bit is the leftmost pixel. As 32 is a multiple
        // of 8, the remainder of the index is the column in the tile: index 33 is row 1, column 1,
        // with the mask 0x40.
        const bit = 0x80 >> (at % 8);
        const row = Math.floor(at / 32) % 8;
        return (((foreground[row] ?? 0) | (blend[row] ?? 0)) & bit) !== 0;
      });
      // The name goes into the comparison so that a failure tells which pattern it was.
      expect([preset, reds]).toEqual([preset, wanted]);
      // The foreground is half transparent, and the pattern before would shine through the next
      // one.
      context.clearRect(0, 0, 32, 32);
    }
  });

  test("they keep to the page when the shape turns", () => {
    const fill: Fill = { fillType: "pattern", preset: "dkHorz", fg: "000000", bg: "FFFFFF" };
    const rows = (turned: boolean) => {
      const context = canvas(16, 16);
      // The page's transform is handed over before the shape is turned, so the pattern is laid out
      // by the page and not by the shape.
      withPatternTransform(context, context.getTransform(), () => {
        const { a, b, c, d, e, f } = rotationAbout({ x: 8, y: 8 }, turned ? Math.PI / 2 : 0);
        context.setTransform(a, b, c, d, e, f);
        fillWith(context, fill, 0, 0, 16, 16);
      });
      // Sixteen rows of one column are two repeats of the tile. Lines that turned along with the
      // shape would be upright and give one even value here.
      return Array.from({ length: 16 }, (_, y) => whiteness(context, 5, y));
    };
    expect(rows(true)).toEqual(rows(false));
  });

  test("a pattern that is shown small keeps all its lines, as one even colour", () => {
    const context = canvas();
    // Eight units shrink to 1.6 pixels, too few to show the lines. Sampling single pixels would
    // drop some of them, while black and white in equal parts average to 0.5.
    context.scale(0.2, 0.2);
    const fill: Fill = { fillType: "pattern", preset: "narVert", fg: "000000", bg: "FFFFFF" };
    fillWith(context, fill, 0, 0, 200, 200);
    for (let x = 5; x < 25; x += 1) expect(whiteness(context, x, 10)).toBeCloseTo(0.5, 1);
  });

  test("a pattern that nobody knows is its foreground colour", () => {
    // Every plain object inherits a member of this name, so a lookup that did not check for own
    // names would find a function instead of nothing.
    const fill: Fill = { fillType: "pattern", preset: "toString", fg: "102030", bg: "FFFFFF" };
    expect(fillBrush(fill, canvas(), { rect: unitSquare })).toBe("#102030");
  });
});

test("without surfaces fills are drawn more simply, unless they must not be", () => {
  // This has to come before the stub, since the helper needs the real constructor.
  const context = canvas();
  vi.stubGlobal("OffscreenCanvas", undefined);
  const tiled: GradientFill = { ...blackToWhite, tileRect: half };
  const make = () => fillBrush(tiled, context, { rect: { x: 0, y: 0, w: 200, h: 100 } });
  expect(make()).toBeInstanceOf(CanvasGradient);
  expect(() => withStrictBrushSurfaces(make)).toThrow("Brush surface unavailable");
  // The strict way must end even though the work inside it threw; otherwise this call would throw
  // too.
  expect(make()).toBeInstanceOf(CanvasGradient);
});
