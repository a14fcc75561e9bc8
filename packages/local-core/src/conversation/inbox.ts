// The list of conversations: groups and people, and one row for each agent. Each person pins and
// mutes rows for themselves.

import type {
  DirectInboxRow,
  GroupInboxRow,
  InboxRow,
  InboxSnapshot,
  TopicSession,
} from "@orvane/protocol/records/inbox";
import type { Command, Query } from "../call.ts";
import { flag, optionalText, text } from "../input.ts";
import { parseStored } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { Turns } from "../teammates/turns.ts";
import { requireRole } from "../workspace/access.ts";
import { draftPreviews } from "./drafts.ts";
import {
  aroundPreview,
  describe,
  hasContent,
  isAsking,
  isUnread,
  type ListedConversation,
  latestWords,
  rowKey,
} from "./listed.ts";
import { avatarFrom } from "./messages.ts";

/**
 * How many rows a window asks for at first; loadMore widens that for the one window.
 */
const FIRST_LENGTH = 200;
/**
 * One agent's topics come in pages of this length.
 */
const TOPIC_PAGE = 50;
/** The sidebar shows the topics of all agents, most of them in one look. */
const TOPICS_OF_ALL = 500;

export const open: Query<"inbox.open", { turns: Turns }> = (
  { core, store, account, caller, windowId },
  args,
): InboxSnapshot => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  // Set from within the callback below, so it may be read only after the list has been made.
  let hasMore = false;
  const ids = caller.open.list(windowId, `inbox:${workspaceId}`, FIRST_LENGTH, (length) => {
    // One more than needed is asked for: with a length of 200, a 201st conversation shows that
    // there are more, and is then cut off.
    const latest = inboxConversations(store, workspaceId, account.id, length + 1);
    hasMore = latest.length > length;
    return latest.slice(0, length);
  });
  return {
    rows: describe(store, account.id, ids).map((row) => toInboxRow(core.turns, row)),
    has_more: hasMore,
    unsent_previews: unsentPreviews(store, workspaceId, account.id),
    draft_previews: draftPreviews(store, workspaceId, account.id),
  };
};

/**
 * An agent has one row: its latest session with something new, or else the one that waits for an
 * answer, or in which the reader has begun to write since anything was said. It stands at the place of
 * the latest that holds messages; one that was only begun hides none of them. An agent that the reader
 * made shows from the start.
 */
function inboxConversations(
  store: Store,
  workspaceId: string,
  accountId: string,
  limit: number,
): string[] {
  // Gives a subquery for the agent of the surrounding query, which must call it a. It yields NULL
  // where no session fits, so that coalesce goes on to the next choice. The condition becomes part
  // of the SQL, so it has to be text from this code and never input.
  const latestSession = (condition: string) =>
    `(SELECT s.id FROM conversations s WHERE s.kind = 'session' AND s.owner_id = @me
        AND s.agent_id = a.id AND ${condition} ORDER BY s.place DESC, s.rowid DESC LIMIT 1)`;
  // For an agent, c decides whether there is a row and where it stands, while the selected id
  // decides which session it shows. If the session at place 9 is read and one at place 5 has
  // last_seq 4 and owner_read_seq 2, the row shows the second at place 9. An agent for which no c
  // is found has no row. Groups are listed even when empty, direct conversations only with
  // content. Pinned rows come first, so the limit cuts off others before them.
  return store.values<string>(
    `WITH begun AS MATERIALIZED (
       SELECT s.id, s.agent_id, s.place, d.saved_at FROM drafts d JOIN conversations s ON s.id = d.stream_id
       WHERE d.account_key = @me AND d.draft <> 'null' AND s.kind = 'session' AND s.owner_id = @me
     ), listed AS (
       SELECT c.id, c.id AS row_key, c.place, c.rowid AS born FROM participants p
       CROSS JOIN conversations c ON c.id = p.conversation_id
       WHERE p.account_id = @me AND p.kind <> 'session' AND c.workspace_id = @workspaceId
         AND (c.kind = 'group' OR ${hasContent("c")})
       UNION ALL
       SELECT coalesce(${latestSession("s.last_seq > s.owner_read_seq")},
         (SELECT s.id FROM approvals q JOIN conversations s ON s.id = q.conversation_id
          WHERE q.status = 'pending' AND s.kind = 'session' AND s.owner_id = @me
            AND s.agent_id = a.id AND ${isAsking("s")} ORDER BY s.place DESC LIMIT 1),
         (SELECT b.id FROM begun b WHERE b.agent_id = a.id AND b.saved_at >= c.last_activity_at
          ORDER BY b.place DESC LIMIT 1), c.id),
         'agent:' || a.id, c.place, c.rowid
       FROM agents a JOIN conversations c ON c.id = coalesce(${latestSession("s.last_seq > 0")},
         ${latestSession(hasContent("s"))},
         CASE WHEN a.created_by = @me AND a.archived_at IS NULL THEN ${latestSession("1")} END)
       WHERE a.workspace_id = @workspaceId
     )
     SELECT l.id FROM listed l LEFT JOIN row_preferences p ON p.account_id = @me
       AND p.workspace_id = @workspaceId AND p.row_key = l.row_key
     ORDER BY coalesce(p.pinned, 0) DESC, l.place DESC, l.born DESC LIMIT @limit`,
    { workspaceId, me: accountId, limit },
  );
}

/**
 * The id loses its kind, which the row states apart: "session:a" becomes "a". What depends on the
 * reader, such as unread, pinned and muted, is put in here and not in groupPreview, which also
 * serves rows told to everybody.
 */
function toInboxRow(turns: Turns, row: ListedConversation): InboxRow {
  const id = row.id.slice(row.id.indexOf(":") + 1);
  const common = {
    preview: row.preview,
    line: row.line,
    unread: isUnread(row),
    pinned: row.pinned === 1,
    muted: row.muted === 1,
    last_activity_at: row.last_activity_at,
  };
  switch (row.kind) {
    case "session": {
      const { preview_error: failure } = aroundPreview(row);
      // Whoever adds a word to what they asked is still waited for.
      const isAsking = row.asking === 1 || turns.in(row.id).some((turn) => turn.isAsking);
      // The fields asking, is_planned and preview_error are there only when they apply; a page has
      // to take their absence as no.
      return {
        kind: "session",
        ...common,
        session_id: id,
        agent: { id: row.agent_id ?? "", name: row.name, avatar: parseStored(row.picture) },
        title: row.title,
        running: turns.isAnswering(row.id),
        ...(isAsking && { asking: true }),
        ...(row.is_planned === 1 && { is_planned: true }),
        ...(failure && { preview_error: failure }),
        channel: null,
        last_delivery_seq: row.last_seq,
      };
    }
    case "direct":
      return {
        kind: "direct",
        ...common,
        direct_id: id,
        peer: { user_id: row.peer ?? "", name: row.name, image: row.picture },
        preview_author: row.preview_author,
        notify_seq: row.last_seq,
      };
    // A group's asking comes from the stored row alone; turns are looked at for sessions only.
    case "group":
      return {
        kind: "group",
        ...common,
        group_id: id,
        name: row.name,
        avatar: avatarFrom(row.picture, false),
        ...groupPreview(row),
        missed_thread: row.missed_thread,
        mentioned: row.mentioned === 1,
        ...(row.asking === 1 && { asking: true }),
      };
  }
}

/**
 * Used for one reader's list and for sharedRow, so nothing in here may depend on who reads.
 * Without a reply there is no latest_reply, and a preview that comes from neither a user nor an
 * agent has no sender.
 */
function groupPreview(row: ListedConversation) {
  const { preview_kind: kind, preview_author: author, preview_name: name, reply_name } = row;
  return {
    ...aroundPreview(row),
    preview_at: row.preview_at ?? 0,
    latest_reply:
      reply_name === null
        ? null
        : {
            name: reply_name,
            preview: latestWords(row.reply ?? "").preview,
            author_id: row.reply_author,
          },
    preview_sender:
      author !== null && (kind === "user" || kind === "agent")
        ? { kind, id: author, name: name ?? "" }
        : null,
  };
}

/** What a message changes in the rows of all who share the conversation. */
export function sharedRow(
  store: Store,
  conversationId: string,
): Partial<DirectInboxRow | GroupInboxRow> {
  // The row is described for no one in particular, so what differs between readers, such as
  // unread, pinned, muted and mentioned, must stay out of the result.
  const [row] = describe(store, "", [conversationId]);
  // An empty change leaves the rows as they are when it is merged into them.
  if (!row) return {};
  const common = { preview: row.preview, line: row.line, last_activity_at: row.last_activity_at };
  return row.kind === "group"
    ? { ...common, ...groupPreview(row) }
    : { ...common, preview_author: row.preview_author, notify_seq: row.last_seq };
}

/**
 * Messages without an error are still on their way and don't count. Several refused ones may share
 * a row; as they come oldest first and a later entry takes the place of an earlier one, the
 * preview is that of the newest.
 */
function unsentPreviews(store: Store, workspaceId: string, accountId: string) {
  const unsent = store.all<{ row_key: string; content: string }>(
    `SELECT ${rowKey} AS row_key, json_extract(o.request, '$.content') AS content
     FROM outbox o JOIN conversations c ON c.id = o.conversation_id
     WHERE o.account_id = ? AND c.workspace_id = ? AND o.error <> 'null' ORDER BY o.created_at`,
    accountId,
    workspaceId,
  );
  return Object.fromEntries(
    unsent.map(({ row_key, content }) => [row_key, latestWords(content).preview]),
  );
}

/**
 * Gives no rows itself. It lets this window's list grow and tells the person that the inbox has
 * changed; the longer list comes from inbox.open.
 */
export const loadMore: Command<"inbox.loadMore"> = (
  { account, caller, windowId },
  args,
  changes,
) => {
  const workspaceId = text(args, "workspaceId");
  caller.open.widen(windowId, `inbox:${workspaceId}`);
  changes.tellPerson(account.id, `inbox:${workspaceId}`, "inbox_changed");
};

export const setPreference: Command<"inbox.setPreference"> = (
  { store, account },
  args,
  changes,
) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  // A preference that wasn't given becomes null, which is not the same as 0: null keeps what is
  // stored, 0 turns it off.
  const bit = (name: "pinned" | "muted") => {
    const value = flag(args, name);
    return value === undefined ? null : Number(value);
  };
  // Pinning sends pinned 1 and muted null. A new row then gets 1 and 0, while a row that was muted
  // keeps its 1, since the bare names in the update mean the stored values.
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
  changes.ownInbox(account.id, workspaceId);
};

export const topics: Query<"conv.topics", { turns: Turns }> = ({ core, store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const agentId = optionalText(args, "agentId");
  const length = agentId === null ? TOPICS_OF_ALL : TOPIC_PAGE;
  // A cursor is a place and a rowid: "12.7" goes on below place 12, rowid 7. Without one, the
  // highest number stands in for the place, so the list begins at its top. Parts that aren't
  // digits are dropped.
  const [place = Number.MAX_SAFE_INTEGER, born = 0] = (optionalText(args, "cursor") ?? "")
    .split(".", 2)
    .flatMap((part) => (/^\d+$/.test(part) ? [Number(part)] : []));
  // Place and rowid are compared as a pair, in the order they are sorted by. Sessions that share a
  // place are thus neither skipped nor repeated between pages: after "12.7" comes rowid 6 at place
  // 12, but not rowid 8.
  const found = store.all<{ id: string; cursor: string }>(
    `SELECT c.id, c.place || '.' || c.rowid AS cursor FROM conversations c
     WHERE c.kind = 'session' AND c.owner_id = @me AND c.workspace_id = @workspaceId
       ${agentId === null ? "" : "AND c.agent_id = @agentId"}
       AND (c.place, c.rowid) < (@place, @born) AND ${hasContent("c")}
     ORDER BY c.place DESC, c.rowid DESC LIMIT ${length + 1}`,
    { me: account.id, workspaceId, place, born, ...(agentId !== null && { agentId }) },
  );
  // The extra session only shows that more follow. The next cursor comes from the last one on the
  // page; taken from the extra one, it would skip that session, as the comparison leaves out the
  // cursor's own.
  const page = found.slice(0, length);
  const sessions = describe(
    store,
    account.id,
    page.map(({ id }) => id),
  );
  // The query finds only sessions that the account owns, so owned_by_me and the initiator's name
  // need no lookup.
  return {
    sessions: sessions.map(
      (row): TopicSession => ({
        id: row.id.slice("session:".length),
        agent: { id: row.agent_id ?? "", name: row.name, avatar: parseStored(row.picture) },
        title: row.title,
        preview: row.preview,
        preview_error: aroundPreview(row).preview_error,
        has_unread: isUnread(row),
        running: core.turns.isAnswering(row.id),
        channel: null,
        last_reply_at: row.last_activity_at,
        last_activity_at: row.last_activity_at,
        owned_by_me: true,
        initiator_name: account.name,
      }),
    ),
    next_cursor: found.length > page.length ? (page.at(-1)?.cursor ?? null) : null,
  };
};
