// A .doc as its viewer reads it, which is as it reads a newer document.

import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import { CompoundFile } from "../compound/compound-file.ts";
import { DocxSource, type WordFrame } from "../docx/docx-source.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import type { DocumentSource } from "../source/document-source.ts";
import { DocParts } from "./doc-parts.ts";

/**
 * One DocParts stands behind both fields: the reader for newer documents takes its parts from it,
 * and the frame takes its revision setting from it. Bytes that do not open as a compound file end
 * in NotOoxmlError before either field is set.
 */
export class DocSource implements DocumentSource<WordFrame, void, DocumentPiece> {
  readonly file: DocParts;
  readonly #text: DocxSource;

  constructor(bytes: Uint8Array, limits: { readonly internalLimitScale: number }) {
    const file = CompoundFile.open(bytes);
    if (!file) throw new NotOoxmlError("The file holds no text document");
    this.file = new DocParts(file, limits.internalLimitScale);
    this.#text = new DocxSource(this.file);
  }

  readFrame(): WordFrame {
    // The later key wins, so what the file says about revisions replaces whatever the newer
    // reader's frame states.
    return { ...this.#text.readFrame(), showsRevisions: this.file.showsRevisions };
  }

  readPieces(): Iterable<DocumentPiece> {
    return this.#text.readPieces();
  }
}
