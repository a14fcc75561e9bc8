// Bitmaps in logical units, and areas that are filled by a raster operation alone.

import { type Point, transformPoint } from "../canvas/affine.ts";
import { type BitmapPart, type BitmapPlace, paintDeviceBitmap } from "./bitmap-painter.ts";
import { applyClip } from "./clip.ts";
import { cssColor } from "./color-ref.ts";
import type { DeviceBitmap } from "./device-bitmap.ts";
import { type DeviceContext, report } from "./device-context.ts";
import { brushMix, isKnownMix } from "./mix.ts";
import { fillRectangles } from "./painting.ts";

export const COPY_BITMAP = 0x00cc_0020;

/** Sizes are negative for bitmaps that are mirrored. */
export interface LogicalBox {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface BitmapDrawing extends Omit<BitmapPlace, "from" | "to"> {
  /** The name of the record, for messages. */
  readonly record: string;
  /** Undefined where it could not be decoded. */
  readonly bitmap: DeviceBitmap | undefined;
}

export function drawBitmap(
  dc: DeviceContext,
  box: LogicalBox,
  { record, bitmap, operation = COPY_BITMAP, ...place }: BitmapDrawing,
): void {
  if (brushMix(operation) !== undefined) {
    fillBox(dc, box, operation, record);
    return;
  }
  if (!bitmap) {
    report(dc, `${record} (DIB encoding)`);
    return;
  }
  const { x, y, width, height } = box;
  const corner = (point: Point) => transformPoint(dc.now.toCanvas, point);
  const corners = { from: corner({ x, y }), to: corner({ x: x + width, y: y + height }) };
  applyClip(dc);
  dc.paintBudget.bitmap(corners.from, corners.to);
  if (paintDeviceBitmap(dc.ctx, bitmap, { ...corners, ...place, operation })) dc.drew = true;
}

/** Some records count the rows as they are stored: nearly always the last one first. */
export function storedPart(
  part: BitmapPart,
  bitmap: DeviceBitmap | undefined,
): BitmapPart | undefined {
  if (!bitmap || bitmap.isTopDown) return part;
  return { ...part, top: bitmap.height - part.top - part.height };
}

export function fillBox(
  dc: DeviceContext,
  { x, y, width, height }: LogicalBox,
  operation: number,
  record: string,
): void {
  const mix = brushMix(operation);
  if (mix === undefined || !isKnownMix(mix)) {
    report(dc, `${record} (raster operation 0x${operation.toString(16)})`);
    return;
  }
  fillRectangles(dc, [x, y, x + width, y + height], dc.now.brush, mix);
}

/**
 * The colour of the pattern as it looks from afar. It is grey for one that could not be
 * decoded.
 */
export function patternColor(pattern: DeviceBitmap | undefined): string {
  return pattern ? cssColor(...meanColor(pattern)) : "#808080";
}

export function meanColor({ width, height, data }: DeviceBitmap): [number, number, number] {
  const sums: [number, number, number] = [0, 0, 0];
  for (let at = 0; at < data.length; at += 4) {
    for (let channel = 0; channel < 3; channel++) sums[channel]! += data[at + channel]!;
  }
  const [red, green, blue] = sums;
  const count = width * height;
  return [red / count, green / count, blue / count];
}
