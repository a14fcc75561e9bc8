// References to other places have a number. It stands for a sheet of the workbook itself, of
// another one, or for an add-in, whose functions are listed by their names.

import { viewOf } from "../compound/byte-view.ts";
import { RecordReader, recordType, type XlsRecord } from "./xls-records.ts";
import { readText, type TextEdition } from "./xls-text.ts";

export interface ReferencePlace {
  /** Only one of the workbook's own sheets has a number. */
  readonly sheet: number | undefined;
  /** What the place gives a name, from 1 on. */
  readonly nameAt: (index: number) => string | undefined;
}

interface Book {
  readonly isOwn: boolean;
  readonly names: XlsRecord[];
}

/** Its names follow each book. */
export const isOfBooks = ({ type }: XlsRecord): boolean =>
  type === recordType.supportingBook || type === recordType.externalName;

export function readReferencePlaces(
  records: readonly XlsRecord[],
  list: RecordReader | undefined,
  edition: TextEdition,
): ReferencePlace[] {
  const books: Book[] = [];
  for (const record of records) {
    if (record.type === recordType.supportingBook)
      books.push({ isOwn: isOwnBook(record), names: [] });
    else books.at(-1)?.names.push(record);
  }
  const places: ReferencePlace[] = [];
  for (let left = list?.u16() ?? 0; list && left > 0 && !list.isAtEnd; left--) {
    const book = books[list.u16()];
    const [sheet, lastSheet] = [list.u16(), list.u16()];
    places.push({
      sheet: book?.isOwn && sheet === lastSheet ? sheet : undefined,
      nameAt: (index) => {
        const record = book?.names[index - 1];
        return record && readName(record, edition);
      },
    });
  }
  return places;
}

const isOwnBook = ({ data }: XlsRecord) =>
  data.length === 4 && viewOf(data).getUint16(2, true) === 0x0401;

function readName(record: XlsRecord, edition: TextEdition): string {
  const reader = new RecordReader(record);
  reader.skip(6);
  return readText(reader, edition, 1).text;
}
