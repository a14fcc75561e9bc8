// Older formats are told by the streams that a file has, and each is read by a worker of its
// own, which answers as that of the newer format does.

import type { DocumentFormat } from "@orvane/core/errors/resource-limit-record";
import type { ModelSource } from "@orvane/core/source/model-source";
import { WorkerAhead } from "@orvane/core/worker/worker-ahead";
import { CompoundFile } from "../compound/compound-file.ts";
import { type OlderFormat, olderFormatOf } from "../compound/older-format.ts";

export interface OlderSourceOptions {
  /** Longer files are refused before anything reads them. */
  readonly maxInputBytes?: number | undefined;
}

export function olderSource<Target extends DocumentFormat>(
  format: OlderFormat,
  target: Target,
  startWorker: () => Worker,
  { maxInputBytes }: OlderSourceOptions = {},
): ModelSource<Target> {
  const label = `legacy ${format.toUpperCase()} source`;
  if (maxInputBytes !== undefined && !(Number.isSafeInteger(maxInputBytes) && maxInputBytes > 0))
    throw new RangeError(`${label} maxInputBytes is invalid`);
  const workers = new WorkerAhead(startWorker);
  return {
    target,
    claim: (bytes) => {
      if (olderFormatOf(CompoundFile.open(bytes)) !== format) return false;
      if (maxInputBytes !== undefined && bytes.length > maxInputBytes)
        throw new RangeError(`${label} input exceeds the configured size limit`);
      return true;
    },
    startWorker: () => workers.take(),
    giveBack: (worker) => workers.giveBack(worker),
  };
}
