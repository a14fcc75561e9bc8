// Fetches older messages as the reader nears the first of them.

import { useCallback, useEffect, useRef, useState } from "react";

const LOAD_WITHIN = 6;

interface OlderPagesOptions {
  readonly firstId: string | undefined;
  readonly firstDrawn: number;
  readonly hasOlder: boolean;
  readonly onLoadOlder: () => Promise<boolean>;
}

export function useOlderPages({ firstId, firstDrawn, hasOlder, onLoadOlder }: OlderPagesOptions) {
  const [state, setState] = useState<"idle" | "loading" | "failed">("idle");
  /** What was first before the last page; the same again means that nothing came. */
  const [before, setBefore] = useState<{ readonly firstId: string | undefined }>();
  const running = useRef<Promise<boolean>>(undefined);
  const latest = useRef({ firstId, onLoadOlder });
  latest.current = { firstId, onLoadOlder };

  /** A second call waits for the load that is under way. */
  const load = useCallback((): Promise<boolean> => {
    running.current ??= (async () => {
      const { firstId: first, onLoadOlder: loadPage } = latest.current;
      setState("loading");
      const loaded = await loadPage();
      running.current = undefined;
      setState(loaded ? "idle" : "failed");
      if (loaded) setBefore({ firstId: first });
      return loaded;
    })();
    return running.current;
  }, []);

  const broughtNothing = before !== undefined && before.firstId === firstId;
  const isWanted = hasOlder && state === "idle" && !broughtNothing && firstDrawn <= LOAD_WITHIN;
  useEffect(() => {
    if (isWanted) void load();
  }, [isWanted, load]);
  const isLoading = useCallback(() => running.current !== undefined, []);
  return {
    state,
    load,
    isLoading,
    needsHand: state === "failed" || (state === "idle" && broughtNothing),
  };
}
