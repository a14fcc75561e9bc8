// What lists show of a conversation. Lists choose by indexes which conversations they
// show, and ask about no others.

import { cutText } from "@orvane/protocol/cut-text";
import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import { record } from "../input.ts";
import { type ConversationRow, parseStored } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { QUESTION_LIFETIME_MS } from "../teammates/open-questions.ts";
import type { ChatBody, GroupBody } from "./message-bodies.ts";
import { failureIn } from "./plain-text.ts";

/** Above an answer stands what it is about, which others have said. */
const quotesAhead = /^>[^\n]*\n(?:[^\S\n]*(?:>[^\n]*)?\n)*/;
const MOST_QUOTED = 8000;

/** The beginning of a message, as far as `latestWords` has to see it. */
export const beginningOfWords = (message: string) =>
  `substr(${message}.plain_text, 1,
     iif(substr(${message}.plain_text, 1, 1) = '>', ${MOST_QUOTED}, ${PREVIEW_LENGTH}))`;

/** What lists and notices show of a message, and where in its text that begins. */
export function latestWords(text: string) {
  const quoted = quotesAhead.exec(text)?.[0].length ?? 0;
  const isAnswered = !/^\s*(?:>|$)/.test(text.slice(quoted));
  const preview_from = isAnswered ? quoted : 0;
  return { preview: cutText(text.slice(preview_from), PREVIEW_LENGTH), preview_from };
}

/** Bytes of a message. Whoever sends megabytes would make every list wait for them. */
const MOST_READ = 100_000;

/** The key of the conversation's row in the inbox: an agent's sessions share one. */
export const rowKey = "CASE c.kind WHEN 'session' THEN 'agent:' || c.agent_id ELSE c.id END";

/** Messages, or the beginning of one. An empty conversation shows nowhere. */
export const hasContent = (name: string) =>
  `(${name}.last_seq > 0 OR EXISTS (
     SELECT 1 FROM drafts d WHERE d.account_key = @me AND d.conversation_id = ${name}.id
       AND d.draft <> 'null'
   ))`;

/** It ends with a question that waits for its person. */
export const isAsking = (name: string) =>
  `EXISTS (
     SELECT 1 FROM approvals w JOIN messages e ON e.seq = ${name}.preview_seq
     WHERE w.conversation_id = ${name}.id AND w.status = 'pending' AND w.kind <> 'request'
       AND instr(e.body, w.id) > 0
   )`;

export type ListedConversation = ConversationRow & {
  readonly name: string;
  readonly picture: string | null;
  readonly peer: string | null;
  readonly preview: string;
  readonly preview_from: number;
  readonly line: string | null;
  /** Groups need more than the words; an answer without any says why. */
  readonly preview_body: string | null;
  readonly preview_kind: "user" | "agent" | "system" | null;
  readonly preview_author: string | null;
  readonly preview_name: string | null;
  readonly preview_at: number | null;
  readonly reply: string | null;
  readonly reply_name: string | null;
  readonly reply_author: string | null;
  readonly read_seq: number;
  /** The thread in which the reader missed something last. */
  readonly missed_thread: string | null;
  readonly mentioned: number;
  readonly pinned: number;
  readonly muted: number;
  /** It ends with a question that waits for its person; or in a group, one does. */
  readonly asking: number | null;
  /** It began with a scheduled job. */
  readonly is_planned: number;
};

/** The answer has the order given. */
export function describe(
  store: Store,
  accountId: string,
  ids: readonly string[],
): ListedConversation[] {
  const rows = store.all<Omit<ListedConversation, "preview_from">>(
    `SELECT c.*, coalesce(a.callsign, g.name, o.name, '') AS name,
       CASE c.kind WHEN 'session' THEN a.avatar WHEN 'group' THEN g.avatar ELSE o.avatar_url END AS picture,
       o.id AS peer, coalesce(${beginningOfWords("m")}, '') AS preview, m.line,
       CASE WHEN (c.kind = 'group' OR m.plain_text = '') AND octet_length(m.body) <= ${MOST_READ}
         THEN m.body END AS preview_body,
       m.author_kind AS preview_kind,
       m.author_id AS preview_author, m.author_name AS preview_name,
       CASE WHEN m.author_id = @me THEN (
         SELECT l.created_at FROM messages l
         WHERE l.conversation_id = c.id AND l.thread_root_id IS NULL AND l.author_kind <> 'system'
         ORDER BY l.seq DESC LIMIT 1
       ) ELSE m.created_at END AS preview_at, ${beginningOfWords("t")} AS reply, t.author_name AS reply_name,
       t.author_id AS reply_author,
       coalesce(r.seq, 0) AS read_seq, coalesce(p.pinned, 0) AS pinned, coalesce(p.muted, 0) AS muted,
       (SELECT x.stream_id ${missedHere} ORDER BY x.last_seq DESC LIMIT 1) AS missed_thread,
       c.kind = 'group' AND ${isMentioned} AS mentioned,
       CASE c.kind WHEN 'session' THEN ${isAsking("c")} WHEN 'group' THEN EXISTS (
         SELECT 1 FROM approvals w WHERE w.conversation_id = c.id AND w.account_id = @me
           AND w.created_at > unixepoch() * 1000 - ${QUESTION_LIFETIME_MS}
           AND (w.status = 'requested' OR w.status = 'pending' AND w.kind <> 'request')
       ) END AS asking,
       c.kind = 'session' AND 'system' IS (
         SELECT f.author_kind FROM messages f
         WHERE f.conversation_id = c.id AND f.thread_root_id IS NULL ORDER BY f.seq LIMIT 1
       ) AS is_planned
     FROM json_each(@ids) w CROSS JOIN conversations c ON c.id = w.value
     LEFT JOIN agents a ON a.id = c.agent_id
     LEFT JOIN groups g ON g.id = c.group_id
     LEFT JOIN accounts o ON o.id = CASE c.owner_id WHEN @me THEN c.peer_id ELSE c.owner_id END
     LEFT JOIN messages m ON m.seq = c.preview_seq
     LEFT JOIN messages t ON t.seq = c.last_seq AND t.thread_root_id IS NOT NULL
     LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
     LEFT JOIN row_preferences p ON p.account_id = @me AND p.workspace_id = c.workspace_id
       AND p.row_key = ${rowKey}
     ORDER BY w.key`,
    { me: accountId, ids: JSON.stringify(ids) },
  );
  return rows.map((row) => ({ ...row, ...latestWords(row.preview) }));
}

const missedHere = "FROM missed_threads x WHERE x.account_id = @me AND x.conversation_id = c.id";

/** Something is new to the reader, be it in the main talk or in a thread that concerns them. */
export const hasNews = `(c.last_seq > coalesce(r.seq, 0) OR EXISTS (SELECT 1 ${missedHere}))`;

/** Somebody mentions the reader in what they have not read yet. */
export const isMentioned = `(c.last_seq > coalesce(r.seq, 0) AND EXISTS (
  SELECT 1 FROM mentions n JOIN messages s ON s.seq = n.seq
  WHERE n.account_id = @me AND s.conversation_id = c.id AND s.thread_root_id IS NULL
    AND n.seq > coalesce(r.seq, 0)
) OR EXISTS (SELECT 1 ${missedHere} AND x.is_mentioned))`;

/** What a preview needs besides the words of the latest message. */
export function aroundPreview({
  preview_body,
  preview_from,
}: Pick<ListedConversation, "preview_body" | "preview_from">) {
  const body = parseStored<ChatBody | GroupBody>(preview_body);
  const entities = (body && "entities" in body && body.entities) || [];
  return {
    preview_entities: entities.map((entity) => {
      const { offset, ...mention } = record(entity);
      return typeof offset === "number" ? { ...mention, offset: offset - preview_from } : mention;
    }),
    preview_error: body && failureIn(body),
  };
}

export function isUnread({ last_seq, read_seq, missed_thread }: ListedConversation): boolean {
  return last_seq > read_seq || missed_thread !== null;
}
