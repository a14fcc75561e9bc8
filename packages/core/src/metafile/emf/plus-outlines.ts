// Outlines of what EMF+ records draw, in pixels of the canvas.

import { type Affine, identity, type Point } from "../../canvas/affine.ts";
import { radians } from "../../radians.ts";
import { Outline, rectanglesOutline } from "../outline.ts";
import { arcPoints } from "../shapes.ts";
import { type PlusPath, type PlusRect, type PlusRegion, pointFlags } from "./plus-objects.ts";

const fullTurn = 2 * Math.PI;
/** Beyond the sides of every canvas. */
const FAR_AWAY = 100_000;

/**
 * The corners go round from the one at x and y, and each is mapped by itself, so a world that
 * turns or skews still gives the right shape.
 */
export function rectangleOutline(
  toCanvas: Affine,
  { x, y, width, height }: PlusRect,
): Outline<Path2D> {
  return polygonOutline(toCanvas, [x, y, x + width, y, x + width, y + height, x, y + height], true);
}

export function polygonOutline(
  toCanvas: Affine,
  points: readonly number[],
  isClosed: boolean,
): Outline<Path2D> {
  const outline = new Outline(new Path2D());
  // Four numbers are two points. With fewer there is no line, and the outline stays empty; that
  // also keeps the reads of the first point below in range.
  if (points.length < 4) return outline;
  outline.move(toCanvas, points[0]!, points[1]!);
  // Starts at number 2, as the move has used up the first point.
  outline.lines(toCanvas, points, 2);
  if (isClosed) outline.close();
  return outline;
}

/** Degrees, clockwise. They are those that are seen, also where the ellipse is no circle. */
export function arcOutline(
  toCanvas: Affine,
  { x, y, width, height }: PlusRect,
  startDegrees: number,
  sweepDegrees: number,
  form: "open" | "closed" | "pie",
): Outline<Path2D> {
  const [rx, ry] = [width / 2, height / 2];
  const [cx, cy] = [x + rx, y + ry];
  const onEllipse = (degrees: number) => {
    const angle = radians(degrees);
    // Turns an angle as seen into the parameter of the ellipse. With rx 20 and ry 10, 45 degrees
    // become about 63.4: that parameter gives the point (8.9, 8.9) from the centre, which is seen
    // at 45 degrees.
    return Math.atan2(rx * Math.sin(angle), ry * Math.cos(angle));
  };
  const start = onEllipse(startDegrees);
  // Math.atan2 only answers within half a turn either way, so the difference may have the wrong
  // sign. On a circle, 20 degrees from 170 end at -170, which gives -340; the turn added below
  // makes it 20 again.
  let sweep = onEllipse(startDegrees + sweepDegrees) - start;
  // Both ends of a full turn fall together and would leave a sweep of about 0. Longer sweeps are
  // cut to one turn.
  if (Math.abs(sweepDegrees) >= 360) sweep = Math.sign(sweepDegrees) * fullTurn;
  else if (sweep * sweepDegrees < 0) sweep += Math.sign(sweepDegrees) * fullTurn;
  const points = arcPoints({ cx, cy, rx, ry, start, sweep });
  const outline = new Outline(new Path2D());
  outline.move(toCanvas, points[0]!, points[1]!);
  outline.curves(toCanvas, points, 2);
  // The line to the centre is one side of the pie; closing draws the other.
  if (form === "pie") outline.lines(toCanvas, [cx, cy]);
  if (form !== "open") outline.close();
  return outline;
}

export function pathOutline(toCanvas: Affine, { points, types }: PlusPath): Outline<Path2D> {
  const outline = new Outline(new Path2D());
  // Closing a figure takes as long as all that its path holds, so each has one of its own.
  let figure = outline;
  for (let index = 0; index < types.length; index++) {
    const at = index * 2;
    const kind = types[index]! & pointFlags.kind;
    // The first point begins a figure whatever its type says, so nothing is drawn without a move
    // before it.
    if (kind === pointFlags.start || figure.isEmpty) {
      if (figure !== outline) outline.add(figure);
      figure = new Outline(new Path2D());
      figure.move(toCanvas, points[at]!, points[at + 1]!);
    } else if (kind === pointFlags.curve) {
      // A curve takes three points, six numbers. The loop steps over two more of them, so the flag
      // for closing is read from the end point.
      figure.curves(toCanvas, points, at, Math.min(at + 6, points.length));
      index += 2;
    } else {
      figure.lines(toCanvas, points, at, at + 2);
    }
    if (types[index]! & pointFlags.closes) figure.close();
  }
  // The loop adds a figure only when the next begins, so the last is still to be added. Without
  // any points there is none.
  if (figure !== outline) outline.add(figure);
  return outline;
}

/** A curve through the points, the rounder the more tension it has. */
export function splineOutline(
  toCanvas: Affine,
  points: readonly number[],
  tension: number,
  isClosed: boolean,
  from = 0,
  segments = Infinity,
): Outline<Path2D> {
  const count = points.length / 2;
  const at = (index: number): Point => {
    // Beyond the ends, a closed curve goes round and an open one repeats its end point: of 4
    // points, index -1 is point 3 or point 0.
    const own = isClosed ? (index + count) % count : Math.min(Math.max(index, 0), count - 1);
    return { x: points[own * 2]!, y: points[own * 2 + 1]! };
  };
  const outline = new Outline(new Path2D());
  // An open curve has one segment fewer than points; a closed one has as many, the last leading
  // back to the first point.
  const last = isClosed ? count : Math.min(count - 1, from + segments);
  if (count < 2 || last <= from) return outline;
  outline.move(toCanvas, at(from).x, at(from).y);
  for (let index = from; index < last; index++) {
    const [before, start, end, after] = [-1, 0, 1, 2].map((step) => at(index + step)) as [
      Point,
      Point,
      Point,
      Point,
    ];
    // Control points lie along the line between the neighbours. With x of 0, 30 and 60 and a
    // tension of 0.5, the first is at 30 + 60 * 0.5 / 3 = 40. Tension 0 puts them on the ends,
    // which gives straight lines.
    const reach = tension / 3;
    outline.curves(toCanvas, [
      start.x + (end.x - before.x) * reach,
      start.y + (end.y - before.y) * reach,
      end.x - (after.x - start.x) * reach,
      end.y - (after.y - start.y) * reach,
      end.x,
      end.y,
    ]);
  }
  if (isClosed) outline.close();
  return outline;
}

/** The rule that it is clipped by tells what parts that overlap do to each other. */
export function regionOutline(
  toCanvas: Affine,
  region: PlusRegion,
  outline = new Outline(new Path2D()),
): Outline<Path2D> {
  switch (region.kind) {
    case "rect":
      outline.add(rectangleOutline(toCanvas, region.rect));
      break;
    case "path":
      outline.add(pathOutline(toCanvas, region.path));
      break;
    case "everything":
      // These are pixels of the canvas already, hence identity: the mapping of the record could
      // move or shrink them into view.
      outline.add(rectanglesOutline([-FAR_AWAY, -FAR_AWAY, FAR_AWAY, FAR_AWAY], identity));
      break;
    case "both":
      regionOutline(toCanvas, region.one, outline);
      regionOutline(toCanvas, region.other, outline);
  }
  return outline;
}
