// The lines of tables: their width, dashes and colours on the context.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { applyShapeStrokeStyle } from "@orvane/core/drawingml/draw-shape";
import type { Line, Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { resolveStroke } from "@orvane/core/drawingml/stroke";

/** The colours of the line are laid over the box, which is turned by so many degrees. */
export function applyStroke(
  context: Context2d,
  line: Line,
  scale: number,
  box: Rect,
  rotation = 0,
): void {
  const stroke = resolveStroke(line, scale);
  const place = { rect: box, rotation, patternScale: EMU_PER_POINT * scale };
  applyShapeStrokeStyle(context, line, stroke, place);
}
