// The text of one file, and the worker that reads it. Even to receive many megabytes at
// once would hold the page, so the text comes in pieces and stays in them.

import type { DelimitedTable } from "./delimited.ts";
import { type FoundPlaces, PIECE_LENGTH, type TextRequest } from "./text-requests.ts";
import type { TextRows } from "./text-rows.ts";

interface Waiting {
  readonly resolve: (answer: never) => void;
  readonly reject: (error: Error) => void;
}

/** Questions are answered in turn. */
export class TextReader {
  readonly #worker = new Worker(new URL("./text-reader.worker.ts", import.meta.url), {
    type: "module",
  });
  readonly #waiting: Waiting[] = [];
  readonly #pieces: string[] = [];
  #length = 0;

  constructor() {
    this.#worker.onmessage = ({ data }: MessageEvent) => {
      if (typeof data === "string") {
        this.#pieces.push(data);
        this.#length += data.length;
      } else this.#waiting.shift()?.resolve(data as never);
    };
    this.#worker.onerror = (event) => {
      event.preventDefault();
      const error = new Error(`A file of text could not be read: ${event.message}`);
      this.#waiting.shift()?.reject(error);
    };
  }

  get length(): number {
    return this.#length;
  }

  slice(start: number, end: number): string {
    const first = Math.floor(start / PIECE_LENGTH);
    const from = first * PIECE_LENGTH;
    const pieces = this.#pieces.slice(first, Math.ceil(end / PIECE_LENGTH));
    return pieces.join("").slice(start - from, Math.max(start, end) - from);
  }

  /** Put together by the browser when somebody reads it. */
  whole(): string {
    return this.#pieces.reduce((text, piece) => text + piece, "");
  }

  /** Reads a whole file, or its start, for somebody of this language. */
  decode(file: Blob, locale: string, isStart = false): Promise<void> {
    return this.#ask({ kind: "decode", file, locale, isStart });
  }

  rows(mostColumns: number): Promise<TextRows> {
    return this.#ask({ kind: "rows", mostColumns });
  }

  /** Undefined for what is no table, or too large for one. */
  table(delimiter: string): Promise<DelimitedTable | undefined> {
    return this.#ask({ kind: "table", delimiter });
  }

  /** By the rules of documents: capital letters, accents and kinds of blanks don't matter. */
  find(words: string): Promise<FoundPlaces> {
    return this.#ask({ kind: "find", words });
  }

  dispose(): void {
    this.#worker.terminate();
  }

  #ask<Answer>(request: TextRequest): Promise<Answer> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ resolve, reject });
      this.#worker.postMessage(request);
    });
  }
}
