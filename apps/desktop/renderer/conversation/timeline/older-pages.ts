// Fetches older messages as the reader nears the first of them.

import { useCallback, useEffect, useRef, useState } from "react";

const LOAD_WITHIN = 6;
/** The messages of a page may come a little after the answer. */
const ARRIVAL_MS = 1000;

export type PageOutcome = "came" | "nothing" | "failed";

interface OlderPagesOptions {
  readonly firstId: string | undefined;
  readonly firstDrawn: number;
  readonly hasOlder: boolean;
  readonly onLoadOlder: () => Promise<boolean>;
}

export function useOlderPages({ firstId, firstDrawn, hasOlder, onLoadOlder }: OlderPagesOptions) {
  const [state, setState] = useState<"idle" | "loading" | "needsHand">("idle");
  const running = useRef<Promise<PageOutcome>>(undefined);
  const latest = useRef({ firstId, onLoadOlder });
  latest.current = { firstId, onLoadOlder };
  const onFirstChanged = useRef<() => void>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another first message is what is awaited
  useEffect(() => {
    onFirstChanged.current?.();
    setState((before) => (before === "needsHand" ? "idle" : before));
  }, [firstId]);

  /** A second call waits for the load that is under way. */
  const load = useCallback((): Promise<PageOutcome> => {
    const run = async (): Promise<PageOutcome> => {
      const { firstId: before, onLoadOlder: loadPage } = latest.current;
      setState("loading");
      let outcome: PageOutcome = "failed";
      if (await loadPage()) {
        if (latest.current.firstId === before)
          await new Promise<void>((resolve) => {
            onFirstChanged.current = resolve;
            setTimeout(resolve, ARRIVAL_MS);
          });
        outcome = latest.current.firstId === before ? "nothing" : "came";
      }
      running.current = undefined;
      setState(outcome === "came" ? "idle" : "needsHand");
      return outcome;
    };
    running.current ??= run();
    return running.current;
  }, []);

  const isWanted = hasOlder && state === "idle" && firstDrawn <= LOAD_WITHIN;
  useEffect(() => {
    if (isWanted) void load();
  }, [isWanted, load]);
  const isLoading = useCallback(() => running.current !== undefined, []);
  return { state, load, isLoading };
}
