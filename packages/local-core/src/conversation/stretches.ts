// Which part of a conversation a window shows: so many messages, up to the latest or up to an
// older one. It grows towards both sides. Once it is full, it gives up on one side what it
// gains on the other, so that nobody is ever answered with all of a long conversation.

import { FIRST_MESSAGES } from "@orvane/protocol/conversation-news";
import { notFound } from "../failure.ts";
import { mostOfOne } from "../house-rules.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { ConversationPlace } from "./access.ts";

export interface Stretch {
  readonly length: number;
  /** The `seq` of its last message, while later ones aren't shown. */
  readonly end?: number | undefined;
}

export interface MessagePage {
  /** Oldest first. */
  readonly rows: readonly MessageRow[];
  readonly hasOlder: boolean;
}

interface Sized {
  readonly seq: number;
  readonly size: number;
}

export function messagesOf(store: Store, place: ConversationPlace, stretch: Stretch): MessagePage {
  const { shown, older } = measure(store, place, stretch);
  const rows = store.all<MessageRow>(
    `SELECT * FROM messages WHERE conversation_id = ? AND thread_root_id IS ?
     AND seq BETWEEN ? AND ? ORDER BY seq`,
    place.conversation.id,
    place.threadRootId,
    shown.at(-1) ?? 0,
    shown[0] ?? 0,
  );
  return { rows, hasOlder: older !== undefined };
}

/** How many messages follow the stretch, and which is the last of them. */
export function newerThan(store: Store, place: ConversationPlace, { end }: Stretch) {
  if (end === undefined) return undefined;
  const following = [place.conversation.id, place.threadRootId, end] as const;
  const last = store.value<string>(
    `SELECT id FROM messages WHERE conversation_id = ? AND thread_root_id IS ? AND seq > ?
     ORDER BY seq DESC LIMIT 1`,
    ...following,
  );
  const count = store.value<number>(
    "SELECT count(*) FROM messages WHERE conversation_id = ? AND thread_root_id IS ? AND seq > ?",
    ...following,
  );
  return last === undefined ? undefined : { count: count ?? 0, last };
}

/** What shows next to somebody who goes up. */
export function withOlder(store: Store, place: ConversationPlace, stretch: Stretch): Stretch {
  const { shown, older } = measure(store, place, stretch);
  if (older === undefined) return stretch;
  const wider = { ...stretch, length: Math.min(stretch.length * 2, mostOfOne.shownMessages) };
  if (measure(store, place, wider).shown.length > shown.length) return wider;
  return { ...wider, end: shown[Math.ceil(shown.length / 2)] ?? older };
}

/** What shows next to somebody who goes down. */
function withNewer(store: Store, place: ConversationPlace, { length, end = 0 }: Stretch): Stretch {
  const wider = Math.min(length * 2, mostOfOne.shownMessages);
  return { length: wider, end: endAfter(store, place, end, wider / 2) };
}

/**
 * The stretch as it is or grown once, if the message stands there. Otherwise the messages
 * around it.
 */
export function around(
  store: Store,
  place: ConversationPlace,
  stretch: Stretch,
  messageId: string,
): Stretch {
  const seq = store.value<number>(
    "SELECT seq FROM messages WHERE id = ? AND conversation_id = ? AND thread_root_id IS ?",
    messageId,
    place.conversation.id,
    place.threadRootId,
  );
  if (seq === undefined) notFound("The message");
  const { shown } = measure(store, place, stretch);
  const [last = 0] = shown;
  const first = shown.at(-1) ?? 0;
  if (first < seq && seq < last) return stretch;
  if (seq === last && stretch.end === undefined) return stretch;
  const grown = seq <= first ? withOlder(store, place, stretch) : withNewer(store, place, stretch);
  if (measure(store, place, grown).shown.includes(seq)) return grown;
  return { length: FIRST_MESSAGES, end: endAfter(store, place, seq, FIRST_MESSAGES / 2) };
}

/** Undefined where the conversation has no more than these after the message. */
function endAfter(
  store: Store,
  { conversation, threadRootId }: ConversationPlace,
  seq: number,
  most: number,
): number | undefined {
  const following = store.all<Sized>(
    `SELECT seq, octet_length(body) AS size FROM messages
     WHERE conversation_id = ? AND thread_root_id IS ? AND seq > ? ORDER BY seq LIMIT ?`,
    conversation.id,
    threadRootId,
    seq,
    most + 1,
  );
  const count = fitting(following, most);
  return count < following.length ? following[count - 1]?.seq : undefined;
}

/** The `seq` of what the stretch shows, latest first, and that of the message before it. */
function measure(
  store: Store,
  { conversation, threadRootId }: ConversationPlace,
  { length, end = Number.MAX_SAFE_INTEGER }: Stretch,
) {
  const sizes = store.all<Sized>(
    `SELECT seq, octet_length(body) AS size FROM messages
     WHERE conversation_id = ? AND thread_root_id IS ? AND seq <= ? ORDER BY seq DESC LIMIT ?`,
    conversation.id,
    threadRootId,
    end,
    length + 1,
  );
  const count = fitting(sizes, length);
  return { shown: sizes.slice(0, count).map(({ seq }) => seq), older: sizes[count]?.seq };
}

/**
 * A message may have so many bytes on average. Everybody who shows a conversation gets all of
 * its page.
 */
const MOST_BYTES_EACH = 10_000;

/** Where many are long, a page has fewer of them. */
function fitting(sizes: readonly Sized[], most: number): number {
  let room = Math.min(most * MOST_BYTES_EACH, mostOfOne.shownBytes);
  const end = sizes.findIndex(({ size }) => {
    room -= size;
    return room < 0;
  });
  // Two at least: the first message is to be another one than the last.
  return Math.min(most, sizes.length, end === -1 ? most : Math.max(2, end));
}
