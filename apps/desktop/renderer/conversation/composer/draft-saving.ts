// Keeps a composer and the core's draft the same. What is typed here goes to the core, which is on
// this computer. What changes there shows here: letters that aren't saved yet go on from what another
// window has written, and another computer's words wait until nobody types. The message box is there
// before its draft is read, which then comes to stand before what was typed since.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { CoreError } from "@orvane/protocol/core-protocol";
import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { useCallback, useEffect, useRef, useState } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useTellFailure } from "../../data/failures.ts";
import { useLatest } from "../../data/latest.ts";
import { unsavedOf } from "../../data/unsaved.ts";
import type { ComposerDraft } from "./draft-content.ts";
import { draftKeeperOf } from "./draft-keeper.ts";
import { WRITING_MS } from "./draft-text.ts";

/** The core's draft, and the revision at which it was read. Absent: it could not be read. */
export interface CoreDraft {
  readonly draft: StoredDraft | null | undefined;
  readonly rev: number;
}

interface FirstDraft {
  readonly draft: StoredDraft | null | undefined;
  /** False while the core is asked for it. */
  readonly isRead: boolean;
}

/** What a composer begins with: the core may not have the latest yet. */
export function useFirstDraft(id: ConvStreamId, core: CoreDraft | undefined): FirstDraft {
  const keeper = draftKeeperOf(useWriterTransport());
  const [first] = useState(() => {
    const newer = core ? keeper.newerThan(id, core.rev) : keeper.waiting(id);
    if (newer) return { draft: { ...newer, reply_to: newer.replyTo }, isRead: true };
    if (core) keeper.noteShown(id, core.draft);
    return { draft: core?.draft, isRead: core !== undefined };
  });
  return first;
}

interface DraftSavingOptions {
  readonly shown: ComposerDraft;
  readonly core: CoreDraft | undefined;
  readonly isReadFirst: boolean;
  readonly isWriting: () => boolean;
  readonly whenComposed: (change: () => void) => void;
  /**
   * Reads a draft of the core, and gives the ways to show it: in place of what is shown, before that,
   * or in place of the text that both began with.
   */
  readonly read: (draft: StoredDraft | null) => {
    readonly draft: ComposerDraft;
    show(): void;
    showBefore(): void;
    showFor(common: string): void;
  };
}

interface DraftSaving {
  /** Whether the draft is still to come. What is written doesn't hold it. */
  readonly isUnread: () => boolean;
  /** Saves at once, and resolves when the core has answered. */
  readonly flush: () => Promise<void>;
  /** The composer is about to show this draft, or has been left. */
  readonly keep: (draft: ComposerDraft) => void;
}

export function useDraftSaving({
  shown,
  core,
  isReadFirst,
  isWriting,
  whenComposed,
  read,
}: DraftSavingOptions): DraftSaving {
  const writer = useWriterTransport();
  const keeper = draftKeeperOf(writer);
  const tellFailure = useTellFailure();
  const tellFull = useLatest((error: CoreError) => void tellFailure(error, {}));
  const id = shown.convStreamId;
  const key = JSON.stringify(shown);
  /** The draft as the core has it, or is about to. Until it is read, nothing takes its place. */
  const knownKey = useRef(isReadFirst ? key : undefined);
  const isUnread = useCallback(() => knownKey.current === undefined, []);
  const [hasFirst, noteFirst] = useState(isReadFirst);

  /** Called in vain for what has been taken already. */
  const take = useLatest(() => {
    const isFirst = isUnread();
    if (!core || (core.draft === undefined && !isFirst)) return;
    const { draft = null, rev } = core;
    const isSaved = key === knownKey.current && keeper.isNews(id, rev);
    const common = isFirst || isSaved ? undefined : keeper.commonWith(id, draft);
    if (!isFirst && !isSaved && common === undefined) return;
    // Who has just sent a message writes the next one, and not behind what they began elsewhere. Nor
    // do words vanish under somebody's hands because they are said to have been sent there.
    const mayWait = shown.text === "" ? draft?.isElsewhere : !draft;
    if (isSaved && mayWait && isWriting()) return;
    const news = read(draft);
    keeper.noteShown(id, draft);
    knownKey.current = JSON.stringify(news.draft);
    if (isFirst) news.showBefore();
    else if (common !== undefined) news.showFor(common);
    else if (knownKey.current !== key) news.show();
    if (isFirst) noteFirst(true);
  });
  const takeComposed = useLatest(() => whenComposed(take));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer may bring another draft
  useEffect(() => {
    takeComposed();
    // Who has written nothing since then did send them elsewhere.
    const look = core?.draft === null ? setTimeout(takeComposed, WRITING_MS) : undefined;
    return () => clearTimeout(look);
  }, [core?.draft, core?.rev, takeComposed]);
  useEffect(() => {
    addEventListener("focusin", takeComposed);
    return () => removeEventListener("focusin", takeComposed);
  }, [takeComposed]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells when the draft has changed
  useEffect(() => {
    if (isUnread() || knownKey.current === key) return;
    knownKey.current = key;
    keeper.keep(shown, tellFull);
  }, [key, hasFirst, keeper, tellFull]);

  const flush = useCallback(() => keeper.flush(id), [keeper, id]);
  const leave = useLatest(() => void (isUnread() ? keeper.addTo(shown) : flush()));
  useEffect(() => {
    // Whoever turns to another window goes on with the same words there.
    addEventListener("blur", flush);
    const stopLeaving = unsavedOf(writer).beforeLeaving(leave);
    return () => {
      removeEventListener("blur", flush);
      stopLeaving();
      leave();
    };
  }, [writer, flush, leave]);
  const keep = useCallback(
    (next: ComposerDraft) => {
      if (isUnread()) return;
      knownKey.current = JSON.stringify(next);
      keeper.keep(next, tellFull);
    },
    [keeper, isUnread, tellFull],
  );
  return { isUnread, flush, keep };
}
