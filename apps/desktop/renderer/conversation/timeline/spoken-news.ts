// Tells people who listen to the page of each message once it is complete. The list itself
// can't: its rows come and go while it scrolls.

import { useEffect, useRef } from "react";
import { say } from "../../design/spoken.ts";
import type { MessageActions } from "./message-actions.ts";

interface SpokenNewsOptions {
  readonly ids: readonly string[];
  /** Null for an answer that is still being written. */
  readonly actionsOf: (id: string) => MessageActions | null;
  /** What comes from before, or leads back from there, is no news. */
  readonly isPaging: () => boolean;
}

export function useSpokenNews({ ids, actionsOf, isPaging }: SpokenNewsOptions): void {
  const known = useRef<ReadonlySet<string>>(new Set());
  const told = useRef<(() => void)[]>([]);
  useEffect(() => {
    const before = known.current;
    const isComplete = (id: string) => id !== ids.at(-1) || actionsOf(id) !== null;
    known.current = new Set(ids.filter(isComplete));
    // Whoever opens a conversation hears of what comes, not of all that was said.
    if (before.size === 0 || isPaging()) return;
    const added = ids.slice(ids.findLastIndex((id) => before.has(id)) + 1).filter(isComplete);
    for (const id of added) {
      const text = actionsOf(id)?.spoken?.();
      if (text) told.current.push(say(text));
    }
  }, [ids, actionsOf, isPaging]);
  useEffect(
    () => () => {
      // In another conversation it would sound as if it had been said there.
      for (const takeBack of told.current.splice(0)) takeBack();
    },
    [],
  );
}
