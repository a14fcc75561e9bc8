// The records of an enhanced metafile that set what later ones draw with.

import { identity, multiply, type Point } from "../../canvas/affine.ts";
import { cssColorRef } from "../color-ref.ts";
import { type DeviceContext, type Frame, restoreContext } from "../device-context.ts";
import { changeMapping } from "../mapping.ts";
import type { RecordCursor } from "../record-cursor.ts";
import type { EmfHandlers } from "./handlers.ts";

/** Where the header, among its parameters, tells the size of the device. */
const DEVICE_OFFSET = 64;

export const settingRecords: EmfHandlers = {
  HEADER: readHeader,
  /** Goes back as many levels as the record says, whatever the sign; 0 means one. */
  RESTOREDC: (dc, record) => {
    const levels = Math.min(Math.abs(record.i32()) || 1, dc.saved.length);
    if (levels > 0) restoreContext(dc, -levels);
  },
  SETTEXTCOLOR: ({ now }, record) => {
    now.textColor = cssColorRef(record.u32());
  },
  SETBKCOLOR: ({ now }, record) => {
    now.backColor = cssColorRef(record.u32());
  },
  SETARCDIRECTION: ({ now }, record) => {
    now.arcDirection = record.u32();
  },
  SETWORLDTRANSFORM: (dc, record) => changeMapping(dc, { world: record.transform() }),
  MODIFYWORLDTRANSFORM: modifyWorldTransform,
};

function modifyWorldTransform(dc: DeviceContext, record: RecordCursor): void {
  const change = record.transform();
  const { world } = dc.now.mapping;
  switch (record.u32()) {
    case 1:
      changeMapping(dc, { world: identity });
      break;
    case 2:
      changeMapping(dc, { world: multiply(world, change) });
      break;
    case 3:
      changeMapping(dc, { world: multiply(change, world) });
      break;
    case 4:
      changeMapping(dc, { world: change });
  }
}

/** The frame in hundredths of a millimetre goes before the bounds of what is drawn. */
function readHeader(dc: DeviceContext, record: RecordCursor): void {
  const bounds = readFrame(record, { x: 1, y: 1 });
  dc.frame = bounds;
  if (record.size >= DEVICE_OFFSET + 16) {
    const device = record.from(record.start + DEVICE_OFFSET);
    const [widthPx, heightPx] = [device.i32(), device.i32()];
    const perMm = { x: widthPx / device.i32(), y: heightPx / device.i32() };
    const frame = readFrame(record, { x: perMm.x / 100, y: perMm.y / 100 });
    const isKnown = Math.min(perMm.x, perMm.y, frame.width, frame.height) > 0;
    if (isKnown && perMm.x + perMm.y < Infinity) {
      dc.frame = frame;
      dc.pixelsPerMm = perMm;
    }
  }
  const { left, top, width, height } = dc.frame;
  dc.frame = { left, top, width: Math.max(1, width), height: Math.max(1, height) };
  changeMapping(dc, {});
}

function readFrame(record: RecordCursor, scale: Point): Frame {
  const [left, top] = [record.i32() * scale.x, record.i32() * scale.y];
  const [right, bottom] = [record.i32() * scale.x, record.i32() * scale.y];
  return { left, top, width: right - left, height: bottom - top };
}
