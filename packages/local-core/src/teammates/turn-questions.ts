// Whoever wants more than to talk waits in the middle of its answer until the person has
// decided. What it had said by then stays as a message, with the question below it.

import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import type { Changes } from "../changes.ts";
import { readingTools } from "../computer/allowed.ts";
import { tellAsked, tellReaders } from "../conversation/notices.ts";
import type { CoreWith } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { type AnswerNeeds, leaveAnswer } from "./answer-message.ts";
import { Approval } from "./approval.ts";
import {
  type ApprovalRow,
  type Asked,
  askApproval,
  endApproval,
  type Kept,
  noteStatus,
  outliveAnswer,
  ownerOf,
} from "./approvals.ts";
import { askerOf } from "./asker.ts";
import { askingFor, beginDeed, noteRead, questionOf } from "./deeds.ts";
import type { AskingFor } from "./grants.ts";
import { knownAnswer } from "./known-answer.ts";
import type { SheetQuestion } from "./minds/mind.ts";
import type { OpenQuestions, Verdict } from "./open-questions.ts";
import { keepNow, showStage } from "./previews.ts";
import { isOpenRun, leaveCard } from "./scheduled-runs.ts";
import { dropTurn, keepTurn } from "./stored-turns.ts";
import type { Turn, Turns } from "./turns.ts";
import type { AskedWish } from "./wish.ts";

export type QuestionNeeds = AnswerNeeds & { questions: OpenQuestions; turns: Turns };

export async function askInTurn(
  core: CoreWith<QuestionNeeds>,
  turn: Turn,
  question: SheetQuestion,
): Promise<Approval> {
  const approval = await askFor(core, turn, question);
  if (!approval.isAllowed) return approval;
  // Programs look around in their folders, and remember by themselves what they did.
  if (turn.note?.listening && question.wish.kind !== "computer")
    turn.note = { ...turn.note, listening: "acts" };
  keepNow(core, turn);
  return approval;
}

async function askFor(
  core: CoreWith<QuestionNeeds>,
  turn: Turn,
  question: SheetQuestion,
): Promise<Approval> {
  const { wish, beginAnew, givenUp } = question;
  const { conversation } = turn.place;
  const isOver = () => core.isClosed || !core.turns.in(conversation.id).includes(turn);
  // Whoever was stopped may still ask for a while.
  if (isOver() || turn.stop.signal.aborted) return new Approval(false);
  // Its job has come round again meanwhile, and the next run waits for this one to end.
  const runId = turn.note?.runId;
  if (runId !== undefined && !isOpenRun(core.store, runId)) return new Approval("late");
  const personId = askerOf(core.store, turn) ?? "";
  const asking = askingFor(core.store, turn, personId, ownerOf(core, wish, personId));
  const isAllowed = takeYes(core, turn, wish) ?? answerKnown(core, turn, wish, asking);
  if (isAllowed instanceof Approval) return isAllowed;
  // A program that asks about a step of its own can't be told why there is no answer.
  const isOwnStep = wish.kind === "computer" && turn.agent.program !== null;
  const isOvertaken = isOwnStep && hasUnheardWords(core, turn);
  const { id } = core.change((changes) =>
    leaveQuestion(core, turn, question, asking, isAllowed, changes),
  );
  const isGroup = conversation.kind === "group";
  const goesOnElsewhere = wish.kind === "computer" && wish.elsewhere !== undefined;
  let isKept = isGroup;
  const keep = () => {
    if (!isKept) core.attempt(() => keepTurn(core.store, turn));
    isKept = true;
  };
  if (!isGroup) beginAnew();
  // If we ended now, the answer at another computer would be lost: the next start is to say so.
  if (isAllowed || goesOnElsewhere) keep();
  if (isAllowed) return approvalOn(core, id, "yes");
  showStage(core, turn, "asking");
  // Whoever stops waiting goes on with its answer.
  givenUp?.addEventListener("abort", keep, { once: true });
  const answer = isOvertaken
    ? "left"
    : await core.questions.wait(id, turn.stop.signal, turn.over.signal);
  givenUp?.removeEventListener("abort", keep);
  if (core.isClosed) return new Approval(false);
  // Nobody said so: it was stopped, or has lapsed. At another computer, its card ends with its program.
  if (answer === "no" || answer === "late" || (answer === "left" && goesOnElsewhere))
    endApproval(core, id, "expired");
  if (isOver()) return new Approval(false);
  keep();
  // It goes on with what its person has written.
  if (answer === "left" && isOwnStep) turn.stop.abort();
  if (answer === "left") core.attempt(() => leaveCard(core.store, id));
  showStage(core, turn, "working");
  return approvalOn(core, id, answer === "left" && goesOnElsewhere ? "held" : answer);
}

/** Its card tells what becomes of it. */
const approvalOn = (
  core: CoreWith<{ questions: OpenQuestions }>,
  cardId: string,
  given: Verdict,
): Approval =>
  new Approval(
    given,
    (outcome) => {
      core.questions.outliving.delete(cardId);
      endApproval(core, cardId, outcome);
    },
    (stop) => {
      core.questions.outliving.set(cardId, stop);
      outliveAnswer(core, cardId);
      return undefined;
    },
  );

/**
 * Its person has written something that it wasn't told of. Until it begins, it is told of all. A program
 * isn't stopped for that in the middle of a job: nobody would take up the rest.
 */
export const hasUnheardWords = (
  { store, turns }: CoreWith<{ turns: Turns }>,
  { place, agent, note, heardSeq }: Turn,
) =>
  place.conversation.kind === "session" &&
  heardSeq > 0 &&
  (agent.program === null || note?.runId === undefined) &&
  turns
    .in(place.conversation.id)
    .some(
      ({ answersId }) =>
        (store.value<number>("SELECT seq FROM messages WHERE id = ?", answersId) ?? 0) > heardSeq,
    );

/**
 * Whether words that may be "stop, wrong amount" are heard before anybody is asked, and before what was
 * allowed ahead. Nobody would take up the rest of a job, or of what goes on after a late yes, and programs
 * can't be told why they may not take a step of their own. What needs no yes, such as a reminder, can be
 * taken back.
 */
function waitsForWords({ agent, note }: Turn, wish: AskedWish, isAllowed: boolean): boolean {
  if (wish.kind === "computer" && agent.program !== null) return false;
  if (!isAllowed) return true;
  if (note !== null && !note.isAgain) return false;
  if (wish.kind === "computer") return !readingTools.includes(wish.tool);
  return wish.kind === "connector" && !wish.isReading;
}

/** What it has asked, and nobody has answered. */
export const openCards = (store: Store, turn: Turn): readonly string[] =>
  store.values<string>(
    `SELECT id FROM approvals
     WHERE status = 'pending' AND conversation_id = ? AND agent_id = ? AND question = ?`,
    turn.place.conversation.id,
    turn.agent.id,
    questionOf(store, turn),
  );

/** It waits no longer. Its cards stay, and can be allowed. */
export function leaveQuestions(
  { store, questions }: CoreWith<{ questions: OpenQuestions }>,
  turn: Turn,
): void {
  for (const id of openCards(store, turn)) questions.tell(id, "left");
}

/** The person has said yes to this very wish, for an answer that waited no longer. */
function takeYes(core: CoreWith<QuestionNeeds>, turn: Turn, wish: AskedWish): Approval | undefined {
  const { note } = turn;
  if (!note?.allowed || !isDeepStrictEqual(note.allowed, wish)) return undefined;
  const { allowed: _, approvalId = "", ...left } = note;
  turn.note = left;
  return approvalOn(core, approvalId, "yes");
}

/**
 * Where there is to be a card, this says whether it was allowed ahead: those of tools of accounts tell so,
 * too.
 */
function answerKnown(
  core: CoreWith<QuestionNeeds>,
  turn: Turn,
  wish: AskedWish,
  asking: AskingFor,
): Approval | boolean {
  const { note } = turn;
  const overhears = note?.listening === "overhears";
  // Whoever only listens plans nothing, either.
  if (overhears && wish.kind === "job") return new Approval(false);
  const known = knownAnswer(core, asking, wish);
  // They disturb nobody at a computer, either.
  const isHere = wish.kind === "computer" && !wish.elsewhere;
  if (known === undefined && overhears && isHere) return new Approval(false);
  if (known === false || known === "tired") return new Approval(known);
  const isAllowed = known === true;
  if (waitsForWords(turn, wish, isAllowed) && hasUnheardWords(core, turn))
    return new Approval("held");
  if (!isAllowed || wish.kind === "connector") return isAllowed;
  if (wish.kind === "computer" && asking.agent.program === null) noteRead(core.store, turn);
  const end = beginDeed(core, asking, wish);
  let shown: Approval | undefined;
  return new Approval(
    true,
    (outcome) => (shown ? shown.end(outcome) : end(outcome)),
    (stop) => {
      end();
      // What was allowed ahead gets its card only now.
      const card = core.change((changes) => askApproval(core, asking, wish, true, changes));
      shown = approvalOn(core, card.id, "yes");
      shown.outlive(stop);
      // Groups show their cards apart from the messages.
      return asking.conversation.kind === "group" ? undefined : card.notice;
    },
  );
}

/**
 * Its teammate has asked the same person for the same anew: a yes to each card would have it done twice.
 * Those for accounts say so themselves, and two equal invoices may be wanted.
 */
function endEqualCard(
  { store, questions }: CoreWith<{ questions: OpenQuestions }>,
  id: string,
  changes: Changes,
): void {
  const equal = store.all<ApprovalRow>(
    `SELECT o.* FROM approvals a JOIN approvals o
       USING (print, kind, account_id, agent_id, conversation_id)
     WHERE a.id = ? AND kind = 'computer' AND o.id <> a.id AND o.status = 'pending'
       AND o.record ->> '$.personId' = a.record ->> '$.personId' AND o.record ->> '$.runId' IS NULL`,
    id,
  );
  for (const row of equal)
    if (!questions.isAwaited(row.id))
      noteStatus(store, row, JSON.parse(row.record) as Kept, "expired", changes);
}

/**
 * The answer goes on in a new message. Should the application end meanwhile, the question is
 * all there is of it. In a group the question has a place of its own, and the answer none yet.
 */
function leaveQuestion(
  core: CoreWith<QuestionNeeds>,
  turn: Turn,
  { said, wish }: SheetQuestion,
  asking: AskingFor,
  isAllowed: boolean,
  changes: Changes,
): Asked {
  const { conversation, agent, ownerId } = asking;
  const askedFrom = { runId: turn.note?.runId, turnId: turn.id };
  const asked = askApproval(core, asking, wish, isAllowed, changes, askedFrom);
  endEqualCard(core, asked.id, changes);
  if (conversation.kind === "group") {
    turn.askedId = ownerId;
    if (!isAllowed) tellAsked(core, conversation, ownerId, agent.callsign, changes);
    return asked;
  }
  const reply = { ...said, blocks: [...(said.blocks ?? []), asked.notice] };
  const message = leaveAnswer(core, turn, reply, changes);
  tellReaders(core, conversation, message, changes, !isAllowed);
  dropTurn(core.store, turn);
  turn.id = randomUUID();
  turn.draft = null;
  return asked;
}
