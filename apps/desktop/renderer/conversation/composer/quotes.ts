// Quotes wait above the text, are kept with the draft, and leave as markdown.

import type { MentionRanges } from "@orvane/protocol/mention-ranges";
import { trimmedText } from "../trimmed-text.ts";
import { trimmedMentionText } from "./mention-edits.ts";

export interface QuoteItem {
  readonly id: string;
  readonly text: string;
  readonly messageId: string | null;
  readonly senderName: string | null;
}

/**
 * Tells apart quotes made within the same millisecond.
 */
let quotesMade = 0;

function newQuoteId(): string {
  quotesMade += 1;
  return `q-${Date.now()}-${quotesMade}`;
}

function trimmedLines(text: string): string {
  return trimmedText(text.replaceAll("\r\n", "\n"));
}

function stripQuoteMarks(text: string): string {
  // Takes one level of marks from each line, so ">> a" becomes "> a". The classes leave out the
  // line break, so a match can't run on into the next line.
  return trimmedLines(text.replaceAll("\r\n", "\n").replace(/^[^\S\n]*>[^\S\n]?/gm, ""));
}

function quoteBlockText(text: string): string {
  const normal = trimmedLines(text);
  if (!normal) return "";
  // Blank lines get a bare mark, which keeps the quote one block in markdown: "a", a blank line
  // and "b" become "> a", ">" and "> b".
  return normal.replace(/^.*$/gm, (line) => (line.trim() ? `> ${line}` : ">"));
}

interface QuoteSource {
  readonly text: string;
  readonly messageId?: string | null;
  readonly senderName?: string | null;
}

/**
 * A bare string loses its quote marks, while the text of a source object keeps them. Null means
 * that nothing was left after trimming.
 */
export function makeQuote(source: string | QuoteSource): QuoteItem | null {
  const quote =
    typeof source === "string"
      ? { text: stripQuoteMarks(source) }
      : { ...source, text: trimmedLines(source.text) };
  if (!quote.text) return null;
  return {
    id: newQuoteId(),
    text: quote.text,
    messageId: quote.messageId ?? null,
    senderName: quote.senderName ?? null,
  };
}

/**
 * Undefined stands for anything that isn't a version 1 list, broken JSON included. The caller then
 * takes the stored text itself as a quote.
 */
function parsedItems(stored: string): readonly unknown[] | undefined {
  try {
    const { v, items } = JSON.parse(stored) as { readonly v?: unknown; readonly items?: unknown };
    return v === 1 && Array.isArray(items) ? items : undefined;
  } catch {
    return undefined;
  }
}

export function parseQuoteDraft(stored: string | null | undefined): readonly QuoteItem[] {
  const text = stored?.trim() ?? "";
  if (!text) return [];
  // Text that only happens to begin with a brace fails to parse and still survives as one plain
  // quote.
  const items = text.startsWith("{") ? parsedItems(text) : undefined;
  if (!items) {
    const quote = makeQuote(text);
    return quote ? [quote] : [];
  }
  return items.flatMap((item) => {
    const fields = (item ?? {}) as Readonly<Record<string, unknown>>;
    // An entry without text is dropped alone; the others are kept.
    if (typeof fields.text !== "string") return [];
    const named = (name: string) => (typeof fields[name] === "string" ? fields[name] : null);
    const quote = makeQuote({
      text: fields.text,
      messageId: named("messageId"),
      senderName: named("senderName"),
    });
    // The stored id is kept, so a quote remains the same one when the draft is read again. A
    // missing or empty id is replaced by the new one.
    return quote ? [{ ...quote, id: named("id") || quote.id }] : [];
  });
}

/**
 * Gives null, not an empty list, when no quote has text. Absent ids and names are left out and
 * read back as null by parseQuoteDraft.
 */
export function serializeQuoteDraft(quotes: readonly QuoteItem[]): string | null {
  const items = quotes
    .filter(({ text }) => text.trim())
    .map(({ id, text, messageId, senderName }) => ({
      id,
      text,
      ...(messageId && { messageId }),
      ...(senderName && { senderName }),
    }));
  return items.length > 0 ? JSON.stringify({ v: 1, items }) : null;
}

/** Quotes first, then what the user wrote; its mentions move along. */
export function composeOutgoingMessage(
  quotes: readonly QuoteItem[],
  text: string,
  ranges: MentionRanges,
) {
  // Trimmed together with its ranges, because cutting space at the start moves the mentions.
  const body = trimmedMentionText(text, ranges);
  const quoted = quotes
    .map((quote) => quoteBlockText(quote.text))
    .filter(Boolean)
    .join("\n\n");
  if (!quoted) return { content: body.text, entities: body.ranges };
  if (!body.text) return { content: quoted, entities: [] };
  const prefix = `${quoted}\n\n`;
  // The quote "hi" makes the prefix "> hi" and two line breaks, 6 long, so a mention at offset 0
  // of the body moves to 6.
  const entities = body.ranges.map((range) => ({ ...range, offset: range.offset + prefix.length }));
  return { content: prefix + body.text, entities };
}
