// A deck has one worker that reads it and one that paints it. This file is all that it takes to
// have them ready.

import { WorkerAhead } from "@orvane/core/worker/worker-ahead";

export const presentationWorker = new WorkerAhead(
  () => new Worker(new URL("./presentation.worker.ts", import.meta.url), { type: "module" }),
);

export const paintingWorker = new WorkerAhead(
  () => new Worker(new URL("../painter/painting.worker.ts", import.meta.url), { type: "module" }),
);
