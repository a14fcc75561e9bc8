// What somebody puts together in a composer: the text, and what it answers and quotes.

import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import { useEffect, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import type { QuoteRequest } from "../timeline/message-actions.ts";
import { contentBefore, type DraftContent, type DraftPlace } from "./draft-content.ts";
import { useDraftText } from "./draft-text.ts";
import { draftsOf } from "./drafts.ts";
import { makeQuote } from "./quotes.ts";

interface MessageDraftOptions {
  readonly place: DraftPlace;
  /** Whether the message can answer a single other one. */
  readonly takesReplies: boolean;
  readonly onCaretMove: () => void;
}

export type MessageDraft = ReturnType<typeof useMessageDraft>;

export function useMessageDraft({ place, takesReplies, onCaretMove }: MessageDraftOptions) {
  const { convStreamId: id } = place;
  const drafts = draftsOf(useWriterTransport());
  const { quotes, replyTo } = useSyncExternalStore(drafts.subscribe, () => drafts.read(id));
  const words = useDraftText(place, drafts, onCaretMove);
  useEffect(() => () => drafts.leave(id), [drafts, id]);
  const change = (changed: Partial<DraftContent>) =>
    drafts.write(place, { ...drafts.read(id), ...changed });
  return {
    words,
    quotes,
    replyTo,
    /** As it is by now, drawn or not. */
    latest: () => drafts.read(id),
    flush: () => drafts.flush(id),
    leave: () => drafts.leave(id),
    /** What didn't go stands before what was written since. The composer may have been left. */
    takeBack: (returned: DraftContent) => change(contentBefore(returned, drafts.read(id))),
    answer(reply: ReplyTarget) {
      if (takesReplies) change({ replyTo: reply });
      words.focusAt();
    },
    quote(request: QuoteRequest) {
      const added = makeQuote(request);
      const last = quotes.at(-1);
      const isRepeated = added && last?.text === added.text && last.messageId === added.messageId;
      if (added && !isRepeated) change({ quotes: [...quotes, added] });
      words.focusAt();
    },
    dropReply: () => change({ replyTo: null }),
    dropQuote: (quoteId: string) => change({ quotes: quotes.filter((one) => one.id !== quoteId) }),
  };
}
