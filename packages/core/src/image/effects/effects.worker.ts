// Applies the effects of large pictures, one picture after the other: each may take as
// much memory as is allowed.

import { normalizeWorkerError, type WorkerErrorPayload } from "../../errors/worker-error-record.ts";
import { type EffectJob, type FramedBitmap, runEffectJob, withFrame } from "./effect-job.ts";

/** Answers come in the order of the jobs. */
export type EffectAnswer = FramedBitmap | { readonly failure: WorkerErrorPayload };

let last = Promise.resolve();

addEventListener("message", ({ data }: MessageEvent<EffectJob>) => {
  last = last.then(() => answer(data));
});

async function answer(job: EffectJob): Promise<void> {
  try {
    const result = withFrame(await runEffectJob(job));
    postMessage(result satisfies EffectAnswer, { transfer: [result.bitmap] });
  } catch (error) {
    postMessage({ failure: normalizeWorkerError(error) } satisfies EffectAnswer);
  }
}
