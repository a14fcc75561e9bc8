// Files that are no Office Open XML documents, but are shown by the same viewers. A
// model source recognises such a file by its bytes and starts the worker that reads it,
// which answers as the one of the viewer's own format does. The build settles which
// script that worker runs; no option ever names an address to load code from.

import type { DocumentFormat } from "../errors/resource-limit-record.ts";

export interface ModelSource<Format extends DocumentFormat = DocumentFormat> {
  /** The format whose viewers show these files. */
  readonly target: Format;
  /** A reader claims files of its own format. It may throw, to refuse the file altogether. */
  claim(bytes: Uint8Array): boolean;
  startWorker(): Worker;
  /** Takes one back that has forgotten its file, for the next. Without this it is ended. */
  giveBack?(worker: Worker): void;
}

/** The first that claims the file. */
export function selectModelSource<Format extends DocumentFormat>(
  sources: readonly (ModelSource<Format> | undefined)[],
  bytes: Uint8Array,
): ModelSource<Format> | undefined {
  return sources.find((source) => source?.claim(bytes));
}
