// Tells people who listen to the page of each message once it is complete. The list itself
// can't: its rows come and go while it scrolls.

import { useCallback, useEffect, useRef } from "react";
import { say } from "../../design/spoken.ts";
import type { MessageActions } from "./message-actions.ts";

/** Says what belongs to this conversation: in another one it would sound as if it were of that. */
export function useTelling(): (text: string) => void {
  const told = useRef<(() => void)[]>([]);
  useEffect(
    () => () => {
      for (const takeBack of told.current.splice(0)) takeBack();
    },
    [],
  );
  return useCallback((text) => void told.current.push(say(text)), []);
}

interface SpokenNewsOptions {
  readonly tell: (text: string) => void;
  readonly ids: readonly string[];
  /** Null for an answer that is still being written. */
  readonly actionsOf: (id: string) => MessageActions | null;
  /** What comes from before, or leads back from there, is no news. */
  readonly isPaging: () => boolean;
}

export function useSpokenNews({ tell, ids, actionsOf, isPaging }: SpokenNewsOptions): void {
  const known = useRef<ReadonlySet<string>>(new Set());
  useEffect(() => {
    const before = known.current;
    const isComplete = (id: string) => id !== ids.at(-1) || actionsOf(id) !== null;
    known.current = new Set(ids.filter(isComplete));
    // Whoever opens a conversation hears of what comes, not of all that was said.
    if (before.size === 0 || isPaging()) return;
    const added = ids.slice(ids.findLastIndex((id) => before.has(id)) + 1).filter(isComplete);
    for (const id of added) {
      const text = actionsOf(id)?.spoken?.();
      if (text) tell(text);
    }
  }, [tell, ids, actionsOf, isPaging]);
}
