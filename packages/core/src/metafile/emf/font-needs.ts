// The fonts that an enhanced metafile creates, and the characters that it draws. Which text
// stands in which font is left open: nearly all files have one font for all of their text.

import type { FontNeed } from "../../fonts/stand-in-fonts.ts";
import type { RecordCursor } from "../record-cursor.ts";
import type { TextRecord } from "../text/painter.ts";
import { readFont } from "./object-records.ts";
import { readPlusFont } from "./plus-objects.ts";
import { cursorOn, emfPlusRecords, PlusRecordType } from "./plus-records.ts";
import { readDriverString, readString } from "./plus-text.ts";
import { EmfRecordType, emfRecords, readRecord } from "./records.ts";
import { readSmallTextOut, readTextOut } from "./text-records.ts";

/** The flags of an object that is a font, in one piece. */
const PLUS_FONT = 0x0600;

export function emfFontNeeds(bytes: Uint8Array): FontNeed[] {
  const families = new Set<string>();
  const characters = new Set<string>();
  const addText = ({ text }: TextRecord) => {
    const plain = typeof text === "string" ? text : String.fromCharCode(...text);
    for (const character of plain) characters.add(character);
  };
  const look = (type: number, read: () => RecordCursor) => {
    if (type === EmfRecordType.EXTCREATEFONTINDIRECTW) {
      families.add(readFont(read()).font.face);
    } else if (type === EmfRecordType.EXTTEXTOUTW || type === EmfRecordType.EXTTEXTOUTA) {
      addText(readTextOut(read(), type === EmfRecordType.EXTTEXTOUTW));
    } else if (type === EmfRecordType.SMALLTEXTOUT) {
      addText(readSmallTextOut(read()));
    }
  };
  const lookInComment = (start: number, end: number) => {
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    for (const { type, flags, data } of emfPlusRecords(view, start, end, new Set())) {
      if (type === PlusRecordType.OBJECT && (flags & 0xff00) === PLUS_FONT) {
        families.add(readPlusFont(cursorOn(data)).family);
      } else if (type === PlusRecordType.DRAW_STRING) {
        for (const character of readString(cursorOn(data)).text) characters.add(character);
      } else if (type === PlusRecordType.DRAW_DRIVER_STRING) {
        for (const character of readDriverString(cursorOn(data)).text) characters.add(character);
      }
    }
  };
  for (const record of emfRecords(bytes, new Set())) {
    try {
      if (record.type === EmfRecordType.COMMENT) lookInComment(record.start, record.end);
      look(record.type, () => readRecord(bytes, record));
    } catch {
      // The player reports damaged records.
    }
  }
  return characters.size > 0 ? [{ families: [...families], text: [...characters].join("") }] : [];
}
