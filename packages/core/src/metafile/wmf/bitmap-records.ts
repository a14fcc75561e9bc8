// The records of a Windows metafile that carry a bitmap, or fill an area by a raster
// operation alone. All of them name the place, and then the part of the bitmap.

import { COPY_BITMAP, drawBitmap, fillBox, storedPart } from "../bitmaps.ts";
import { decodePackedBitmap } from "../device-bitmap.ts";
import { type DeviceContext, report } from "../device-context.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { readCall, type WmfHandler, type WmfHandlers } from "./handlers.ts";
import { type WmfRecordName, WmfRecordType } from "./records.ts";

export const bitmapRecords: WmfHandlers = {
  PATBLT: copyArea("PATBLT"),
  BITBLT: copyArea("BITBLT"),
  STRETCHBLT: copyArea("STRETCHBLT"),
  DIBBITBLT: copyArea("DIBBITBLT"),
  DIBSTRETCHBLT: copyArea("DIBSTRETCHBLT"),
  STRETCHDIBITS: (dc, parameters) => {
    const operation = parameters.u32();
    parameters.skip(2);
    drawStored(dc, parameters, "STRETCHDIBITS", operation);
  },
  SETDIBTODEV: (dc, parameters) => {
    parameters.skip(2);
    drawStored(dc, parameters, "SETDIBTODEV", COPY_BITMAP);
  },
};

function drawStored(
  dc: DeviceContext,
  parameters: RecordCursor,
  record: WmfRecordName,
  operation: number,
): void {
  const [x = 0, y = 0, width = 0, height = 0, left = 0, top = 0, ...size] = readCall(parameters, 8);
  const bitmap = readBitmap(dc, parameters);
  const [partWidth = 0, partHeight = 0] = record === "SETDIBTODEV" ? [width, height] : size;
  const part = storedPart({ left, top, width: partWidth, height: partHeight }, bitmap);
  drawBitmap(dc, { x, y, width, height }, { record, bitmap, part, operation });
}

/** A record without a bitmap is one word longer than its numbers. */
function copyArea(record: WmfRecordName): WmfHandler {
  const words = WmfRecordType[record] >>> 8;
  const hasOwnSize = record.endsWith("STRETCHBLT");
  return (dc, parameters) => {
    const operation = parameters.u32();
    const isFill = record === "PATBLT" || parameters.size === words * 2;
    const count = record === "PATBLT" ? 4 : (hasOwnSize ? 8 : 6) + (isFill ? 1 : 0);
    const [x = 0, y = 0, width = 0, height = 0, left = 0, top = 0, ...size] = readCall(
      parameters,
      count,
    );
    const box = { x, y, width, height };
    if (isFill) {
      fillBox(dc, box, operation, record);
    } else if (record.startsWith("DIB")) {
      const [partWidth = 0, partHeight = 0] = size;
      const part = { left, top, width: partWidth, height: partHeight };
      drawBitmap(dc, box, { record, bitmap: readBitmap(dc, parameters), part, operation });
    } else {
      // Bitmaps for the device of the program, in a form of its own.
      report(dc, record);
    }
  };
}

export function readBitmap({ pixelBudget }: DeviceContext, parameters: RecordCursor) {
  const { position: at, remaining: size } = parameters;
  return decodePackedBitmap(parameters.view, { at, size }, pixelBudget);
}
