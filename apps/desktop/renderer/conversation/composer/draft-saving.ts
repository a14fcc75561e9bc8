// Keeps a composer and the core's draft the same. Several windows may show the same message box, and
// one of them writes at a time: from the focus until the core has its last letter. The browser keeps
// the order of these turns, and ends that of a window that is gone. What is written before one's turn
// goes on from what the core has by then, as does what is written before a draft is read.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { CoreError } from "@orvane/protocol/core-protocol";
import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { type RefObject, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useTellFailure } from "../../data/failures.ts";
import { useLatest } from "../../data/latest.ts";
import { unsavedOf } from "../../data/unsaved.ts";
import {
  contentJoined,
  type DraftContent,
  type DraftPlace,
  draftOf,
  emptyContent,
} from "./draft-content.ts";
import { type CoreDraft, draftKeeperOf } from "./draft-keeper.ts";
import { WRITING_MS } from "./draft-text.ts";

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
    if (core) keeper.noteShown(id, core);
    return { draft: core?.draft, isRead: core !== undefined };
  });
  return first;
}

interface DraftSavingOptions {
  readonly place: DraftPlace;
  readonly area: RefObject<HTMLElement | null>;
  /** What is written by now, drawn or not. */
  readonly contentNow: () => DraftContent;
  /** In place of what has gone on from `common`. */
  readonly show: (content: DraftContent, common: DraftContent) => void;
  readonly core: CoreDraft | undefined;
  readonly isReadFirst: boolean;
  readonly isWriting: () => boolean;
  readonly whenComposed: (change: () => void) => void;
  readonly read: (draft: StoredDraft | null | undefined) => DraftContent;
}

/** Answers whether it has taken them. */
type Send = (whole: DraftContent) => boolean;

/** Also for words that are gone: they may have been sent there. */
const comesFromElsewhere = (draft: StoredDraft | null | undefined) =>
  draft === null || draft?.isElsewhere;

/** What stood here before it was this box's turn, when somebody sent it or went on elsewhere. */
interface Step {
  written: DraftContent;
  readonly send?: Send;
}

export function useDraftSaving({
  place,
  area,
  contentNow,
  show,
  core,
  isReadFirst,
  isWriting,
  whenComposed,
  read,
}: DraftSavingOptions) {
  const writer = useWriterTransport();
  const keeper = draftKeeperOf(writer);
  const tellFailure = useTellFailure();
  const tellFull = useLatest((error: CoreError) => void tellFailure(error, {}));
  const { convStreamId: id } = place;
  const isSame = (one: DraftContent, other: DraftContent) =>
    JSON.stringify(draftOf(place, one)) === JSON.stringify(draftOf(place, other));
  /** The draft as the core has it, or is about to. Until it is read, nothing takes its place. */
  const known = useRef(isReadFirst ? contentNow() : undefined);
  /** From the focus until somebody goes on elsewhere. It is on once the browser has given it. */
  const turn = useRef<{ isOn: boolean; readonly leave: () => void }>(undefined);
  const steps = useRef<Step[]>([]);

  const save = useLatest((written: DraftContent) => {
    if (!known.current || isSame(known.current, written)) return;
    known.current = written;
    keeper.keep(draftOf(place, written), tellFull);
  });
  /** What was written here behind the one text goes on from the other. */
  const goOn = (from: DraftContent, to: DraftContent) => {
    let [before, after] = [from, to];
    for (const step of steps.current) {
      const { written } = step;
      step.written = contentJoined(after, before, written);
      [before, after] = [written, step.written];
    }
    const joined = contentJoined(after, before, contentNow());
    if (!isSame(joined, contentNow())) flushSync(() => show(joined, before));
  };
  /** Called in vain for what has been taken already. */
  const take = useLatest(({ draft, rev }: CoreDraft, isOwnTurn = false) => {
    const before = known.current;
    const news = read(draft);
    if (before) {
      if (draft === undefined || !keeper.isNews(id, rev)) return;
      // Who has just sent a message writes the next one, and not behind what they began elsewhere. Nor
      // do words change under somebody's hands because they are said to have been sent there, or to
      // have gone on: whoever presses Enter means what they wrote.
      const mayWait = comesFromElsewhere(draft);
      const isChanged = !isSame(before, contentNow());
      if (isChanged ? !isOwnTurn || draft?.isElsewhere : mayWait && isWriting()) return;
    }
    keeper.noteShown(id, { draft, rev });
    if (before && isSame(before, news)) return;
    known.current = news;
    goOn(before ?? emptyContent, news);
  });

  /** Gives whether somebody is still here. */
  const takeSteps = useLatest(() => {
    for (let step = steps.current.shift(); step; step = steps.current.shift()) {
      const { written, send } = step;
      if (!send) {
        save(written);
        return false;
      }
      if (send(written)) goOn(written, emptyContent);
    }
    save(contentNow());
    return true;
  });
  /** Whoever leaves before their turn has added their words, which may not be there yet. */
  const readWhole = async () => {
    for (;;) {
      await keeper.flush(id);
      const result = await writer.query("conv.getDraft", place);
      await new Promise<void>((resolve) => whenComposed(resolve));
      if (!result.ok || keeper.isWhole(id, result.rev)) return result;
    }
  };
  const begin = useLatest(() => {
    if (turn.current) return;
    const { promise: left, resolve: leave } = Promise.withResolvers<void>();
    const own = { isOn: false, leave };
    turn.current = own;
    void navigator.locks.request(`draft of ${id}`, async () => {
      const result = await readWhole();
      if (result.ok) take({ draft: result.data.draft, rev: result.rev }, true);
      own.isOn = takeSteps();
      if (own.isOn) await left;
      await keeper.flush(id);
      // If the core has died meanwhile, the next one gets it.
      await keeper.flush(id);
    });
  });
  const end = useLatest(() => {
    const own = turn.current;
    turn.current = undefined;
    if (own?.isOn) save(contentNow());
    else if (own) steps.current.push({ written: contentNow() });
    own?.leave();
  });
  const lastWritten = () => steps.current.at(-1)?.written ?? known.current ?? emptyContent;
  const follow = useLatest(() => {
    if (turn.current?.isOn) save(contentNow());
    // Not by typing: the box has no focus.
    else if (!turn.current && !isSame(lastWritten(), contentNow())) {
      begin();
      end();
    }
  });
  const send = (hand: Send) => {
    const isWhole = turn.current ? turn.current.isOn : steps.current.length === 0;
    if (isWhole || !known.current) {
      if (hand(contentNow())) show(emptyContent, emptyContent);
      return;
    }
    // The window whose turn it is may hang. Whoever presses again sends what they see.
    if (steps.current.some((step) => step.send && isSame(step.written, contentNow()))) {
      while (!takeSteps());
      return;
    }
    const isLeft = !turn.current;
    begin();
    steps.current.push({ written: contentNow(), send: hand });
    if (isLeft) end();
  };

  const takeNews = useLatest(() =>
    whenComposed(() => {
      if (core) take(core);
      follow();
    }),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer may bring another draft
  useEffect(() => {
    queueMicrotask(takeNews);
    // Who has written nothing since then did so elsewhere.
    const look = comesFromElsewhere(core?.draft) ? setTimeout(takeNews, WRITING_MS) : undefined;
    return () => clearTimeout(look);
  }, [core?.draft, core?.rev, takeNews]);
  const key = JSON.stringify(draftOf(place, contentNow()));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells when the draft has changed
  useEffect(follow, [key, follow]);

  const leave = useLatest(() => {
    if (turn.current?.isOn) save(contentNow());
    const { current: before } = known;
    if (isSame(before ?? emptyContent, contentNow())) return void keeper.flush(id);
    // It may be too late for a turn: what was written for it goes behind what is there.
    known.current = contentNow();
    const written = contentJoined(emptyContent, before ?? emptyContent, known.current);
    return void keeper.addTo(draftOf(place, written)).then((isAdded) => {
      // The turn that comes all the same has them until the core does.
      if (!isAdded) known.current = before;
    });
  });
  useEffect(() => {
    const box = area.current;
    if (document.hasFocus() && document.activeElement === box) begin();
    box?.addEventListener("focus", begin);
    box?.addEventListener("blur", end);
    const stopLeaving = unsavedOf(writer).beforeLeaving(leave);
    return () => {
      box?.removeEventListener("focus", begin);
      box?.removeEventListener("blur", end);
      stopLeaving();
      leave();
      end();
    };
  }, [area, writer, begin, end, leave]);
  return {
    /** Whether the draft is still to come. What is written doesn't hold it. */
    isUnread: () => known.current === undefined,
    /** Saves at once, and resolves when the core has answered. */
    flush: () => keeper.flush(id),
    save,
    send,
  };
}
