// How far somebody has read each conversation, and what is left. A group that is open shows its main
// talk: what was said to them in a thread is missed until they open that one.

import { containingConversation, parseConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { Changes } from "../changes.ts";
import type { Store } from "../store/store.ts";
import { conversationById, takesPart } from "./access.ts";
import { hasNews } from "./listed.ts";

/** Only those who take part in a conversation can have read it. A thread is read by itself. */
export function markRead(
  store: Store,
  accountId: string,
  streamId: string,
  changes: Changes,
  upToSeq = Number.MAX_SAFE_INTEGER,
): void {
  const conversationId = containingConversation(streamId);
  if (!takesPart(store, conversationId, accountId)) return;
  let marked = store.run(
    `DELETE FROM missed_threads
     WHERE account_id = @accountId AND stream_id = @streamId AND last_seq <= @upToSeq`,
    { accountId, streamId, upToSeq },
  );
  // Replies are news of the group, too, which may stand open at an older part.
  if (streamId === conversationId || hasReadAll(store, accountId, conversationId))
    marked += markReadBy(store, [accountId], conversationId, upToSeq);
  else marked += markThreadReadBy(store, [accountId], streamId, upToSeq);
  if (marked === 0) return;
  const { workspace_id, kind } = conversationById(store, conversationId);
  changes.ownInbox(accountId, workspace_id, kind);
  if (hasReadAll(store, accountId, conversationId))
    changes.noticesOver([accountId], workspace_id, conversationId);
}

/** The group has more for them to read. Gives how many hadn't read all of the thread. */
export function markThreadReadBy(
  store: Store,
  readers: Iterable<string>,
  streamId: string,
  upToSeq = Number.MAX_SAFE_INTEGER,
): number {
  const ref = parseConvStreamId(streamId);
  return store.run(
    `INSERT INTO read_threads
     SELECT r.value, t.conversation_id, @streamId, min(t.last_seq, @upToSeq)
     FROM json_each(@readers) r CROSS JOIN threads t
     WHERE t.root_id = @rootId AND t.conversation_id = @conversationId
     ON CONFLICT DO UPDATE SET seq = excluded.seq WHERE excluded.seq > seq`,
    {
      readers: JSON.stringify([...readers]),
      rootId: ref?.kind === "thread" ? ref.rootMessageId : null,
      conversationId: containingConversation(streamId),
      streamId,
      upToSeq,
    },
  );
}

/** These people weren't looking when that was said to them in a thread, or what came after it. */
export function missThread(
  store: Store,
  people: Iterable<string>,
  streamId: string,
  firstSeq: number,
): number {
  const ref = parseConvStreamId(streamId);
  return store.run(
    `INSERT INTO missed_threads
     SELECT p.value, m.conversation_id, @streamId, min(m.seq), max(m.seq), max(n.seq IS NOT NULL)
     FROM json_each(@people) p
     CROSS JOIN messages m ON m.thread_root_id = @rootId AND m.seq >= @firstSeq
       AND m.author_id IS NOT p.value
     LEFT JOIN mentions n ON n.seq = m.seq AND n.account_id = p.value
     GROUP BY p.value, m.conversation_id
     ON CONFLICT DO UPDATE SET last_seq = excluded.last_seq,
       is_mentioned = max(is_mentioned, excluded.is_mentioned)`,
    {
      people: JSON.stringify([...people]),
      rootId: ref?.kind === "thread" ? ref.rootMessageId : null,
      streamId,
      firstSeq,
    },
  );
}

/** What came after that, here or in this thread, was before nobody's eyes. */
export function takeBackRead(
  store: Store,
  accountId: string,
  streamId: string,
  seq: number,
  changes: Changes,
): void {
  const marks = { seq, accountId, streamId };
  const taken =
    missThread(store, [accountId], streamId, seq + 1) +
    store.run(
      "UPDATE read_marks SET seq = @seq WHERE account_id = @accountId AND conversation_id = @streamId AND seq > @seq",
      marks,
    ) +
    store.run(
      "UPDATE read_threads SET seq = @seq WHERE account_id = @accountId AND stream_id = @streamId AND seq > @seq",
      marks,
    );
  if (taken === 0) return;
  const { workspace_id, kind } = conversationById(store, containingConversation(streamId));
  changes.ownInbox(accountId, workspace_id, kind);
}

/** What was said in public groups before somebody came is no news to them. */
export function markFormerRead(store: Store, accountId: string, workspaceId: string): void {
  store.run(
    `INSERT OR IGNORE INTO read_marks (account_id, conversation_id, seq)
     SELECT p.account_id, c.id, c.last_seq
     FROM participants p JOIN conversations c ON c.id = p.conversation_id
     WHERE p.account_id = ? AND p.kind = 'group' AND c.workspace_id = ?`,
    accountId,
    workspaceId,
  );
}

/** These people have read up to there, or all of it. Gives how many hadn't, and tells nobody. */
export const markReadBy = (
  store: Store,
  readers: Iterable<string>,
  conversationId: string,
  upToSeq = Number.MAX_SAFE_INTEGER,
): number =>
  store.run(
    `INSERT INTO read_marks (account_id, conversation_id, seq)
     SELECT r.value, c.id, min(c.last_seq, @upToSeq) FROM json_each(@readers) r, conversations c
     WHERE c.id = @conversationId AND c.last_seq > 0
     ON CONFLICT DO UPDATE SET seq = excluded.seq WHERE excluded.seq > seq`,
    { readers: JSON.stringify([...readers]), conversationId, upToSeq },
  );

/** Whether somebody has seen all that was said in the main talk before that. */
export const hasReadAll = (
  store: Store,
  accountId: string,
  conversationId: string,
  seq = Number.MAX_SAFE_INTEGER,
): boolean =>
  !store.has(
    `SELECT 1 FROM messages WHERE conversation_id = @conversationId AND thread_root_id IS NULL
       AND seq < @seq AND seq > coalesce((SELECT seq FROM read_marks
         WHERE account_id = @accountId AND conversation_id = @conversationId), 0)`,
    { accountId, conversationId, seq },
  );

/**
 * How many conversations hold something new, those left out that lists don't mark: muted ones,
 * and those with archived agents.
 */
export function unreadByWorkspace(store: Store, accountId: string): Map<string, number> {
  const counts = store.all<{ id: string; count: number }>(
    `SELECT c.workspace_id AS id, count(*) AS count FROM (
       SELECT workspace_id, 'agent:' || agent_id AS row_key FROM conversations
       WHERE kind = 'session' AND owner_id = @me AND last_seq > owner_read_seq
         AND workspace_id IN (SELECT workspace_id FROM members WHERE account_id = @me)
         AND (SELECT archived_at FROM agents a WHERE a.id = agent_id) IS NULL
       UNION ALL
       SELECT c.workspace_id, c.id FROM participants p
       CROSS JOIN conversations c ON c.id = p.conversation_id
       LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
       WHERE p.account_id = @me AND p.kind <> 'session' AND ${hasNews}
     ) c WHERE NOT EXISTS (
       SELECT 1 FROM row_preferences m WHERE m.account_id = @me AND m.muted = 1
         AND m.workspace_id = c.workspace_id AND m.row_key = c.row_key
     ) GROUP BY c.workspace_id`,
    { me: accountId },
  );
  return new Map(counts.map(({ id, count }) => [id, count]));
}
