// The records of an enhanced metafile that fill areas without a shape: regions, single
// pixels, and gradients.

import { type Affine, transformPoint } from "../../canvas/affine.ts";
import { applyClip } from "../clip.ts";
import { cssColor, cssColorRef } from "../color-ref.ts";
import { type DeviceContext, report } from "../device-context.ts";
import { COPY_PEN, INVERTS_BELOW } from "../mix.ts";
import { solidBrush } from "../objects.ts";
import { rectanglesOutline } from "../outline.ts";
import { fillRectangles } from "../painting.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { type ColoredPoint, fillTriangles, type Triangle } from "../triangle-gradients.ts";
import { BOUNDS_BYTES, type EmfHandlers } from "./handlers.ts";
import { readRegion } from "./path-records.ts";

export const areaRecords: EmfHandlers = {
  FILLRGN: (dc, record) => {
    // Behind the bounds stands the byte size of the region, which is skipped too; the number of
    // the brush comes next.
    record.skip(BOUNDS_BYTES + 4);
    const brush = dc.objects.get(record.i32());
    // A number without an object, or with one of another kind, draws nothing.
    if (brush?.kind === "brush") fillRectangles(dc, readRegion(record), brush);
  },
  PAINTRGN: (dc, record) => {
    record.skip(BOUNDS_BYTES + 4);
    fillRectangles(dc, readRegion(record));
  },
  INVERTRGN: (dc, record) => {
    record.skip(BOUNDS_BYTES + 4);
    // The operation is given here, so the one that the settings hold for pens and brushes plays no
    // part.
    fillRectangles(dc, readRegion(record), dc.now.brush, INVERTS_BELOW);
  },
  SETPIXELV: (dc, record) => {
    const [x, y] = [record.i32(), record.i32()];
    const brush = solidBrush(cssColorRef(record.u32()));
    // The pixel is a square of one logical unit, so its size on the canvas follows the mapping.
    // Its colour comes from the record, not from the selected brush.
    fillRectangles(dc, [x, y, x + 1, y + 1], brush, COPY_PEN);
  },
  GRADIENTFILL: fillGradients,
};

/**
 * Mode 1, between these two, makes rectangles as well, whose colour changes downwards.
 */
const ACROSS_MODE = 0;
const TRIANGLE_MODE = 2;

function fillGradients(dc: DeviceContext, record: RecordCursor): void {
  record.skip(BOUNDS_BYTES);
  const [cornerCount, count, mode] = [record.u32(), record.u32(), record.u32()];
  if (mode > TRIANGLE_MODE) {
    report(dc, `GRADIENTFILL (mode ${mode})`);
    return;
  }
  // A corner takes 16 bytes: two coordinates of 4 and four channels of 2. Checking first keeps a
  // wrong count from building a huge array.
  if (cornerCount * 16 > record.remaining) throw new RangeError("Corners outside their record");
  const corners = Array.from({ length: cornerCount }, () => readCorner(record));
  if (mode === TRIANGLE_MODE) {
    fillTriangles(dc, readTriangles(record, count, corners, dc.now.toCanvas));
    return;
  }
  for (let index = 0; index < count; index++) {
    // The corners are named by their index. A pair with an index past the list is skipped, and the
    // rest still drawn.
    const [from, to] = [corners[record.u32()], corners[record.u32()]];
    if (from && to) fillGradient(dc, from, to, mode === ACROSS_MODE);
  }
}

/** Its colours have 16 bits a channel. */
function readCorner(record: RecordCursor): ColoredPoint {
  const [x, y] = [record.i32(), record.i32()];
  // The upper byte is kept: 0x80ff becomes 0x80. The fourth channel, alpha, is skipped below.
  const channels = [record.u16() >>> 8, record.u16() >>> 8, record.u16() >>> 8] as const;
  record.skip(2);
  return { x, y, channels };
}

function readTriangles(
  record: RecordCursor,
  count: number,
  corners: readonly ColoredPoint[],
  toCanvas: Affine,
): Triangle[] {
  // Three indices of 4 bytes each.
  if (count * 12 > record.remaining) throw new RangeError("Triangles outside their record");
  // Triangles may share corners, so each corner is mapped once, before the indices are read. The
  // mapped x and y replace the logical ones, while the channels stay.
  const places = corners.map((corner) => ({ ...corner, ...transformPoint(toCanvas, corner) }));
  const triangles: Triangle[] = [];
  for (let index = 0; index < count; index++) {
    const [a, b, c] = [places[record.u32()], places[record.u32()], places[record.u32()]];
    if (a && b && c) triangles.push([a, b, c]);
  }
  return triangles;
}

/** The rectangle goes from the colour of one corner to that of the other. */
function fillGradient(
  dc: DeviceContext,
  from: ColoredPoint,
  to: ColoredPoint,
  isAcross: boolean,
): void {
  const { ctx, now } = dc;
  // The gradient's line keeps one coordinate of the first corner, so that the colour changes along
  // one logical axis only. From 0, 0 to 100, 50 it runs to 100, 0 when across and to 0, 50 when
  // down. Both ends are mapped, so it turns with the picture.
  const start = transformPoint(now.toCanvas, from);
  const end = transformPoint(
    now.toCanvas,
    isAcross ? { x: to.x, y: from.y } : { x: from.x, y: to.y },
  );
  const gradient = ctx.createLinearGradient(start.x, start.y, end.x, end.y);
  gradient.addColorStop(0, cssColor(...from.channels));
  gradient.addColorStop(1, cssColor(...to.channels));
  const outline = rectanglesOutline([from.x, from.y, to.x, to.y], now.toCanvas);
  // The canvas may still have the clip of earlier settings, so this has to come before the fill.
  applyClip(dc);
  dc.paintBudget.gradient(outline);
  ctx.fillStyle = gradient;
  ctx.fill(outline.path);
  dc.drew = true;
}
