// What somebody has put together for a message, as the composer works with it and as the
// core keeps it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ComposerMention, ReplyTarget, StoredDraft } from "@orvane/protocol/records/drafts";
import { type MentionRanges, shiftMentionRanges, validMentionRanges } from "./mention-edits.ts";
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
export function contentBefore(
  returned: DraftContent,
  written: DraftContent,
  between = "\n",
): DraftContent {
  const lead = returned.text && written.text ? returned.text + between : returned.text;
  const added = { a: 0, b: 0, n: lead.length };
  return {
    text: lead + written.text,
    ranges: [...returned.ranges, ...shiftMentionRanges(written.ranges, added)],
    quotes: [...returned.quotes, ...written.quotes],
    replyTo: returned.replyTo ?? written.replyTo,
  };
}

/**
 * What was written behind `common` goes on behind what another window has made of that. A window
 * without the focus is the one that was left: its letters came first.
 */
export function contentBehind(
  news: DraftContent,
  common: string,
  written: DraftContent,
): DraftContent {
  if (!written.text.startsWith(common) || written.text.startsWith(news.text)) return written;
  const isLater = document.hasFocus() || !news.text.startsWith(common);
  const at = isLater ? news.text.length : common.length;
  const added = written.text.slice(common.length);
  const text = news.text.slice(0, at) + added + news.text.slice(at);
  const ranges = [
    ...shiftMentionRanges(news.ranges, { a: at, b: at, n: added.length }),
    ...written.ranges.map((one) => ({ ...one, offset: one.offset - common.length + at })),
  ];
  return { ...written, text, ranges: validMentionRanges(text, ranges) };
}
