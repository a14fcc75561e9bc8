// Conversations and their messages in the store, and who may see them. A thread
// is part of its group's conversation: its messages name their root.

import { randomUUID } from "node:crypto";
import {
  containingConversation,
  parseConvStreamId,
} from "../../../apps/desktop/shared/conv-stream-id.ts";
import type { AvatarValue } from "../../../apps/desktop/shared/records/avatar.ts";
import type {
  ChatMessage,
  GroupMessage,
  MessageBlock,
  MessageReaction,
} from "../../../apps/desktop/shared/records/messages.ts";
import { notFound } from "./failure.ts";
import { roleIn } from "./people.ts";
import type { ConversationRow, GroupRecordRow, MessageRow } from "./rows.ts";
import { parseStored } from "./rows.ts";
import type { Store } from "./store/database.ts";

/**
 * A thread has no row here: `conversation` is the one that contains it, and `threadRootId` names
 * the message the thread hangs from. It is null for every other address.
 */
export interface ConversationPlace {
  readonly conversation: ConversationRow;
  readonly threadRootId: string | null;
}

/** The conversation, when it is in this workspace and the account takes part in it. */
export function findConversation(
  store: Store,
  workspaceId: string,
  convStreamId: string,
  accountId: string,
): ConversationPlace {
  const conversation = store
    .prepare<[string, string], ConversationRow>(
      "SELECT * FROM conversations WHERE id = ? AND workspace_id = ?",
    )
    .get(containingConversation(convStreamId), workspaceId);
  // A missing conversation and one the account takes no part in end in the same failure, so the
  // answer doesn't tell which ids exist.
  if (!conversation || !takesPart(store, conversation, accountId)) notFound("The conversation");
  const ref = parseConvStreamId(convStreamId);
  return { conversation, threadRootId: ref?.kind === "thread" ? ref.rootMessageId : null };
}

/**
 * A role in the workspace comes first. Without one, neither being owner or peer nor holding a seat
 * in the group helps.
 */
export function takesPart(store: Store, conversation: ConversationRow, accountId: string): boolean {
  if (!roleIn(store, conversation.workspace_id, accountId)) return false;
  if (conversation.kind !== "group") {
    return conversation.owner_id === accountId || conversation.peer_id === accountId;
  }
  // A group's conversation has the group's id behind a prefix: "group:g1" gives "g1".
  const groupId = conversation.id.slice("group:".length);
  const group = store
    .prepare<[string], { visibility: string }>("SELECT visibility FROM groups WHERE id = ?")
    .get(groupId);
  // For a group without a row the visibility is undefined, and a seat alone decides.
  return group?.visibility === "public" || isGroupMember(store, groupId, accountId);
}

/**
 * Agents have seats in the same table, so the kind is asked along with the id.
 */
function isGroupMember(store: Store, groupId: string, accountId: string): boolean {
  return (
    store
      .prepare("SELECT 1 FROM group_members WHERE group_id = ? AND kind = 'user' AND person_id = ?")
      .get(groupId, accountId) !== undefined
  );
}

export function groupRow(store: Store, groupId: string): GroupRecordRow {
  return (
    store.prepare<[string], GroupRecordRow>("SELECT * FROM groups WHERE id = ?").get(groupId) ??
    notFound("The group")
  );
}

/**
 * `member_id` is the seat's id where there is a seat, or else made of kind and id, as in
 * "user:u1". Such a made-up one finds no row in `group_members`.
 */
export interface GroupPerson {
  readonly member_id: string;
  readonly kind: "agent" | "user";
  readonly id: string;
  readonly name: string;
  readonly avatar: AvatarValue | null;
  readonly muted: boolean;
}

/** A public group holds everybody of its workspace; seats only say who is muted there. */
export function groupPeople(store: Store, group: GroupRecordRow): GroupPerson[] {
  // A number, because the query compares it with 1.
  const everybody = group.visibility === "public" ? 1 : 0;
  // The left join keeps people without a seat, with null for `member_id` and `muted`; the last
  // condition then drops them unless the group is public. Archived agents and accounts that are no
  // longer members are missing from the inner list, so a leftover seat doesn't bring them back.
  // "user" sorts after "agent", so the descending order puts people first, and the oldest first
  // within each kind.
  const people = store
    .prepare<
      unknown[],
      {
        member_id: string | null;
        kind: "agent" | "user";
        id: string;
        name: string;
        avatar: string | null;
        muted: number | null;
      }
    >(
      `SELECT s.member_id, p.kind, p.id, p.name, p.avatar, s.muted FROM (
         SELECT 'user' AS kind, a.id, a.name, a.avatar_url AS avatar, m.created_at
         FROM members m JOIN accounts a ON a.id = m.account_id WHERE m.workspace_id = @workspace
         UNION ALL
         SELECT 'agent', id, callsign, avatar, created_at FROM agents
         WHERE workspace_id = @workspace AND archived_at IS NULL
       ) p LEFT JOIN group_members s ON s.group_id = @group AND s.kind = p.kind AND s.person_id = p.id
       WHERE @everybody = 1 OR s.member_id IS NOT NULL ORDER BY p.kind DESC, p.created_at`,
    )
    .all({ workspace: group.workspace_id, group: group.id, everybody });
  return people.map(({ member_id, kind, id, name, avatar, muted }) => ({
    member_id: member_id ?? `${kind}:${id}`,
    kind,
    id,
    name,
    avatar: kind === "agent" ? parseStored<AvatarValue>(avatar) : imageAvatar(avatar),
    muted: muted === 1,
  }));
}

export function imageAvatar(url: string | null): AvatarValue | null {
  return url === null ? null : { kind: "image", value: url, color: null };
}

/**
 * Without an `id` a random one is given. `now` becomes both the message's time and the
 * conversation's last activity.
 */
export interface NewMessage {
  readonly id?: string;
  readonly conversationId: string;
  readonly threadRootId?: string | null;
  readonly author: {
    readonly kind: MessageRow["author_kind"];
    readonly id: string | null;
    readonly name: string;
  };
  /**
   * Stored as JSON without a mark of its shape. `chatMessage` and `groupMessage` each take their
   * own shape for granted, so the body has to fit the conversation it goes to.
   */
  readonly body: ChatBody | GroupBody;
  readonly plainText: string;
  readonly now: number;
}

export interface ChatBody {
  readonly blocks: readonly MessageBlock[];
}

export type GroupBody = Pick<
  GroupMessage,
  | "content"
  | "entities"
  | "attachments"
  | "reply_to_id"
  | "system_event"
  | "ui"
  | "error"
  | "agent_sends"
>;

/**
 * No transaction is opened here, so the message and the conversation's new position are one step
 * only if the caller runs them in one.
 */
export function addMessage(store: Store, message: NewMessage): MessageRow {
  const row = store
    .prepare<unknown[], MessageRow>(
      `INSERT INTO messages
         (id, conversation_id, thread_root_id, author_kind, author_id, author_name, created_at, body, plain_text)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    )
    .get(
      message.id ?? randomUUID(),
      message.conversationId,
      message.threadRootId ?? null,
      message.author.kind,
      message.author.id,
      message.author.name,
      message.now,
      JSON.stringify(message.body),
      message.plainText,
    );
  if (!row) throw new Error("The store kept no message");
  // The store gave out `seq` with the insert, which is why the row is read back first. A message
  // in a thread moves its whole group's conversation forward too.
  store
    .prepare("UPDATE conversations SET last_seq = ?, last_activity_at = ? WHERE id = ?")
    .run(row.seq, message.now, message.conversationId);
  return row;
}

export interface MessagePage {
  /** Oldest first. */
  readonly rows: readonly MessageRow[];
  readonly hasOlder: boolean;
}

/**
 * With null for the root, only messages outside threads are found: `IS` matches null, where `=`
 * would match nothing.
 */
export function latestMessages(
  store: Store,
  conversationId: string,
  threadRootId: string | null,
  limit: number,
): MessagePage {
  const rows = store
    .prepare<unknown[], MessageRow>(
      `SELECT * FROM messages WHERE conversation_id = ? AND thread_root_id IS ? ORDER BY seq DESC LIMIT ?`,
    )
    .all(conversationId, threadRootId, limit + 1);
  // One row more than asked for was read, just to learn whether there are older ones. With a limit
  // of 30 and 31 rows found, the oldest is cut off and `hasOlder` is true. The cut has to come
  // before the reversal, or the newest would go.
  return { rows: rows.slice(0, limit).reverse(), hasOlder: rows.length > limit };
}

/**
 * The ids go in as one JSON array, so one statement serves any number of rows. A message without
 * reactions has no entry in the map.
 */
export function reactionsOf(
  store: Store,
  rows: readonly MessageRow[],
): Map<string, MessageReaction[]> {
  const found = store
    .prepare<[string], { message_id: string; emoji: string; id: string; name: string }>(
      `SELECT r.message_id, r.emoji, a.id, a.name
       FROM reactions r JOIN accounts a ON a.id = r.account_id
       WHERE r.message_id IN (SELECT value FROM json_each(?)) ORDER BY r.created_at`,
    )
    .all(JSON.stringify(rows.map(({ id }) => id)));
  const byMessage = new Map<string, { emoji: string; by: { id: string; name: string }[] }[]>();
  for (const { message_id, emoji, id, name } of found) {
    const reactions = byMessage.get(message_id) ?? [];
    byMessage.set(message_id, reactions);
    // Rows come by time, so emojis stand in the order of their first use: a heart by Ann, a star
    // by Ben and a heart by Cy give the heart with Ann and Cy, then the star with Ben.
    const same = reactions.find((reaction) => reaction.emoji === emoji);
    if (same) same.by.push({ id, name });
    else reactions.push({ emoji, by: [{ id, name }] });
  }
  return byMessage;
}

export function chatMessage(
  row: MessageRow,
  reader: { readonly id: string },
  reactions: readonly MessageReaction[],
  isDirect: boolean,
): ChatMessage {
  const { blocks } = JSON.parse(row.body) as ChatBody;
  const isOwn = row.author_kind === "user" && row.author_id === reader.id;
  // The reader is always "human". Another person is "peer" in a direct conversation and "human"
  // elsewhere, where `authorId` and `authorName` tell them apart. Other kinds of author pass as
  // they are.
  const author =
    row.author_kind === "user" ? (isOwn || !isDirect ? "human" : "peer") : row.author_kind;
  return {
    id: row.id,
    author,
    authorId: row.author_id,
    authorName: isOwn ? "You" : row.author_name,
    createdAt: new Date(row.created_at).toISOString(),
    blocks,
    ...(author !== "system" && { reactions }),
  };
}

export function groupMessage(
  row: MessageRow,
  reactions: readonly MessageReaction[],
  avatar: AvatarValue | null,
): GroupMessage {
  const body = JSON.parse(row.body) as GroupBody;
  // The body is spread in the middle: what follows it is taken from the row even if the body has
  // fields of the same name. Any author that isn't an agent counts as "user", and a null id is
  // left out.
  return {
    id: row.id,
    sender: {
      kind: row.author_kind === "agent" ? "agent" : "user",
      ...(row.author_id !== null && { id: row.author_id }),
      name: row.author_name,
      avatar,
    },
    ...body,
    created_at: new Date(row.created_at).toISOString(),
    thread_root_id: row.thread_root_id,
    ...(!body.system_event && { reactions }),
  };
}

/** The plain words of blocks, for search and previews. */
export function plainTextOf(blocks: readonly MessageBlock[]): string {
  return blocks
    .map((block) => {
      switch (block.type) {
        case "text":
        case "heading":
        case "quote":
          return block.text;
        case "code":
          return block.code;
        case "list":
          return block.items.join("\n");
        case "attachment":
          return block.name;
        case "table":
          // The headers count as the first row: headers a, b and one row 1, 2 give "a b" and below
          // it "1 2".
          return [block.headers, ...block.rows].map((cells) => cells.join(" ")).join("\n");
        // Blocks without words give an empty string, which the filter below removes so that no
        // blank line stays.
        default:
          return "";
      }
    })
    .filter(Boolean)
    .join("\n");
}
