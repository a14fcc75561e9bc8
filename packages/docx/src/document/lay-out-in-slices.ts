// Runs a document's layout in short slices, so that the page it happens on can answer its
// reader in between.

import type { DocumentLayout, LaidOutPage } from "../layout/laid-out-page.ts";

const sliceMs = 12;

/**
 * Tells of the first page at once and then each time that there are twice as many. Ends
 * without a layout when it is no longer wanted.
 */
export async function layOutInSlices(
  walk: Generator<LaidOutPage, DocumentLayout>,
  isWanted: () => boolean,
  onPages: (pages: readonly LaidOutPage[]) => void,
): Promise<DocumentLayout | undefined> {
  const pages: LaidOutPage[] = [];
  let announceAt = 1;
  let sliceEnd = performance.now() + sliceMs;
  while (isWanted()) {
    const step = walk.next();
    if (step.done) return step.value;
    // A later pass repeats pages that are shown already.
    if (step.value.pageIndex === pages.length) pages.push(step.value);
    if (pages.length === announceAt) {
      announceAt *= 2;
      onPages([...pages]);
    }
    if (performance.now() < sliceEnd) continue;
    await nextTask();
    sliceEnd = performance.now() + sliceMs;
  }
  return undefined;
}

/** Input and painting go first; timers would be slowed down. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}
