// Long work on the page that shows the document: in short slices, so that its reader is
// answered in between.

import { pauses } from "@orvane/core/next-task";
import type { Steps } from "../flow/steps.ts";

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
