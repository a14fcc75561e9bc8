import { expect, test, vi } from "vitest";
import { clipToShapeSilhouette, drawShape } from "./draw-shape.ts";
import type { GradientFill, Line, LineEnd } from "./drawing-records.ts";
import { drawPresetGeometry } from "./preset-pass.ts";
import { type DrawingmlShape, resolveShapeGeometry } from "./shape-geometry.ts";

function canvas() {
  const context = new OffscreenCanvas(200, 200).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  return context;
}

function pixel(context: ReturnType<typeof canvas>, x: number, y: number): number[] {
  return [...context.getImageData(x, y, 1, 1).data];
}

const red = [255, 0, 0, 255];
const blue = [0, 0, 255, 255];
const clear = [0, 0, 0, 0];

function shape(name: string, members: Partial<DrawingmlShape>): DrawingmlShape {
  return {
    rect: { x: 50, y: 80, w: 100, h: 40 },
    transform: { rotationDeg: 0, flipH: false, flipV: false },
    geometry: { kind: "preset", name, adjustments: [] },
    ...members,
  };
}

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
  expect([60, 95, 139].map((x) => pixel(context, x, 99))).toEqual(colours);
});

test("a shape is turned and mirrored with its line and arrowheads", () => {
  const context = canvas();
  const stroke: Line = { width: 4, color: "FF0000", tailEnd: { type: "triangle", w: "lg" } };
  const rect = { x: 50, y: 100, w: 100, h: 0 };
  const transform = { rotationDeg: 90, flipH: true, flipV: false };
  const connector = shape("straightConnector1", { rect, transform, stroke });
  drawShape(context, { ...connector, resolvedGeometry: resolveShapeGeometry(connector, 1) }, 1);
  expect(pixel(context, 100, 140)).toEqual(red);
  expect(pixel(context, 94, 60)).toEqual(red);
  expect(pixel(context, 94, 140)).toEqual(clear);
});

test("clipping to a shape that has moved since keeps to what it fills", () => {
  const context = canvas();
  const donut = shape("donut", {});
  const resolvedGeometry = resolveShapeGeometry(donut, 1);
  clipToShapeSilhouette(context, {
    ...donut,
    rect: { x: 0, y: 0, w: 100, h: 40 },
    resolvedGeometry,
  });
  context.fillStyle = "#f00";
  context.fillRect(0, 0, 200, 200);
  expect(pixel(context, 3, 20)).toEqual(red);
  expect(pixel(context, 50, 20)).toEqual(clear);
  expect(pixel(context, 100, 100)).toEqual(clear);
});

test("a preset is filled and shaded path by path, and its parts told apart for its painter", () => {
  const context = canvas();
  const stroke = vi.fn();
  const onFilled = vi.fn();
  // A cube has a front, a light top, a dark side, and an unfilled outline at the end.
  const paint = (paintFill?: () => boolean) =>
    drawPresetGeometry(context, "cube", 0, 0, 100, 100, [], "#808080", stroke, onFilled, {
      skipTrailingStroke: true,
      paintFill,
    });
  expect(paint()).toBe(true);
  const [front = 0, top = 0, side = 0] = [
    [30, 60],
    [60, 10],
    [90, 60],
  ].map(([x = 0, y = 0]) => pixel(context, x, y)[0]);
  expect(top).toBeGreaterThan(front);
  expect(side).toBeLessThan(front);
  expect(onFilled).toHaveBeenCalledOnce();
  expect(stroke).not.toHaveBeenCalled();

  context.clearRect(0, 0, 200, 200);
  paint(() => false);
  expect(pixel(context, 60, 10)).toEqual(clear);
  expect(onFilled).toHaveBeenCalledOnce();
  expect(drawPresetGeometry(context, "no such shape", 0, 0, 9, 9, [], "#000", stroke)).toBe(false);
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
  const across = Array.from({ length: 12 }, (_, at) => pixel(context, 44 + at, 100)[3]);
  expect(across.map((alpha) => (alpha === 255 ? "r" : ".")).join("")).toBe(expected);
});
