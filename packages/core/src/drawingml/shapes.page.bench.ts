/*
 * Times the drawing of shapes with vitest: preset outlines evaluated and filled, a gradient brush
 * made from a new and from a repeated fill object, and a whole mixed page. Every bench paints into
 * the same 1000 by 1000 offscreen context. The page is laid out once while the module loads, so
 * its bench leaves out the resolving of geometry done there.
 */
import { bench } from "vitest";
import { drawShape } from "./draw-shape.ts";
import type { GradientFill, PathCommand } from "./drawing-records.ts";
import { fillBrush } from "./fill-brush.ts";
import { addPresetSilhouette, evaluatePresetGeometry } from "./preset-geometry.ts";
import presetShapes from "./preset-shapes.json" with { type: "json" };
import { replayRetainedPath } from "./retained-path.ts";
import { type DrawingmlShape, resolveShapeGeometry } from "./shape-geometry.ts";

const context = new OffscreenCanvas(1000, 1000).getContext("2d");
if (!context) throw new Error("No 2D context");

const alongOutline: GradientFill = {
  fillType: "gradient",
  gradType: "radial",
  angle: 0,
  path: "shape",
  fillToRect: { l: 0.4, t: 0.4, r: 0.4, b: 0.4 },
  stops: [
    { position: 0, color: "FFFFFF" },
    { position: 1, color: "203864" },
  ],
};

function brushOf(fill: GradientFill): void {
  fillBrush(fill, context!, {
    rect: { x: 0, y: 0, w: 1000, h: 1000 },
    patternScale: 1,
    drawOutline: (sink, x, y, w, h) => addPresetSilhouette(sink, "ellipse", x, y, w, h, []),
  });
}

bench("all preset shapes, evaluated and filled", () => {
  for (const name of Object.keys(presetShapes)) {
    for (const { path } of evaluatePresetGeometry(name, 300, 200, []) ?? []) {
      context.beginPath();
      replayRetainedPath(context, path);
      context.fill();
    }
  }
});
// The spread makes a new fill object for each run, while the bench below passes the same object
// every time. Nothing else differs between the two.
bench("a gradient along a large outline, for the first time", () => brushOf({ ...alongOutline }));
bench("the same gradient, painted again", () => brushOf(alongOutline));

/** A shape as a page keeps it once it is laid out. */
function laidOut(index: number, members: Pick<DrawingmlShape, "geometry" | "fill">) {
  // Twenty cells make a row: index 21 lands at x 50, y 80, and index 199 at x 950, y 720, still
  // inside the canvas. Each group on the page counts from 0 again, so freeforms and gradients lie
  // over the first presets.
  const shape: DrawingmlShape = {
    rect: { x: (index % 20) * 50, y: Math.floor(index / 20) * 80, w: 45, h: 70 },
    transform: { rotationDeg: 0, flipH: false, flipV: false },
    stroke: { width: 1, color: "203864", tailEnd: { type: "triangle" } },
    ...members,
  };
  return { ...shape, resolvedGeometry: resolveShapeGeometry(shape, 1) };
}

const names = Object.keys(presetShapes);
const blue = { fillType: "solid", color: "4472C4" } as const;
const freeform = Array.from({ length: 2000 }, (_, at): PathCommand => {
  // Both control points equal the end point, so each cubic is a straight piece. While x swings
  // between 0 and 1, y goes from 0 to 0.9995.
  const [x, y] = [0.5 + Math.cos(at / 9) / 2, at / 2000];
  return { cmd: "cubicTo", x1: x, y1: y, x2: x, y2: y, x, y };
});
const page = [
  ...Array.from({ length: 200 }, (_, index) => {
    const name = names[index % names.length] ?? "";
    return laidOut(index, { geometry: { kind: "preset", name, adjustments: [] }, fill: blue });
  }),
  ...Array.from({ length: 20 }, (_, index) => {
    const subpaths = [[{ cmd: "moveTo", x: 0, y: 0 } as const, ...freeform]];
    return laidOut(index, { geometry: { kind: "custom", subpaths }, fill: blue });
  }),
  ...Array.from({ length: 5 }, (_, index) => {
    const geometry = { kind: "preset", name: "ellipse", adjustments: [] } as const;
    // Each of the five has a fill object of its own, which it keeps from run to run.
    return laidOut(index, { geometry, fill: { ...alongOutline } });
  }),
];
bench("a page of 200 shapes, 20 large freeforms and 5 such gradients, painted again", () => {
  for (const shape of page) drawShape(context, shape, 1);
  // The platform draws when it is asked for pixels.
  context.getImageData(0, 0, 1, 1);
});
