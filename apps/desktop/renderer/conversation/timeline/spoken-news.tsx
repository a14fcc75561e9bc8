// Tells people who listen to the page of each message once it is complete. The list itself
// can't: its rows come and go while it scrolls.

import { useEffect, useRef, useState } from "react";
import type { MessageActions } from "./message-actions.ts";

interface SpokenNewsProps {
  readonly ids: readonly string[];
  /** Null for an answer that is still being written. */
  readonly actionsOf: (id: string) => MessageActions | null;
  /** What comes from before, or leads back from there, is no news. */
  readonly isPaging: () => boolean;
}

export function SpokenNews({ ids, actionsOf, isPaging }: SpokenNewsProps) {
  const known = useRef<ReadonlySet<string>>(new Set());
  const [news, setNews] = useState<readonly (readonly [id: string, text: string])[]>([]);
  useEffect(() => {
    const before = known.current;
    const isComplete = (id: string) => id !== ids.at(-1) || actionsOf(id) !== null;
    known.current = new Set(ids.filter(isComplete));
    // Whoever opens a conversation hears of what comes, not of all that was said.
    if (before.size === 0 || isPaging()) return;
    const added = ids.slice(ids.findLastIndex((id) => before.has(id)) + 1).filter(isComplete);
    const spoken = added.flatMap((id) => {
      const text = actionsOf(id)?.spoken;
      return text ? [[id, text] as const] : [];
    });
    if (spoken.length > 0) setNews(spoken);
  }, [ids, actionsOf, isPaging]);
  return (
    <div role="status" className="sr-only">
      {news.map(([id, text]) => (
        <p key={id}>{text}</p>
      ))}
    </div>
  );
}
