// Finds messages by their words. Within a conversation the text is looked for as it
// stands, across the workspace word by word.

import type { SearchHit } from "@orvane/protocol/records/inbox";
import type { Query } from "../call.ts";
import { optionalText, text, wholeNumber } from "../input.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { findPlace, threadOf } from "./access.ts";

/** The index holds runs of three characters; shorter texts are looked for directly. */
const INDEXED_LENGTH = 3;
const MOST_HITS = 100;
/** All that somebody pastes still finds what begins with it. */
const LONGEST_QUERY = 1000;
/** Every message is read for those that the index can't find. */
const MOST_SHORT_WORDS = 20;
/** With all words of a phrase, the latest first: so many are read for the phrase itself. */
const MOST_READ = 300;
/** Letters of a message; behind them only text that stands there as it is looked for. */
const MOST_CLEANED = 200_000;

type Found = MessageRow & { readonly title: string; readonly group_id: string | null };

export interface Wanted {
  readonly workspaceId: string;
  readonly query: string;
  readonly streamId?: string | null;
  readonly limit?: number | null;
  /** Only what everybody there can read, too: a conversation that hears of the hits. */
  readonly toldIn?: string | null;
}

export const queryLocal: Query<"search.queryLocal"> = ({ store, account }, args): SearchHit[] =>
  findMessages(store, account.id, {
    workspaceId: text(args, "workspaceId"),
    query: text(args, "query"),
    streamId: optionalText(args, "convStreamId"),
    limit: wholeNumber(args, "limit"),
  });

/** Among those that the person can read. */
export function findMessages(
  store: Store,
  readerId: string,
  { workspaceId, query, streamId = null, limit = null, toldIn = null }: Wanted,
): SearchHit[] {
  // The index's syntax ends at a NUL, even in quotes.
  const wanted = query.slice(0, LONGEST_QUERY).replaceAll("\0", "").trim();
  if (wanted === "") return [];
  const place = streamId === null ? null : findPlace(store, workspaceId, streamId, readerId);
  const words = wanted.split(/\s+/);
  const isPhrase = place !== null && words.length > 1;
  const mostHits = Math.min(limit ?? 30, MOST_HITS);
  const isIndexed = (word: string) => [...word].length >= INDEXED_LENGTH;
  // In quotes, no character of a word is syntax.
  const indexed = words.filter(isIndexed).map((word) => `"${word.replaceAll('"', '""')}"`);
  const short = [...new Set(words.filter((word) => !isIndexed(word)))]
    .slice(0, MOST_SHORT_WORDS)
    .map((word) => `%${word.replace(/[\\%_]/g, "\\$&")}%`);

  const found = store.all<Found>(
    `SELECT m.*, c.group_id,
       coalesce(a.callsign || coalesce(' · ' || c.title, ''), g.name, o.name, '') AS title
     FROM ${indexed.length > 0 ? "message_search f CROSS JOIN messages m ON m.seq = f.rowid" : "messages m"}
     CROSS JOIN conversations c ON c.id = m.conversation_id
     LEFT JOIN agents a ON a.id = c.agent_id
     LEFT JOIN groups g ON g.id = c.group_id
     LEFT JOIN accounts o ON o.id = CASE c.owner_id WHEN @me THEN c.peer_id ELSE c.owner_id END
     WHERE ${indexed.length > 0 ? "f.plain_text MATCH @indexed AND" : ""} c.workspace_id = @workspaceId
       AND (@conversationId IS NULL OR (c.id = @conversationId AND m.thread_root_id IS @threadRootId))
       AND NOT EXISTS (
         SELECT 1 FROM json_each(@short) s WHERE m.plain_text NOT LIKE s.value ESCAPE '\\'
       )
       AND EXISTS (SELECT 1 FROM participants p WHERE p.conversation_id = c.id AND p.account_id = @me)
       AND NOT EXISTS (
         SELECT 1 FROM participants r WHERE r.conversation_id = @toldIn AND NOT EXISTS (
           SELECT 1 FROM participants p WHERE p.conversation_id = c.id AND p.account_id = r.account_id
         )
       )
     ORDER BY ${indexed.length > 0 ? "f.rowid" : "m.seq"} DESC LIMIT @limit`,
    {
      me: readerId,
      toldIn,
      workspaceId,
      conversationId: place?.conversation.id ?? null,
      threadRootId: place?.threadRootId ?? null,
      short: JSON.stringify(short),
      limit: isPhrase ? MOST_READ : mostHits,
      ...(indexed.length > 0 && { indexed: indexed.join(" AND ") }),
    },
  );
  const phrase = isPhrase ? [onOneLine(wanted)] : words;
  const hits = isPhrase
    ? found.filter((hit) => lineWith(hit.plain_text, phrase) !== undefined).slice(0, mostHits)
    : found;
  return hits.map((hit) => ({
    conv_stream_id:
      hit.thread_root_id === null ? hit.conversation_id : threadOf(hit, hit.thread_root_id),
    message_id: hit.id,
    conversation_title: hit.title,
    sender_name: hit.author_name,
    created_at: new Date(hit.created_at).toISOString(),
    snippet: snippetOf(hit.plain_text, phrase),
  }));
}

const BEFORE = 60;
const SNIPPET_LENGTH = 240;

const onOneLine = (text: string) => text.replace(/\s+/g, " ").trim();

/** As the message reads, or else as it was written; whichever has all the words. */
function lineWith(markdown: string, words: readonly string[]): string | undefined {
  for (const text of [withoutMarks(markdown.slice(0, MOST_CLEANED)), markdown]) {
    const line = onOneLine(text);
    const lower = line.toLowerCase();
    if (words.every((word) => lower.includes(word.toLowerCase()))) return line;
  }
  return undefined;
}

/** The line around the first word that is found. */
function snippetOf(plainText: string, words: readonly string[]): string {
  const line = lineWith(plainText, words) ?? onOneLine(plainText);
  const lower = line.toLowerCase();
  const places = words.map((word) => lower.indexOf(word.toLowerCase())).filter((at) => at >= 0);
  const start = places.length > 0 ? Math.max(0, Math.min(...places) - BEFORE) : 0;
  const end = start + SNIPPET_LENGTH;
  // Pairs of surrogates stay together.
  const shown = line.slice(start, end).replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, "");
  return `${start > 0 ? "…" : ""}${shown}${line.length > end ? "…" : ""}`;
}

/**
 * As the message reads: without the marks of tables, lists, headings, links and stressed
 * words. None of them is looked for farther than a line or two: texts may be all marks.
 */
function withoutMarks(markdown: string): string {
  return markdown
    .replace(/^[ \t]*\|.*$/gm, (row) => (/^[\s:|-]+$/.test(row) ? "" : row.replaceAll("|", " ")))
    .replace(/^[ \t]*(?:#{1,6}|>|[-*+])[ \t]+/gm, "")
    .replace(/!?\[([^[\]\n]{0,200})\]\([^()\s]{0,500}\)/g, "$1")
    .replace(/(?<!\w)(\*\*|__|[*_`])(?=\S)([^\n]{0,200}?\S)\1(?!\w)/g, "$2");
}
