// What a program for documents is given to do, and what it answers.

import type { TextDocument } from "./documents/document.ts";
import type { DocumentKind } from "./reading/file-words.ts";
import type { AskedSheet } from "./sheets/asked-sheet.ts";
import type { AskedSlides } from "./slides/asked-slides.ts";
import type { WrittenFile } from "./written-file.ts";

export type WritingTask =
  | { readonly kind: "document"; readonly asked: TextDocument }
  | { readonly kind: "sheet"; readonly asked: AskedSheet }
  | { readonly kind: "slides"; readonly asked: AskedSlides };

export interface ReadingTask {
  readonly kind: "read";
  readonly document: DocumentKind;
  readonly bytes: Uint8Array;
  readonly mostCharacters: number;
}

interface PictureTask {
  readonly kind: "picture";
  readonly bytes: Uint8Array;
}

export type OfficeTask = WritingTask | ReadingTask | PictureTask;

/** What whoever sent a file can do about it depends on this. */
export type FailureCause = "protected" | "tooOld" | "other";

/** Texts come in pieces. */
export interface OfficeAnswer {
  readonly text?: string;
  readonly file?: WrittenFile;
  readonly picture?: Uint8Array;
  readonly failure?: { readonly cause: FailureCause; readonly message: string };
}
