// Two windows may write in one message box, and neither waits for the other. Each says what it has
// made of the words that it knew, and that change is made in the words that are there.

import { placeAfterChange } from "./changed-words.ts";
import { diffTextEdit, shiftMentionRanges, validMentionRanges } from "./mention-ranges.ts";
import type { StoredDraft } from "./records/drafts.ts";

export const emptyDraft: StoredDraft = { text: "", entities: [], quote: null, reply_to: null };

/** What was changed in `common` to get `written` is changed in `news`. */
export function joinedDraft(
  news: StoredDraft,
  common: StoredDraft,
  written: StoredDraft,
): StoredDraft {
  const { a, b, n } = diffTextEdit(common.text, written.text);
  const isBehind = a === common.text.length;
  const placeOf = news.text.startsWith(common.text)
    ? (position: number) => position
    : placeAfterChange(common.text, news.text);
  // What others wrote right before the words that were replaced here stays.
  const first = placeOf(a + 1) - 1;
  const isThere = b > a && news.text[first] === common.text[a];
  const from = isBehind ? news.text.length : isThere ? first : placeOf(a);
  const to = isBehind ? from : Math.max(from, placeOf(b));
  const text = news.text.slice(0, from) + written.text.slice(a, a + n) + news.text.slice(to);
  const added = written.entities.filter((one) => one.offset + one.length > a && one.offset < a + n);
  const isSameReply = written.reply_to?.message_id === common.reply_to?.message_id;
  return {
    text,
    entities: validMentionRanges(text, [
      ...shiftMentionRanges(news.entities, { a: from, b: to, n }),
      ...added.map((range) => ({ ...range, offset: range.offset - a + from })),
    ]),
    quote: joinedQuotes(news.quote, common.quote, written.quote),
    reply_to: isSameReply ? news.reply_to : written.reply_to,
  };
}

interface Quote {
  readonly id?: unknown;
}

function joinedQuotes(news: string | null, common: string | null, written: string | null) {
  if (news === common || news === written) return written;
  if (written === common) return news;
  const [there, before, here] = [news, common, written].map(quotesIn);
  const isIn = (quotes: readonly Quote[] = [], { id }: Quote) =>
    quotes.some((one) => one.id === id);
  const items = [
    ...(there ?? []).filter((quote) => isIn(here, quote) || !isIn(before, quote)),
    ...(here ?? []).filter((quote) => !isIn(before, quote) && !isIn(there, quote)),
  ];
  return items.length > 0 ? JSON.stringify({ v: 1, items }) : null;
}

/** Pages write them, and the core keeps them as they are. */
function quotesIn(quote: string | null): readonly Quote[] {
  try {
    const { items } = JSON.parse(quote ?? "{}") as { readonly items?: unknown };
    return Array.isArray(items) ? items.filter((one) => typeof one === "object" && one) : [];
  } catch {
    return [];
  }
}
