// Keeps a composer and the core's draft the same. What is typed here goes to the core, which is on
// this computer. What changes there, in another window or at another computer, shows here as long as
// nobody types.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { useCallback, useEffect, useRef, useState } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useLatest } from "../../data/latest.ts";
import type { ComposerDraft } from "./draft-content.ts";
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
    if (newer) return { ...newer, reply_to: newer.replyTo };
    keeper.noteShown(id, draft);
    return draft;
  });
  return first;
}

interface DraftSavingOptions {
  readonly shown: ComposerDraft;
  readonly core: CoreDraft;
  readonly isComposing: () => boolean;
  /** Reads a draft of the core, and gives the way to show it. */
  readonly read: (draft: StoredDraft | null) => { readonly draft: ComposerDraft; show(): void };
}

interface DraftSaving {
  /** Saves at once, and resolves when the core has answered. */
  readonly flush: () => Promise<void>;
  /** The composer is about to show this draft, or has been left. */
  readonly keep: (draft: ComposerDraft) => void;
}

export function useDraftSaving({
  shown,
  core,
  isComposing,
  read,
}: DraftSavingOptions): DraftSaving {
  const keeper = draftKeeperOf(useWriterTransport());
  const id = shown.convStreamId;
  const key = JSON.stringify(shown);
  /** The draft as the core has it, or is about to. */
  const knownKey = useRef(key);

  const takeNews = useLatest((draft: StoredDraft | null, rev: number) => {
    if (!keeper.isNews(id, rev) || isComposing() || key !== knownKey.current) return;
    const news = read(draft);
    keeper.noteShown(id, draft);
    knownKey.current = JSON.stringify(news.draft);
    if (knownKey.current !== key) news.show();
  });
  const { draft, rev } = core;
  useEffect(() => {
    if (draft !== undefined) takeNews(draft, rev);
  }, [draft, rev, takeNews]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells when the draft has changed
  useEffect(() => {
    if (knownKey.current === key) return;
    knownKey.current = key;
    keeper.keep(shown);
  }, [key, keeper]);

  const flush = useCallback(() => keeper.flush(id), [keeper, id]);
  useEffect(() => {
    // Whoever turns to another window goes on with the same words there.
    addEventListener("blur", flush);
    return () => {
      removeEventListener("blur", flush);
      void flush();
    };
  }, [flush]);
  const keep = useCallback(
    (draft: ComposerDraft) => {
      knownKey.current = JSON.stringify(draft);
      keeper.keep(draft);
    },
    [keeper],
  );
  return { flush, keep };
}
