// Brings a message into view that a search, a link or a quote names.

import { useEffect, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import type { MessageTarget } from "../../data/store/workbench.ts";
import type { PageOutcome } from "./pages.ts";
import type { ScrollKeeper } from "./scroll-keeper.ts";

const MARKED_MS = 2500;

/** Each request is followed once, even when the list is made anew. */
const handled = new WeakSet<MessageTarget>();

export const isAwaited = (target: MessageTarget | null) => target !== null && !handled.has(target);

interface JumpOptions {
  readonly keeper: ScrollKeeper;
  readonly target: MessageTarget | null;
  readonly ids: readonly string[];
  /** The messages that show aren't all. */
  readonly hasMore: boolean;
  readonly load: (around: string) => Promise<PageOutcome>;
  readonly onArrive: (messageId: string) => void;
}

/** What it answers takes the mark away before its time. */
function markRow(keeper: ScrollKeeper, { messageId, words }: MessageTarget): () => void {
  const row = keeper.rowOf(messageId);
  if (row) row.dataset.jumped = "";
  const fold = row?.querySelector<HTMLElement>("[data-fold-expand]");
  if (fold && words) {
    // What was looked for may stand in the part that is folded away.
    fold.click();
    keeper.toMessage(messageId, words);
  }
  const unmark = () => {
    clearTimeout(timer);
    delete row?.dataset.jumped;
  };
  const timer = setTimeout(() => {
    unmark();
    keeper.leaveMessage(messageId);
  }, MARKED_MS);
  return unmark;
}

/**
 * The reader stays where they are until the message is there. The answer tells whether it
 * is still being fetched: in a long conversation that takes a while.
 */
export function useJump({ keeper, target, ids, hasMore, load, onArrive }: JumpOptions): boolean {
  const isLoading = useRef(false);
  const [isOnTheWay, setIsOnTheWay] = useState(false);
  const unmark = useRef<() => void>(undefined);
  useEffect(() => () => unmark.current?.(), []);
  const follow = useLatest(() => {
    if (!target || handled.has(target)) return;
    const { messageId, words } = target;
    if (ids.includes(messageId) || keeper.rowOf(messageId)) {
      handled.add(target);
      setIsOnTheWay(false);
      // The end of the last mark would take the words of this one along.
      unmark.current?.();
      keeper.toMessage(messageId, words);
      onArrive(messageId);
      // The row is drawn by then.
      requestAnimationFrame(() => {
        unmark.current?.();
        unmark.current = markRow(keeper, target);
      });
    } else if (isLoading.current) {
      return;
    } else if (hasMore) {
      isLoading.current = true;
      setIsOnTheWay(true);
      void load(messageId).then((outcome) => {
        isLoading.current = false;
        if (outcome === "failed") handled.add(target);
        if (outcome === "came") follow();
        else setIsOnTheWay(false);
      });
    } else if (ids.length > 0) {
      handled.add(target);
      setIsOnTheWay(false);
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a request may wait for
  useEffect(follow, [target, ids[0], ids.at(-1), hasMore]);
  return isOnTheWay && target !== null;
}
