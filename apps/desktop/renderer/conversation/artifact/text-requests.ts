// What a page asks of the worker that reads a file of text.

import type { DelimitedTable } from "./delimited.ts";
import type { TextRows } from "./text-rows.ts";

export const PIECE_LENGTH = 1024 * 1024;

export type TextRequest =
  | {
      readonly kind: "decode";
      readonly file: Blob;
      readonly locale: string;
      readonly isStart: boolean;
    }
  | { readonly kind: "rows"; readonly mostColumns: number }
  | { readonly kind: "table"; readonly delimiter: string }
  | { readonly kind: "find"; readonly words: string };

/** Where something stands in a text, in its order. */
export interface FoundPlaces {
  readonly starts: Uint32Array<ArrayBuffer>;
  readonly ends: Uint32Array<ArrayBuffer>;
}

export type TextAnswer = TextRows | DelimitedTable | FoundPlaces | undefined;
