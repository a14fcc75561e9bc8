// Notes on cells. Their letters belong to the object that shows them: a record behind it.

import type { CellComment } from "@orvane/core/models/workbook";
import { noteOf } from "../xlsx/cell-comments.ts";
import { readWrittenText } from "./drawn-text.ts";
import { RecordReader, recordType, type XlsRecord } from "./xls-records.ts";
import type { SheetRecords } from "./xls-sheet.ts";
import { readText, type TextEdition } from "./xls-text.ts";

/**
 * Matches each note to the text of the object that shows it, by object number, and keeps the notes
 * that have a text. In the older edition the note records hold their text themselves, so no
 * objects are looked up. Stored rows and columns count from 0, the results from 1.
 */
export function readXlsComments(records: SheetRecords, edition: TextEdition): CellComment[] {
  const notes = records.get(recordType.note) ?? [];
  if (edition.isOlder) return readOlderNotes(notes, edition);
  const texts = textsOfObjects(records);
  return notes.flatMap((note) => {
    const reader = new RecordReader(note);
    const [row, col] = [reader.u16() + 1, reader.u16() + 1];
    reader.skip(2);
    const text = texts.get(reader.u16());
    const author = readText(reader, edition, 2).text;
    return text ? [{ row, col, messages: [noteOf(text, author)] }] : [];
  });
}

/** Texts go by the numbers of the objects. */
function textsOfObjects(records: SheetRecords): ReadonlyMap<number, string> {
  const texts = records.get(recordType.drawnText) ?? [];
  const objects = records.get(recordType.object) ?? [];
  const found = new Map<number, string>();
  let at = 0;
  for (const [index, object] of objects.entries()) {
    // Both lists run in the order of the stream, so one index walks the texts only once. A missing
    // text counts as endless, which stops the loop behind the last one.
    while ((texts[at]?.end ?? Number.POSITIVE_INFINITY) <= object.end) at += 1;
    const text = texts[at];
    const next = objects[index + 1]?.end ?? Number.POSITIVE_INFINITY;
    // A text behind the next object belongs to that one. With objects ending at 100 and 300 and a
    // text at 350, the first object stays without text and the second takes it.
    if (!text || text.end >= next) continue;
    const reader = new RecordReader(object);
    reader.skip(6);
    found.set(reader.u16(), readWrittenText(text).text.replace(/\r\n?/g, "\n"));
  }
  return found;
}

/** A note may go on in other records, which name no cell. */
const NO_ROW = 0xffff;

function readOlderNotes(notes: readonly XlsRecord[], { decode }: TextEdition): CellComment[] {
  const found: { row: number; col: number; text: string }[] = [];
  for (const note of notes) {
    const reader = new RecordReader(note);
    const [row, col, length] = [reader.u16(), reader.u16(), reader.u16()];
    const text = decode(reader.bytes(length));
    const last = found.at(-1);
    // A note with a row starts a new entry; one without lengthens the entry before it. If nothing
    // came before, its text is dropped.
    if (row !== NO_ROW) found.push({ row: row + 1, col: col + 1, text });
    else if (last) last.text += text;
  }
  return found.map(({ row, col, text }) => ({ row, col, messages: [noteOf(text)] }));
}
