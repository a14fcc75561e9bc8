/*
 * Paints a bar into a cell's area from shares of the room inside it: the fill first, plain or
 * fading, then a border, then the dashed axis, which may stand without a bar.
 */
import { type Context2d, strokeLine } from "@orvane/core/canvas/context-2d";
import type { CellArea } from "../sheet/cell-areas.ts";
import type { DataBar } from "../sheet/data-bars.ts";

/** The cell's lines stay free. */
const INSET = 1;

export function paintDataBar(context: Context2d, area: CellArea, bar: DataBar): void {
  // One unit stays free before the bar and two behind it: a width of 100 leaves 97.
  const [room, height] = [area.width - 3 * INSET, area.height - 3 * INSET];
  if (room <= 0 || height <= 0) return;
  const left = area.x + INSET;
  const top = area.y + INSET;
  // The end may lie before the start. The rectangle takes the smaller as x, while the fading still
  // runs from start to end.
  const [start, end] = [left + room * bar.start, left + room * bar.end];
  const [x, width] = [Math.min(start, end), Math.abs(end - start)];
  if (width > 0) {
    context.fillStyle = `#${bar.color}`;
    if (!bar.isPlain) {
      const fading = context.createLinearGradient(start, 0, end, 0);
      fading.addColorStop(0, `#${bar.color}`);
      fading.addColorStop(1, `#${bar.color}26`);
      context.fillStyle = fading;
    }
    context.fillRect(x, top, width, height);
  }
  if (bar.border && width > 1) {
    context.strokeStyle = `#${bar.border}`;
    context.lineWidth = 1;
    context.strokeRect(x + 0.5, top + 0.5, width - 1, height - 1);
  }
  if (!bar.axis) return;
  const axis = left + room * bar.axis.at;
  context.strokeStyle = `#${bar.axis.color ?? "000000"}`;
  context.lineWidth = 1;
  context.setLineDash([3, 2]);
  strokeLine(context, axis, area.y, axis, area.y + area.height);
  // Nothing is saved or restored here, so later lines would be dashed too.
  context.setLineDash([]);
}
