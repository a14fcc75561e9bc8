import { bench } from "vitest";
import type { GradientFill } from "./drawing-records.ts";
import { fillBrush } from "./fill-brush.ts";
import { addPresetSilhouette, evaluatePresetGeometry } from "./preset-geometry.ts";
import presetShapes from "./preset-shapes.json" with { type: "json" };
import { replayRetainedPath } from "./retained-path.ts";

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
  fillBrush(fill, context!, 0, 0, 1000, 1000, 0, 1, undefined, (sink, x, y, w, h) =>
    addPresetSilhouette(sink, "ellipse", x, y, w, h, []),
  );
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
bench("a gradient along a large outline, for the first time", () => brushOf({ ...alongOutline }));
bench("the same gradient, painted again", () => brushOf(alongOutline));
