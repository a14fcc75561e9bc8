// Long work on the page that shows the document: in short slices, so that its reader is
// answered in between.

import { nextTask } from "@orvane/core/next-task";
import type { Steps } from "../flow/steps.ts";

const sliceMs = 12;

/** To be asked after each step; undefined as long as the slice lasts. */
export function pauses(): () => Promise<void> | undefined {
  let endsAt = performance.now() + sliceMs;
  return () => {
    if (performance.now() < endsAt) return undefined;
    return nextTask().then(() => {
      endsAt = performance.now() + sliceMs;
    });
  };
}

export async function inSlices<Result>(
  steps: Steps<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  const pause = pauses();
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
    const rest = pause();
    if (rest) await rest;
    signal?.throwIfAborted();
  }
}
