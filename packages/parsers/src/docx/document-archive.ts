// An opened .docx as the parse worker drives it. The document leaves in pieces of UTF-8
// JSON: first everything but its body, then the body's blocks. A piece that does not fit
// into the credit of its pull is kept and comes again with the next one.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import type { Block } from "@orvane/core/models/word-document";
import {
  callArchive,
  encodeRecord,
  insufficientCredit,
  isDamage,
} from "../package/archive-call.ts";
import { OfficePackage } from "../package/office-package.ts";
import {
  type ArchiveLimits,
  NotOoxmlError,
  ParserLimitError,
  packageLimits,
} from "../package/parser-limits.ts";
import { findWrittenSigns } from "../package/written-signs.ts";
import { DocumentReader } from "./document.ts";
import { DocumentFile } from "./document-file.ts";
import { writeMarkdown } from "./markdown.ts";

/** Blocks are gathered up to this size; a larger one goes alone. */
const pieceSize = 1024 * 1024;

/** A long table goes on in pieces of its own. */
const pieceRows = 500;

/** Sections repeat their headers, so a small file can make a document without end. */
const largestDocument = 1024 * 1024 * 1024;

interface Cursor {
  readonly pieces: Iterator<Uint8Array<ArrayBuffer>, undefined>;
  /** Pulled from the pieces, but not taken yet. */
  waiting: Uint8Array<ArrayBuffer> | undefined;
  isDone: boolean;
}

export class DocumentArchive {
  private document: DocumentFile | undefined;
  private cursor: Cursor | undefined;
  private signs: ReadonlySet<number> | undefined;
  private readonly largestDocument: number;

  constructor(bytes: Uint8Array, ...limits: ArchiveLimits) {
    const policy = packageLimits(limits);
    this.largestDocument = largestDocument * policy.internalLimitScale;
    this.document = this.call("open", () => {
      const file = new OfficePackage(bytes, policy);
      return new DocumentFile(file);
    });
  }

  open_document_cursor(_operationId: number, _generation: number): void {
    const document = this.opened();
    document.file.beginOperation();
    this.cursor = { pieces: this.readPieces(document), waiting: undefined, isDone: false };
  }

  pull_document_chunk(
    _counter: number,
    _operationId: number,
    _generation: number,
    credit: number,
  ): Uint8Array<ArrayBuffer> {
    const { cursor } = this;
    if (!cursor || cursor.isDone) throw new Error("No document is being read");
    return this.call("document", () => {
      const piece = cursor.waiting ?? this.readPiece(cursor);
      cursor.waiting = piece;
      if (!piece) throw new Error("The document has no further piece");
      if (piece.length > credit) throw insufficientCredit(piece.length, credit);
      cursor.waiting = this.readPiece(cursor);
      cursor.isDone = cursor.waiting === undefined;
      return piece;
    });
  }

  /** A document that fails half-way is over: what is left of it must not look like its end. */
  private readPiece({ pieces }: Cursor): Uint8Array<ArrayBuffer> | undefined {
    try {
      return pieces.next().value;
    } catch (failure) {
      this.cursor = undefined;
      throw isDamage(failure) ? new NotOoxmlError(failure.message) : failure;
    }
  }

  /** Whether the piece that was pulled last is the document's last one. */
  document_chunk_done(): boolean {
    return this.cursor?.isDone ?? false;
  }

  acknowledge_document_chunk(_counter: number, _operationId: number, _generation: number): void {}

  cancel_document_cursor(): void {
    this.cursor = undefined;
  }

  close_document_session(): void {
    this.cursor = undefined;
  }

  assert_healthy(): void {
    this.opened();
  }

  extract_image(path: string): Uint8Array<ArrayBuffer> {
    const { file } = this.opened();
    file.beginOperation();
    return this.call("image", () => file.read(path));
  }

  /** East Asian characters that its text may have. */
  written_signs(): ReadonlySet<number> {
    const { file } = this.opened();
    file.beginOperation();
    this.signs ??= this.call("font", () => findWrittenSigns(file));
    return this.signs;
  }

  document_cursor_resource_usage(): Uint8Array<ArrayBuffer> {
    return this.resource_usage();
  }

  resource_usage(): Uint8Array<ArrayBuffer> {
    return encodeRecord(this.opened().file.usage);
  }

  to_markdown(): string {
    const document = this.opened();
    document.file.beginOperation();
    return this.call("markdown", () => {
      const reader = new DocumentReader(document);
      return writeMarkdown(reader.readFrame(), reader.readBody());
    });
  }

  free(): void {
    this.document = undefined;
    this.cursor = undefined;
  }

  private *readPieces(document: DocumentFile): Generator<Uint8Array<ArrayBuffer>, undefined> {
    const reader = new DocumentReader(document);
    yield encodeRecord(reader.readFrame());
    let sent = 0;
    let blocks: string[] = [];
    let size = 0;
    const take = () => {
      const piece = new TextEncoder().encode(`{"body":[${blocks.join(",")}]}`);
      blocks = [];
      size = 0;
      return piece;
    };
    const write = (record: Block | DocumentPiece): string => {
      const text = JSON.stringify(record);
      sent += text.length;
      if (sent <= this.largestDocument) return text;
      throw new ParserLimitError("xml-context:bytes", this.largestDocument, sent);
    };
    for (const block of reader.readBody()) {
      const rows = block.type === "table" ? block.rows : [];
      const isLong = rows.length > pieceRows;
      const text = write(isLong ? { ...block, rows: rows.slice(0, pieceRows) } : block);
      if (size > 0 && size + text.length > pieceSize) yield take();
      blocks.push(text);
      size += text.length;
      if (!isLong) continue;
      yield take();
      for (let at = pieceRows; at < rows.length; at += pieceRows)
        yield new TextEncoder().encode(write({ rows: rows.slice(at, at + pieceRows), body: [] }));
    }
    if (size > 0) yield take();
    return undefined;
  }

  private opened(): DocumentFile {
    if (!this.document) throw new Error("The document is closed");
    return this.document;
  }

  private call<Result>(operation: string, run: () => Result): Result {
    const usage = () => this.document?.file.usage ?? noResourceUsage;
    return callArchive({ format: "docx", operation, isOpening: operation === "open", usage }, run);
  }
}
