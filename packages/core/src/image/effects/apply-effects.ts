// Decides where pictures are reduced, and effects applied. Small ones are done at once; what
// would be felt on the page's thread goes to a worker, which stays for a while in case more
// pictures follow.

import { decodeWorkerError } from "../../errors/worker-error-decoder.ts";
import { inTurn } from "../decoding-turns.ts";
import type { Size } from "../image-limits.ts";
import {
  bitmapsOf,
  type EffectJob,
  type EffectSource,
  restoreFrame,
  runEffectJob,
} from "./effect-job.ts";
import type { EffectAnswer } from "./effects.worker.ts";

/** Some ten milliseconds, most of them to read and write the pixels. */
const MOST_WORK_ON_PAGE = 2 ** 18;

/** `work` is what was planned. The job's bitmaps are used up. */
export function applyEffects(job: EffectJob, work: number): Promise<ImageBitmap> {
  return work > MOST_WORK_ON_PAGE && isOnPage() ? applyInWorker(job) : applyHere(job);
}

/** A picture of a million pixels takes a few milliseconds. */
const MOST_PIXELS_ON_PAGE = 2 ** 20;

/** Browsers decode pictures beside the page's thread, but reduce them on it. */
export function reducePicture(source: EffectSource, size: Size): Promise<ImageBitmap> {
  const job = { source, size, fills: new Map(), target: {} };
  const isFelt = size.width < source.width && source.width * source.height > MOST_PIXELS_ON_PAGE;
  return isFelt && isOnPage() ? applyInWorker(job) : applyHere(job);
}

function applyHere(job: EffectJob): Promise<ImageBitmap> {
  const { width, height } = job.source;
  return inTurn(width * height, () => runEffectJob(job));
}

/** Nobody feels what a worker does; the application's pages serve it no worker of its own. */
function isOnPage(): boolean {
  return typeof document === "object";
}

const REST_MS = 5000;
let rest: ReturnType<typeof setTimeout> | undefined;
let worker: Worker | undefined;
const waiting: PromiseWithResolvers<ImageBitmap>[] = [];

function applyInWorker(job: EffectJob): Promise<ImageBitmap> {
  clearTimeout(rest);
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
    if (waiting.length === 0) rest = setTimeout(stopWorker, REST_MS);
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
