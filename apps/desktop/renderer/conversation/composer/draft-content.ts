// What somebody has put together for a message, as the composer works with it and as the
// core keeps it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { joinedDraft } from "@orvane/protocol/joined-draft";
import {
  type MentionRanges,
  shiftMentionRanges,
  validMentionRanges,
} from "@orvane/protocol/mention-ranges";
import type { ReplyTarget, StoredDraft } from "@orvane/protocol/records/drafts";
import { parseQuoteDraft, type QuoteItem, serializeQuoteDraft } from "./quotes.ts";

export interface DraftContent {
  readonly text: string;
  readonly ranges: MentionRanges;
  readonly quotes: readonly QuoteItem[];
  readonly replyTo: ReplyTarget | null;
}

export const emptyContent: DraftContent = { text: "", ranges: [], quotes: [], replyTo: null };

export interface DraftPlace {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
}

export function contentOf(stored: StoredDraft): DraftContent {
  const { text, entities, quote, reply_to: replyTo } = stored;
  const ranges = validMentionRanges(text, entities);
  return { text, ranges, quotes: parseQuoteDraft(quote), replyTo: replyTo ?? null };
}

export function storedOf({ text, ranges, quotes, replyTo }: DraftContent): StoredDraft {
  return { text, entities: ranges, quote: serializeQuoteDraft(quotes), reply_to: replyTo };
}

/** What comes back stands before what was written since, on lines of its own. */
export function contentBefore(returned: DraftContent, written: DraftContent): DraftContent {
  const lead = returned.text && written.text ? `${returned.text}\n` : returned.text;
  const added = { a: 0, b: 0, n: lead.length };
  return {
    text: lead + written.text,
    ranges: [...returned.ranges, ...shiftMentionRanges(written.ranges, added)],
    quotes: [...returned.quotes, ...written.quotes],
    replyTo: returned.replyTo ?? written.replyTo,
  };
}

/** What was changed in `common` to get `written` is changed in `news`. */
export function contentJoined(
  news: DraftContent,
  common: DraftContent,
  written: DraftContent,
): DraftContent {
  if (news === common) return written;
  return contentOf(joinedDraft(storedOf(news), storedOf(common), storedOf(written)));
}
