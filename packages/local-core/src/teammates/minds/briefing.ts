// What a program is told before it answers: who it is, the rules that hold there, what
// was said since it last spoke, and what people attached.

import { createHash } from "node:crypto";
import type { PromptPart } from "@orvane/agent-host";
import { timeZoneOf } from "../../account/time-zone.ts";
import { messageById } from "../../conversation/messages.ts";
import type { CoreBase } from "../../core-base.ts";
import type { FileRow, MessageRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import { keeperOf } from "../asker.ts";
import {
  headings,
  isAloneWithOwner,
  ownersTexts,
  ownFolder,
  saidAlone,
} from "./alone-with-owner.ts";
import { othersTold } from "./colleagues.ts";
import {
  answeredBy,
  daysIn,
  filesOf,
  ledToThread,
  saidOneByOne,
  wordsOf,
} from "./earlier-messages.ts";
import { instructionsFor } from "./instructions.ts";
import { notesTold } from "./memory.ts";
import type { Task } from "./mind.ts";

/** A program may hear of a conversation for the first time. It is told so much of it. */
const EARLIER_MESSAGES = 60;
/**
 * `unheard` stops before the messages pass this sum. A quarter of it, 10,000, is what
 * `ledToThread` may add when a thread is told for the first time.
 */
const EARLIER_CHARACTERS = 40_000;

/** Stands between two texts that a program is told at once. */
export const BETWEEN = "\n\n---\n\n";

/** What the program knows already. */
export interface Known {
  /** The mark of the instructions that it was given. */
  readonly told: string;
  /**
   * The `seq` of the last message that it was told. `unheard` asks for greater ones, and 0 stands
   * for a first time.
   */
  readonly heardSeq: number;
}

/**
 * Being a `Known` itself, a briefing can be passed back as `known` for the next one.
 */
export interface Briefing extends Known {
  readonly parts: readonly PromptPart[];
}

/**
 * Without `known`, the whole instructions and the latest messages are told. With it, just what
 * came since, and the instructions again if their mark differs.
 */
export async function briefingFor(
  core: CoreBase,
  task: Task,
  known: Known | undefined,
  attach: (file: FileRow) => Promise<PromptPart>,
): Promise<Briefing> {
  const { store } = core;
  const { note } = task;
  const isAlone = isAloneWithOwner(task);
  // With the owner alone these stay separate texts to the end. Elsewhere they are joined, and the
  // filter drops empty ones, such as `othersTold` gives where nobody else is.
  const instructions = isAlone
    ? ownersTexts(store, task)
    : [
        instructionsFor(core, task, ownFolder),
        othersTold(store, task),
        notesTold(store, task),
      ].filter(Boolean);
  // Covers the colleagues and notes too: a change in one of them gives another mark, and the
  // instructions are told anew as a whole.
  const mark = createHash("sha256").update(instructions.join("\n\n")).digest("hex").slice(0, 16);
  // Nothing told means no heading either. Alone with the owner, the heading remains a text of its
  // own.
  const under = (heading: string, told: readonly string[]): readonly string[] =>
    told.length === 0 ? [] : isAlone ? [heading, ...told] : [[heading, ...told].join("\n\n")];
  const messages = unheard(store, task, known);
  // A note that isn't a repeat is itself what the program shall answer, so there is no question
  // then.
  const isQuestion = !note || note.isAgain;
  // After a failure it is asked the same once more.
  const asked = messageById(store, task.answersId) ?? messages.at(-1);
  const question = isQuestion ? asked : undefined;
  // Without a question nothing divides the messages, and they count as earlier. With a question at
  // `seq` 12 and 10 to 14 unheard, 10 and 11 go here, 13 and 14 to `later`, and 12 stands between
  // them in words of its own.
  const earlier = messages.filter(
    ({ id, seq }) => id !== note?.noticeId && (!question || seq < question.seq),
  );
  const later = messages.filter(({ seq }) => question && seq > question.seq);
  // Tells `answeredBy` how much to quote. At a first telling, a reply to something older than the
  // first message is quoted at length, as the program can't have seen it. For a known session 0
  // keeps the quote short, since no `seq` lies below it.
  const toldFrom = known ? 0 : (messages[0]?.seq ?? 0);
  const said = (messages: readonly MessageRow[]) =>
    saidOneByOne(store, task, messages, isAlone ? saidAlone : undefined);
  const texts = [
    ...(known
      ? known.told === mark
        ? []
        : under(headings.changed, instructions)
      : isAlone
        ? instructions
        : [instructions.join("\n\n")]),
    ...(known ? [] : [ledToThread(store, task, EARLIER_CHARACTERS / 4)].filter(Boolean)),
    ...under(headings.earlier, said(earlier)),
    ...dayOf(store, task, question, known),
    ...(question
      ? [
          ...(note && !isCommand(question) ? [note.text] : []),
          isGroup(task)
            ? `${question.author_name} asks you:\n\n${answeredBy(store, question, toldFrom)}${wordsOf(question)}`
            : wordsOf(question),
        ]
      : []),
    ...under(headings.later, said(later)),
    ...(note && !question ? [note.text] : []),
  ];
  // The files come in the order of their messages, whichever is ready first. If one `attach`
  // fails, the briefing fails with it.
  const files = await Promise.all(
    messages.flatMap((message) => filesOf(store, message)).map(attach),
  );
  // When nothing was unheard, `heardSeq` keeps its former value. Falling back to 0 would tell the
  // whole conversation again next time.
  return {
    told: mark,
    heardSeq: messages.at(-1)?.seq ?? known?.heardSeq ?? 0,
    parts: [
      ...files,
      ...(isAlone ? texts : [texts.join(BETWEEN)]).map((text) => ({ kind: "text", text }) as const),
    ],
  };
}

/** Programs have commands of their own, which stand alone. */
const isCommand = (question: MessageRow) => wordsOf(question).startsWith("/");

/** Its session may be weeks old. */
function dayOf(
  store: Store,
  task: Task,
  question: MessageRow | undefined,
  known: Known | undefined,
): string[] {
  if (!question || isCommand(question)) return [];
  // The day is told if the question's differs from that of the last message heard. Where no such
  // message is found, the present day is compared instead.
  const heardAt = store.value<number>(
    "SELECT created_at FROM messages WHERE seq = ?",
    known?.heardSeq ?? 0,
  );
  const timeZone = timeZoneOf(store, keeperOf(store, task));
  return [...daysIn([question], timeZone, heardAt ?? Date.now()).values()];
}

const isGroup = ({ place }: Task) => place.conversation.kind === "group";

function unheard(store: Store, { place, agent }: Task, known: Known | undefined): MessageRow[] {
  // At a first time the program's own messages are included, since a new session doesn't know
  // them; later they are left out. `IS` is needed because the root is null outside threads, where
  // `=` would match nothing. The descending order makes the limit keep the latest.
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
  // Finds the first row that passes the sum, counted from the latest. Lengths of 30,000, 9,000 and
  // 5,000 add up to 30,000, 39,000 and 44,000: the index is 2, and the two latest are kept.
  const kept = rows.findIndex((row) => {
    characters += row.plain_text.length;
    return characters > EARLIER_CHARACTERS;
  });
  // An index of -1 means that everything fits. Turned round, the oldest comes first, as
  // `briefingFor` expects when it takes the first and last `seq`.
  return (kept > 0 ? rows.slice(0, kept) : rows).reverse();
}
