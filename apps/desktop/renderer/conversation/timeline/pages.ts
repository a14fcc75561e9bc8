// Fetches more messages as the reader nears the first or the last that there is.

import { useCallback, useEffect, useRef, useState } from "react";

/** The reader has come near: so many rows are left. */
export const LOAD_WITHIN = 6;
/** The messages of a page may come a little after the answer. */
const ARRIVAL_MS = 1000;

export type PageOutcome = "came" | "nothing" | "failed";

interface PagesOptions {
  /** The message at which the others are missing. */
  readonly edgeId: string | undefined;
  readonly isNear: boolean;
  readonly hasMore: boolean;
  readonly onLoad: (around: string | undefined) => Promise<boolean>;
}

export function usePages({ edgeId, isNear, hasMore, onLoad }: PagesOptions) {
  const [state, setState] = useState<"idle" | "loading" | "needsHand">("idle");
  const running = useRef<Promise<PageOutcome>>(undefined);
  const latest = useRef({ edgeId, onLoad });
  latest.current = { edgeId, onLoad };
  const onEdgeChanged = useRef<() => void>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another message at the edge is what is awaited
  useEffect(() => {
    onEdgeChanged.current?.();
    setState((before) => (before === "needsHand" ? "idle" : before));
  }, [edgeId]);

  /**
   * Fetches the next page, or the one around a message. A second call waits for the load that
   * is under way.
   */
  const load = useCallback((messageId?: string): Promise<PageOutcome> => {
    const run = async (): Promise<PageOutcome> => {
      const { edgeId: before, onLoad: loadPage } = latest.current;
      setState("loading");
      let outcome: PageOutcome = "failed";
      if (await loadPage(messageId ?? before)) {
        if (latest.current.edgeId === before)
          await new Promise<void>((resolve) => {
            onEdgeChanged.current = resolve;
            setTimeout(resolve, ARRIVAL_MS);
          });
        outcome = latest.current.edgeId === before ? "nothing" : "came";
      }
      running.current = undefined;
      setState(outcome === "came" ? "idle" : "needsHand");
      return outcome;
    };
    running.current ??= run();
    return running.current;
  }, []);

  const isWanted = hasMore && state === "idle" && isNear;
  useEffect(() => {
    if (isWanted) void load();
  }, [isWanted, load]);
  const isLoading = useCallback(() => running.current !== undefined, []);
  return { state, load, isLoading };
}
