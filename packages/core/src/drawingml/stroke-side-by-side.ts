// Lines that take more than one stroke: several lines side by side, and lines that keep to
// one side of their path.

import { type Point, translation } from "../canvas/affine.ts";
import { type Context2d, strokeLine } from "../canvas/context-2d.ts";
import { compoundLines } from "./compound-lines.ts";
import type { Line, Rect } from "./drawing-records.ts";
import { paintAsOne } from "./effect-layer.ts";
import { opsEnclosureBox } from "./enclosure-box.ts";
import { strokePath } from "./long-strokes.ts";
import { type RetainedPath, replayRetainedPath } from "./retained-path.ts";
import type { ResolvedStroke } from "./stroke.ts";
import { alignLineToPixels } from "./underline.ts";

type Compound = Exclude<NonNullable<Line["cmpd"]>, "sng">;

export interface PathPen {
  readonly path: RetainedPath;
  readonly dx: number;
  readonly dy: number;
  readonly stroke: ResolvedStroke;
  readonly fillRule: CanvasFillRule;
  /** What encloses nothing has no outer side. */
  readonly isOpen: boolean;
  /** Sets a context, which has the path, to draw the whole width. */
  readonly prepare: (context: Context2d) => void;
}

/** False when nothing was painted: what cannot be seen, or is too large. */
export function strokeSideBySide(
  target: Context2d,
  { lines, ...pen }: PathPen & { readonly lines: Compound },
): boolean {
  const { path, dx, dy, stroke, isOpen, prepare } = pen;
  const box = opsEnclosureBox(path, translation(dx, dy), stroke);
  if (!box) return false;
  const [start, end] = path;
  const isStraight = path.length === 2 && start?.op === "moveTo" && end?.op === "lineTo";
  return paintAsOne(target, box, (context) => {
    if (isStraight) {
      trace(context, pen);
      prepare(context);
      const [from, to] = [start, end].map(({ args: [x, y] }) => ({ x: x + dx, y: y + dy }));
      strokeStraightLine(context, from!, to!, lines);
      return;
    }
    const draw = (share: number, operation: GlobalCompositeOperation = "source-over") => {
      trace(context, pen);
      prepare(context);
      context.lineWidth *= share;
      context.globalCompositeOperation = operation;
      strokePath(context, path, dx, dy);
    };
    const clear = (share: number) => draw(share, "destination-out");
    draw(1);
    if (lines === "tri") {
      clear(2 / 3);
      draw(1 / 3);
    } else if (lines === "dbl" || isOpen) {
      clear(1 / 3);
    } else {
      // The gap is on one side of the path only. A clip would leave it a jagged edge.
      context.globalCompositeOperation = "destination-out";
      paintAsOne(context, box, (gap) => {
        trace(gap, pen);
        prepare(gap);
        gap.lineWidth /= 2;
        strokePath(gap, path, dx, dy);
        gap.globalCompositeOperation = lines === "thickThin" ? "destination-in" : "destination-out";
        gap.fillStyle = "#000";
        gap.fill(pen.fillRule);
      });
    }
  });
}

/** Strokes the inner half of a line twice as wide. The answer is false when nothing was painted. */
export function strokeInside(target: Context2d, pen: PathPen): boolean {
  const { path, dx, dy, stroke, fillRule, prepare } = pen;
  const box: Rect | undefined = opsEnclosureBox(path, translation(dx, dy), stroke);
  if (!box) return false;
  return paintAsOne(target, box, (context) => {
    trace(context, pen);
    prepare(context);
    context.lineWidth *= 2;
    strokePath(context, path, dx, dy);
    context.globalCompositeOperation = "destination-in";
    context.fillStyle = "#000";
    context.fill(fillRule);
  });
}

function trace(context: Context2d, { path, dx, dy }: PathPen): void {
  context.beginPath();
  replayRetainedPath(context, path, dx, dy);
}

/**
 * The line is drawn as the context is set to stroke. With a `dpr`, level and upright lines
 * cover whole pixels.
 */
export function strokeStraightLine(
  context: Context2d,
  from: Point,
  to: Point,
  lines: Line["cmpd"] = "sng",
  dpr?: number,
): void {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const length = Math.hypot(dx, dy);
  if (length === 0) return;
  const across = { x: -dy / length, y: dx / length };
  const whole = context.lineWidth;
  for (const [start, share] of compoundLines[lines]) {
    const width = whole * share;
    const offset = (start + share / 2 - 0.5) * whole;
    let [x, y] = [across.x * offset, across.y * offset];
    if (dpr && dx === 0) x += alignLineToPixels(from.x + x, width, dpr);
    if (dpr && dy === 0) y += alignLineToPixels(from.y + y, width, dpr);
    context.lineWidth = width;
    strokeLine(context, from.x + x, from.y + y, to.x + x, to.y + y);
  }
  context.lineWidth = whole;
}
