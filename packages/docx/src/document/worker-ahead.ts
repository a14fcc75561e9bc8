// Documents have a worker each. This file is all that it takes to have one ready.

import { WorkerAhead } from "@orvane/core/worker/worker-ahead";

export const documentWorker = new WorkerAhead(
  () => new Worker(new URL("./word-document.worker.ts", import.meta.url), { type: "module" }),
);
