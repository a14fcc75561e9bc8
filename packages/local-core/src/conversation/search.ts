// Finds messages by their words: first those with the phrase as it was typed, then those that
// have all its words somewhere; the latest before older ones.

import type { SearchHit } from "@orvane/protocol/records/inbox";
import { type Wanted as WantedWords, wantedOf } from "@orvane/protocol/search-text";
import type { Query } from "../call.ts";
import { optionalText, text, wholeNumber } from "../input.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { findPlace, threadOf } from "./access.ts";
import { MessageIndex } from "./message-index.ts";
import { snippetOf } from "./snippet.ts";

const MOST_HITS = 100;
/** All that somebody pastes still finds what begins with it. */
const LONGEST_QUERY = 1000;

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

/** The search covers the messages that the person can read. */
export function findMessages(
  store: Store,
  readerId: string,
  { workspaceId, query, streamId = null, limit = null, toldIn = null }: Wanted,
): SearchHit[] {
  // The index's syntax ends at a NUL, even in quotes.
  const typed = query.slice(0, LONGEST_QUERY).replaceAll("\0", "");
  const wanted = wantedOf(typed);
  if (wanted.words.length === 0) return [];
  const place = streamId === null ? null : findPlace(store, workspaceId, streamId, readerId);
  const readable = store.values<string>(
    `SELECT c.id FROM conversations c WHERE c.workspace_id = @workspaceId
       AND (@only IS NULL OR c.id = @only)
       AND c.id IN (SELECT conversation_id FROM participants WHERE account_id = @me)
       AND NOT EXISTS (
         SELECT 1 FROM participants r WHERE r.conversation_id = @toldIn AND NOT EXISTS (
           SELECT 1 FROM participants p WHERE p.conversation_id = c.id AND p.account_id = r.account_id
         )
       )`,
    { workspaceId, only: place?.conversation.id ?? null, me: readerId, toldIn },
  );
  const index = new MessageIndex(store, readable, place);
  const found = findWanted(index, wanted, Math.min(limit ?? 30, MOST_HITS), place !== null);
  return hitsOf(store, readerId, found).map((hit) => ({
    conv_stream_id:
      hit.thread_root_id === null ? hit.conversation_id : threadOf(hit, hit.thread_root_id),
    message_id: hit.id,
    conversation_title: hit.title,
    sender_name: hit.author_name,
    created_at: new Date(hit.created_at).toISOString(),
    snippet: snippetOf(hit.words ?? hit.plain_text, typed),
  }));
}

/** A conversation that has the phrase shows nothing else: one steps through its places there. */
function findWanted(
  index: MessageIndex,
  { phrase, words }: WantedWords,
  limit: number,
  isInConversation: boolean,
): readonly number[] {
  const withPhrase = phrase ? index.find([phrase], limit) : [];
  const isDone = withPhrase.length === limit || (isInConversation && withPhrase.length > 0);
  if (isDone || (words.length === 1 && words[0] === phrase)) return withPhrase;
  const withWords = index.find(words, limit + withPhrase.length);
  return [...new Set([...withPhrase, ...withWords])].slice(0, limit);
}

type Found = MessageRow & { readonly title: string; readonly group_id: string | null };

function hitsOf(store: Store, readerId: string, found: readonly number[]): Found[] {
  return store.all<Found>(
    `SELECT m.*, c.group_id,
       coalesce(a.callsign || coalesce(' · ' || c.title, ''), g.name, o.name, '') AS title
     FROM json_each(@found) f CROSS JOIN messages m ON m.seq = f.value
     JOIN conversations c ON c.id = m.conversation_id
     LEFT JOIN agents a ON a.id = c.agent_id
     LEFT JOIN groups g ON g.id = c.group_id
     LEFT JOIN accounts o ON o.id = CASE c.owner_id WHEN @me THEN c.peer_id ELSE c.owner_id END
     ORDER BY f.key`,
    { found: JSON.stringify(found), me: readerId },
  );
}
