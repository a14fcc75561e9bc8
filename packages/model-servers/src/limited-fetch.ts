// Every answer of a server has a size, a longest time, and a silence after which it ends.
// Redirects are not followed: they could carry the key to another host.

import { ModelTrouble } from "./talk.ts";

/** Large models on small computers take minutes to read what they are told. */
const SILENCE_MS = 280_000;
const LONGEST_MS = 30 * 60_000;
const LINE_FEED = 10;

export interface AnswerLimits {
  readonly bytes: number;
  /** Whoever reads a stream puts each line together from its pieces, which takes its time. */
  readonly lineBytes?: number;
}

export function limitedFetch(
  { bytes: mostBytes, lineBytes: mostLineBytes = mostBytes }: AnswerLimits,
  silenceMs = SILENCE_MS,
): typeof fetch {
  return async (address, init) => {
    const silence = new AbortController();
    const trouble = new ModelTrouble("model_silent", "The server has not answered for a while");
    const begun = Date.now();
    const timer = setTimeout(() => silence.abort(trouble), silenceMs).unref();
    const signal = AbortSignal.any([silence.signal, ...(init?.signal ? [init.signal] : [])]);
    try {
      const answer = await fetch(address, { ...init, signal, redirect: "error" });
      let size = 0;
      let line = 0;
      const counted = answer.body?.pipeThrough(
        new TransformStream<Uint8Array, Uint8Array>({
          transform(chunk, controller) {
            timer.refresh();
            if (Date.now() - begun > LONGEST_MS)
              throw new ModelTrouble("model_endless", "The answer did not come to an end");
            size += chunk.length;
            const end = chunk.lastIndexOf(LINE_FEED);
            line = end < 0 ? line + chunk.length : chunk.length - end;
            if (size > mostBytes || line > mostLineBytes)
              throw new ModelTrouble(
                "model_failed",
                "The server sends more than an answer can hold",
              );
            controller.enqueue(chunk);
          },
          flush: () => clearTimeout(timer),
        }),
        // Once nobody holds the response itself, its own stream hears of no end.
        { signal },
      );
      if (!counted) clearTimeout(timer);
      const { status, statusText, headers } = answer;
      return new Response(counted ?? null, { status, statusText, headers });
    } catch (error) {
      clearTimeout(timer);
      throw silence.signal.aborted ? silence.signal.reason : error;
    }
  };
}
