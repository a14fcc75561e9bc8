// A .docx as its viewer reads it: everything but the body, and then the body's blocks.

import { everySign } from "@orvane/core/fonts/document-font";
import type { SignSet } from "@orvane/core/fonts/tables/lean-font";
import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { OfficeParts } from "../package/office-package.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { findWrittenSigns } from "../package/written-signs.ts";
import { isDamage } from "../source/coded-failure.ts";
import type { DocumentSource } from "../source/document-source.ts";
import { DocumentReader } from "./document.ts";
import { DocumentFile, holdsMergedParts } from "./document-file.ts";
import { readLongBody } from "./long-body.ts";

/**
 * One piece of the document holds so many paragraphs and rows, and the first has to be enough
 * for a page.
 */
const LINES = 60;
/** A longer table goes on in pieces of its own. */
const MOST_ROWS = 500;

export interface WordFrame {
  /** The body comes by itself, in pieces. */
  readonly document: DocModel;
  /** The author left the changes visible, for print too. */
  readonly showsRevisions?: boolean;
  /** There are tracked changes, shown or not. */
  readonly hasRevisions: boolean;
  /** Shapes or pictures, or notes with a line above them. */
  readonly hasDrawings: boolean;
}

export class DocxSource implements DocumentSource<WordFrame, void, DocumentPiece> {
  /** It holds the markup of the whole text, and goes when that is being read. */
  #reader: DocumentReader | undefined;
  #signs: SignSet | undefined;

  readonly file: OfficeParts;
  readonly #hasDrawings: boolean;

  /** `hasDrawings` as `prepareReaders` found it. */
  constructor(file: OfficeParts, hasDrawings = true) {
    this.file = file;
    this.#hasDrawings = hasDrawings;
    this.#reader = this.#open();
  }

  #open(): DocumentReader {
    return new DocumentReader(new DocumentFile(this.file, readLongBody));
  }

  readFrame(): WordFrame {
    this.#reader ??= this.#open();
    const document = this.#reader.readFrame();
    const { hasRevisions } = this.#reader;
    return { document, hasRevisions, hasDrawings: this.#hasDrawings };
  }

  *readPieces(): Generator<DocumentPiece> {
    const reader = this.#reader ?? this.#open();
    this.#reader = undefined;
    // Nobody knows yet how long merged parts are.
    const isFollowed = reader.isLong || holdsMergedParts(this.file);
    let body: Block[] = [];
    let lines = 0;
    let full: DocumentPiece | undefined;
    try {
      for (const block of reader.readBody()) {
        if (full) yield { ...full, isFollowed };
        full = undefined;
        if (block.type !== "table" || block.rows.length <= MOST_ROWS) {
          body.push(block);
          lines += block.type === "table" ? block.rows.length : 1;
          if (lines < LINES) continue;
          full = { body, openSection: reader.openSection };
        } else {
          const { rows } = block;
          body.push({ ...block, rows: rows.slice(0, MOST_ROWS) });
          yield { body, openSection: reader.openSection, isFollowed };
          for (let at = MOST_ROWS; at < rows.length; at += MOST_ROWS)
            yield { rows: rows.slice(at, at + MOST_ROWS), body: [] };
        }
        body = [];
        lines = 0;
      }
      if (full) yield full;
      if (body.length > 0) yield { body };
    } catch (failure) {
      // What is left of a text that breaks off must not look like its end.
      throw isDamage(failure) ? new NotOoxmlError(failure.message) : failure;
    }
  }

  writtenSigns(): SignSet {
    this.#signs ??= holdsMergedParts(this.file) ? everySign : findWrittenSigns(this.file);
    return this.#signs;
  }
}
