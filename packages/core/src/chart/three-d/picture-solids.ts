// Solid bars filled with copies of a picture, one on top of the other, each as high as the
// picture asks for or standing for a number of units.

import type { Fill } from "../../drawingml/drawing-records.ts";
import { MOST_COPIES, unitLength } from "../classic/bars/picture-stack.ts";
import type { BarBody } from "../classic/bars/visible-bodies.ts";
import type { PlotSpace, Point } from "../classic/cartesian/plot-space.ts";
import { currentFillLookup } from "../classic/pictures/fill-lookup.ts";
import { chartFillRenderedSize } from "../classic/pictures/picture-keys.ts";
import type { BoxView } from "./box-view.ts";
import { type Cuboid, paintCuboid } from "./solids.ts";

/** False for bars that are filled in any other way. */
export function paintPictureSolid(
  space: PlotSpace,
  view: BoxView,
  body: BarBody,
  room: Cuboid,
  fill: Fill,
): boolean {
  const { pictureMode = "stretch" } = body.bar.series;
  if (fill.fillType !== "image" || pictureMode === "stretch") return false;
  const axis = body.bar.isHorizontal ? "x" : "y";
  const [low, high] = room[axis];
  const length = high - low;
  const { width, height, perLength } = frontOf(view, room, axis);
  const size = chartFillRenderedSize(fill, width / space.scale, height / space.scale);
  const picture = currentFillLookup()?.(fill, size);
  if (!picture) return false;
  const aspect = axis === "x" ? picture.width / picture.height : picture.height / picture.width;
  const own = (aspect * (axis === "x" ? height : width)) / perLength;
  const copy = pictureMode === "stackScale" ? unitLength(space, body) : own;
  if (!(copy > 0) || length / copy > MOST_COPIES) return false;

  const count = Math.ceil(length / copy - 1e-9);
  const copies = Array.from({ length: count }, (_, at): readonly [number, number] =>
    body.isBackward
      ? [high - (at + 1) * copy, high - at * copy]
      : [low + at * copy, low + (at + 1) * copy],
  );
  // The nearest comes last.
  if (body.isBackward !== (axis === "x" && !view.isRightNearer)) copies.reverse();
  for (const whole of copies) {
    const shown = [Math.max(low, whole[0]), Math.min(high, whole[1])] as const;
    paintCuboid(space, view, { ...room, [axis]: shown }, fill, { ...room, [axis]: whole });
  }
  return true;
}

/**
 * The size of a bar's front on the canvas. `perLength` is how long a bar of the length 1 is
 * there.
 */
function frontOf({ project }: BoxView, { x, y, z }: Cuboid, axis: "x" | "y") {
  const [corner, right, up] = [
    project(x[0], y[0], z[0]),
    project(x[1], y[0], z[0]),
    project(x[0], y[1], z[0]),
  ];
  const [width, height] = [distance(corner, right), distance(corner, up)];
  const perLength = axis === "x" ? width / (x[1] - x[0]) : height / (y[1] - y[0]);
  return { width, height, perLength };
}

function distance(one: Point, other: Point): number {
  return Math.hypot(other.x - one.x, other.y - one.y);
}
