// What every worker does that reads documents, whatever format they are stored in: it opens
// one file, hands it out in pieces as JSON, and its parts by their names.

import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { type DocumentFormat, noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { everySign, prepareDocumentFont } from "@orvane/core/fonts/document-font";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { ownBuffer, serveDocument } from "@orvane/core/worker/serve-document";
import { prepareCharts } from "../chart/late-charts.ts";
import { refuseOldest } from "../compound/oldest-formats.ts";
import { ParserLimitError } from "../package/parser-limits.ts";
import { codedFailure } from "./coded-failure.ts";
import type { DocumentSource } from "./document-source.ts";

export interface SentRecord {
  readonly record: string;
  readonly usage: ResourceUsage;
}

export interface StoredFont {
  readonly partPath: string;
  /** Only a font that its document hides has a key. */
  readonly fontKey?: string | undefined;
}

export type SourceCalls<Place, Limits> = {
  /** Answers with the source's frame. */
  open(input: { readonly file: ArrayBuffer; readonly limits: Limits }): Promise<SentRecord>;
  /** Asked before the first piece is. */
  prepareReading(from: Place): Promise<void> | undefined;
  /** The next piece, if there is one. Readings have numbers: one may rest while another goes on. */
  readOn(input: { readonly reading: number; readonly from: Place }): SentRecord | undefined;
  /** Made here: it takes some milliseconds for each megabyte. */
  readPart(part: { readonly path: string; readonly type: string }): Blob;
  /** Made ready for the page. */
  readFont(font: StoredFont): ArrayBuffer;
  /** Nothing is left of the file. Another may come. */
  close(): void;
};

/** Records repeat what a file says once, so a small one can make a document without end. */
const MOST_LETTERS = 1024 * 1024 * 1024;

export type OpenSource<Frame, Place, Piece, Limits> = (
  bytes: Uint8Array,
  limits: Limits,
) => DocumentSource<Frame, Place, Piece> | Promise<DocumentSource<Frame, Place, Piece>>;

export function serveSource<Frame, Place, Piece, Limits extends ResourcePolicy>(
  format: DocumentFormat,
  open: OpenSource<Frame, Place, Piece, Limits>,
): void {
  serveDocument(sourceCalls(format, open));
}

export function sourceCalls<Frame, Place, Piece, Limits extends ResourcePolicy>(
  format: DocumentFormat,
  open: OpenSource<Frame, Place, Piece, Limits>,
): SourceCalls<Place, Limits> {
  let source: DocumentSource<Frame, Place, Piece> | undefined;
  /** Nothing is left of those that have ended. */
  const readings = new Map<number, { readonly pieces: Iterator<Piece>; letters: number }>();
  let limit = MOST_LETTERS;
  const usage = () => source?.file.usage ?? noResourceUsage;
  const send = (record: Frame | Piece, reading = { letters: 0 }): SentRecord => {
    const text = JSON.stringify(record);
    reading.letters += text.length;
    const { letters } = reading;
    if (letters > limit) throw new ParserLimitError("xml-context:bytes", limit, letters);
    return { record: text, usage: usage() };
  };

  const coded = (failure: unknown, operation: string) =>
    codedFailure(failure, {
      format,
      operation,
      isOpening: operation === "open",
      usage: usage(),
    });

  /** Each operation is held against the file's limits by itself. */
  const read = <Result>(
    operation: string,
    run: (source: DocumentSource<Frame, Place, Piece>) => Result,
  ): Result => {
    try {
      if (!source) throw new Error("No document is open");
      source.file.beginOperation();
      return run(source);
    } catch (failure) {
      throw coded(failure, operation);
    }
  };

  return {
    async open({ file, limits }) {
      limit = MOST_LETTERS * limits.internalLimitScale;
      try {
        const bytes = new Uint8Array(file);
        refuseOldest(bytes);
        source = await open(bytes, limits);
        await prepareCharts(source.file);
        return send(source.readFrame());
      } catch (failure) {
        throw coded(failure, "open");
      }
    },
    prepareReading: (from) => read("read", (opened) => opened.prepareReading?.(from)),
    readOn: ({ reading: number, from }) =>
      read("read", (opened) => {
        const reading = readings.get(number) ?? {
          pieces: opened.readPieces(from)[Symbol.iterator](),
          letters: 0,
        };
        // It is over, too, when it fails. The page may have asked for more by then.
        readings.set(number, { pieces: [][Symbol.iterator](), letters: 0 });
        const { done, value } = reading.pieces.next();
        if (done) return undefined;
        const sent = send(value, reading);
        readings.set(number, reading);
        return sent;
      }),
    readPart: ({ path, type }) => read("part", ({ file }) => new Blob([file.read(path)], { type })),
    readFont: ({ partPath, fontKey }) =>
      read("font", (opened) => {
        const stored = opened.readFont?.(partPath) ?? opened.file.read(partPath);
        const signs = () => opened.writtenSigns?.() ?? everySign;
        return ownBuffer(prepareDocumentFont(stored, signs, fontKey));
      }),
    close() {
      source = undefined;
      readings.clear();
    },
  };
}
