// Puts a data label beside its point: above, below, to a side or onto it, inside the
// bounds that it must not leave, or where its author moved it.

import { type Context2d, strokeLine } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { LabelPosition } from "../../series-model.ts";
import type { ChartSurface } from "../chart-painting.ts";
import { clamp } from "../chart-units.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { type LabelBlock, paintLabel } from "./label-block.ts";

export interface LabelAnchor {
  readonly x: number;
  readonly y: number;
  readonly position: LabelPosition;
  /** How far the point's marker reaches. */
  readonly markerRadius?: number | undefined;
  readonly bounds: Rect;
  readonly chart: Rect;
}

/** A label keeps this distance from its marker. */
const DISTANCE = 3;

/** Where the label's middle lies from the point, to the right and down. */
const sides: Readonly<Partial<Record<LabelPosition, readonly [x: number, y: number]>>> = {
  l: [-1, 0],
  r: [1, 0],
  t: [0, -1],
  b: [0, 1],
  outEnd: [0, -1],
};

/** The box that the label takes. */
export function placeLabel({ label, width, height }: LabelBlock, anchor: LabelAnchor): Rect {
  const { x, y, position, markerRadius = 0, bounds, chart } = anchor;
  const gap = markerRadius + DISTANCE;
  const [right, down] = sides[position] ?? [0, 0];
  const box = {
    x: x - width / 2 + right * (width / 2 + gap),
    y: y - height / 2 + down * (height / 2 + gap),
    w: width,
    h: height,
  };
  const moved = resolveManualLayout(label.manualLayout, chart, box);
  if (moved) return moved;
  return {
    ...box,
    x: clamp(box.x, bounds.x, Math.max(bounds.x, bounds.x + bounds.w - width)),
    y: clamp(box.y, bounds.y, Math.max(bounds.y, bounds.y + bounds.h - height)),
  };
}

export function drawDataLabel(surface: ChartSurface, block: LabelBlock, anchor: LabelAnchor): void {
  paintLabel(surface, block, placeLabel(block, anchor));
}

/**
 * Draws a line from a point to the nearest place of its label, where the label stands away
 * from it.
 */
export function paintLeaderLine(
  context: Context2d,
  { x, y }: { readonly x: number; readonly y: number },
  box: Rect,
  scale: number,
): void {
  const end = { x: clamp(x, box.x, box.x + box.w), y: clamp(y, box.y, box.y + box.h) };
  if (end.x === x && end.y === y) return;
  context.save();
  context.strokeStyle = "#a6a6a6";
  context.lineWidth = 0.75 * scale;
  context.setLineDash([]);
  strokeLine(context, x, y, end.x, end.y);
  context.restore();
}
