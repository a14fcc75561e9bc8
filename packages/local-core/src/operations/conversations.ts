/*
 * Reads a conversation as a snapshot for one window, and carries out what people do in it: begin
 * it, write, react, load older messages, and retry or drop what wasn't sent. Most operations first
 * pass findConversation, which turns a stream id into the conversation and, inside a thread, its
 * root; a thread's stream therefore differs from its conversation, and writes announce both.
 * Sending and retrying share `deliver`, which stores the message before it asks teammates to
 * answer. How far back a window has loaded is kept in `core.loadedMessages`, which opening,
 * loading and closing must address by the same key.
 */
import { createHash, randomUUID } from "node:crypto";
import type { AvatarValue } from "../../../../apps/desktop/shared/records/avatar.ts";
import type {
  ConversationSnapshot,
  DirectMeta,
  GroupMeta,
  SessionMeta,
} from "../../../../apps/desktop/shared/records/conversation.ts";
import { ATTACHMENT_LIMIT } from "../../../../apps/desktop/shared/records/drafts.ts";
import type {
  MessageBlock,
  OutboxAttachment,
  OutboxItem,
} from "../../../../apps/desktop/shared/records/messages.ts";
import type { Changes } from "../changes.ts";
import {
  addMessage,
  type ConversationPlace,
  chatMessage,
  findConversation,
  groupMessage,
  groupPeople,
  groupRow,
  imageAvatar,
  latestMessages,
  plainTextOf,
  reactionsOf,
} from "../conversations.ts";
import type { Call, Command, LocalCore, Query } from "../core.ts";
import { fail, notFound } from "../failure.ts";
import { type Arguments, flag, optionalText, record, text, texts } from "../input.ts";
import { accountById, agentIn, requireRole, roleIn } from "../people.ts";
import { type ConversationRow, type FileRow, type MessageRow, parseStored } from "../rows.ts";
import type { Store } from "../store/database.ts";
import { markRead } from "../unread.ts";

/**
 * The number of messages a window starts with, and by which each request for older ones raises its
 * limit.
 */
const PAGE = 50;

/**
 * Builds the whole snapshot synchronously. Groups get avatars, thread counts and the work of
 * several teammates; sessions and direct conversations share a simpler form with one pending state
 * and a preview.
 */
export const open: Query = (call, args): ConversationSnapshot => {
  const { core, store, account, windowId } = call;
  const convStreamId = text(args, "convStreamId");
  const place = findConversation(store, text(args, "workspaceId"), convStreamId, account.id);
  const { conversation, threadRootId } = place;
  // Comes before isRead is asked, so that the answer can take this window into account.
  core.reading.open(windowId, conversation.id);
  if (core.reading.isRead(conversation.id) && conversation.last_seq > 0) {
    // Marking as read writes, and this is a query. The microtask runs only after this synchronous
    // function has returned, so the snapshot is complete before the change begins. A conversation
    // without messages has nothing to mark.
    queueMicrotask(() =>
      core.change((changes) => markRead(core, account.id, conversation.id, changes)),
    );
  }

  // Window and stream together form the key, so two windows on one conversation each keep their
  // own length.
  const limit = core.loadedMessages.get(`${windowId} ${convStreamId}`) ?? PAGE;
  const page = latestMessages(store, conversation.id, threadRootId, limit);
  const reactions = reactionsOf(store, page.rows);
  const common = {
    conv_stream_id: convStreamId,
    outbox: outboxOf(store, convStreamId, account.id),
    has_older: page.hasOlder,
    loading: false,
  };
  // In a thread the root message takes the place of the group's details as `meta`.
  if (conversation.kind === "group") {
    const avatars = avatarsOf(store, page.rows);
    const { pending, writing } = core.teammates.groupWork(conversation.id);
    return {
      ...common,
      meta:
        threadRootId === null
          ? groupMeta(call, conversation)
          : threadRoot(store, conversation.id, threadRootId),
      messages: withReplies(store, page.rows).map(({ row, replies }) => ({
        ...groupMessage(row, reactions.get(row.id) ?? [], avatars.get(row.author_id ?? "") ?? null),
        ...replies,
      })),
      pending,
      writing,
    };
  }
  // Direct and session conversations differ in their `meta` and in how chatMessage is told to
  // render. For both, `pending` is an empty object while an answer is being worked on and null
  // otherwise.
  const isDirect = conversation.kind === "direct";
  return {
    ...common,
    meta: isDirect ? directMeta(call, conversation) : sessionMeta(store, conversation),
    messages: page.rows.map((row) =>
      chatMessage(row, account, reactions.get(row.id) ?? [], isDirect),
    ),
    pending: core.teammates.isWorking(conversation.id) ? {} : null,
    streaming_preview: core.teammates.preview(conversation.id),
  };
};

/**
 * Authors may be agents or people, so one statement asks both tables and `kind` says how to read
 * the avatar: stored JSON for an agent, an image address for an account. The ids go in as one JSON
 * array, so the statement stays the same for any number of them. A message without an author adds
 * an empty id.
 */
function avatarsOf(store: Store, rows: readonly MessageRow[]): Map<string, AvatarValue | null> {
  const found = store
    .prepare<[string], { id: string; avatar: string | null; kind: string }>(
      `SELECT id, avatar, 'agent' AS kind FROM agents WHERE id IN (SELECT value FROM json_each(@ids))
       UNION ALL SELECT id, avatar_url, 'user' FROM accounts WHERE id IN (SELECT value FROM json_each(@ids))`,
    )
    .all({
      ids: JSON.stringify([...new Set(rows.map(({ author_id }) => author_id ?? ""))]),
    } as never);
  return new Map(
    found.map(({ id, avatar, kind }) => [
      id,
      kind === "agent" ? parseStored<AvatarValue>(avatar) : imageAvatar(avatar),
    ]),
  );
}

/** How each message's thread stands, asked for all at once. */
function withReplies(store: Store, rows: readonly MessageRow[]) {
  // Grouping yields only threads that have at least one reply. A message without replies therefore
  // gets `undefined` for `replies`, and spreading that adds no fields to it.
  const counts = new Map(
    store
      .prepare<[string], { root: string; count: number; latest: number }>(
        `SELECT thread_root_id AS root, count(*) AS count, max(created_at) AS latest FROM messages
         WHERE thread_root_id IN (SELECT value FROM json_each(?)) GROUP BY thread_root_id`,
      )
      .all(JSON.stringify(rows.map(({ id }) => id)))
      .map((thread) => [thread.root, thread]),
  );
  return rows.map((row) => {
    const thread = counts.get(row.id);
    return {
      row,
      replies: thread && {
        reply_count: thread.count,
        last_reply_at: new Date(thread.latest).toISOString(),
        latest_replies: latestReplies(store, row.id),
      },
    };
  });
}

/**
 * Takes the three newest and turns them round for reading: of replies 4 to 9 the query gives 9, 8,
 * 7 and the result is 7, 8, 9. Each text is cut to 300 characters.
 */
function latestReplies(store: Store, rootId: string) {
  return store
    .prepare<[string], { sender: string; content: string }>(
      `SELECT author_name AS sender, substr(plain_text, 1, 300) AS content FROM messages
       WHERE thread_root_id = ? ORDER BY seq DESC LIMIT 3`,
    )
    .all(rootId)
    .reverse();
}

/**
 * Both ids must match, so a message of another conversation can't serve as the root here.
 */
function threadRoot(store: Store, conversationId: string, rootId: string) {
  const row =
    store
      .prepare<[string, string], MessageRow>(
        "SELECT * FROM messages WHERE id = ? AND conversation_id = ?",
      )
      .get(rootId, conversationId) ?? notFound("The thread");
  const avatar = avatarsOf(store, [row]).get(row.author_id ?? "") ?? null;
  // The batch helpers are reused with a list of one row, hence the single element taken out.
  const [counted] = withReplies(store, [row]);
  return {
    ...groupMessage(row, reactionsOf(store, [row]).get(row.id) ?? [], avatar),
    ...counted?.replies,
  };
}

/**
 * A session with an archived agent can still be read and deleted, but not written to.
 */
function sessionMeta(
  store: Store,
  { workspace_id, agent_id, title }: ConversationRow,
): SessionMeta {
  const agent = agentIn(store, workspace_id, agent_id ?? "");
  return {
    agent: { id: agent.id, name: agent.callsign, avatar: parseStored<AvatarValue>(agent.avatar) },
    title,
    can: { write: agent.archived_at === null, delete: true },
  };
}

function directMeta(
  { store, account }: Call,
  { workspace_id, owner_id, peer_id }: ConversationRow,
): DirectMeta {
  // prepareDirect stores the two people in sorted order, so owner and peer don't tell who began.
  // The other side is whichever of the two isn't this account: with owner a and peer b, a sees b
  // and b sees a.
  const peer = accountById(store, (owner_id === account.id ? peer_id : owner_id) ?? "");
  // If the other account no longer exists, the conversation still opens, with empty texts and
  // `member` false.
  return {
    peer: {
      user_id: peer?.id ?? "",
      name: peer?.name ?? "",
      image: peer?.avatar_url ?? null,
      member: peer !== undefined && roleIn(store, workspace_id, peer.id) !== undefined,
    },
  };
}

function groupMeta({ store, account }: Call, { id, workspace_id }: ConversationRow): GroupMeta {
  // The conversation's id is the group's id behind a prefix: `group:g1` leads to group `g1`.
  const group = groupRow(store, id.slice("group:".length));
  // Whoever created the group may manage it whatever their role; for others the role has to be
  // something other than `member`.
  const leads =
    group.created_by === account.id || roleIn(store, workspace_id, account.id) !== "member";
  const people = groupPeople(store, group);
  // Whether someone is muted is left out of `members` and given only in `seats`, which lists
  // agents alone.
  return {
    group: {
      id: group.id,
      name: group.name,
      avatar: parseStored<AvatarValue>(group.avatar),
      visibility: group.visibility,
      reply_mode: group.reply_mode === "thread" ? "thread" : "stream",
      standing_instructions: group.standing_instructions,
      can: {
        mention_everyone: true,
        edit: leads,
        delete: leads,
        manage_members: leads,
        set_visibility: leads,
      },
    },
    members: people.map(({ muted: _, ...person }) => person),
    seats: people
      .filter(({ kind }) => kind === "agent")
      .map(({ id: agent_id, muted }) => ({ agent_id, muted })),
  };
}

/**
 * Returns no messages itself. It raises this window's limit and announces the conversation as
 * changed; the next `open` reads the longer stretch from the newest message back.
 */
export const loadOlder: Command = ({ core, store, account, windowId }, args, changes) => {
  const convStreamId = text(args, "convStreamId");
  findConversation(store, text(args, "workspaceId"), convStreamId, account.id);
  const key = `${windowId} ${convStreamId}`;
  // A window that has no entry yet stands at 50, so the first call stores 100 and the second 150.
  core.loadedMessages.set(key, (core.loadedMessages.get(key) ?? PAGE) + PAGE);
  changes.conversation(convStreamId);
};

export const close: Command = ({ core, windowId }, args) => {
  const convStreamId = text(args, "convStreamId");
  core.reading.close(windowId, convStreamId);
  // Without this, opening the conversation again in this window would load the longer stretch
  // instead of starting at one page.
  core.loadedMessages.delete(`${windowId} ${convStreamId}`);
};

export const prepareSession: Command = ({ store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const sessionId = text(args, "sessionId");
  // The id comes from the page and becomes part of a conversation id. Colons and spaces are
  // refused, which this code uses as separators in ids and in the keys of loadedMessages.
  if (!/^[\w-]{1,64}$/.test(sessionId))
    fail("validation", "invalid_argument", "sessionId must be an identifier");
  const agent = agentIn(store, workspaceId, text(record(args.agent), "id"));
  const id = `session:${sessionId}`;
  // Preparing the same session again leaves the existing row as it is, including its agent and
  // title.
  store
    .prepare(
      `INSERT OR IGNORE INTO conversations (id, workspace_id, kind, owner_id, agent_id, last_activity_at)
       VALUES (?, ?, 'session', ?, ?, ?)`,
    )
    .run(id, workspaceId, account.id, agent.id, Date.now());
  // Since the page chose the id, the insert may have met a row that was already there. This looks
  // it up for this account before the id is given back.
  findConversation(store, workspaceId, id, account.id);
  return { convStreamId: id };
};

/**
 * Finds or creates the one direct conversation that two people have in a workspace.
 */
export const prepareDirect: Command = ({ store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const peerId = text(record(args.peer), "user_id");
  // Oneself and someone without a role in the workspace are refused with the same answer.
  if (peerId === account.id || !roleIn(store, workspaceId, peerId)) notFound("The person");
  // Both sides arrive at the same conversation, whoever begins it.
  const pair = [account.id, peerId].sort();
  // The name depends only on the workspace and the sorted pair: a writing to b and b writing to a
  // in w both hash `w a b`. In another workspace the same two people get another conversation.
  // Changing this input or its order would lose the way to existing ones.
  const name = createHash("sha256")
    .update([workspaceId, ...pair].join(" "))
    .digest("hex")
    .slice(0, 32);
  // The sorted pair fills `owner_id` and `peer_id`, so the owner is the one who sorts first, not
  // the one who began. directMeta relies on just these two columns.
  store
    .prepare(
      `INSERT OR IGNORE INTO conversations (id, workspace_id, kind, owner_id, peer_id, last_activity_at)
       VALUES (?, ?, 'direct', ?, ?, ?)`,
    )
    .run(`direct:${name}`, workspaceId, ...pair, Date.now());
  return { convStreamId: `direct:${name}` };
};

/**
 * Checks everything about text and files before the first write, then delivers, and clears the
 * composer last.
 */
export const sendMessage: Command = (call, args, changes) => {
  const { store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const convStreamId = text(args, "convStreamId");
  const place = findConversation(store, workspaceId, convStreamId, account.id);
  const content = text(args, "content");
  const attachmentIds = texts(args, "attachmentIds");
  if (attachmentIds.length > ATTACHMENT_LIMIT) {
    fail("validation", "too_many_attachments", `A message takes at most ${ATTACHMENT_LIMIT} files`);
  }
  const files = stagedFiles(call, convStreamId, attachmentIds);
  // Spaces alone don't count as a text, but they pass when a file comes along.
  if (content.trim() === "" && files.length === 0) {
    fail("validation", "empty_message", "A message needs a text or a file");
  }
  deliver(call, place, convStreamId, { ...args, content }, files, changes);
  // Only what this message takes along leaves the composer.
  store
    .prepare(
      "DELETE FROM staged_files WHERE account_id = ? AND file_key IN (SELECT value FROM json_each(?))",
    )
    .run(account.id, JSON.stringify(attachmentIds));
  if (flag(args, "clearDraft")) {
    store
      .prepare("DELETE FROM drafts WHERE account_id = ? AND conversation_id = ?")
      .run(account.id, convStreamId);
  }
  // Told even when the draft's text stays, because the staged files may have left the composer.
  changes.tell(`conv:${convStreamId}`, "draft_changed", { convStreamId });
};

/**
 * The ids are file keys, not the local ids of staging. Each file has to be ready and staged by
 * this account in this very conversation; a single one that isn't makes the whole message fail.
 * The order of the ids is kept.
 */
function stagedFiles(
  { store, account }: Call,
  convStreamId: string,
  attachmentIds: readonly string[],
): FileRow[] {
  return attachmentIds.map(
    (id) =>
      store
        .prepare<unknown[], FileRow>(
          `SELECT f.* FROM files f JOIN staged_files s ON s.file_key = f.key
           WHERE f.key = ? AND s.account_id = ? AND s.conversation_id = ? AND s.status = 'ready'`,
        )
        .get(id, account.id, convStreamId) ?? notFound("An attached file"),
  );
}

/**
 * Stores a message in the form its conversation uses: groups keep the text with entities and
 * attachments split into images and files, the others keep a list of blocks. The steps after that
 * are the same for all kinds.
 */
function deliver(
  call: Call,
  { conversation, threadRootId }: ConversationPlace,
  convStreamId: string,
  args: Arguments,
  files: readonly FileRow[],
  changes: Changes,
): void {
  const { core, store, account } = call;
  const content = text(args, "content");
  const author = { kind: "user", id: account.id, name: account.name } as const;
  const now = Date.now();
  if (conversation.kind === "group") {
    const isImage = ({ mime_type }: FileRow) => mime_type.startsWith("image/");
    // A thread named in the arguments goes before the one that the stream stands for. With
    // neither, the message belongs to the main stream.
    addMessage(store, {
      conversationId: conversation.id,
      threadRootId: optionalText(args, "threadRootId") ?? threadRootId,
      author,
      now,
      plainText: content,
      body: {
        content,
        entities: Array.isArray(args.entities) ? args.entities : [],
        reply_to_id: optionalText(record(args.replyTo), "message_id"),
        ...(files.length > 0 && {
          attachments: {
            images: files
              .filter(isImage)
              .map((file) => ({ url: core.files.url(file), alt: file.name, size: file.size })),
            files: files
              .filter((file) => !isImage(file))
              .map((file) => ({ name: file.name, url: core.files.url(file), size: file.size })),
          },
        }),
      },
    });
  } else {
    // Files come first and the text after them.
    const blocks: MessageBlock[] = files.map((file) => ({
      type: "attachment",
      name: file.name,
      url: core.files.url(file),
      size: sizeText(file.size),
      ...(file.mime_type.startsWith("image/") && { kind: "image" }),
    }));
    // A message of files alone gets no empty text block.
    if (content !== "") blocks.push({ type: "text", text: content });
    addMessage(store, {
      conversationId: conversation.id,
      author,
      now,
      plainText: plainTextOf(blocks),
      body: { blocks },
    });
    // The first message with a text names a session; a title that is already there stays.
    if (conversation.kind === "session" && conversation.title === null) {
      // Runs of white space become one space. Spreading the text splits it by code points, so the
      // cut after 60 never halves an emoji's surrogate pair.
      const title = [...content.replace(/\s+/g, " ").trim()].slice(0, 60).join("");
      // Files without a text give an empty title, stored as null, so that a later message can
      // still name the session.
      store
        .prepare("UPDATE conversations SET title = ? WHERE id = ?")
        .run(title || null, conversation.id);
    }
  }
  // Follows the storing, so that the sender's own message is among those being marked.
  markRead(core, account.id, conversation.id, changes);
  changes.conversation(convStreamId);
  // In a thread the two ids differ, and the main conversation changes too, as it shows the reply
  // count and the latest replies.
  if (convStreamId !== conversation.id) changes.conversation(conversation.id);
  changes.inbox(conversation.workspace_id);
  changes.lists("/api/app/activity");
  // Comes last, when the message is stored and its changes are announced.
  core.teammates.answer(conversation, { content, threadRootId, files, entities: args.entities });
}

/**
 * Whole bytes below 1024, then one decimal: 1023 gives `1023 B`, 1536 gives `1.5 KB` and 1048576
 * gives `1.0 MB`.
 */
export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const units = ["KB", "MB", "GB"];
  let value = bytes / 1024;
  let unit = 0;
  // Stops at the last unit, so 2048 gigabytes read `2048.0 GB` instead of running past the list.
  while (value >= 1024 && unit < units.length - 1) {
    value /= 1024;
    unit += 1;
  }
  return `${value.toFixed(1)} ${units[unit]}`;
}

export const toggleReaction: Command = ({ store, account }, args, changes) => {
  const workspaceId = text(args, "workspaceId");
  const convStreamId = text(args, "convStreamId");
  const { conversation } = findConversation(store, workspaceId, convStreamId, account.id);
  const messageId = text(args, "messageId");
  const emoji = text(args, "emoji");
  const found = store
    .prepare("SELECT 1 FROM messages WHERE id = ? AND conversation_id = ?")
    .get(messageId, conversation.id);
  // The message must belong to this conversation. An empty or overlong emoji gets the same answer;
  // the limit counts UTF-16 units, of which one emoji may take several.
  if (!found || emoji === "" || emoji.length > 32) notFound("The message");
  // Deleting first shows whether the reaction was there. If no row went, this call is the one that
  // adds it, so no separate lookup is needed.
  const removed = store
    .prepare("DELETE FROM reactions WHERE message_id = ? AND account_id = ? AND emoji = ?")
    .run(messageId, account.id, emoji);
  if (removed.changes === 0) {
    store
      .prepare(
        "INSERT INTO reactions (message_id, account_id, emoji, created_at) VALUES (?, ?, ?, ?)",
      )
      .run(messageId, account.id, emoji, Date.now());
  }
  changes.conversation(convStreamId);
  if (convStreamId !== conversation.id) changes.conversation(conversation.id);
};

/**
 * `request` and `error` hold JSON text, and `error` may be null.
 */
interface OutboxRow {
  readonly local_id: string;
  readonly conversation_id: string;
  readonly request: string;
  readonly status: string;
  readonly error: string | null;
}

/**
 * Oldest first. Fields that a request left out become empty lists or null, so pages needn't check
 * for them.
 */
function outboxOf(store: Store, convStreamId: string, accountId: string): OutboxItem[] {
  return store
    .prepare<unknown[], OutboxRow>(
      "SELECT * FROM outbox WHERE account_id = ? AND conversation_id = ? ORDER BY created_at",
    )
    .all(accountId, convStreamId)
    .map(({ local_id, request, status, error }) => {
      const { content, entities, replyTo, attachments } = JSON.parse(request);
      return {
        local_id,
        content,
        entities: entities ?? [],
        attachments_preview: (attachments ?? []) as OutboxAttachment[],
        reply_to: replyTo ?? null,
        status,
        error: error === null ? null : JSON.parse(error),
      };
    });
}

/** A message that could not be delivered waits for its sender's decision. */
export function keepUnsent(
  core: LocalCore,
  accountId: string,
  convStreamId: string,
  request: object,
  error: object,
) {
  // The request is kept whole, because a retry hands it to `deliver` as its arguments. It
  // therefore has to carry `content`, which is required there.
  core.store
    .prepare(
      `INSERT INTO outbox (local_id, account_id, conversation_id, request, status, error, created_at)
       VALUES (?, ?, ?, ?, 'failed', ?, ?)`,
    )
    .run(
      randomUUID(),
      accountId,
      convStreamId,
      JSON.stringify(request),
      JSON.stringify(error),
      Date.now(),
    );
}

/**
 * Reads and removes the item in one statement, so it can't be taken twice. An item of another
 * account counts as not found.
 */
function takeFromOutbox({ store, account }: Call, args: Arguments): OutboxRow {
  return (
    store
      .prepare<unknown[], OutboxRow>(
        "DELETE FROM outbox WHERE local_id = ? AND account_id = ? RETURNING *",
      )
      .get(text(args, "localId"), account.id) ?? notFound("The message")
  );
}

export const retryOutbox: Command = (call, args, changes) => {
  const { conversation_id: convStreamId, request } = takeFromOutbox(call, args);
  const workspaceId = text(args, "workspaceId");
  // The row holds only the stream id, so the conversation and its thread are looked up afresh.
  const place = findConversation(call.store, workspaceId, convStreamId, call.account.id);
  deliver(call, place, convStreamId, JSON.parse(request), [], changes);
  changes.tell(`conv:${convStreamId}`, "outbox_changed");
};

/**
 * Drops the message without sending it; the stored request goes with the row.
 */
export const deleteOutbox: Command = (call, args, changes) => {
  const { conversation_id: convStreamId } = takeFromOutbox(call, args);
  changes.tell(`conv:${convStreamId}`, "outbox_changed");
  changes.inbox(text(args, "workspaceId"));
};
