/*
 * Draws shapes on an offscreen canvas and reads single pixels back, so what is checked is the
 * finished painting and not the calls that led to it. Each test takes a new canvas and a shape in
 * a default frame, replaces the members it is about, and picks pixels whose colour tells right
 * from wrong. Colours with an alpha of about half show up parts that are painted twice, and hard
 * edges in gradients and pictures tell which part of the frame a pixel took its colour from. Where
 * a test draws more than once, it clears the canvas in between.
 */
import { expect, test, vi } from "vitest";
import { drawShape, type PicturePainter } from "./draw-shape.ts";
import type { GradientFill, ImageFill, Line, LineEnd } from "./drawing-records.ts";
import { type DrawingmlShape, resolveShapeGeometry } from "./shape-geometry.ts";

function canvas() {
  const context = new OffscreenCanvas(200, 200).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  return context;
}

/**
 * Red, green, blue and alpha of one pixel, each from 0 to 255.
 */
function pixel(context: ReturnType<typeof canvas>, x: number, y: number): number[] {
  return [...context.getImageData(x, y, 1, 1).data];
}

const red = [255, 0, 0, 255];
const blue = [0, 0, 255, 255];
const clear = [0, 0, 0, 0];

/**
 * The default frame spans x from 50 to 150 and y from 80 to 120. Members replace whole properties,
 * so a new `rect` needs all four of its values.
 */
function shape(name: string, members: Partial<DrawingmlShape>): DrawingmlShape {
  return {
    rect: { x: 50, y: 80, w: 100, h: 40 },
    transform: { rotationDeg: 0, flipH: false, flipV: false },
    geometry: { kind: "preset", name, adjustments: [] },
    ...members,
  };
}

/**
 * Two stops share the position 0.5, which makes a hard edge: a pixel is plain red or plain blue,
 * not a blend.
 */
const redToBlue: GradientFill = {
  fillType: "gradient",
  gradType: "linear",
  angle: 0,
  stops: [
    { position: 0, color: "FF0000" },
    { position: 0.5, color: "FF0000" },
    { position: 0.5, color: "0000FF" },
    { position: 1, color: "0000FF" },
  ],
};

test.each<[string, GradientFill, LineEnd, number[][]]>([
  ["along the line", redToBlue, { type: "triangle" }, [red, red, blue]],
  ["across the line", { ...redToBlue, angle: 90 }, { type: "arrow", len: "lg" }, [red, red, red]],
  [
    "from its middle",
    { ...redToBlue, gradType: "radial", path: "shape" },
    { type: "diamond" },
    [blue, red, blue],
  ],
])("a level line with colours %s has them up to its arrowheads", (_name, fill, end, colours) => {
  const context = canvas();
  const stroke: Line = { width: 8, fill, headEnd: end, tailEnd: end };
  drawShape(context, shape("line", { rect: { x: 50, y: 100, w: 100, h: 0 }, stroke }), 1);
  // The line runs from 50 to 150, so 60 and 139 lie in the arrowheads and 95 just left of the
  // middle. Row 99 is just above the line's centre, on the red side when the colours run across
  // it.
  expect([60, 95, 139].map((x) => pixel(context, x, 99))).toEqual(colours);
});

/**
 * The last two digits, 80, are 128 of 255, so paint that covers itself once more is clearly
 * denser.
 */
const halfRed = { color: "FF000080" };
const halfGradient: GradientFill = {
  fillType: "gradient",
  gradType: "linear",
  angle: 0,
  stops: [
    { position: 0, color: "FF000080" },
    { position: 1, color: "0000FF80" },
  ],
};

test.each<[LineEnd["type"], string, Partial<Line>]>([
  ["triangle", "colour", halfRed],
  ["oval", "colour", halfRed],
  ["triangle", "gradient", { fill: halfGradient }],
  ["oval", "path gradient", { fill: { ...halfGradient, gradType: "radial", path: "rect" } }],
  [
    "triangle",
    "pattern",
    { fill: { fillType: "pattern", preset: "pct50", fg: "FF000080", bg: "0000FF80" } },
  ],
  [
    "triangle",
    "picture",
    { fill: { fillType: "image", imagePath: "a.png", mimeType: "image/png", alpha: 0.5 } },
  ],
])("a line doesn't show through its %s in a see-through %s", (type, _name, look) => {
  const context = canvas();
  const stroke: Line = { width: 8, ...look, headEnd: { type }, tailEnd: { type } };
  // It paints 20 units beyond its box on each side, so the painter has to cut it to the line and
  // its ends.
  const picture: PicturePainter = (target, { x, y, w, h }) => {
    target.fillStyle = "#00ff0080";
    target.fillRect(x - 20, y - 20, w + 40, h + 40);
  };
  const line = shape("line", { rect: { x: 50, y: 100, w: 100, h: 0 }, stroke });
  drawShape(context, line, 1, { pictureOf: () => picture });
  const along = Array.from({ length: 90 }, (_, at) => pixel(context, 55 + at, 100)[3]!);
  // One coat has an alpha of 128. A second one on top would give about 128 + 128 × 127 / 255, or
  // 192. Taking the densest pixel finds an overlap anywhere along the line, and an empty canvas
  // fails too.
  expect(Math.abs(Math.max(...along) - 128)).toBeLessThan(2);
});

test("a shape is turned and mirrored with its line and arrowheads", () => {
  const context = canvas();
  const stroke: Line = { width: 4, color: "FF0000", tailEnd: { type: "triangle", w: "lg" } };
  const rect = { x: 50, y: 100, w: 100, h: 0 };
  const transform = { rotationDeg: 90, flipH: true, flipV: false };
  const connector = shape("straightConnector1", { rect, transform, stroke });
  // Passing the resolved geometry in makes this draw through the retained one; the other tests
  // have it resolved while drawing.
  drawShape(context, { ...connector, resolvedGeometry: resolveShapeGeometry(connector, 1) }, 1);
  // The tail at (150, 100) is mirrored to (50, 100), then turned about the centre to (100, 50). So
  // the arrowhead is at the top, wide enough to cover x = 94, while at the bottom there is only
  // the line, 4 wide.
  expect(pixel(context, 100, 140)).toEqual(red);
  expect(pixel(context, 94, 60)).toEqual(red);
  expect(pixel(context, 94, 140)).toEqual(clear);
});

test("a preset is filled and shaded path by path, and told of once", () => {
  const context = canvas();
  const onFilled = vi.fn();
  // A cube has a front, a light top and a dark side.
  const rect = { x: 0, y: 0, w: 100, h: 100 };
  const cube = shape("cube", { rect, fill: { fillType: "solid", color: "808080" } });
  drawShape(context, cube, 1, { onFilled });
  const [front = 0, top = 0, side = 0] = [
    [30, 60],
    [60, 10],
    [90, 60],
  ].map(([x = 0, y = 0]) => pixel(context, x, y)[0]);
  expect(top).toBeGreaterThan(front);
  expect(side).toBeLessThan(front);
  // Several faces are filled, yet the callback runs for the first alone.
  expect(onFilled).toHaveBeenCalledOnce();

  context.clearRect(0, 0, 200, 200);
  const picture: ImageFill = { fillType: "image", imagePath: "", mimeType: "" };
  // Without `pictureOf` there is nothing to fill with, so the canvas stays clear and the count
  // stays at 1.
  drawShape(context, { ...cube, fill: picture }, 1, { onFilled });
  expect([pixel(context, 60, 10), onFilled.mock.calls.length]).toEqual([clear, 1]);
});

test("a picture shows within the shape that it fills, and along the line that it makes", () => {
  const picture: ImageFill = { fillType: "image", imagePath: "", mimeType: "" };
  const halves: PicturePainter = (target, { x, y, w, h }) => {
    target.fillStyle = "#f00";
    target.fillRect(x, y, w / 2, h);
    target.fillStyle = "#00f";
    target.fillRect(x + w / 2, y, w / 2, h);
  };
  const context = canvas();
  const pictureOf = () => halves;
  drawShape(context, shape("ellipse", { fill: picture }), 1, { pictureOf });
  // The first point is inside the frame but outside the ellipse, so it must stay clear.
  const points = [
    [52, 82],
    [60, 100],
    [140, 100],
  ] as const;
  expect(points.map(([x, y]) => pixel(context, x, y))).toEqual([clear, red, blue]);

  context.clearRect(0, 0, 200, 200);
  const stroke: Line = { width: 12, fill: picture, cmpd: "dbl", tailEnd: { type: "triangle" } };
  drawShape(context, shape("rect", { stroke }), 1, { pictureOf });
  // The left edge spans 44 to 56, in thirds of 4: line, gap, line. At 70 the unfilled inside
  // shows, and 146 and 154 are the two lines of the right edge.
  expect([46, 50, 54, 70, 146, 154].map((x) => pixel(context, x, 100))).toEqual([
    red,
    clear,
    red,
    clear,
    blue,
    blue,
  ]);
  context.clearRect(0, 0, 200, 200);
  drawShape(context, shape("line", { rect: { x: 20, y: 100, w: 160, h: 0 }, stroke }), 1, {
    pictureOf,
  });
  // Row 100 falls into the gap between the two lines, so the blue at 160 comes from the arrowhead.
  expect([pixel(context, 40, 95), pixel(context, 160, 100)]).toEqual([red, blue]);
});

test.each<[string, Partial<Line>, string]>([
  ["two lines", { cmpd: "dbl" }, "rrrr....rrrr"],
  ["a thick line about a thin one", { cmpd: "thickThin" }, "rrrrrr...rrr"],
  ["a thin line about a thick one", { cmpd: "thinThick" }, "rrr...rrrrrr"],
  ["three lines", { cmpd: "tri" }, "rr..rrrr..rr"],
  ["a line inside the shape", { width: 6, align: "in" }, "......rrrrrr"],
])("an outline may be %s", (_name, line, expected) => {
  const context = canvas();
  drawShape(context, shape("rect", { stroke: { width: 12, color: "FF0000", ...line } }), 1);
  // Twelve pixels across the left edge, from 44 to 55, one for each letter. The frame's edge at 50
  // is in their middle, so a line that lies inside leaves the first six clear.
  const across = Array.from({ length: 12 }, (_, at) => pixel(context, 44 + at, 100)[3]);
  expect(across.map((alpha) => (alpha === 255 ? "r" : ".")).join("")).toBe(expected);
});
