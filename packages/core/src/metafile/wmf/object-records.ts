// The records of a Windows metafile that create objects.

import { patternColor } from "../bitmaps.ts";
import { cssColorRef } from "../color-ref.ts";
import type { DeviceContext } from "../device-context.ts";
import { createBrush, createPen, type DeviceObject, type Region, solidBrush } from "../objects.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { readBitmap } from "./bitmap-records.ts";
import { readLogFont } from "./log-font.ts";
import type { WmfRecordName } from "./records.ts";

export type CreateObject = (parameters: RecordCursor, dc: DeviceContext) => DeviceObject;

export const objectRecords: Partial<Readonly<Record<WmfRecordName, CreateObject>>> = {
  CREATEPALETTE: () => ({ kind: "other" }),
  CREATEPENINDIRECT: (parameters) => {
    const style = parameters.u16();
    const width = parameters.i16();
    parameters.skip(2);
    return createPen(style, width, cssColorRef(parameters.u32()));
  },
  CREATEBRUSHINDIRECT: (parameters) => {
    const style = parameters.u16();
    const color = cssColorRef(parameters.u32());
    return createBrush(style, color, parameters.u16());
  },
  CREATEFONTINDIRECT: readLogFont,
  // A bitmap for the device of the program, in a form of its own.
  CREATEPATTERNBRUSH: () => solidBrush(patternColor(undefined)),
  DIBCREATEPATTERNBRUSH: (parameters, dc) => {
    parameters.skip(4);
    return solidBrush(patternColor(readBitmap(dc, parameters)));
  },
  CREATEREGION: readRegion,
};

/** Rows of rectangles: the place of each row, and pairs of left and right sides. */
function readRegion(parameters: RecordCursor): Region {
  parameters.skip(10);
  const rowCount = parameters.i16();
  parameters.skip(10);
  const rectangles: number[] = [];
  for (let row = 0; row < rowCount; row++) {
    const [count, top, bottom] = [parameters.u16(), parameters.u16(), parameters.u16()];
    for (let pair = 0; pair < count / 2; pair++) {
      rectangles.push(parameters.u16(), top, parameters.u16(), bottom);
    }
    parameters.skip(2);
  }
  return { kind: "region", rectangles };
}
