/** One for all, since a channel takes longer to open than its message takes to come. */
let channel: MessageChannel | undefined;
const waiting: (() => void)[] = [];

/** Lets input and painting go first; timers would be slowed down. */
export function nextTask(): Promise<void> {
  channel ??= openChannel();
  const { port2 } = channel;
  return new Promise((resolve) => {
    waiting.push(resolve);
    port2.postMessage(undefined);
  });
}

function openChannel(): MessageChannel {
  const opened = new MessageChannel();
  opened.port1.onmessage = () => waiting.shift()?.();
  return opened;
}

const USUAL_SLICE_MS = 12;

/**
 * Long work takes this to go on in short slices. It is asked after each step, and the
 * answer is undefined as long as the slice lasts.
 */
export function pauses(sliceMs = USUAL_SLICE_MS): () => Promise<void> | undefined {
  let endsAt = performance.now() + sliceMs;
  return () => {
    if (performance.now() < endsAt) return undefined;
    return nextTask().then(() => {
      endsAt = performance.now() + sliceMs;
    });
  };
}

/** Takes all steps at once, while everything else waits. */
export function allSteps<Result>(steps: Generator<void, Result>): Result {
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

/** Takes them in short slices. Undefined if nobody wants the result any more. */
export async function takeSteps<Result>(
  steps: Generator<void, Result>,
  isWanted: () => boolean,
): Promise<Result | undefined> {
  const pause = pauses();
  while (isWanted()) {
    const { done, value } = steps.next();
    if (done) return value;
    const rest = pause();
    if (rest) await rest;
  }
  return undefined;
}
