import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import type { OfficeParts } from "../package/office-package.ts";
import type { DocumentSource } from "../source/document-source.ts";
import type { WordFrame } from "./docx-source.ts";
import { defaultGeometry } from "./sections.ts";

/** Stands for a document that is damaged as a whole. */
export function unreadableDocument(
  file: OfficeParts,
  parseError: string,
): DocumentSource<WordFrame, void, DocumentPiece> {
  return {
    file,
    readFrame: () => ({
      document: { body: [], section: defaultGeometry, parseError },
      hasRevisions: false,
      hasDrawings: false,
    }),
    readPieces: () => [],
  };
}
