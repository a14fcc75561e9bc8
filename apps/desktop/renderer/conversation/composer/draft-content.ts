// What somebody has put together for a message, as the composer works with it and as the
// core keeps it.

import { placeAfterChange } from "@orvane/protocol/changed-words";
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ComposerMention, ReplyTarget, StoredDraft } from "@orvane/protocol/records/drafts";
import {
  diffTextEdit,
  type MentionRanges,
  shiftMentionRanges,
  validMentionRanges,
} from "./mention-edits.ts";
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

/** A draft on its way to the core. */
export interface ComposerDraft extends DraftPlace {
  readonly text: string;
  readonly entities: readonly ComposerMention[];
  readonly quote: string | null;
  readonly replyTo: ReplyTarget | null;
}

export function contentOf(stored: StoredDraft | null | undefined): DraftContent {
  const text = stored?.text ?? "";
  return {
    text,
    ranges: validMentionRanges(text, stored?.entities ?? []),
    quotes: parseQuoteDraft(stored?.quote),
    replyTo: stored?.reply_to ?? null,
  };
}

export function draftOf({ workspaceId, convStreamId }: DraftPlace, content: DraftContent) {
  const { text, ranges, quotes, replyTo } = content;
  const quote = serializeQuoteDraft(quotes);
  return { workspaceId, convStreamId, text, entities: ranges, quote, replyTo };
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

/** What was changed here in `common` is changed in what another window has made of that. */
export function contentJoined(
  news: DraftContent,
  common: DraftContent,
  written: DraftContent,
): DraftContent {
  const { a, b, n } = diffTextEdit(common.text, written.text);
  const isBehind = a === common.text.length;
  const placeOf = news.text.startsWith(common.text)
    ? (position: number) => position
    : placeAfterChange(common.text, news.text);
  const from = isBehind ? news.text.length : placeOf(a);
  const to = isBehind ? from : Math.max(from, placeOf(b));
  const text = news.text.slice(0, from) + written.text.slice(a, a + n) + news.text.slice(to);
  const added = written.ranges.filter((one) => one.offset + one.length > a && one.offset < a + n);
  const isIn = ({ quotes }: DraftContent, { text, messageId }: QuoteItem) =>
    quotes.some((one) => one.text === text && one.messageId === messageId);
  const isSameReply = written.replyTo?.message_id === common.replyTo?.message_id;
  return {
    text,
    ranges: validMentionRanges(text, [
      ...shiftMentionRanges(news.ranges, { a: from, b: to, n }),
      ...added.map((range) => ({ ...range, offset: range.offset - a + from })),
    ]),
    quotes: [
      ...news.quotes.filter((quote) => isIn(written, quote) || !isIn(common, quote)),
      ...written.quotes.filter((quote) => !isIn(common, quote)),
    ],
    replyTo: isSameReply ? news.replyTo : written.replyTo,
  };
}
