// What happened lately, across conversations and threads. Reading all of it marks
// only what the feed had shown.

import type { ActivityEntry, ActivityFeed } from "@orvane/protocol/records/activity";
import { conversationsOf, isUnread, type ListedConversation } from "../conversation/inbox.ts";
import { avatarFrom, type GroupBody } from "../conversation/messages.ts";
import { markRead } from "../conversation/read-marks.ts";
import { optionalText, wholeNumber } from "../input.ts";
import { parseStored } from "../store/rows.ts";
import { requireRole } from "../workspace/access.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

const MOST_ENTRIES = 200;

interface Listed {
  readonly entry: ActivityEntry;
  readonly conversationId: string;
  /** Concerns the reader in person. */
  readonly isRelated: boolean;
}

function conversationEntry(row: ListedConversation): Listed {
  const body = parseStored<GroupBody>(row.preview_body);
  const isGroup = row.kind === "group";
  return {
    conversationId: row.id,
    isRelated: !isGroup || row.mentioned === 1,
    entry: {
      key: row.id,
      kind: row.kind,
      id: row.id.slice(row.id.indexOf(":") + 1),
      source: row.name,
      avatar: avatarFrom(row.picture, row.kind === "direct"),
      updated_at: row.last_activity_at,
      title: row.title ?? row.name,
      title_error: null,
      preview: row.preview ?? "",
      preview_error: body?.error ?? null,
      preview_sender: isGroup ? (row.preview_name ?? "") : "",
      preview_entities: body?.entities ?? [],
      has_unread: isUnread(row),
      unread_count: Number(isUnread(row)),
    },
  };
}

interface ThreadRow {
  readonly root: string;
  readonly title: string;
  readonly group_id: string;
  readonly group_name: string;
  readonly group_avatar: string | null;
  readonly count: number;
  readonly unread: number;
  readonly preview: string;
  readonly preview_name: string;
  readonly body: string;
  readonly updated_at: number;
  readonly took_part: number;
}

/** The latest reply of a thread stands for it: SQLite takes the other columns from the row of the maximum. */
function threadEntries({ call, workspaceId }: WebRequest): Listed[] {
  const threads = call.store.all<ThreadRow>(
    `SELECT m.thread_root_id AS root, substr(t.plain_text, 1, 200) AS title,
       g.id AS group_id, g.name AS group_name, g.avatar AS group_avatar,
       count(*) AS count, sum(m.seq > coalesce(r.seq, 0)) AS unread,
       max(m.seq), substr(m.plain_text, 1, 300) AS preview, m.author_name AS preview_name,
       m.body, m.created_at AS updated_at,
       t.author_id IS @me OR sum(m.author_id IS @me) > 0 AS took_part
     FROM messages m
     JOIN messages t ON t.id = m.thread_root_id
     JOIN conversations c ON c.id = m.conversation_id
     JOIN groups g ON g.id = c.group_id
     JOIN participants p ON p.conversation_id = c.id AND p.account_id = @me
     LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
     WHERE c.workspace_id = @workspaceId AND m.thread_root_id IS NOT NULL
     GROUP BY m.thread_root_id`,
    { me: call.account.id, workspaceId },
  );
  return threads.map((thread) => {
    const { entities, error } = JSON.parse(thread.body) as GroupBody;
    return {
      conversationId: `group:${thread.group_id}`,
      isRelated: thread.took_part === 1,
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
        preview: thread.preview,
        preview_error: error ?? null,
        preview_sender: thread.preview_name,
        preview_entities: entities ?? [],
        has_unread: thread.unread > 0,
        unread_count: thread.unread,
        reply_count: thread.count,
      },
    };
  });
}

function listed(request: WebRequest): Listed[] {
  const { call, workspaceId, query, body } = request;
  requireRole(call.store, workspaceId, call.account.id);
  const filter = optionalText(query, "filter") ?? optionalText(body, "filter") ?? "all";
  const conversations = conversationsOf(call.store, workspaceId, call.account.id)
    .filter(({ last_seq }) => last_seq > 0)
    .map(conversationEntry);
  return [...conversations, ...threadEntries(request)]
    .filter(
      ({ entry, isRelated }) =>
        filter === "all" || (filter === "unread" ? entry.has_unread : isRelated),
    )
    .sort((left, right) => right.entry.updated_at - left.entry.updated_at)
    .slice(0, MOST_ENTRIES);
}

export const activityRoutes: WebRoutes = {
  "GET api/app/activity": (request): ActivityFeed => ({
    entries: listed(request).map(({ entry }) => entry),
    snapshot: request.call.store.value<number>("SELECT coalesce(max(seq), 0) FROM messages") ?? 0,
  }),
  "POST api/app/activity/read": (request) => {
    const { call, body, changes } = request;
    const upTo = wholeNumber(body, "snapshot") ?? 0;
    for (const { conversationId, entry } of listed(request)) {
      if (entry.has_unread) markRead(call.store, call.account.id, conversationId, changes, upTo);
    }
    return {};
  },
};
