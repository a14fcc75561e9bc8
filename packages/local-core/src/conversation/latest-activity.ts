// What happened lately, across conversations and threads, latest first.

import type { ActivityEntry, ActivityFilter } from "@orvane/protocol/records/activity";
import type { GroupRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import {
  aroundPreview,
  beginningOfWords,
  describe,
  isMentioned,
  type ListedConversation,
  latestWords,
} from "./listed.ts";
import { avatarFrom } from "./messages.ts";

/**
 * Limits each query as well as the merged list. A smaller limit in a query could cut off entries
 * that belong in the result, as all of the latest may come from one source.
 */
const MOST_ENTRIES = 200;

/**
 * `place` serves the merge and is dropped after the sort. For threads it is the seq of the latest
 * reply, so the place of a conversation must be on the same scale.
 */
interface LatestActivity {
  readonly entry: ActivityEntry;
  readonly place: number;
}

export interface ActivityReader {
  readonly accountId: string;
  readonly workspaceId: string;
}

/** `related` concerns the reader in person. */
export function latestActivity(
  store: Store,
  reader: ActivityReader,
  filter: ActivityFilter,
): ActivityEntry[] {
  const conversations = latestConversations(store, reader, filter);
  return [
    ...describe(store, reader.accountId, conversations).map((row) =>
      conversationEntry(row, newMessages(store, reader.accountId, row)),
    ),
    ...latestThreads(store, reader, filter).map(threadEntry),
  ]
    .sort((left, right) => right.place - left.place)
    .slice(0, MOST_ENTRIES)
    .map(({ entry }) => entry);
}

function latestConversations(
  store: Store,
  { accountId, workspaceId }: ActivityReader,
  filter: ActivityFilter,
): string[] {
  // Without a read mark the LEFT JOIN yields null, which counts as 0, so everything is unread.
  // These conditions fit the first half of the query only, where the aliases c and r exist.
  const shared = {
    all: "",
    unread: "AND c.last_seq > coalesce(r.seq, 0)",
    related: `AND (c.kind = 'direct' OR ${isMentioned})`,
  }[filter];
  // Sessions are left out of the first half and found by their owner in the second, so none comes
  // twice. Their read state is owner_read_seq, not a row in read_marks. Each half is wrapped in a
  // SELECT of its own because SQLite takes no ORDER BY or LIMIT right before UNION ALL.
  return store.values<string>(
    `SELECT id FROM (
       SELECT c.id, c.place FROM participants p
       CROSS JOIN conversations c ON c.id = p.conversation_id
       LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
       WHERE p.account_id = @me AND p.kind <> 'session' AND c.workspace_id = @workspaceId
         AND c.last_seq > 0 ${shared}
       ORDER BY c.place DESC LIMIT ${MOST_ENTRIES}
     ) UNION ALL SELECT id FROM (
       SELECT id FROM conversations
       WHERE kind = 'session' AND owner_id = @me AND workspace_id = @workspaceId AND last_seq > 0
         ${filter === "unread" ? "AND last_seq > owner_read_seq" : ""}
       ORDER BY place DESC LIMIT ${MOST_ENTRIES}
     )`,
    { me: accountId, workspaceId },
  );
}

/**
 * Replies in threads are left out: each thread has an entry of its own. What the reader wrote after
 * something unread is nothing new to them.
 */
function newMessages(store: Store, accountId: string, row: ListedConversation): number {
  // `IS NOT` also counts messages whose author is null, which `<>` would drop. With read_seq 10,
  // message 11 by someone else and 12 by the reader, the count is 1.
  const count = store.value<number>(
    `SELECT count(*) FROM messages
     WHERE conversation_id = ? AND thread_root_id IS NULL AND seq > ? AND author_id IS NOT ?`,
    row.id,
    row.read_seq,
    accountId,
  );
  return count ?? 0;
}

/**
 * The id loses what stands up to its first colon: "group:a:b" becomes "a:b", and an id without a
 * colon stays whole, as indexOf gives -1. has_unread compares last_seq with read_seq and does not
 * follow from the count.
 */
function conversationEntry(row: ListedConversation, unreadCount: number): LatestActivity {
  const isGroup = row.kind === "group";
  return {
    place: row.place,
    entry: {
      key: row.id,
      kind: row.kind,
      id: row.id.slice(row.id.indexOf(":") + 1),
      source: row.name,
      ...(row.kind === "direct" && row.peer !== null && { peer_id: row.peer }),
      avatar: avatarFrom(row.picture, row.kind === "direct"),
      updated_at: row.last_activity_at,
      title: row.title ?? row.name,
      title_error: null,
      preview: row.preview,
      preview_sender: isGroup ? (row.preview_name ?? "") : "",
      ...aroundPreview(row),
      // What was missed in a thread stands with that one.
      has_unread: row.last_seq > row.read_seq,
      unread_count: unreadCount,
    },
  };
}

/**
 * The fields are the column aliases of the query in latestThreads. The compiler cannot check them
 * against the SQL, so both must change together.
 */
interface ThreadRow {
  readonly root: string;
  readonly title: string;
  readonly group_id: GroupRow["id"];
  readonly group_name: GroupRow["name"];
  readonly group_avatar: GroupRow["avatar"];
  readonly count: number;
  readonly unread: number;
  readonly place: number;
  readonly preview: string;
  readonly preview_name: string;
  readonly preview_body: string;
  readonly updated_at: number;
}

/** The reader began the thread, or has replied in it. */
const isOwnThread = `(@me = (SELECT author_id FROM messages WHERE id = t.root_id) OR EXISTS (
  SELECT 1 FROM messages s WHERE s.thread_root_id = t.root_id AND s.author_id = @me))`;

/** How far the reader has seen the thread. An open group shows no replies. */
const threadRead =
  "max(coalesce(d.seq, 0), min(coalesce(r.seq, 0), coalesce(x.first_seq - 1, r.seq, 0)))";

/** The conversations and threads with something new, however far back: lists of activity end. */
export function unreadStreams(
  store: Store,
  { accountId, workspaceId }: ActivityReader,
  filter: ActivityFilter,
): readonly string[] {
  // Groups need a mention, or an own thread that went on after the read mark; other kinds pass.
  // isOwnThread reads the alias t, so it must stand where `threads t` is in scope.
  const related = `AND (c.kind <> 'group' OR ${isMentioned} OR EXISTS (
    SELECT 1 FROM threads t
    WHERE t.conversation_id = c.id AND t.last_seq > coalesce(r.seq, 0) AND ${isOwnThread}))`;
  // `all` and `unread` give the same streams here, as only `related` adds a condition, and missed
  // threads come under each filter.
  return store.values<string>(
    `SELECT c.id FROM participants p CROSS JOIN conversations c ON c.id = p.conversation_id
     LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
     WHERE p.account_id = @me AND c.workspace_id = @workspaceId AND c.last_seq > coalesce(r.seq, 0)
       ${filter === "related" ? related : ""}
     UNION ALL SELECT x.stream_id FROM missed_threads x JOIN conversations c ON c.id = x.conversation_id
     WHERE x.account_id = @me AND c.workspace_id = @workspaceId`,
    { me: accountId, workspaceId },
  );
}

/** The latest reply of a thread stands for it. */
function latestThreads(
  store: Store,
  { accountId, workspaceId }: ActivityReader,
  filter: ActivityFilter,
): ThreadRow[] {
  // threadRead takes the conversation's mark, held back to just before the first missed reply,
  // unless the thread itself was read further. With r.seq 50 and x.first_seq 41 it is 40, and with
  // d.seq 45 it becomes 45. For `unread`, a reply by someone else must follow that mark.
  const wanted = {
    all: "",
    unread: `AND t.last_seq > ${threadRead} AND EXISTS (
      SELECT 1 FROM messages u WHERE u.thread_root_id = t.root_id AND u.seq > ${threadRead}
        AND u.author_id IS NOT @me)`,
    related: `AND (x.first_seq IS NOT NULL OR ${isOwnThread})`,
  }[filter];
  // The limit applies inside `latest`, so replies are counted for at most that many threads, from
  // the same read_seq. The latest reply is found by seq alone, which must therefore be unique
  // across conversations. The stream ids put together here must keep the form of the key in
  // threadEntry.
  return store.all<ThreadRow>(
    `WITH latest AS (
       SELECT t.*, c.group_id, ${threadRead} AS read_seq FROM participants p
       CROSS JOIN conversations c ON c.id = p.conversation_id
       CROSS JOIN threads t ON t.conversation_id = c.id
       LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
       LEFT JOIN missed_threads x ON x.account_id = @me AND x.conversation_id = c.id
         AND x.stream_id = 'thread:' || c.group_id || ':' || t.root_id
       LEFT JOIN read_threads d ON d.account_id = @me AND d.conversation_id = c.id
         AND d.stream_id = 'thread:' || c.group_id || ':' || t.root_id
       WHERE p.account_id = @me AND p.kind = 'group' AND c.workspace_id = @workspaceId ${wanted}
       ORDER BY t.last_seq DESC LIMIT ${MOST_ENTRIES}
     )
     SELECT t.root_id AS root, substr(o.plain_text, 1, 200) AS title,
       g.id AS group_id, g.name AS group_name, g.avatar AS group_avatar,
       t.reply_count AS count, t.last_seq AS place,
       (SELECT count(*) FROM messages u
        WHERE u.thread_root_id = t.root_id AND u.seq > t.read_seq
          AND u.author_id IS NOT @me) AS unread,
       ${beginningOfWords("m")} AS preview, m.author_name AS preview_name,
       m.body AS preview_body, m.created_at AS updated_at
     FROM latest t
     CROSS JOIN messages m ON m.seq = t.last_seq
     CROSS JOIN messages o ON o.id = t.root_id
     CROSS JOIN groups g ON g.id = t.group_id
     ORDER BY t.last_seq DESC`,
    { me: accountId, workspaceId },
  );
}

function threadEntry(thread: ThreadRow): LatestActivity {
  // The row has no preview_from, so it is handed on to aroundPreview from here, together with the
  // preview as it was selected, not the one from latestWords.
  const { preview, preview_from } = latestWords(thread.preview);
  return {
    place: thread.place,
    entry: {
      key: `thread:${thread.group_id}:${thread.root}`,
      kind: "group-thread",
      id: thread.root,
      group_id: thread.group_id,
      source: thread.group_name,
      avatar: avatarFrom(thread.group_avatar, false),
      updated_at: thread.updated_at,
      title: thread.title,
      title_error: null,
      preview,
      preview_sender: thread.preview_name,
      ...aroundPreview({ ...thread, preview_from }),
      has_unread: thread.unread > 0,
      unread_count: thread.unread,
      reply_count: thread.count,
    },
  };
}
