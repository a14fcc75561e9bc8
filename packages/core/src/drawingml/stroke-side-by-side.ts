// Outlines that are several lines side by side, along any path: one wide line, from which
// the gaps are taken away again.

import { translation } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import type { Line } from "./drawing-records.ts";
import { drawPlacedLayer, paintPlacedLayer } from "./effect-layer.ts";
import { opsEnclosureBox } from "./enclosure-box.ts";
import { type RetainedPath, replayRetainedPath } from "./retained-path.ts";
import type { ResolvedStroke } from "./stroke.ts";

export interface SideBySideStroke {
  readonly lines: Exclude<NonNullable<Line["cmpd"]>, "sng">;
  readonly path: RetainedPath;
  readonly dx: number;
  readonly dy: number;
  readonly stroke: ResolvedStroke;
  /** Sets a context, which has the path, to draw the whole width. */
  readonly prepare: (context: Context2d) => void;
}

/** False when nothing was painted: what cannot be seen, or is too large. */
export function strokeSideBySide(
  target: Context2d,
  { lines, path, dx, dy, stroke, prepare }: SideBySideStroke,
): boolean {
  const box = opsEnclosureBox(path, translation(dx, dy), stroke);
  if (!box) return false;
  const layer = paintPlacedLayer(target, box, (context) => {
    const draw = (share: number, operation: GlobalCompositeOperation = "source-over") => {
      context.beginPath();
      replayRetainedPath(context, path, dx, dy);
      prepare(context);
      context.lineWidth *= share;
      context.globalCompositeOperation = operation;
      context.stroke();
    };
    const clear = (share: number) => draw(share, "destination-out");
    draw(1);
    switch (lines) {
      case "dbl":
        clear(1 / 3);
        break;
      case "tri":
        clear(2 / 3);
        draw(1 / 3);
        break;
      default:
        // The gap is on one side of the path only.
        context.beginPath();
        if (lines === "thinThick") context.rect(box.x, box.y, box.w, box.h);
        replayRetainedPath(context, path, dx, dy);
        context.clip("evenodd");
        clear(1 / 2);
    }
  });
  if (layer) drawPlacedLayer(target, layer);
  return layer !== undefined;
}
