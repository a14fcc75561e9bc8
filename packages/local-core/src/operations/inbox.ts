/*
 * Builds the list of conversations a person sees in a workspace, and the texts and settings shown
 * with it. One query gathers each conversation with its last message, read mark and preferences;
 * the inbox and the topic list both filter its result and turn it into their own records. Inbox
 * pages grow by a limit that core.loadedMessages holds for each window and workspace, while topics
 * are paged by a cursor the caller sends back. Commands change the limit or the stored preferences
 * and then report the inbox as changed.
 */
import type { AvatarValue } from "../../../../apps/desktop/shared/records/avatar.ts";
import type {
  InboxRow,
  InboxSnapshot,
  TopicSession,
} from "../../../../apps/desktop/shared/records/inbox.ts";
import type { Command, LocalCore, Query } from "../core.ts";
import { flag, optionalText, text } from "../input.ts";
import { requireRole } from "../people.ts";
import { type ConversationRow, parseStored } from "../rows.ts";
import type { Store } from "../store/database.ts";
import { tellUnread } from "../unread.ts";

type ListedRow = ConversationRow & {
  callsign: string | null;
  agent_avatar: string | null;
  group_name: string | null;
  group_avatar: string | null;
  peer_name: string | null;
  peer_image: string | null;
  /**
   * The account at the other end of a direct conversation, seen from the person asking; null for
   * other kinds.
   */
  other_id: string | null;
  preview: string | null;
  preview_kind: "user" | "agent" | "system" | null;
  preview_author: string | null;
  preview_author_name: string | null;
  /**
   * The last message seq this person has read, or 0 where no mark exists, which makes a
   * conversation with messages from others unread.
   */
  read_seq: number;
  pinned: number | null;
  muted: number | null;
  /**
   * The key preferences are stored under. Sessions use the agent, as in "agent:a1", so a pin or
   * mute holds for whichever session of that agent is latest; other kinds use their conversation
   * id.
   */
  row_key: string;
};

/** All conversations of somebody in a workspace, latest first. */
function listConversations(store: Store, workspaceId: string, accountId: string): ListedRow[] {
  // The joins on groups and accounts carry the kind in their condition, so they yield nulls for
  // other kinds instead of dropping the row. substr from 7 cuts "group:" off the id. A group is
  // listed when it is public or the person is a member, everything else only for its owner or
  // peer. The order matters to callers: the id breaks ties, and the inbox relies on the latest
  // session coming first.
  return store
    .prepare<unknown[], ListedRow>(
      `SELECT c.*, a.callsign, a.avatar AS agent_avatar, g.name AS group_name, g.avatar AS group_avatar,
         o.id AS other_id, o.name AS peer_name, o.avatar_url AS peer_image,
         substr(m.plain_text, 1, 300) AS preview, m.author_kind AS preview_kind,
         m.author_id AS preview_author, m.author_name AS preview_author_name,
         coalesce(r.seq, 0) AS read_seq, p.pinned, p.muted,
         CASE c.kind WHEN 'session' THEN 'agent:' || c.agent_id ELSE c.id END AS row_key
       FROM conversations c
       LEFT JOIN agents a ON a.id = c.agent_id
       LEFT JOIN groups g ON c.kind = 'group' AND g.id = substr(c.id, 7)
       LEFT JOIN accounts o ON c.kind = 'direct' AND o.id = CASE c.owner_id WHEN @me THEN c.peer_id ELSE c.owner_id END
       LEFT JOIN messages m ON m.seq = c.last_seq
       LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
       LEFT JOIN row_preferences p ON p.account_id = @me AND p.workspace_id = c.workspace_id
         AND p.row_key = CASE c.kind WHEN 'session' THEN 'agent:' || c.agent_id ELSE c.id END
       WHERE c.workspace_id = @workspaceId AND (
         (c.kind <> 'group' AND (c.owner_id = @me OR c.peer_id = @me))
         OR g.visibility = 'public'
         OR EXISTS (SELECT 1 FROM group_members s WHERE s.group_id = g.id AND s.kind = 'user' AND s.person_id = @me)
       )
       ORDER BY c.last_activity_at DESC, c.id`,
    )
    .all({ workspaceId, me: accountId });
}

/**
 * With last_seq 42 and read_seq 40 a conversation is unread, unless message 42 is the person's
 * own: having written last counts as having read.
 */
function isUnread(row: ListedRow, accountId: string): boolean {
  return row.last_seq > row.read_seq && row.preview_author !== accountId;
}

function toInboxRow(core: LocalCore, row: ListedRow, accountId: string): InboxRow {
  const common = {
    preview: row.preview ?? "",
    unread: isUnread(row, accountId),
    pinned: row.pinned === 1,
    muted: row.muted === 1,
    last_activity_at: row.last_activity_at,
  };
  // Cuts at the first colon only, so "session:a:b" gives "a:b". An id without a colon stays whole,
  // because -1 + 1 is 0.
  const id = row.id.slice(row.id.indexOf(":") + 1);
  switch (row.kind) {
    case "session":
      return {
        kind: "session",
        ...common,
        session_id: id,
        agent: agentOf(row),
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
        peer: { user_id: row.other_id ?? "", name: row.peer_name ?? "", image: row.peer_image },
        notify_seq: row.last_seq,
      };
    // A group names the sender of its preview. A group without messages, or whose last message
    // comes from the system, has none.
    case "group":
      return {
        kind: "group",
        ...common,
        group_id: id,
        name: row.group_name ?? "",
        avatar: parseStored<AvatarValue>(row.group_avatar),
        preview_entities: [],
        preview_sender:
          row.preview_author === null || row.preview_kind === "system" || row.preview_kind === null
            ? null
            : {
                kind: row.preview_kind,
                id: row.preview_author,
                name: row.preview_author_name ?? "",
              },
        preview_error: null,
        mentioned: false,
      };
  }
}

function agentOf(row: ListedRow) {
  return {
    id: row.agent_id ?? "",
    name: row.callsign ?? "",
    avatar: parseStored<AvatarValue>(row.agent_avatar),
  };
}

const PAGE = 200;

/**
 * The limit is applied last, after the filter and the pinning, so that a pinned conversation
 * reaches the first page however old it is.
 */
export const open: Query = ({ core, store, account, windowId }, args): InboxSnapshot => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const agentsSeen = new Set<string>();
  // An agent has one row, for the latest of its sessions.
  const listed = listConversations(store, workspaceId, account.id).filter(
    ({ kind, agent_id, last_seq }) => {
      // Direct conversations stay hidden until they have a message. Groups show even when empty,
      // and so do sessions without an agent, which have nothing to be merged by.
      if (kind !== "session" || agent_id === null) return kind !== "direct" || last_seq > 0;
      // Rows arrive latest first, so the first session met for an agent is the one to keep.
      if (agentsSeen.has(agent_id)) return false;
      agentsSeen.add(agent_id);
      return true;
    },
  );
  // The key must be built exactly as loadMore builds it, or the window would never get past its
  // first page.
  const limit = core.loadedMessages.get(`${windowId} inbox ${workspaceId}`) ?? PAGE;
  const rows = listed.map((row) => toInboxRow(core, row, account.id));
  // Filtering twice keeps the order by last activity within both halves.
  const pinnedFirst = [
    ...rows.filter(({ pinned }) => pinned),
    ...rows.filter(({ pinned }) => !pinned),
  ];
  return {
    rows: pinnedFirst.slice(0, limit),
    has_more: pinnedFirst.length > limit,
    unsent_previews: unsentPreviews(store, workspaceId, account.id),
    draft_previews: draftPreviews(store, workspaceId, account.id),
  };
};

function unsentPreviews(
  store: Store,
  workspaceId: string,
  accountId: string,
): Record<string, string> {
  const unsent = store
    .prepare<unknown[], { row_key: string; content: string }>(
      `SELECT CASE c.kind WHEN 'session' THEN 'agent:' || c.agent_id ELSE c.id END AS row_key,
         json_extract(o.request, '$.content') AS content
       FROM outbox o JOIN conversations c ON c.id = o.conversation_id
       WHERE o.account_id = ? AND c.workspace_id = ? AND o.status = 'failed' ORDER BY o.created_at`,
    )
    .all(accountId, workspaceId);
  // Failed messages come oldest first and a later entry replaces an earlier one with the same key,
  // so each row shows its newest failure.
  return Object.fromEntries(unsent.map(({ row_key, content }) => [row_key, content]));
}

function draftPreviews(
  store: Store,
  workspaceId: string,
  accountId: string,
): Record<string, string> {
  const drafts = store
    .prepare<unknown[], { id: string; text: string }>(
      `SELECT c.id, json_extract(d.draft, '$.text') AS text
       FROM drafts d JOIN conversations c ON c.id = d.conversation_id
       WHERE d.account_id = ? AND c.workspace_id = ?`,
    )
    .all(accountId, workspaceId);
  // A draft that holds only a quote or a reply has no text to preview and is left out. Unlike the
  // unsent previews, these are keyed by conversation id for sessions too.
  return Object.fromEntries(
    drafts.filter(({ text: draft }) => draft !== "").map(({ id, text: draft }) => [id, draft]),
  );
}

export const loadMore: Command = ({ core, windowId }, args, changes) => {
  const workspaceId = text(args, "workspaceId");
  const key = `${windowId} inbox ${workspaceId}`;
  // Raises how many rows the window gets from the top, not where they start: 200, then 400, then
  // 600. With 450 rows the second load clears has_more.
  core.loadedMessages.set(key, (core.loadedMessages.get(key) ?? PAGE) + PAGE);
  changes.inbox(workspaceId);
};

export const setPreference: Command = ({ core, store, account }, args, changes) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const pinned = flag(args, "pinned");
  const muted = flag(args, "muted");
  // Null stands for a flag that was not given, which the SQL must tell apart from false, stored as
  // 0.
  const bit = (value: boolean | undefined) => (value === undefined ? null : Number(value));
  // Only the given flags change. Sending pinned alone for a row with muted 1 leaves it muted; with
  // no row yet, muted starts at 0.
  store
    .prepare(
      `INSERT INTO row_preferences (account_id, workspace_id, row_key, pinned, muted)
       VALUES (@me, @workspaceId, @rowKey, coalesce(@pinned, 0), coalesce(@muted, 0))
       ON CONFLICT DO UPDATE SET pinned = coalesce(@pinned, pinned), muted = coalesce(@muted, muted)`,
    )
    .run({
      me: account.id,
      workspaceId,
      rowKey: text(args, "rowKey"),
      pinned: bit(pinned),
      muted: bit(muted),
    });
  changes.inbox(workspaceId);
  // Pinning doesn't touch the unread state, so it is told again only when muted was sent.
  if (muted !== undefined) tellUnread(core, account.id, changes);
};

const TOPIC_PAGE = 50;

/**
 * Lists sessions one by one, where the inbox folds them into one row for each agent. Sessions
 * without messages are left out, and a missing agentId means all agents.
 */
export const topics: Query = ({ core, store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const agentId = optionalText(args, "agentId");
  const sessions = listConversations(store, workspaceId, account.id).filter(
    (row) =>
      row.kind === "session" && row.last_seq > 0 && (agentId === null || row.agent_id === agentId),
  );
  // The cursor is an offset into the filtered list. Text that is no number parses to NaN and falls
  // back to 0, and negative offsets are raised to 0.
  const start = Math.max(0, Number.parseInt(optionalText(args, "cursor") ?? "0", 10) || 0);
  const page = sessions.slice(start, start + TOPIC_PAGE).map(
    (row): TopicSession => ({
      id: row.id.slice("session:".length),
      agent: agentOf(row),
      title: row.title,
      preview: row.preview ?? "",
      has_unread: isUnread(row, account.id),
      running: core.teammates.isWorking(row.id),
      channel: null,
      last_activity_at: row.last_activity_at,
      owned_by_me: row.owner_id === account.id,
      initiator_name: account.name,
    }),
  );
  const end = start + TOPIC_PAGE;
  // With 120 sessions the cursors are "50" and "100", and the page starting at 100 returns null
  // because 150 is past the end.
  return { sessions: page, next_cursor: end < sessions.length ? String(end) : null };
};

/**
 * Names a conversation as one person sees it: a direct conversation bears the name of the other
 * side, so the result depends on accountId and can't be shared between accounts. A session without
 * a title goes by its agent's callsign alone.
 */
export function conversationTitle(
  store: Store,
  conversation: ConversationRow,
  accountId: string,
): string {
  const { kind, agent_id, owner_id, peer_id, title, id } = conversation;
  // A null key matches no row in SQL, so it ends in an empty name just as an unknown id does.
  const name = (sql: string, key: string | null) =>
    (store.prepare(sql).pluck().get(key) as string | undefined) ?? "";
  switch (kind) {
    case "session": {
      const agent = name("SELECT callsign FROM agents WHERE id = ?", agent_id);
      return title ? `${agent} · ${title}` : agent;
    }
    case "direct":
      return name(
        "SELECT name FROM accounts WHERE id = ?",
        owner_id === accountId ? peer_id : owner_id,
      );
    case "group":
      return name("SELECT name FROM groups WHERE id = ?", id.slice("group:".length));
  }
}
