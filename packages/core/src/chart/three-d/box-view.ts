// How a three-dimensional plot is looked at. Its points are fractions of a box: x along the
// front, y upwards, z from the front to the back. The view is from above and, unless turned
// away, from the right, so that what lies behind shows higher and further to the right.

import type { Rect } from "../../drawingml/drawing-records.ts";
import { boundsOf } from "../../drawingml/rect-bounds.ts";
import { radians } from "../../radians.ts";
import type { ChartModel } from "../chart-model.ts";
import type { Point } from "../classic/cartesian/plot-space.ts";
import { clamp } from "../classic/chart-units.ts";

export interface BoxView {
  readonly project: (x: number, y: number, z: number) => Point;
  /** What lies on the right hides what lies on the left, or the other way round. */
  readonly isRightNearer: boolean;
  readonly isFrontNearer: boolean;
}

type View = NonNullable<ChartModel["view3D"]>;

const HEIGHT_TRIALS = 4;
const usualView = { rotX: 15, rotY: 20, perspective: 30 };

/** `depth` is that of the box in parts of its width. */
export function fitBoxView(view: View, depth: number, area: Rect): BoxView {
  const { rotX = usualView.rotX, rotY = usualView.rotY } = view;
  const turn = ((((rotY + 180) % 360) + 360) % 360) - 180;
  return view.rightAngleAxes
    ? slantedView(view, rotX, turn, depth, area)
    : turnedView(view, rotX, turn, depth, area);
}

/** The front stays a rectangle, and only the depth runs aslant. */
function slantedView(view: View, rotX: number, turn: number, depth: number, area: Rect): BoxView {
  const away = Math.abs(turn) > 90 ? Math.sign(turn) * 180 - turn : turn;
  const right = Math.sin(radians(clamp(away, -45, 45))) * depth;
  const up = Math.sin(radians(clamp(rotX, 0, 60))) * depth;
  const ratio = view.heightPercent === undefined ? undefined : view.heightPercent / 100;
  const width = Math.min(
    area.w / (1 + Math.abs(right)),
    ratio === undefined ? area.h / (up + 0.2) : area.h / (up + ratio),
  );
  const height = ratio === undefined ? area.h - up * width : ratio * width;
  const left = area.x + (area.w - width * (1 + Math.abs(right))) / 2 - Math.min(0, right) * width;
  const bottom = area.y + (area.h + height + up * width) / 2;
  return {
    project: (x, y, z) => ({
      x: left + (x + z * right) * width,
      y: bottom - y * height - z * up * width,
    }),
    isRightNearer: right >= 0,
    isFrontNearer: true,
  };
}

function turnedView(view: View, rotX: number, turn: number, depth: number, area: Rect): BoxView {
  const [sin, cos] = [Math.sin(radians(turn)), Math.cos(radians(turn))];
  const [rise, flat] = [Math.sin(radians(rotX)), Math.cos(radians(rotX))];
  // The field of view is half of what the file says.
  const opening = radians(clamp(view.perspective ?? usualView.perspective, 0, 200) / 4);
  const lookAt = (height: number) => {
    const size = Math.hypot(1, height, depth) / 2;
    const project = (x: number, y: number, z: number): Point => {
      const [across, up, back] = [x - 0.5, (y - 0.5) * height, (z - 0.5) * depth];
      const away = back * cos - across * sin;
      const far = away * flat - up * rise;
      const shrink = 1 / (1 + ((far + size) / size) * Math.tan(opening));
      return { x: (across * cos + back * sin) * shrink, y: -(up * flat + away * rise) * shrink };
    };
    const sides = [0, 1] as const;
    const corners = sides.flatMap((x) => sides.flatMap((y) => sides.map((z) => project(x, y, z))));
    const { x: left, y: top, w, h } = boundsOf(corners);
    return { project, left, top, w, h };
  };
  let height = view.heightPercent === undefined ? area.h / area.w : view.heightPercent / 100;
  let raw = lookAt(height);
  // Without a height of its own the box becomes as high as fills the plot.
  for (let trial = 0; trial < HEIGHT_TRIALS && view.heightPercent === undefined; trial++) {
    height = clamp((height * (area.h / area.w)) / (raw.h / raw.w), 0.25, 2);
    raw = lookAt(height);
  }
  const scale = Math.min(area.w / raw.w, area.h / raw.h);
  const startX = area.x + (area.w - raw.w * scale) / 2;
  const startY = area.y + (area.h - raw.h * scale) / 2;
  return {
    project: (x, y, z) => {
      const point = raw.project(x, y, z);
      return { x: startX + (point.x - raw.left) * scale, y: startY + (point.y - raw.top) * scale };
    },
    isRightNearer: sin >= 0,
    isFrontNearer: cos >= 0,
  };
}
