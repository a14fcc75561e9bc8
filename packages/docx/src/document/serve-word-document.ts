// What every worker does that reads word-processing documents, whatever format they are
// stored in: it opens one file, hands it out in pieces, and its pictures by name.

import { readResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { everySign, prepareDocumentFont } from "@orvane/core/fonts/document-font";
import type { EmbeddedFont } from "@orvane/core/models/word-document";
import type { PullIdentity } from "@orvane/core/worker/pull-protocol";
import type { PullDriver } from "@orvane/core/worker/pull-session-host";
import { PullSessions } from "@orvane/core/worker/pull-sessions";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { ownBuffer, serveDocument } from "@orvane/core/worker/serve-document";

/** An opened document. Its pieces are UTF-8 JSON: the record without its body, then blocks. */
export interface WordArchive {
  open_document_cursor(operationId: number, generation: number): void;
  pull_document_chunk(
    counter: number,
    operationId: number,
    generation: number,
    credit: number,
  ): Uint8Array;
  document_chunk_done(): boolean;
  acknowledge_document_chunk(counter: number, operationId: number, generation: number): void;
  cancel_document_cursor(): void;
  close_document_session(): void;
  document_cursor_resource_usage?(): Uint8Array;
  extract_image(path: string): Uint8Array<ArrayBuffer>;
  /** East Asian characters that its text may have; without it a font keeps all of them. */
  written_signs?(): ReadonlySet<number>;
  /** The author left the changes visible, for print too. */
  revision_markup_in_print?(): boolean;
  has_revision_marks?(): boolean;
}

export interface WordFacts {
  readonly showsRevisions: boolean;
}

export type WordDocumentCalls = {
  parse(input: { readonly file: ArrayBuffer; readonly resourcePolicy: ResourcePolicy }): WordFacts;
  /** Begins a pull session; its chunks are the pieces of the document. */
  openDocument(): PullIdentity;
  /** A picture of the file. */
  extractPart(path: string): ArrayBuffer;
  /** Made ready for the page. */
  extractFont(font: Pick<EmbeddedFont, "partPath" | "fontKey">): ArrayBuffer;
};

interface OpenFile {
  readonly archive: WordArchive;
  readonly sessions: PullSessions;
}

export function serveWordDocument(
  open: (bytes: Uint8Array, limits: ResourcePolicy) => WordArchive,
): void {
  let file: OpenFile | undefined;
  const loaded = () => {
    if (!file) throw new Error("Document not loaded");
    return file;
  };

  serveDocument<WordDocumentCalls>(
    {
      parse({ file: bytes, resourcePolicy }) {
        const archive = open(new Uint8Array(bytes), resourcePolicy);
        file = { archive, sessions: new PullSessions(resourcePolicy.internalLimitScale) };
        const showsRevisions =
          archive.revision_markup_in_print?.() === true && archive.has_revision_marks?.() === true;
        return { showsRevisions };
      },
      openDocument() {
        const { archive, sessions } = loaded();
        return sessions.begin((identity) => {
          archive.open_document_cursor(identity.operationId, identity.generation);
          return pieceDriver(archive, identity);
        });
      },
      extractPart: (path) => ownBuffer(loaded().archive.extract_image(path)),
      extractFont({ partPath, fontKey }) {
        const { archive } = loaded();
        const stored = archive.extract_image(partPath);
        const signs = () => archive.written_signs?.() ?? everySign;
        return ownBuffer(prepareDocumentFont(stored, signs, fontKey));
      },
    },
    (command) => loaded().sessions.answer(command),
  );
}

function pieceDriver(archive: WordArchive, { operationId, generation }: PullIdentity): PullDriver {
  let counter = 0;
  return {
    pull(byteCredit) {
      const piece = archive.pull_document_chunk(counter, operationId, generation, byteCredit);
      return { payload: ownBuffer(piece), done: archive.document_chunk_done() };
    },
    acknowledge() {
      archive.acknowledge_document_chunk(counter, operationId, generation);
      counter += 1;
    },
    cancel: () => archive.cancel_document_cursor(),
    close: () => archive.close_document_session(),
    resourceUsage: () => {
      const usage = archive.document_cursor_resource_usage?.();
      return usage && readResourceUsage(usage);
    },
  };
}
