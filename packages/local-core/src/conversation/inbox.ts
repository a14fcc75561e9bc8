// The list of conversations: groups and people, and one row for each agent.

import type { InboxRow, InboxSnapshot, TopicSession } from "@orvane/protocol/records/inbox";
import type { Command, Query } from "../call.ts";
import type { LocalCore } from "../core.ts";
import { flag, optionalText, text } from "../input.ts";
import { type ConversationRow, parseStored } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { requireRole } from "../workspace/access.ts";
import { avatarFrom, type GroupBody } from "./messages.ts";

const FIRST_LENGTH = 200;
const TOPIC_PAGE = 50;
const PREVIEW_LENGTH = 300;

/** The key of the conversation's row: an agent's sessions share one. */
const rowKey = "CASE c.kind WHEN 'session' THEN 'agent:' || c.agent_id ELSE c.id END";

export type ListedConversation = ConversationRow & {
  readonly row_key: string;
  readonly name: string;
  readonly picture: string | null;
  readonly peer: string | null;
  readonly preview: string | null;
  readonly preview_body: string | null;
  readonly preview_kind: "user" | "agent" | "system" | null;
  readonly preview_author: string | null;
  readonly preview_name: string | null;
  readonly read_seq: number;
  readonly mentioned: number;
  readonly pinned: number;
  readonly muted: number;
};

/** All that somebody takes part in, latest first. */
export function conversationsOf(
  store: Store,
  workspaceId: string,
  accountId: string,
  kind = "",
): ListedConversation[] {
  return store.all<ListedConversation>(
    `SELECT c.*, ${rowKey} AS row_key,
       coalesce(a.callsign, g.name, o.name, '') AS name,
       CASE c.kind WHEN 'session' THEN a.avatar WHEN 'group' THEN g.avatar ELSE o.avatar_url END AS picture,
       o.id AS peer, substr(m.plain_text, 1, ${PREVIEW_LENGTH}) AS preview,
       CASE c.kind WHEN 'group' THEN m.body END AS preview_body, m.author_kind AS preview_kind,
       m.author_id AS preview_author, m.author_name AS preview_name,
       coalesce(r.seq, 0) AS read_seq, coalesce(p.pinned, 0) AS pinned, coalesce(p.muted, 0) AS muted,
       c.kind = 'group' AND c.last_seq > coalesce(r.seq, 0) AND EXISTS (
         SELECT 1 FROM mentions n JOIN messages s ON s.seq = n.seq
         WHERE n.account_id = @me AND s.conversation_id = c.id AND n.seq > coalesce(r.seq, 0)
       ) AS mentioned
     FROM conversations c
     JOIN participants t ON t.conversation_id = c.id AND t.account_id = @me
     LEFT JOIN agents a ON a.id = c.agent_id
     LEFT JOIN groups g ON g.id = c.group_id
     LEFT JOIN accounts o ON o.id = CASE c.owner_id WHEN @me THEN c.peer_id ELSE c.owner_id END
     LEFT JOIN messages m ON m.seq = c.preview_seq
     LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
     LEFT JOIN row_preferences p ON p.account_id = @me AND p.workspace_id = c.workspace_id
       AND p.row_key = ${rowKey}
     WHERE c.workspace_id = @workspaceId AND (@kind = '' OR c.kind = @kind)
       AND (c.kind = 'group' OR c.last_seq > 0 OR EXISTS (
         SELECT 1 FROM drafts d WHERE d.account_id = @me AND d.conversation_id = c.id
       ))
     ORDER BY c.last_activity_at DESC, c.rowid DESC`,
    { workspaceId, me: accountId, kind },
  );
}

export function isUnread({ last_seq, read_seq }: ListedConversation): boolean {
  return last_seq > read_seq;
}

export const open: Query = ({ core, store, account, windowId }, args): InboxSnapshot => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const rows = oneForEachAgent(conversationsOf(store, workspaceId, account.id));
  const sorted = [...rows.filter(({ pinned }) => pinned), ...rows.filter(({ pinned }) => !pinned)];
  const length = core.open.open(windowId, `inbox:${workspaceId}`, FIRST_LENGTH);
  return {
    rows: sorted.slice(0, length).map((row) => toInboxRow(core, row)),
    has_more: sorted.length > length,
    unsent_previews: unsentPreviews(store, workspaceId, account.id),
    draft_previews: draftPreviews(store, workspaceId, account.id),
  };
};

/** Of an agent's sessions the latest with something new shows, else the latest. */
function oneForEachAgent(rows: readonly ListedConversation[]): ListedConversation[] {
  const chosen = new Map<string, ListedConversation>();
  for (const row of rows) {
    const earlier = chosen.get(row.row_key);
    if (!earlier || (isUnread(row) && !isUnread(earlier))) chosen.set(row.row_key, row);
  }
  return [...chosen.values()];
}

function toInboxRow(core: LocalCore, row: ListedConversation): InboxRow {
  const id = row.id.slice(row.id.indexOf(":") + 1);
  const common = {
    preview: row.preview ?? "",
    unread: isUnread(row),
    pinned: row.pinned === 1,
    muted: row.muted === 1,
    last_activity_at: row.last_activity_at,
  };
  switch (row.kind) {
    case "session":
      return {
        kind: "session",
        ...common,
        session_id: id,
        agent: { id: row.agent_id ?? "", name: row.name, avatar: parseStored(row.picture) },
        title: row.title,
        running: core.teammates.isWorking(row.id),
        channel: null,
        last_delivery_seq: row.last_seq,
      };
    case "direct":
      return {
        kind: "direct",
        ...common,
        direct_id: id,
        peer: { user_id: row.peer ?? "", name: row.name, image: row.picture },
        notify_seq: row.last_seq,
      };
    case "group": {
      const body = parseStored<GroupBody>(row.preview_body);
      const { preview_kind: kind, preview_author: author, preview_name: name } = row;
      return {
        kind: "group",
        ...common,
        group_id: id,
        name: row.name,
        avatar: avatarFrom(row.picture, false),
        preview_entities: body?.entities ?? [],
        preview_sender:
          author !== null && (kind === "user" || kind === "agent")
            ? { kind, id: author, name: name ?? "" }
            : null,
        preview_error: body?.error ?? null,
        mentioned: row.mentioned === 1,
      };
    }
  }
}

function unsentPreviews(store: Store, workspaceId: string, accountId: string) {
  const unsent = store.all<{ row_key: string; content: string }>(
    `SELECT ${rowKey} AS row_key, json_extract(o.request, '$.content') AS content
     FROM outbox o JOIN conversations c ON c.id = o.conversation_id
     WHERE o.account_id = ? AND c.workspace_id = ? ORDER BY o.created_at`,
    accountId,
    workspaceId,
  );
  return Object.fromEntries(unsent.map(({ row_key, content }) => [row_key, content]));
}

function draftPreviews(store: Store, workspaceId: string, accountId: string) {
  const drafts = store.all<{ stream_id: string; words: string }>(
    `SELECT d.stream_id, json_extract(d.draft, '$.text') AS words
     FROM drafts d JOIN conversations c ON c.id = d.conversation_id
     WHERE d.account_id = ? AND c.workspace_id = ? AND words <> ''`,
    accountId,
    workspaceId,
  );
  return Object.fromEntries(drafts.map(({ stream_id, words }) => [stream_id, words]));
}

export const loadMore: Command = ({ core, windowId }, args, changes) => {
  const workspaceId = text(args, "workspaceId");
  core.open.widen(windowId, `inbox:${workspaceId}`);
  changes.tell(`inbox:${workspaceId}`, "inbox_changed");
};

export const setPreference: Command = ({ store, account }, args, changes) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const bit = (name: string) => {
    const value = flag(args, name);
    return value === undefined ? null : Number(value);
  };
  store.run(
    `INSERT INTO row_preferences (account_id, workspace_id, row_key, pinned, muted)
     VALUES (@me, @workspaceId, @key, coalesce(@pinned, 0), coalesce(@muted, 0))
     ON CONFLICT DO UPDATE SET pinned = coalesce(@pinned, pinned), muted = coalesce(@muted, muted)`,
    {
      me: account.id,
      workspaceId,
      key: text(args, "rowKey"),
      pinned: bit("pinned"),
      muted: bit("muted"),
    },
  );
  changes.inbox(workspaceId);
};

export const topics: Query = ({ core, store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const agentId = optionalText(args, "agentId");
  const sessions = conversationsOf(store, workspaceId, account.id, "session").filter(
    ({ agent_id }) => agentId === null || agent_id === agentId,
  );
  const start = Math.max(0, Number.parseInt(optionalText(args, "cursor") ?? "0", 10) || 0);
  const end = start + TOPIC_PAGE;
  return {
    sessions: sessions.slice(start, end).map(
      (row): TopicSession => ({
        id: row.id.slice("session:".length),
        agent: { id: row.agent_id ?? "", name: row.name, avatar: parseStored(row.picture) },
        title: row.title,
        preview: row.preview ?? "",
        has_unread: isUnread(row),
        running: core.teammates.isWorking(row.id),
        channel: null,
        last_reply_at: row.last_activity_at,
        last_activity_at: row.last_activity_at,
        owned_by_me: true,
        initiator_name: account.name,
      }),
    ),
    next_cursor: end < sessions.length ? String(end) : null,
  };
};
