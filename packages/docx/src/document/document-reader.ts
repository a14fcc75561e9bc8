// A document's file, open in a worker.

import { DocumentBody, type DocumentPiece } from "@orvane/core/models/document-pieces";
import type { DocModel, EmbeddedFont } from "@orvane/core/models/word-document";
import { DocumentWorker, type DocumentWorkerOptions } from "@orvane/core/worker/document-worker";
import { largestByteCredit } from "@orvane/core/worker/pull-protocol";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { readRecord } from "@orvane/core/worker/serve-document";
import type { WordDocumentCalls, WordFacts } from "./serve-word-document.ts";

/**
 * `read` comes first: the worker keeps the parsed file, and parts and fonts are then asked for by
 * path alone or with their key. After `close` the worker is gone, and the reader with it.
 */
export class DocumentReader {
  readonly #worker: DocumentWorker<WordDocumentCalls>;
  readonly #resourcePolicy: ResourcePolicy;

  constructor(worker: Worker, resourcePolicy: ResourcePolicy, options: DocumentWorkerOptions) {
    this.#worker = new DocumentWorker(worker, options);
    this.#resourcePolicy = resourcePolicy;
  }

  /** Takes the file's bytes. */
  async read(file: ArrayBuffer): Promise<{ document: DocModel; facts: WordFacts }> {
    const resourcePolicy = this.#resourcePolicy;
    const facts = await this.#worker.call("parse", { file, resourcePolicy });
    // Opened only after parsing has finished; its session is what the pieces are pulled from.
    const session = await this.#worker.call("openDocument", undefined);
    const credit = largestByteCredit(resourcePolicy.internalLimitScale);
    let frame: DocModel | undefined;
    const body = new DocumentBody();
    for await (const piece of this.#worker.pull(session, credit)) {
      const record = readRecord<DocModel & DocumentPiece>(piece);
      // The first piece supplies everything but the body. Of three pieces, the first is both frame
      // and body, and the other two only add blocks.
      frame ??= record;
      body.add(record);
    }
    // Not one piece has come, so there is no frame to put a body into.
    if (!frame) throw new Error("The document is empty");
    return { document: { ...frame, body: body.blocks }, facts };
  }

  extractPart(path: string): Promise<ArrayBuffer> {
    return this.#worker.call("extractPart", path);
  }

  extractFont({ partPath, fontKey }: EmbeddedFont): Promise<ArrayBuffer> {
    return this.#worker.call("extractFont", { partPath, fontKey });
  }

  close(): void {
    this.#worker.stop(new Error("The document is closed"));
  }
}
