// Small documents for tests, with what no program of today writes any more.

import { storedList } from "./file-header.ts";
import type { StoredFile } from "./stored-document.ts";

interface WrittenParagraph {
  /** The text with the sign that ends it. */
  readonly text: string;
  /** One byte for each letter instead of two. */
  readonly isNarrow?: boolean;
  /**
   * Bytes of the modifiers for the letters; `page` gets them with their length in front, while
   * those of the paragraph are counted in words.
   */
  readonly run?: readonly number[];
  readonly paragraph?: readonly number[];
  /** Laid over both; left by programs that saved in a hurry. */
  readonly piece?: readonly number[];
}

/**
 * The text has the room from here to the page for runs at 20 * 512 = 10240, so 8192 bytes at most.
 * The pages are written after it and would overwrite longer text.
 */
const textAt = 2048;
const pageBytes = 512;
const runPage = 20;
const paragraphPage = 21;

/**
 * Four bytes, the lowest first: 2048 becomes 0, 8, 0, 0.
 */
export const long = (value: number) => [0, 8, 16, 24].map((shift) => (value >>> shift) & 0xff);

/** Each paragraph is a piece of its own. The last `headerLetters` belong to headers. */
export function writtenDocument(
  paragraphs: readonly WrittenParagraph[],
  lists: Readonly<Record<number, readonly number[]>> = {},
  headerLetters = 0,
  objects: Readonly<Record<string, StoredFile>> = {},
): StoredFile {
  const main = new DataView(new ArrayBuffer((paragraphPage + 1) * pageBytes));
  // Where each paragraph begins, and at last where the text ends: one entry more than there are
  // paragraphs.
  const places = [textAt];
  for (const { text, isNarrow } of paragraphs) {
    let at = places.at(-1)!;
    for (const letter of text) {
      if (isNarrow) main.setUint8(at, letter.charCodeAt(0));
      else main.setUint16(at, letter.charCodeAt(0), true);
      at += isNarrow ? 1 : 2;
    }
    places.push(at);
  }
  // Fills a page from both ends: the places and then the entries from the front, the contents from
  // the back, and the number of contents in the last byte.
  const page = (number: number, entryBytes: number, contents: readonly (readonly number[])[]) => {
    const start = number * pageBytes;
    let end = pageBytes - 2;
    places.forEach((place, index) => {
      main.setUint32(start + index * 4, place, true);
    });
    contents.forEach((content, index) => {
      // Contents take an even number of bytes because an entry holds half their offset in one
      // byte. The first content, if three bytes long, moves `end` from 510 to 506 and is entered
      // as 253.
      end -= content.length + (content.length % 2);
      main.setUint8(start + places.length * 4 + index * entryBytes, end / 2);
      content.forEach((byte, at) => {
        main.setUint8(start + end + at, byte);
      });
    });
    main.setUint8(start + pageBytes - 1, contents.length);
  };
  page(
    ...([runPage, 1] as const),
    paragraphs.map(({ run = [] }) => [run.length, ...run]),
  );
  page(
    ...([paragraphPage, 13] as const),
    // The style comes first, and words are counted.
    paragraphs.map(({ paragraph = [] }) => [
      0,
      1 + Math.ceil(paragraph.length / 2),
      0,
      0,
      ...paragraph,
    ]),
  );

  const table: number[] = [];
  // Notes offset and length of a list in the main stream before its bytes are added, since the
  // table's length at that moment is the offset.
  const put = (list: number, bytes: readonly number[]) => {
    main.setUint32(154 + list * 8, table.length, true);
    main.setUint32(158 + list * 8, bytes.length, true);
    table.push(...bytes);
  };
  const letters = paragraphs.map(({ text }) => text.length);
  // Running sums with the total at the end: texts of 3 and 5 letters give 0, 3 and 8.
  const starts = [0, ...letters].map((_, index) =>
    letters.slice(0, index).reduce((sum, length) => sum + length, 0),
  );
  // Counts only paragraphs with a `piece`, in the order in which `modifiers` lists them, so that
  // each entry points to its own row.
  let rows = 0;
  // The layout that `readPieces` expects: all starts with the final end, then eight bytes for each
  // piece. A narrow piece states its place doubled and marked, so 2048 is written as 4096 with the
  // mark, and the reader halves it.
  const pieces = [
    ...starts.flatMap(long),
    ...paragraphs.flatMap(({ isNarrow, piece }, index) => [
      ...[0, 0],
      ...long(isNarrow ? (places[index]! * 2) | 0x40000000 : places[index]!),
      ...(piece ? [(rows++ << 1) | 1, 0] : [0, 0]),
    ]),
  ];
  const modifiers = paragraphs.flatMap(({ piece }) =>
    piece ? [1, piece.length, 0, ...piece] : [],
  );
  main.setUint16(0, 0xa5ec, true);
  main.setUint16(2, 0xc1, true);
  main.setUint16(152, 93, true);
  // Letters of headers are the last ones of the text and are counted apart, so the main text is
  // the total without them.
  main.setUint32(76, starts.at(-1)! - headerLetters, true);
  main.setUint32(84, headerLetters, true);
  for (const [list, bytes] of Object.entries(lists)) put(Number(list), bytes);
  put(storedList.runPages, [...long(textAt), ...long(places.at(-1)!), ...long(runPage)]);
  put(storedList.paragraphPages, [
    ...long(textAt),
    ...long(places.at(-1)!),
    ...long(paragraphPage),
  ]);
  // Modifiers must come before the mark 2, as `findPieces` stops at the table of pieces.
  put(storedList.pieces, [...modifiers, 2, ...long(pieces.length), ...pieces]);
  // Built after the last `put`, because `Uint8Array.from` copies the table and would miss lists
  // added later.
  const streams: Readonly<Record<string, Uint8Array>> = {
    WordDocument: new Uint8Array(main.buffer),
    "0Table": Uint8Array.from(table),
  };
  return { read: (name) => streams[name], inside: (name) => objects[name] };
}
