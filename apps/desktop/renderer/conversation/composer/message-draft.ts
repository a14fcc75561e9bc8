// What somebody puts together in a composer: the text, and what it answers and quotes. The core
// keeps it.

import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import { useRef, useState } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useLatest } from "../../data/latest.ts";
import type { QuoteRequest } from "../timeline/message-actions.ts";
import { contentBefore, contentOf, type DraftContent, type DraftPlace } from "./draft-content.ts";
import { type CoreDraft, draftKeeperOf } from "./draft-keeper.ts";
import { useDraftSaving, useFirstDraft } from "./draft-saving.ts";
import { useDraftText } from "./draft-text.ts";
import { makeQuote } from "./quotes.ts";

interface MessageDraftOptions {
  readonly place: DraftPlace;
  /** Undefined until it is read. */
  readonly core: CoreDraft | undefined;
  /** Whether the message can answer a single other one. */
  readonly takesReplies: boolean;
  readonly onCaretMove: () => void;
}

export type MessageDraft = ReturnType<typeof useMessageDraft>;

export function useMessageDraft({
  place,
  takesReplies,
  onCaretMove,
  ...said
}: MessageDraftOptions) {
  const keeper = draftKeeperOf(useWriterTransport());
  const isWhole = said.core && keeper.isWhole(place.convStreamId, said.core.rev);
  const core = isWhole ? said.core : undefined;
  const stored = useFirstDraft(place.convStreamId, core);
  const read = (kept: typeof stored.draft): DraftContent => {
    const content = contentOf(kept);
    return takesReplies ? content : { ...content, replyTo: null };
  };
  const [first] = useState(() => read(stored.draft));
  const words = useDraftText(first, onCaretMove);
  const [quotes, setQuotes] = useState(first.quotes);
  const [replyTo, setReplyTo] = useState(first.replyTo);
  /** What stands beside the text by now, drawn or not. */
  const beside = useRef({ quotes, replyTo });
  beside.current = { quotes, replyTo };
  const contentNow = useLatest((): DraftContent => ({ ...words.latest(), ...beside.current }));
  const show = ({ text, ranges, ...besideIt }: DraftContent) => {
    words.commit(text, ranges);
    beside.current = besideIt;
    setQuotes(besideIt.quotes);
    setReplyTo(besideIt.replyTo);
  };
  const { isUnread, flush, save, send } = useDraftSaving({
    place,
    area: words.area,
    contentNow,
    show(content, common) {
      words.holdPlace(content.text, common.text);
      show(content);
    },
    core,
    isReadFirst: stored.isRead,
    isWriting: words.isWriting,
    whenComposed: words.whenComposed,
    read,
  });
  /** What didn't go stands before what was written since. The composer may have been left. */
  const takeBack = useLatest((returned: DraftContent) => {
    save(contentBefore(returned, contentNow()));
    words.whenComposed(() => {
      const content = contentBefore(returned, contentNow());
      const added = content.text.length - words.latest().text.length;
      if (added > 0) words.holdCaret((position) => position + added);
      show(content);
    });
  });
  const answer = (reply: ReplyTarget) => {
    if (takesReplies) setReplyTo(reply);
    words.focusAt();
  };
  const quote = (request: QuoteRequest) => {
    const added = makeQuote(request);
    const last = quotes.at(-1);
    const isRepeated = added && last?.text === added.text && last.messageId === added.messageId;
    if (added && !isRepeated) setQuotes([...quotes, added]);
    words.focusAt();
  };
  return {
    words,
    quotes,
    replyTo,
    send,
    isUnread,
    flush,
    takeBack,
    answer,
    quote,
    dropReply: () => setReplyTo(null),
    dropQuote: (id: string) => setQuotes(quotes.filter((one) => one.id !== id)),
  };
}
