// Tells people who listen to the page of each message once it is complete. The list itself
// can't: its rows come and go while it scrolls.

import { useCallback, useEffect, useRef } from "react";
import { type SpokenText, say } from "../../design/spoken.ts";
import type { MessageActions } from "./message-actions.ts";

/** Says what belongs to this conversation: in another one it would sound as if it were of that. */
export function useTelling(): (text: SpokenText) => void {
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
  readonly tell: (text: SpokenText) => void;
  readonly ids: readonly string[];
  /** Null for an answer that is still being written. */
  readonly actionsOf: (id: string) => MessageActions | null;
  /** What comes from before, or leads back from there, is no news. */
  readonly isPaging: () => boolean;
}

export function useSpokenNews({ tell, ids, actionsOf, isPaging }: SpokenNewsOptions): void {
  const known = useRef<readonly string[]>([]);
  useEffect(() => {
    const before = known.current;
    const last = ids.at(-1);
    known.current = last === undefined || actionsOf(last) ? ids : ids.slice(0, -1);
    // Whoever opens a conversation hears of what comes, not of all that was said.
    if (before.length === 0 || isPaging()) return;
    const heard = new Set(before);
    const added = known.current.slice(known.current.findLastIndex((id) => heard.has(id)) + 1);
    for (const id of added) tell(() => actionsOf(id)?.spoken?.() ?? "");
  }, [tell, ids, actionsOf, isPaging]);
}
