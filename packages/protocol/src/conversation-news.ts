// What events say of a conversation: messages, who is at work, and people with new names.

import type { ConversationSnapshot, GroupMember, GroupSnapshot } from "./records/conversation.ts";
import type { ChatMessage, GroupMessage } from "./records/messages.ts";

/** So many of the latest messages a window shows, until somebody asks for older ones. */
export const FIRST_MESSAGES = 50;

type Message = ChatMessage | GroupMessage;

export interface ConversationNews {
  /**
   * The messages as they read now. The message that began a thread comes along with replies
   * to it.
   */
  readonly messages?: readonly Message[];
  /** The last one is new, and stands behind this one; null when it is the first of all. */
  readonly after?: string | null;
  /** Which teammates are at work in a group. */
  readonly work?: Pick<GroupSnapshot, "pending" | "writing">;
  /** Somebody who is new in the workspace, or has another name or picture. */
  readonly person?: RenamedPerson;
}

export interface RenamedPerson extends Pick<GroupMember, "id" | "name" | "avatar" | "member_id"> {
  readonly former_name: string | null;
}

/** Undefined when the news don't say it all, or some were missed: all has to be asked for. */
export function withConversationNews(
  snapshot: ConversationSnapshot,
  { messages = [], after, work, person }: ConversationNews,
): ConversationSnapshot | undefined {
  if (messages.length === 0 && !work && !person) return undefined;
  const added = after === undefined ? undefined : messages.at(-1);
  const continued = added ? withMessage(snapshot, added, after ?? null) : snapshot;
  if (!continued) return undefined;
  const changed = new Map(messages.map((message) => [message.id, message]));
  const read = (message: Message) => changed.get(message.id) ?? message;
  const { meta } = continued;
  const next = {
    ...continued,
    ...work,
    meta: meta && "id" in meta ? read(meta) : meta,
    messages: continued.messages.map(read),
  } as ConversationSnapshot;
  return person ? withPerson(next, person) : next;
}

function withMessage(
  snapshot: ConversationSnapshot,
  added: Message,
  after: string | null,
): ConversationSnapshot | undefined {
  const { has_older, messages, newer } = snapshot;
  if (messages.some(({ id }) => id === added.id) || newer?.last === added.id) return snapshot;
  if ((newer?.last ?? messages.at(-1)?.id ?? null) !== after) return undefined;
  const outbox = snapshot.outbox.filter(({ local_id }) => local_id !== added.id);
  if (newer) return { ...snapshot, newer: { count: newer.count + 1, last: added.id }, outbox };
  // As many messages show as before somebody asked for older ones, or twice that for each time.
  let most = FIRST_MESSAGES;
  while (most < messages.length) most *= 2;
  const isFull = messages.length === most;
  return {
    ...snapshot,
    has_older: has_older || isFull,
    messages: [...messages.slice(isFull ? 1 : 0), added],
    outbox,
  } as ConversationSnapshot;
}

function withPerson(
  snapshot: ConversationSnapshot,
  { former_name, ...person }: RenamedPerson,
): ConversationSnapshot | undefined {
  const { meta } = snapshot;
  // Somebody who left is back.
  if (meta && "peer" in meta && meta.peer.user_id === person.id && !meta.peer.member)
    return undefined;
  const shown = [...snapshot.messages, ...(meta && "id" in meta ? [meta] : [])];
  // The latest replies of a thread say only what their authors are called.
  const isQuoted = shown.some(
    (message) =>
      "latest_replies" in message &&
      message.latest_replies?.some(({ sender }) => sender === former_name),
  );
  if (isQuoted) return undefined;
  const rename = (message: Message) => renamed(message, person);
  return {
    ...snapshot,
    meta: meta && "id" in meta ? rename(meta) : withPeople(meta, person),
    messages: snapshot.messages.map(rename),
  } as ConversationSnapshot;
}

type Person = Omit<RenamedPerson, "former_name">;

function withPeople(meta: ConversationSnapshot["meta"], person: Person) {
  if (meta && "peer" in meta && meta.peer.user_id === person.id)
    return { peer: { ...meta.peer, name: person.name, image: person.avatar?.value ?? null } };
  if (!meta || !("members" in meta)) return meta;
  const { members } = meta;
  const at = members.findIndex(({ kind, id }) => kind === "user" && id === person.id);
  if (at >= 0)
    return { ...meta, members: members.with(at, { ...members[at], ...person } as GroupMember) };
  if (meta.group.visibility !== "public" && !person.member_id) return meta;
  // Agents stand behind the people.
  const end = members.findLastIndex(({ kind }) => kind === "user") + 1;
  return { ...meta, members: members.toSpliced(end, 0, { kind: "user", ...person }) };
}

function renamed(message: Message, { id, name, avatar }: Person): Message {
  const { reactions } = message;
  const isReacting = reactions?.some(({ by }) => by.some((one) => one.id === id));
  const common = isReacting && {
    reactions: reactions?.map((reaction) => ({
      ...reaction,
      by: reaction.by.map((one) => (one.id === id ? { id, name } : one)),
    })),
  };
  if ("sender" in message) {
    const isAuthor = message.sender.id === id;
    return {
      ...message,
      ...common,
      ...(isAuthor && { sender: { ...message.sender, name, avatar } }),
    };
  }
  const isPeer = message.author === "peer" && message.authorId === id;
  return {
    ...message,
    ...common,
    ...(isPeer && { authorName: name, authorImage: avatar?.value ?? null }),
  };
}
