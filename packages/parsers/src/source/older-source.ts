// Older formats are told by the streams that a file has, and each is read by a worker of its
// own, which answers as that of the newer format does.

import type { DocumentFormat } from "@orvane/core/errors/resource-limit-record";
import type { ModelSource } from "@orvane/core/source/model-source";
import { WorkerAhead } from "@orvane/core/worker/worker-ahead";
import { CompoundFile } from "../compound/compound-file.ts";
import { type OlderFormat, olderFormatOf } from "../compound/older-format.ts";

export function olderSource<Target extends DocumentFormat>(
  format: OlderFormat,
  target: Target,
  startWorker: () => Worker,
): ModelSource<Target> {
  const workers = new WorkerAhead(startWorker);
  return {
    target,
    claim: (bytes) => olderFormatOf(CompoundFile.open(bytes)) === format,
    startWorker: () => workers.take(),
    giveBack: (worker) => workers.giveBack(worker),
  };
}
