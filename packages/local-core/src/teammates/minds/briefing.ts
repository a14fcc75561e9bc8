// What a program is told before it answers: who it is, the rules that hold there, what
// was said since it last spoke, and what people attached.

import { createHash } from "node:crypto";
import type { PromptPart } from "@orvane/agent-host";
import { accountById } from "../../account/accounts.ts";
import { timeZoneOf } from "../../account/time-zone.ts";
import { beginningOf } from "../../beginning-of.ts";
import type { ChatBody, GroupBody } from "../../conversation/message-bodies.ts";
import { plainTextOf } from "../../conversation/plain-text.ts";
import type { FileRow, MessageRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import { groupById } from "../../workspace/groups.ts";
import { keeperOf } from "../asker.ts";
import { isNote, type Note, notesTold, told } from "./memory.ts";
import type { Task } from "./mind.ts";

/** A program may hear of a conversation for the first time. It is told so much of it. */
const EARLIER_MESSAGES = 60;
const EARLIER_CHARACTERS = 40_000;

/** What the program knows already. */
export interface Known {
  /** The mark of the instructions that it was given. */
  readonly told: string;
  readonly heardSeq: number;
}

export interface Briefing extends Known {
  readonly parts: readonly PromptPart[];
}

export async function briefingFor(
  store: Store,
  task: Task,
  known: Known | undefined,
  attach: (file: FileRow) => Promise<PromptPart>,
): Promise<Briefing> {
  const { note } = task;
  const instructions = [instructionsFor(store, task, ownFolder), notesTold(store, task)]
    .filter(Boolean)
    .join("\n\n");
  const mark = createHash("sha256").update(instructions).digest("hex").slice(0, 16);
  const messages = unheard(store, task, known);
  const question = note ? undefined : (questionIn(store, task) ?? messages.at(-1));
  const earlier = messages.filter(({ seq }) => !question || seq < question.seq);
  const later = messages.filter(({ seq }) => question && seq > question.seq);
  const toldFrom = known ? 0 : (messages[0]?.seq ?? 0);
  const texts = [
    ...(known?.told === mark
      ? []
      : [known ? `Your instructions have changed.\n\n${instructions}` : instructions]),
    ...(known ? [] : [ledToThread(store, task, EARLIER_CHARACTERS / 4)].filter(Boolean)),
    ...(earlier.length > 0
      ? [`Said before in this conversation:\n\n${saidIn(store, task, earlier)}`]
      : []),
    ...dayOf(store, task, question, known),
    ...(question
      ? [
          isGroup(task)
            ? `${question.author_name} asks you:\n\n${answeredBy(store, question, toldFrom)}${wordsOf(question)}`
            : wordsOf(question),
        ]
      : []),
    ...(later.length > 0 ? [`Said since then:\n\n${saidIn(store, task, later)}`] : []),
    ...(note ? [note.text] : []),
  ];
  const files = await Promise.all(
    messages.flatMap((message) => filesOf(store, message)).map(attach),
  );
  return {
    told: mark,
    heardSeq: messages.at(-1)?.seq ?? known?.heardSeq ?? 0,
    parts: [...files, { kind: "text", text: texts.join("\n\n---\n\n") }],
  };
}

/** Its session may be weeks old. Programs have commands of their own, which stand alone. */
function dayOf(
  store: Store,
  task: Task,
  question: MessageRow | undefined,
  known: Known | undefined,
): string[] {
  if (!question || wordsOf(question).startsWith("/")) return [];
  const heardAt = store.value<number>(
    "SELECT created_at FROM messages WHERE seq = ?",
    known?.heardSeq ?? 0,
  );
  const timeZone = timeZoneOf(store, keeperOf(store, task));
  return [...daysIn([question], timeZone, heardAt ?? Date.now()).values()];
}

/** After a failure it is asked the same once more. */
const questionIn = (store: Store, { answersId }: Task) =>
  store.get<MessageRow>("SELECT * FROM messages WHERE id = ?", answersId);

const isGroup = ({ place }: Task) => place.conversation.kind === "group";

const ownFolder =
  "Answer in Markdown. The folder that you are in is your own; files that you make there are handed to the person with your answer.";

export function instructionsFor(store: Store, { agent, place }: Task, manner: string): string {
  const { conversation } = place;
  const files = store.all<Note>(
    "SELECT path, content FROM agent_files WHERE agent_id = ? AND trim(content) <> '' ORDER BY path",
    agent.id,
  );
  const workspace = store.value<string>(
    "SELECT name FROM workspaces WHERE id = ?",
    conversation.workspace_id,
  );
  const person = accountById(store, conversation.owner_id ?? "");
  const group =
    conversation.group_id === null ? undefined : groupById(store, conversation.group_id);
  return [
    `You are ${agent.callsign}, a teammate in the workspace "${workspace}" of Orvane, where people and agents work together in conversations. ${manner}`,
    [agent.tagline, agent.description].filter(Boolean).join("\n\n"),
    ...files.filter((file) => !isNote(file)).map(told),
    group
      ? `You answer in the group "${group.name}", where several people and agents read along.`
      : person && `You talk with ${person.name}.`,
    group?.standing_instructions
      ? `# Ground rules of this group\n\n${group.standing_instructions.trim()}`
      : "",
  ]
    .filter(Boolean)
    .join("\n\n");
}

function unheard(store: Store, { place, agent }: Task, known: Known | undefined): MessageRow[] {
  const rows = store.all<MessageRow>(
    `SELECT * FROM messages WHERE conversation_id = @conversation
       AND (thread_root_id IS @root OR id = @root) AND seq > @heard
       AND (@heard = 0 OR author_id IS NOT @agent) ORDER BY seq DESC LIMIT @most`,
    {
      conversation: place.conversation.id,
      root: place.threadRootId,
      heard: known?.heardSeq ?? 0,
      agent: agent.id,
      most: EARLIER_MESSAGES,
    },
  );
  let characters = 0;
  const kept = rows.findIndex((row) => {
    characters += row.plain_text.length;
    return characters > EARLIER_CHARACTERS;
  });
  return (kept > 0 ? rows.slice(0, kept) : rows).reverse();
}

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

function saidIn(store: Store, task: Task, messages: readonly MessageRow[]): string {
  const days = daysIn(messages, timeZoneOf(store, keeperOf(store, task)), Date.now());
  return messages
    .flatMap((message) => [days.get(message), saidBy(store, message)])
    .filter(Boolean)
    .join("\n\n");
}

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
    if (day !== last) begun.set(message, `(Said on ${day}:)`);
    last = day;
  }
  return begun;
}

const BEGINNING_CHARACTERS = 200;
const ANSWERED_CHARACTERS = 8000;

/** People see what a message in a group replies to. "Shorter, please" is about that. */
function answeredBy(store: Store, { body, conversation_id }: MessageRow, toldFrom: number): string {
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
  if (author_kind === "system") return plain_text;
  const told = JSON.parse(body) as ChatBody | GroupBody;
  if (author_kind === "agent") return plainTextOf(told);
  if ("content" in told) return told.content;
  return told.blocks.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n\n");
}

export function filesOf(store: Store, { body, author_kind }: MessageRow): FileRow[] {
  if (author_kind !== "user") return [];
  const keys = [...body.matchAll(/\/api\/app\/files\/([\da-f-]{36})\?/g)].map(([, key]) => key);
  return store.all<FileRow>(
    "SELECT * FROM files WHERE key IN (SELECT value FROM json_each(?))",
    JSON.stringify(keys),
  );
}
