// An opened .doc: its text, and the lists that every part of it refers to.

import { getOrMake } from "@orvane/core/get-or-make";
import { MadeElements } from "../compound/made-elements.ts";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { ParserLimitError } from "../package/parser-limits.ts";
import { EqualBytes } from "./equal-bytes.ts";
import { type FieldFacts, readFieldFacts } from "./field-names.ts";
import { FileHeader, PlaceList, readHeaderFacts, storedList } from "./file-header.ts";
import { readFonts, type StoredFont } from "./fonts.ts";
import { joinModifiers, readModifiers } from "./modifiers.ts";
import { type ParagraphFacts, RIGHT_TO_LEFT, readParagraph } from "./paragraph-markup.ts";
import { PropertyRuns, paragraphPages, runPages } from "./property-pages.ts";
import { type RowFormat, readRow } from "./row-format.ts";
import { type NameLists, type RunFacts, readRun } from "./run-markup.ts";
import { readStringTable } from "./string-table.ts";
import { StoredStyles } from "./style-sheet.ts";
import { DocumentText, type StoredPiece } from "./text-pieces.ts";

interface LetterRun {
  readonly end: number;
  readonly facts: RunFacts;
}

interface StoredParagraph {
  readonly style: number;
  readonly modifiers: Uint8Array;
  readonly facts: ParagraphFacts;
}

/** A `CompoundFile`, or a storage of one. */
export interface StoredFile {
  read(name: string): Uint8Array | undefined;
  inside(name: string): StoredFile | undefined;
}

/** Modifiers that are too many for a page lie in the stream of data. */
const storedElsewhere: ReadonlySet<number> = new Set([0x6645, 0x6646]);
/** A program that saved in a hurry may give a paragraph another style that way. */
const OTHER_STYLE = 0x4600;

/** A small file can name one text over and over. */
const MOST_READINGS = 4;

export class StoredDocument {
  readonly header: FileHeader;
  readonly data: StreamBytes;
  /** Embedded objects, each in a storage that is named after its number. */
  readonly objects: StoredFile | undefined;
  readonly text: DocumentText;
  readonly styles: StoredStyles;
  readonly fonts: readonly StoredFont[];
  readonly names: NameLists;
  readonly fields: FieldFacts;
  readonly #runs: PropertyRuns;
  readonly #paragraphs: PropertyRuns;
  readonly #knownRuns = new Map<number, Map<Uint8Array, RunFacts>>();
  readonly #knownParagraphs = new Map<Uint8Array, StoredParagraph>();
  readonly #equal = new EqualBytes();
  /** The known rows, by their modifiers. */
  readonly #knownRows = new Map<Uint8Array, RowFormat>();
  readonly #joined = new Map<Uint8Array, Map<Uint8Array, Uint8Array>>();
  readonly made: MadeElements;
  /** Some of the text that was read so far has a tracked change. */
  hasRevisions = false;
  #lettersRead = 0;

  constructor(file: StoredFile, limitScale: number) {
    this.made = new MadeElements(limitScale, "WordDocument");
    const read = (name: string) => new StreamBytes(file.read(name) ?? new Uint8Array());
    const main = read("WordDocument");
    const facts = readHeaderFacts(main);
    const header = new FileHeader(main, facts, read(facts.tableStream));
    this.header = header;
    this.data = read("Data");
    this.objects = file.inside("ObjectPool");
    this.text = new DocumentText(main, header.list(storedList.pieces));
    const pages = (list: number) => new PlaceList(header.list(list), 4);
    this.#runs = new PropertyRuns(main, pages(storedList.runPages), runPages, this.#equal);
    this.#paragraphs = new PropertyRuns(
      main,
      pages(storedList.paragraphPages),
      paragraphPages,
      this.#equal,
    );
    this.styles = new StoredStyles(header.list(storedList.styles));
    this.fields = readFieldFacts(header);
    this.fonts = readFonts(header.list(storedList.fonts));
    const authors = readStringTable(header.list(storedList.revisionAuthors));
    this.names = {
      font: (index) => this.fonts[index]?.name,
      author: (index) => authors[index]?.text,
      characterStyle: (index) => (this.styles.has("character", index) ? String(index) : undefined),
    };
  }

  /** Where the look of a letter is found. */
  #placeOf(letter: number, piece: StoredPiece, properties: PropertyRuns): number {
    const place = piece.place + (letter - piece.start) * piece.letterBytes;
    return place + properties.shiftFor(piece, this.text.pieces);
  }

  /** The letters from here on that look alike. */
  runAt(letter: number, style: number): LetterRun {
    const piece = this.text.pieceAt(letter);
    if (!piece) return { end: letter + 1, facts: this.#runFacts(nothing, style) };
    const place = this.#placeOf(letter, piece, this.#runs);
    const run = this.#runs.at(place);
    const letters = Math.max(1, Math.floor((run.end - place) / piece.letterBytes));
    const stored = this.#withModifiers(run.stored, piece.modifiers);
    return {
      end: Math.min(piece.end, letter + letters),
      facts: this.#runFacts(stored, style),
    };
  }

  #runFacts(stored: Uint8Array, style: number): RunFacts {
    const known = getOrMake(
      getOrMake(this.#knownRuns, style, () => new Map()),
      stored,
      () => readRun(stored, this.names, (...asked) => this.styles.isOn(style, ...asked)),
    );
    if (known.deletion) this.hasRevisions = true;
    return known;
  }

  /** What a paragraph looks like is stored up to its last letter, whatever that is. */
  endsParagraph(letter: number): boolean {
    const piece = this.text.pieceAt(letter);
    if (!piece) return false;
    const place = this.#placeOf(letter, piece, this.#paragraphs);
    return this.#paragraphs.at(place).end === place + piece.letterBytes;
  }

  /** The paragraph that ends with this letter. */
  paragraphAt(letter: number): StoredParagraph {
    const piece = this.text.pieceAt(letter);
    const place = piece ? this.#placeOf(letter, piece, this.#paragraphs) : 0;
    const stored = piece
      ? this.#withModifiers(this.#paragraphs.at(place).stored, piece.modifiers)
      : nothing;
    return getOrMake(this.#knownParagraphs, stored, () => this.#readParagraph(stored));
  }

  #readParagraph(stored: Uint8Array): StoredParagraph {
    let style = new StreamBytes(stored).word(0);
    let elsewhere: number | undefined;
    for (const { code, value } of readModifiers(stored.subarray(2))) {
      if (code === OTHER_STYLE) style = value.word(0);
      if (storedElsewhere.has(code)) elsewhere ??= value.long(0);
    }
    const modifiers =
      elsewhere === undefined
        ? stored.subarray(2)
        : this.#equal.of(this.data.part(elsewhere + 2, this.data.word(elsewhere)).bytes);
    const isRightToLeft = this.styles.isOn(style, RIGHT_TO_LEFT);
    return { style, modifiers, facts: readParagraph(modifiers, isRightToLeft, this.names.author) };
  }

  /** What the paragraph says about the row that it ends. */
  rowOf({ modifiers }: StoredParagraph): RowFormat {
    return getOrMake(this.#knownRows, modifiers, () => readRow(modifiers));
  }

  #withModifiers(stored: Uint8Array, more: Uint8Array | undefined): Uint8Array {
    if (!more?.length) return stored;
    const ofPiece = getOrMake(this.#joined, more, () => new Map());
    return getOrMake(ofPiece, stored, () => joinModifiers(stored, more));
  }

  countLetters(count: number): void {
    this.#lettersRead += Math.max(0, count);
    const limit = MOST_READINGS * this.text.letters.length;
    if (this.#lettersRead > limit) {
      throw new ParserLimitError("xml-context:bytes", limit, this.#lettersRead, "WordDocument");
    }
  }
}

const nothing = new Uint8Array(2);
