// A repair is not the end: rows that lost what they belong to get it back where messages tell
// what it was, and all that is kept of messages is made anew.

import type { StoreLoss } from "@orvane/protocol/records/workspace";
import type Database from "better-sqlite3";

/**
 * The order matters. The active account is settled before lost sessions are made anew, since one
 * without a message of a user falls to that account. Bodies that are no JSON go before the preview
 * looks into them, as that would fail. A session needs a message of an agent to come back; its
 * first message gives the title, and the rows of later ones are ignored. Messages with an error
 * come last for the preview: with 7 sound and 9 failed, both outside threads, preview_seq is 7 and
 * last_seq is 9.
 */
const mendingSql = `
  INSERT OR REPLACE INTO state
    SELECT 'search_texts_up_to', max(seq) FROM messages HAVING max(seq) > 0;
  -- First, as whatever removes a message takes it out of the index.
  INSERT INTO message_search (message_search) VALUES ('rebuild');

  -- It may be one at a service.
  INSERT OR REPLACE INTO state (key, value)
    SELECT 'active_account', id FROM (
      SELECT a.id, s.seen_at FROM sign_ins s JOIN accounts a ON a.id = s.account_id
      UNION ALL SELECT key, 0 FROM service_accounts WHERE left_at IS NULL)
    WHERE NOT EXISTS (SELECT 1 FROM state WHERE key = 'active_account'
      AND value IN (SELECT id FROM accounts UNION ALL SELECT key FROM service_accounts))
    ORDER BY seen_at DESC LIMIT 1;

  DELETE FROM messages WHERE NOT json_valid(body);
  DELETE FROM drafts WHERE NOT json_valid(draft);
  DELETE FROM outbox WHERE NOT json_valid(request);
  DELETE FROM approvals WHERE NOT json_valid(record);

  INSERT OR IGNORE INTO conversations (id, workspace_id, kind, group_id, last_activity_at)
    SELECT 'group:' || id, workspace_id, 'group', id, created_at FROM groups;
  INSERT OR IGNORE INTO conversations
      (id, workspace_id, kind, owner_id, agent_id, title, last_activity_at)
    SELECT m.conversation_id, a.workspace_id, 'session',
      coalesce((SELECT author_id FROM messages WHERE conversation_id = m.conversation_id
        AND author_kind = 'user' LIMIT 1), (SELECT id FROM accounts
        ORDER BY id = (SELECT value FROM state WHERE key = 'active_account') DESC LIMIT 1)),
      a.id, substr(m.plain_text, 1, 60), m.created_at
    FROM messages m JOIN agents a ON a.id = (SELECT author_id FROM messages
      WHERE conversation_id = m.conversation_id AND author_kind = 'agent' LIMIT 1)
    WHERE m.conversation_id LIKE 'session:%'
      AND NOT EXISTS (SELECT 1 FROM conversations c WHERE c.id = m.conversation_id)
    ORDER BY m.seq;

  UPDATE conversations SET
    last_seq = coalesce((SELECT max(seq) FROM messages WHERE conversation_id = conversations.id), 0),
    preview_seq = coalesce((SELECT seq FROM messages
      WHERE conversation_id = conversations.id AND thread_root_id IS NULL
        AND (author_kind <> 'system' OR plain_text <> '')
      ORDER BY body ->> '$.error' IS NOT NULL, seq DESC LIMIT 1), 0);
  UPDATE conversations SET place = last_seq,
    last_activity_at = (SELECT created_at FROM messages WHERE seq = last_seq) WHERE last_seq > 0;
  UPDATE conversations SET owner_read_seq = coalesce((SELECT seq FROM read_marks r
    WHERE r.conversation_id = conversations.id AND r.account_id = conversations.owner_id), 0);
  DELETE FROM threads;
  INSERT INTO threads SELECT thread_root_id, conversation_id, count(*), max(seq) FROM messages
    WHERE thread_root_id IS NOT NULL GROUP BY thread_root_id;
`;

/**
 * Begins no transaction itself, so after an error the earlier statements stay unless the caller
 * holds one. Running it again does no harm: what exists is ignored or replaced, and the counters
 * and threads are worked out from the messages each time.
 */
export function mend(database: Database.Database, loss: StoreLoss): void {
  database.exec(mendingSql);
  // Written last, so that a loss is noted only once the mending went through. It takes the place
  // of an earlier one.
  database
    .prepare("INSERT OR REPLACE INTO state (key, value) VALUES ('store_loss', ?)")
    .run(JSON.stringify(loss));
}
