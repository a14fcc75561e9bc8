// The texts of an enhanced metafile, in Unicode or in the character set of their font. A
// record names where in it the string and its advances stand.

import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import type { Box } from "../device-context.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { drawText, type TextRecord, textOptions } from "../text/painter.ts";
import { BOUNDS_BYTES, type EmfHandler, type EmfHandlers } from "./handlers.ts";
import { RECORD_HEADER_BYTES } from "./records.ts";

/**
 * The limit is for one string, in characters of one or two bytes.
 */
const MOST_UNITS = 65_536;
/** The mode and two factors that only some programs fill in. */
const SCALE_BYTES = 12;
const WITHOUT_RECT = 0x0100;
const SMALL_CHARACTERS = 0x0200;

export const textRecords: EmfHandlers = {
  EXTTEXTOUTA: textOut("EXTTEXTOUTA"),
  EXTTEXTOUTW: textOut("EXTTEXTOUTW"),
  POLYTEXTOUTA: polyTextOut("POLYTEXTOUTA"),
  POLYTEXTOUTW: polyTextOut("POLYTEXTOUTW"),
  SMALLTEXTOUT: (dc, record) => drawText(dc, "SMALLTEXTOUT", readSmallTextOut(record)),
};

/**
 * The W form has two bytes a character, the A form one.
 */
function textOut(name: "EXTTEXTOUTA" | "EXTTEXTOUTW"): EmfHandler {
  return (dc, record) => drawText(dc, name, readTextOut(record, name === "EXTTEXTOUTW"));
}

function polyTextOut(name: "POLYTEXTOUTA" | "POLYTEXTOUTW"): EmfHandler {
  return (dc, record) => {
    record.skip(BOUNDS_BYTES + SCALE_BYTES);
    const count = record.u32();
    // The fixed parts of the texts follow one another, and this cursor walks through them. Strings
    // and advances are read through cursors of their own, so the next text is expected right
    // behind the last fixed part.
    for (let index = 0; index < count; index++) {
      drawText(dc, name, readText(record, name === "POLYTEXTOUTW"));
    }
  };
}

export function readSmallTextOut(record: RecordCursor): TextRecord {
  const [x, y] = [record.i32(), record.i32()];
  const [count, options] = [record.u32(), record.u32()];
  // Unless the option says there is none, a rectangle of 16 bytes comes before the string. It is
  // passed over unread.
  record.skip(SCALE_BYTES + (options & WITHOUT_RECT ? 0 : 16));
  // There is no offset to the string here: it follows at once, with one byte a character if the
  // option is set and two if not.
  const text = readString(record, count, (options & SMALL_CHARACTERS) === 0);
  return { x, y, text, options };
}

export function readTextOut(record: RecordCursor, isWide: boolean): TextRecord {
  record.skip(BOUNDS_BYTES + SCALE_BYTES);
  return readText(record, isWide);
}

function readText(record: RecordCursor, isWide: boolean): TextRecord {
  const [x, y] = [record.i32(), record.i32()];
  const [count, textOffset, options] = [record.u32(), record.u32(), record.u32()];
  // The rectangle stands between the options and the offset of the advances, so a wrong guess here
  // would shift that offset by 16 bytes.
  const rect = options & WITHOUT_RECT ? undefined : readRect(record);
  const advancesOffset = record.u32();
  // Without characters the offsets are not followed, whatever they hold. The options and the
  // rectangle still go to the painter.
  if (count === 0) return { x, y, text: "", options, rect };
  // The cursor's start lies behind the header, while the offsets count from the header.
  const recordStart = record.start - RECORD_HEADER_BYTES;
  const text = readString(record.from(recordStart + textOffset), count, isWide);
  // With pairs each character has two numbers: 5 characters take 10 numbers, or 40 bytes.
  const advanceCount = options & textOptions.pairs ? count * 2 : count;
  const advancesAt = recordStart + advancesOffset;
  // Advances that are absent or would pass the end of the record are left out as a whole, and the
  // text is still drawn.
  const hasAdvances = advancesOffset > 0 && advancesAt + advanceCount * 4 <= record.end;
  const advances = hasAdvances ? record.from(advancesAt).numbers(advanceCount, 32) : undefined;
  return { x, y, text, options, rect, advances };
}

function readRect(record: RecordCursor): Box {
  const [left, top] = [record.i32(), record.i32()];
  return { left, top, right: record.i32(), bottom: record.i32() };
}

function readString(record: RecordCursor, count: number, isWide: boolean): string | Uint8Array {
  // A count above the limit is an error only if the record has at least one byte left for each
  // character.
  if (count > MOST_UNITS && record.remaining >= count) {
    throw new OoxmlDecodedImageLimitError("metafile-record-text-units", MOST_UNITS, count);
  }
  return isWide ? record.text(count) : record.bytes(count);
}
