// The texts of a Windows metafile. They are bytes, in the character set of their font.

import type { RecordCursor } from "../record-cursor.ts";
import { drawText, type TextRecord, textOptions } from "../text/painter.ts";
import type { WmfHandlers } from "./handlers.ts";

export const textRecords: WmfHandlers = {
  TEXTOUT: (dc, parameters) => drawText(dc, "TEXTOUT", readTextOut(parameters)),
  EXTTEXTOUT: (dc, parameters) => drawText(dc, "EXTTEXTOUT", readExtTextOut(parameters)),
};

export function readTextOut(parameters: RecordCursor): TextRecord & { readonly text: Uint8Array } {
  const length = parameters.u16();
  const text = parameters.bytes(length);
  // Text is padded to whole words: 5 bytes are followed by one more.
  parameters.skip(length % 2);
  // The file has y before x, so y must be read first.
  const y = parameters.i16();
  return { x: parameters.i16(), y, text, options: 0 };
}

export function readExtTextOut(
  parameters: RecordCursor,
): TextRecord & { readonly text: Uint8Array } {
  const [y, x] = [parameters.i16(), parameters.i16()];
  const [length, options] = [parameters.i16(), parameters.u16()];
  // The rectangle is in the record only if one of these bits is set. Reading it regardless would
  // swallow the start of the text.
  const hasRect = (options & (textOptions.opaque | textOptions.clipped)) !== 0;
  const [left = 0, top = 0, right = 0, bottom = 0] = hasRect ? parameters.points(2, 16) : [];
  const rect = hasRect ? { left, top, right, bottom } : undefined;
  const text = parameters.bytes(length);
  // The padding may be lacking at the end of a record.
  parameters.skip(Math.min(length % 2, parameters.remaining));
  const count = options & textOptions.pairs ? length * 2 : length;
  // Advances are taken whole or not at all: 3 bytes of text need 6 more bytes, or 12 with pairs.
  const hasAdvances = length > 0 && parameters.remaining >= count * 2;
  const advances = hasAdvances ? parameters.numbers(count, 16) : undefined;
  return { x, y, text, options, rect, advances };
}
