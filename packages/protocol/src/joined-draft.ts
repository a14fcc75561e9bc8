// Two windows may write in one message box, and neither waits for the other. Each says what it has
// made of the words that it knew, and that change is made in the words that are there.

import { isInWord, keptWordsOf, placeAfterChange } from "./changed-words.ts";
import {
  diffTextEdit,
  shiftMentionRanges,
  type TextEdit,
  validMentionRanges,
} from "./mention-ranges.ts";
import { isRecord } from "./raw-record.ts";
import type { ComposerMention, StoredDraft } from "./records/drafts.ts";

export const emptyDraft: StoredDraft = { text: "", entities: [], quote: null, reply_to: null };

/** What was changed in `common` to get `written` is changed in `news`. */
export function joinedDraft(
  news: StoredDraft,
  common: StoredDraft,
  written: StoredDraft,
): StoredDraft {
  const isSameReply = written.reply_to?.message_id === common.reply_to?.message_id;
  return {
    ...joinedWords(news, common, written),
    quote: joinedQuotes(news.quote, common.quote, written.quote),
    reply_to: isSameReply ? news.reply_to : written.reply_to,
  };
}

type Words = Pick<StoredDraft, "text" | "entities">;

function joinedWords(news: Words, common: Words, written: Words): Words {
  // So it is nearly always, and with each key of an input method.
  if (news.text === common.text) return { text: written.text, entities: written.entities };
  const { a, b, n } = editOf(common.text, written.text);
  const { hole, ...left } = withoutWords(news, common, a, b);
  const known = common.text.slice(0, a) + common.text.slice(b);
  const placeOf = left.text.startsWith(known)
    ? (position: number) => position
    : placeAfterChange(known, left.text);
  const from = hole ?? (a === known.length ? left.text.length : placeOf(a));
  const text = left.text.slice(0, from) + written.text.slice(a, a + n) + left.text.slice(from);
  // A name that was typed becomes a mention with the blank behind it.
  const added = written.entities.filter(
    ({ offset, length }) => offset + length >= a && offset <= a + n,
  );
  return {
    text,
    entities: validMentionRanges(text, [
      ...shiftMentionRanges(left.entities, { a: from, b: from, n }),
      ...added.map((range) => ({
        ...range,
        offset: range.offset < a ? placeOf(range.offset + 1) - 1 : range.offset - a + from,
      })),
    ]),
  };
}

/**
 * Whoever sends, deletes or replaces words means those that they knew: what others wrote between them
 * stays. Says where the last of them stood.
 */
function withoutWords(news: Words, common: Words, a: number, b: number) {
  const parts: string[] = [];
  const entities: ComposerMention[] = [];
  let [end, removed, next] = [0, 0, 0];
  let hole: number | undefined;
  /** A mention of which a part is taken out is none any more. */
  const keepUntil = (place: number) => {
    parts.push(news.text.slice(end, place));
    for (let range = news.entities[next]; range; range = news.entities[++next]) {
      if (range.offset + range.length > place) break;
      if (range.offset >= end) entities.push({ ...range, offset: range.offset - removed });
    }
  };
  for (const { start, length, place } of a < b ? keptWordsOf(common.text, news.text) : []) {
    const [from, to] = [Math.max(start, a), Math.min(start + length, b)];
    if (from >= to) continue;
    const at = place + from - start;
    keepUntil(at);
    hole = at - removed;
    end = at + to - from;
    removed += to - from;
  }
  keepUntil(news.text.length);
  return { text: parts.join(""), entities, hole };
}

/** Of the edits that make one text of the other, one that takes no word apart if it can. */
function editOf(before: string, after: string): TextEdit {
  let { a, b, n } = diffTextEdit(before, after);
  if (a === before.length) return { a, b, n };
  if (a < b && n > 0) {
    for (; isInWord(before, a) || isInWord(after, a); a -= 1) n += 1;
    for (; isInWord(before, b) || isInWord(after, a + n); b += 1) n += 1;
    return { a, b, n };
  }
  // "Hi " before "Hello" could as well be "i H" behind its first letter.
  const [longer, length] = n > 0 ? [after, n] : [before, b - a];
  let start = a;
  while (isInWord(longer, start) && longer[start - 1] === longer[start - 1 + length]) start -= 1;
  return isInWord(longer, start) ? { a, b, n } : { a: start, b: b - a + start, n };
}

type Quotes = ReadonlyMap<unknown, object>;

function joinedQuotes(news: string | null, common: string | null, written: string | null) {
  if (news === common || news === written) return written;
  if (written === common) return news;
  const [there, before, here] = [news, common, written].map(quotesIn) as [Quotes, Quotes, Quotes];
  const items = [
    ...[...there].filter(([id]) => here.has(id) || !before.has(id)),
    ...[...here].filter(([id]) => !before.has(id) && !there.has(id)),
  ].map(([, quote]) => quote);
  return items.length > 0 ? JSON.stringify({ v: 1, items }) : null;
}

/** By their ids. Pages write them, and the core keeps them as they are. */
function quotesIn(quote: string | null): Quotes {
  try {
    const { items } = JSON.parse(quote ?? "{}") as { readonly items?: unknown };
    const quotes: readonly unknown[] = Array.isArray(items) ? items : [];
    return new Map(quotes.flatMap((one) => (isRecord(one) ? [[one.id, one]] : [])));
  } catch {
    return new Map();
  }
}
