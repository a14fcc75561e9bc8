// Messages in the store, and in the shapes that pages read.

import { randomUUID } from "node:crypto";
import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { cutText } from "@orvane/protocol/cut-text";
import { answerAsRead } from "@orvane/protocol/prose-tags";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type {
  AnsweredMessage,
  ChatMessage,
  GroupMessage,
  MessageReaction,
} from "@orvane/protocol/records/messages";
import { record } from "../input.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { ConversationPlace } from "./access.ts";
import { beginningOfWords, latestWords } from "./listed.ts";
import type { ChatBody, GroupBody } from "./message-bodies.ts";
import { plainEmoji } from "./plain-emoji.ts";
import { failureIn, plainTextOf } from "./plain-text.ts";
import { textsOf } from "./search-texts.ts";

export interface Author {
  readonly kind: MessageRow["author_kind"];
  readonly id: string | null;
  readonly name: string;
}

export interface NewMessage {
  readonly id?: string;
  readonly author: Author;
  /** Blocks in sessions and direct conversations, the flat form in groups. */
  readonly body: ChatBody | GroupBody;
  readonly now: number;
}

export function addMessage(
  store: Store,
  place: ConversationPlace,
  message: NewMessage,
): MessageRow {
  const { conversation, threadRootId } = place;
  const { author, now } = message;
  const body = withinDepth(message.body) as NewMessage["body"];
  const plainText = plainTextOf(body, author.kind === "agent");
  const { words, line, search_text } = textsOf(plainText, author.kind);
  const row = store.insert<MessageRow>("messages", {
    id: message.id ?? randomUUID(),
    conversation_id: conversation.id,
    thread_root_id: threadRootId,
    author_kind: author.kind,
    author_id: author.id,
    author_name: author.name,
    created_at: now,
    body: JSON.stringify(body),
    plain_text: plainText,
    words,
    line,
    search_text,
  }) as MessageRow;
  // That somebody joined has no words: lists go on showing the last ones. In a group they also do
  // when an answer fails.
  const isPreview = threadRootId === null && (author.kind !== "system" || plainText !== "");
  const isFailure = conversation.kind === "group" && failureIn(body) !== null;
  store.run(
    `UPDATE conversations SET last_seq = @seq, place = @seq, last_activity_at = @now,
       preview_seq = iif(@isPreview AND (preview_seq = 0 OR NOT @isFailure), @seq, preview_seq)
     WHERE id = @id`,
    {
      seq: row.seq,
      now,
      id: conversation.id,
      isPreview: Number(isPreview),
      isFailure: Number(isFailure),
    },
  );
  if ("content" in body) noteMentions(store, row, body.entities);
  return row;
}

export const messageById = (store: Store, id: string | null): MessageRow | undefined =>
  store.get<MessageRow>("SELECT * FROM messages WHERE id = ?", id);

/**
 * Some files take their time to make, and come later. The words of the message stay, and so
 * does what a search finds.
 */
export function completeMessage(store: Store, id: string, body: ChatBody): void {
  store.run("UPDATE messages SET body = ? WHERE id = ?", JSON.stringify(body), id);
}

/** Far more than any card has. Some thousands can't be handed on to a page. */
const MOST_LEVELS = 100;

function withinDepth(value: unknown, levels = MOST_LEVELS): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (levels === 0) return null;
  if (Array.isArray(value)) return value.map((entry) => withinDepth(entry, levels - 1));
  const fields = Object.entries(value).map(([name, field]) => [
    name,
    withinDepth(field, levels - 1),
  ]);
  return Object.fromEntries(fields);
}

/** Cards of earlier versions nest as deep as their agents liked. */
export function readBody<Body extends ChatBody | GroupBody>({
  body,
}: Pick<MessageRow, "body">): Body {
  const read: unknown = JSON.parse(body);
  return (body.includes('"ui"') ? withinDepth(read) : read) as Body;
}

/** Whoever has a new name has it on everything they wrote. */
export function renameAuthor(store: Store, authorId: string, name: string): void {
  store.run("UPDATE messages SET author_name = ? WHERE author_id = ?", name, authorId);
}

function noteMentions(
  store: Store,
  { seq, conversation_id, author_id }: MessageRow,
  given: unknown,
) {
  for (const entity of Array.isArray(given) ? given.map(record) : []) {
    store.run(
      `INSERT OR IGNORE INTO mentions (seq, account_id) SELECT ?, account_id FROM participants
       WHERE conversation_id = ? AND account_id <> coalesce(?, '') AND (? OR account_id = ?)`,
      seq,
      conversation_id,
      author_id,
      Number(entity.kind === "all"),
      typeof entity.id === "string" ? entity.id : "",
    );
  }
}

type Reactions = ReadonlyMap<string, readonly MessageReaction[]>;

export function reactionsOf(store: Store, rows: readonly MessageRow[]): Reactions {
  const found = store.all<{ message_id: string; emoji: string; id: string; name: string }>(
    `SELECT r.message_id, r.emoji, a.id, a.name FROM reactions r JOIN accounts a ON a.id = r.account_id
     WHERE r.message_id IN (SELECT value FROM json_each(?)) ORDER BY r.created_at`,
    idsOf(rows),
  );
  const byMessage = new Map<string, { emoji: string; by: { id: string; name: string }[] }[]>();
  for (const { message_id, emoji, id, name } of found) {
    const reactions = byMessage.get(message_id) ?? [];
    byMessage.set(message_id, reactions);
    const plain = plainEmoji(emoji);
    const same = reactions.find((reaction) => plainEmoji(reaction.emoji) === plain);
    if (!same) reactions.push({ emoji, by: [{ id, name }] });
    else if (!same.by.some((one) => one.id === id)) same.by.push({ id, name });
  }
  return byMessage;
}

export function toChatMessage(
  row: MessageRow,
  readerId: string,
  reactions: Reactions,
  images: ReadonlyMap<string, AvatarValue | null>,
): ChatMessage {
  const { blocks } = readBody<ChatBody>(row);
  const isOwn = row.author_id === readerId;
  const author = row.author_kind === "user" ? (isOwn ? "human" : "peer") : row.author_kind;
  return {
    id: row.id,
    author,
    authorId: row.author_id,
    authorName: isOwn ? "You" : row.author_name,
    authorImage: author === "peer" ? (images.get(row.author_id ?? "")?.value ?? null) : null,
    createdAt: timeText(row.created_at),
    blocks,
    ...(author !== "system" && { reactions: reactions.get(row.id) ?? [] }),
  };
}

export function toGroupMessages(store: Store, rows: readonly MessageRow[]): GroupMessage[] {
  const reactions = reactionsOf(store, rows);
  const avatars = avatarsOf(store, rows);
  const threads = threadsOf(store, rows);
  const bodies = rows.map((row) => readBody<GroupBody>(row));
  const answered = answeredElsewhere(store, rows, bodies);
  return rows.map((row, index) => {
    const body = bodies[index] as GroupBody;
    const thread = threads.get(row.id);
    const replyTo = answered.get(body.reply_to_id ?? "");
    return {
      id: row.id,
      sender: {
        kind: row.author_kind === "agent" ? "agent" : "user",
        ...(row.author_id !== null && { id: row.author_id }),
        name: row.author_name,
        avatar: avatars.get(row.author_id ?? "") ?? null,
      },
      ...body,
      ...(replyTo && { reply_to: replyTo }),
      created_at: timeText(row.created_at),
      thread_root_id: row.thread_root_id,
      ...(!body.system_event && { reactions: reactions.get(row.id) ?? [] }),
      ...(thread && {
        reply_count: thread.count,
        last_reply_at: timeText(thread.latest),
        latest_replies: latestReplies(store, row.id),
      }),
    };
  });
}

const ANSWERED_LENGTH = 300;

/** Messages of the same conversation that these answer, and that aren't among them. */
function answeredElsewhere(
  store: Store,
  rows: readonly MessageRow[],
  bodies: readonly GroupBody[],
): ReadonlyMap<string, AnsweredMessage> {
  const own = new Set(rows.map(({ id }) => id));
  const wanted = bodies.flatMap(({ reply_to_id: id }) => (id && !own.has(id) ? [id] : []));
  if (wanted.length === 0) return new Map();
  const found = store.all<MessageRow>(
    `SELECT * FROM messages
     WHERE conversation_id = ? AND id IN (SELECT value FROM json_each(?))`,
    rows[0]?.conversation_id ?? "",
    JSON.stringify(wanted),
  );
  return new Map(
    found.map((row) => {
      const { content, is_cut_off, attachments, error, ui } = readBody<GroupBody>(row);
      const sender = {
        ...(row.author_id !== null && { id: row.author_id }),
        name: row.author_name,
      };
      const said = row.author_kind === "agent" ? answerAsRead(content, is_cut_off) : content;
      const words = cutText(said || textOfCard(ui), ANSWERED_LENGTH);
      const answered = { id: row.id, sender, content: words };
      return [
        row.id,
        { ...answered, ...(attachments && { attachments }), ...(error && { error }) },
      ];
    }),
  );
}

/** The pictures of those who wrote. */
export function avatarsOf(
  store: Store,
  rows: readonly Pick<MessageRow, "author_id">[],
): Map<string, AvatarValue | null> {
  const ids = JSON.stringify([...new Set(rows.map(({ author_id }) => author_id))]);
  const found = store.all<{ id: string; avatar: string | null; isPerson: number }>(
    `SELECT id, avatar, 0 AS isPerson FROM agents WHERE id IN (SELECT value FROM json_each(@ids))
     UNION ALL
     SELECT id, avatar_url, 1 FROM accounts WHERE id IN (SELECT value FROM json_each(@ids))`,
    { ids },
  );
  return new Map(found.map(({ id, avatar, isPerson }) => [id, avatarFrom(avatar, isPerson === 1)]));
}

/** People have the address of a picture, agents and groups a record. */
export function avatarFrom(stored: string | null, isPerson: boolean): AvatarValue | null {
  if (stored === null) return null;
  return isPerson ? { kind: "image", value: stored, color: null } : JSON.parse(stored);
}

function threadsOf(store: Store, rows: readonly MessageRow[]) {
  const threads = store.all<{ root: string; count: number; latest: number }>(
    `SELECT t.root_id AS root, t.reply_count AS count, m.created_at AS latest
     FROM threads t JOIN messages m ON m.seq = t.last_seq
     WHERE t.root_id IN (SELECT value FROM json_each(?))`,
    idsOf(rows),
  );
  return new Map(threads.map((thread) => [thread.root, thread]));
}

function latestReplies(store: Store, rootId: string) {
  return store
    .all<{ sender: string; content: string; body: string }>(
      `SELECT author_name AS sender, ${beginningOfWords("m")} AS content, body FROM messages m
       WHERE thread_root_id = ? ORDER BY seq DESC LIMIT 3`,
      rootId,
    )
    .map(({ sender, content, body }) => {
      const { error } = JSON.parse(body) as GroupBody;
      return { sender, content: latestWords(content).preview, ...(error && { error }) };
    })
    .reverse();
}

function idsOf(rows: readonly MessageRow[]): string {
  return JSON.stringify(rows.map(({ id }) => id));
}

function timeText(time: number): string {
  return new Date(time).toISOString();
}
