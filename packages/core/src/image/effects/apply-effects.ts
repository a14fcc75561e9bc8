// Decides where effects are applied. Small pictures are done at once; what would be
// felt on the page's thread goes to a worker, which lives while it has something to do.

import { decodeWorkerError } from "../../errors/worker-error-decoder.ts";
import { bitmapsOf, type EffectJob, restoreFrame, runEffectJob } from "./effect-job.ts";
import type { EffectAnswer } from "./effects.worker.ts";

/** Some ten milliseconds, most of them to read and write the pixels. */
const mostWorkOnPage = 2 ** 18;

/** `work` is what was planned. The job's bitmaps are used up. */
export function applyEffects(job: EffectJob, work: number): Promise<ImageBitmap> {
  return work > mostWorkOnPage ? applyInWorker(job) : runEffectJob(job);
}

let worker: Worker | undefined;
const waiting: PromiseWithResolvers<ImageBitmap>[] = [];

function applyInWorker(job: EffectJob): Promise<ImageBitmap> {
  worker ??= startWorker();
  worker.postMessage(job, bitmapsOf(job));
  const answer = Promise.withResolvers<ImageBitmap>();
  waiting.push(answer);
  return answer.promise;
}

function startWorker(): Worker {
  const started = new Worker(new URL("./effects.worker.ts", import.meta.url), { type: "module" });
  started.onmessage = ({ data }: MessageEvent<EffectAnswer>) => {
    const answer = waiting.shift();
    if ("failure" in data) answer?.reject(decodeWorkerError(data.failure));
    else answer?.resolve(restoreFrame(data));
    if (waiting.length === 0) stopWorker();
  };
  started.onerror = ({ message }) => {
    for (const answer of waiting.splice(0)) answer.reject(new Error(message));
    stopWorker();
  };
  return started;
}

function stopWorker(): void {
  worker?.terminate();
  worker = undefined;
}
