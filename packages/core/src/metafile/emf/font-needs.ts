// The fonts that an enhanced metafile creates, and the characters that it draws. Which text
// stands in which font is left open: nearly all files have one font for all of their text.

import type { FontNeed } from "../../fonts/stand-in-fonts.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { readFont } from "./object-records.ts";
import { EmfRecordType, emfRecords, readRecord } from "./records.ts";
import { readTextOut } from "./text-records.ts";

export function emfFontNeeds(bytes: Uint8Array): FontNeed[] {
  const families = new Set<string>();
  const characters = new Set<string>();
  const look = (type: number, read: () => RecordCursor) => {
    if (type === EmfRecordType.EXTCREATEFONTINDIRECTW) {
      families.add(readFont(read()).font.face);
    } else if (type === EmfRecordType.EXTTEXTOUTW || type === EmfRecordType.EXTTEXTOUTA) {
      const { text } = readTextOut(read(), type === EmfRecordType.EXTTEXTOUTW);
      const plain = typeof text === "string" ? text : String.fromCharCode(...text);
      for (const character of plain) characters.add(character);
    }
  };
  for (const record of emfRecords(bytes, new Set())) {
    try {
      look(record.type, () => readRecord(bytes, record));
    } catch {
      // The player reports damaged records.
    }
  }
  return characters.size > 0 ? [{ families: [...families], text: [...characters].join("") }] : [];
}
