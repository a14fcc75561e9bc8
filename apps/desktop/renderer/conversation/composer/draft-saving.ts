// Keeps a composer and the core's draft the same. What is typed here goes to the core;
// what changes there, in another window, shows here as long as nobody types. The core may be far
// away, and hands go from one window to the next: so windows tell each other at once.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { useCallback, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useScopeKey, useWriterTransport } from "../../data/core-provider.tsx";
import { useLatest } from "../../data/latest.ts";
import type { ComposerDraft, DraftContent } from "./draft-content.ts";
import { draftKeeperOf } from "./draft-keeper.ts";

/** The core's draft, and the revision at which it was read. Absent: it could not be read. */
export interface CoreDraft {
  readonly draft: StoredDraft | null | undefined;
  readonly rev: number;
}

/** What a composer begins with: the core may not have the latest yet. */
export function useFirstDraft(
  id: ConvStreamId,
  { draft, rev }: CoreDraft,
): StoredDraft | null | undefined {
  const keeper = draftKeeperOf(useWriterTransport());
  const [first] = useState(() => {
    const newer = keeper.newerThan(id, rev);
    const shown = newer ? { ...newer, reply_to: newer.replyTo } : draft;
    keeper.noteShown(id, shown?.text ?? "");
    return shown;
  });
  return first;
}

interface DraftSavingOptions {
  readonly shown: ComposerDraft;
  readonly core: CoreDraft;
  readonly isComposing: () => boolean;
  /** Reads a draft of the core, and gives the way to show it. */
  readonly read: (draft: StoredDraft | null) => { readonly draft: ComposerDraft; show(): void };
  /** A message that failed comes back from another window, and something is written here. */
  readonly onReturned: (returned: DraftContent) => void;
}

/** What somebody has made of a draft, for windows that show it as it was before. */
interface Change {
  readonly before: string;
  readonly draft: ComposerDraft;
  /** A message that failed. Whatever is written elsewhere, it belongs there as well. */
  readonly returned?: DraftContent;
}

interface DraftSaving {
  /** Sends what waits, and resolves when the core has answered. */
  readonly flush: () => Promise<void>;
  /** Saves a draft that a message has come back into. */
  readonly save: (draft: ComposerDraft, returned: DraftContent) => void;
}

export function useDraftSaving({
  shown,
  core,
  isComposing,
  read,
  onReturned,
}: DraftSavingOptions): DraftSaving {
  const keeper = draftKeeperOf(useWriterTransport());
  const id = shown.convStreamId;
  const key = JSON.stringify(shown);
  /** The draft as the core has it, or is about to. */
  const knownKey = useRef(key);

  /** Drafts that another window has gone on from, and the core may still tell of. */
  const passed = useRef(new Set<string>());

  const take = (draft: StoredDraft | null, isFit: (key: string) => boolean) => {
    if (isComposing() || key !== knownKey.current) return;
    const news = read(draft);
    const newsKey = JSON.stringify(news.draft);
    if (!isFit(newsKey)) return;
    keeper.noteShown(id, news.draft.text);
    knownKey.current = newsKey;
    if (newsKey !== key) news.show();
  };
  const takeNews = useLatest((draft: StoredDraft | null, rev: number) => {
    if (!keeper.isNews(id, rev)) return;
    take(draft, (newsKey) => {
      if (newsKey !== key && passed.current.has(newsKey)) return false;
      passed.current.clear();
      return true;
    });
  });
  const takeChange = useLatest(({ before, draft, returned }: Change) => {
    if (returned && (before !== key || isComposing())) onReturned(returned);
    if (before !== key) return;
    take({ ...draft, reply_to: draft.replyTo }, () => {
      passed.current.add(before);
      // What waits to be saved would come after it, and in its place.
      if (keeper.waiting(id)) keeper.keep(draft);
      return true;
    });
  });
  const channel = useRef<BroadcastChannel>(undefined);
  const channelName = `draft ${useScopeKey()} ${id}`;
  useEffect(() => {
    const opened = new BroadcastChannel(channelName);
    // The next change builds on this one.
    opened.onmessage = ({ data }: MessageEvent<Change>) => flushSync(() => takeChange(data));
    channel.current = opened;
    return () => {
      channel.current = undefined;
      opened.close();
    };
  }, [channelName, takeChange]);
  const { draft, rev } = core;
  useEffect(() => {
    if (draft !== undefined) takeNews(draft, rev);
  }, [draft, rev, takeNews]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells when the draft has changed
  useEffect(() => {
    if (knownKey.current === key) return;
    channel.current?.postMessage({ before: knownKey.current, draft: shown } satisfies Change);
    knownKey.current = key;
    keeper.keep(shown);
  }, [key, keeper]);

  const flush = useCallback(() => keeper.flush(id), [keeper, id]);
  useEffect(() => () => void flush(), [flush]);
  const save = useCallback(
    (next: ComposerDraft, returned: DraftContent) => {
      // The composer may have been left.
      const told = channel.current ?? new BroadcastChannel(channelName);
      told.postMessage({ before: knownKey.current, draft: next, returned } satisfies Change);
      if (told !== channel.current) told.close();
      knownKey.current = JSON.stringify(next);
      keeper.keep(next);
      void keeper.flush(next.convStreamId);
    },
    [keeper, channelName],
  );
  return { flush, save };
}
