// Workbooks have a worker each. This file is all that it takes to have one ready.

import { WorkerAhead } from "@orvane/core/worker/worker-ahead";

export const workbookWorker = new WorkerAhead(
  () => new Worker(new URL("./workbook.worker.ts", import.meta.url), { type: "module" }),
);
