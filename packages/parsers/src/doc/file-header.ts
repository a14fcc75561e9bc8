// The header of a .doc: how long each of its texts is, and where everything else lies in
// the table stream. Texts follow one another in one count of letters.

import { tooOld } from "../compound/oldest-formats.ts";
import { StreamBytes } from "../compound/stream-bytes.ts";

/** Pairs of a place and a size, by their number in the header. */
const FIRST_PLACE = 154;

export const storedList = {
  styles: 1,
  footnoteReferences: 2,
  footnotes: 3,
  commentReferences: 4,
  comments: 5,
  sections: 6,
  headers: 11,
  runPages: 12,
  paragraphPages: 13,
  fonts: 15,
  fields: 16,
  headerFields: 17,
  footnoteFields: 18,
  commentFields: 19,
  bookmarkNames: 21,
  bookmarkStarts: 22,
  settings: 31,
  pieces: 33,
  commentAuthors: 36,
  commentMarkNames: 37,
  drawnObjects: 40,
  headerDrawnObjects: 41,
  commentStarts: 42,
  commentEnds: 43,
  endnoteReferences: 46,
  endnotes: 47,
  endnoteFields: 48,
  drawings: 50,
  revisionAuthors: 51,
  boxes: 56,
  boxFields: 57,
  headerBoxes: 58,
  headerBoxFields: 59,
  lists: 73,
  listOverrides: 74,
  commentFacts: 112,
} as const;

export interface TextRange {
  readonly start: number;
  readonly end: number;
}

/** Stories stand in the order in which their letters are counted. */
const stories = [
  ["main", 76],
  ["footnotes", 80],
  ["headers", 84],
  ["macros", 88],
  ["comments", 92],
  ["endnotes", 96],
  ["boxes", 100],
  ["headerBoxes", 104],
] as const;

type StoryName = (typeof stories)[number][0];

const SIGNATURE = 0xa5ec;
/** The first edition that stores letters and styles as all later ones do. */
const OLDEST_VERSION = 0xc0;
const HEADER_BYTES = 898;

interface HeaderFacts {
  readonly tableStream: string;
  readonly isEastAsian: boolean;
}

export function readHeaderFacts(stream: StreamBytes): HeaderFacts {
  const [mark, version] = [stream.word(0), stream.word(2)];
  if (mark !== SIGNATURE || version < OLDEST_VERSION) {
    const isWestern = mark >= 0xa5db && mark <= SIGNATURE;
    const isEastAsian = mark >= 0xa697 && mark <= 0xa699;
    const isOlder = isWestern || isEastAsian;
    if (!isOlder) throw new Error("The stream holds no text document");
    throw tooOld("document");
  }
  const flags = stream.word(10);
  return {
    tableStream: flags & 0x200 ? "1Table" : "0Table",
    isEastAsian: (flags & 0x4000) !== 0,
  };
}

export class FileHeader {
  readonly #ranges = new Map<StoryName, TextRange>();

  /** The stream that begins with the header; the text lies there as well. */
  readonly main: StreamBytes;
  readonly facts: HeaderFacts;
  readonly table: StreamBytes;

  constructor(main: StreamBytes, facts: HeaderFacts, table: StreamBytes) {
    this.main = main;
    this.facts = facts;
    this.table = table;
    if (main.length < HEADER_BYTES) throw new Error("The document ends within its header");
    let start = 0;
    for (const [name, at] of stories) {
      const end = start + Math.max(0, main.signedLong(at));
      this.#ranges.set(name, { start, end });
      start = end;
    }
  }

  range(story: StoryName): TextRange {
    return this.#ranges.get(story) ?? { start: 0, end: 0 };
  }

  /** Empty where the file has none. */
  list(number: number): StreamBytes {
    const at = FIRST_PLACE + number * 8;
    // Older editions have shorter headers; behind them lies text.
    const isStated = number < this.main.word(FIRST_PLACE - 2);
    return isStated ? this.table.part(this.main.long(at), this.main.long(at + 4)) : nothing;
  }

  /** Reads from the beginning of a list to the end of the stream. */
  listAndBeyond(number: number): StreamBytes {
    const at = this.main.long(FIRST_PLACE + number * 8);
    return this.list(number).length === 0 ? nothing : this.table.part(at, this.table.length);
  }
}

const nothing = new StreamBytes(new Uint8Array());

/**
 * A list that goes with places in the text: all places first, one more than there are
 * entries, and then the entries, which all have one size.
 */
export class PlaceList {
  readonly length: number;

  readonly #stored: StreamBytes;
  readonly #entryBytes: number;

  constructor(stored: StreamBytes, entryBytes: number) {
    this.#stored = stored;
    this.#entryBytes = entryBytes;
    this.length = Math.max(0, Math.floor((stored.length - 4) / (4 + entryBytes)));
  }

  place(index: number): number {
    return this.#stored.long(index * 4);
  }

  entry(index: number): StreamBytes {
    const at = (this.length + 1) * 4 + index * this.#entryBytes;
    return this.#stored.part(at, this.#entryBytes);
  }
}
