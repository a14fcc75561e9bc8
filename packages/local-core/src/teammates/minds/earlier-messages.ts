// How messages are told to those who think: who said what, on which day, in reply to what, and
// with which files.

import { timeZoneOf } from "../../account/time-zone.ts";
import { beginningOf } from "../../beginning-of.ts";
import type { ChatBody, GroupBody } from "../../conversation/message-bodies.ts";
import { plainTextOf } from "../../conversation/plain-text.ts";
import { filesByKeys } from "../../files/file-store.ts";
import type { FileRow, MessageRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import { keeperOf } from "../asker.ts";
import type { Task } from "./mind.ts";

const MOST_LED_TO_THREAD = 12;

/** A thread begins in the middle of a talk: without that, nobody knows what "that one" is. */
export function ledToThread(store: Store, task: Task, mostCharacters: number): string {
  const { conversation, threadRootId } = task.place;
  const rows = store.all<MessageRow>(
    `SELECT * FROM messages WHERE conversation_id = ? AND thread_root_id IS NULL
       AND author_kind <> 'system' AND seq < (SELECT seq FROM messages WHERE id = ?)
     ORDER BY seq DESC LIMIT ?`,
    conversation.id,
    threadRootId,
    MOST_LED_TO_THREAD,
  );
  if (rows.length === 0) return "";
  // Half a letter is none.
  const latest = saidIn(store, task, rows.reverse())
    .slice(-mostCharacters)
    .replace(/^[\udc00-\udfff]/, "");
  return `Said in the group before this thread:\n\n${latest}`;
}

const saidIn = (...said: Parameters<typeof saidOneByOne>) => saidOneByOne(...said).join("\n\n");

export function saidOneByOne(
  store: Store,
  task: Task,
  messages: readonly MessageRow[],
  say = (message: MessageRow) => saidBy(store, message),
): readonly string[] {
  const days = daysIn(messages, timeZoneOf(store, keeperOf(store, task)), Date.now());
  return messages
    .flatMap((message) => [days.get(message) ?? "", isWordless(store, message) ? "" : say(message)])
    .filter(Boolean);
}

/** Who joined a group, and a card alone, would read as if somebody had said nothing. */
export const isWordless = (store: Store, message: MessageRow): boolean =>
  wordsOf(message).trim() === "" && filesOf(store, message).length === 0;

/**
 * `toldFrom`: the first message that is told. What the question replies to is quoted at length if
 * it is older. With all replies to a long report, there would be no room for anything else.
 */
export const saidBy = (store: Store, message: MessageRow, toldFrom = 0): string =>
  `${message.author_name || "Orvane"}: ${answeredBy(store, message, toldFrom)}${wordsOf(message)}`;

/**
 * Where another day begins than that of the message before: "tomorrow" is none any more for
 * whoever reads it later.
 */
export function daysIn(
  messages: readonly MessageRow[],
  timeZone: string,
  present?: number,
): ReadonlyMap<MessageRow, string> {
  const days = new Intl.DateTimeFormat("en-GB", { timeZone, dateStyle: "full" });
  const begun = new Map<MessageRow, string>();
  let last = present === undefined ? "" : days.format(present);
  for (const message of messages) {
    const day = days.format(message.created_at);
    if (day !== last) begun.set(message, saidOn(day));
    last = day;
  }
  return begun;
}

const saidOn = (day: string) => `(Said on ${day}:)`;

/** Whether a text tells a day in these words, and nothing else. */
export function isDayTold(text: string): boolean {
  const [year] = /\d{4}/.exec(text) ?? [];
  if (year === undefined || text.length > 60) return false;
  const date = new Date(`${text.replace(/^.*?(?=\d)/, "").replace(/\D*$/, "")} UTC`);
  const day = new Intl.DateTimeFormat("en-GB", { timeZone: "UTC", dateStyle: "full" });
  return !Number.isNaN(date.getTime()) && text === saidOn(day.format(date));
}

const BEGINNING_CHARACTERS = 200;
const ANSWERED_CHARACTERS = 8000;

/** People see what a message in a group replies to. "Shorter, please" is about that. */
export function answeredBy(
  store: Store,
  { body, conversation_id }: MessageRow,
  toldFrom: number,
): string {
  const { reply_to_id: id } = JSON.parse(body) as Partial<GroupBody>;
  const answered =
    id &&
    store.get<MessageRow>(
      "SELECT * FROM messages WHERE id = ? AND conversation_id = ?",
      id,
      conversation_id,
    );
  if (!answered) return "";
  const most = answered.seq < toldFrom ? ANSWERED_CHARACTERS : BEGINNING_CHARACTERS;
  const words = beginningOf(wordsOf(answered), most) + namesOfFiles(store, answered);
  return `[In reply to ${answered.author_name}: ${words.trim()}]\n\n`;
}

export function namesOfFiles(store: Store, message: MessageRow): string {
  const names = filesOf(store, message).map(({ name }) => name);
  return names.length > 0 ? `\n\n[Attached: ${names.join(", ")}]` : "";
}

/** The message as it was written. An answer may have other parts, whose words count. */
export function wordsOf({ body, plain_text, author_kind }: MessageRow): string {
  if (author_kind === "system")
    return body.includes('"scheduled_run"')
      ? `(Planned before, and due then: ${plain_text})`
      : plain_text;
  const told = JSON.parse(body) as ChatBody | GroupBody;
  if (author_kind === "agent") return plainTextOf(told);
  if ("content" in told) return told.content;
  return told.blocks.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n\n");
}

/**
 * What people attached, and what a colleague handed on with the work. Anybody can write the address
 * of a file from elsewhere, which they may not read.
 */
export function filesOf(store: Store, message: MessageRow): FileRow[] {
  const { body, author_kind: kind } = message;
  if (kind === "system" || (kind === "agent" && !isHandedOn(store, message))) return [];
  const addresses = body.matchAll(/\/api\/app\/files\/([\da-f-]{36})\?/g);
  const files = filesByKeys(store, [...new Set(Array.from(addresses, ([, key = ""]) => key))]);
  return files.filter(({ conversation_id: id }) => id === message.conversation_id);
}

const isHandedOn = (store: Store, { author_id, conversation_id }: MessageRow): boolean =>
  store.has(
    "SELECT 1 FROM conversations WHERE id = ? AND kind = 'session' AND agent_id IS NOT ?",
    conversation_id,
    author_id,
  );
