// Whoever wants more than to talk waits in the middle of its answer until the person has
// decided. What it had said by then stays as a message, with the question below it.

import { randomUUID } from "node:crypto";
import type { Changes } from "../changes.ts";
import { answerAhead } from "../computer/allowed.ts";
import { readBody } from "../conversation/messages.ts";
import { tellAsked, tellReaders } from "../conversation/notices.ts";
import { failureIn } from "../conversation/plain-text.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import type { MessageRow } from "../store/rows.ts";
import { type AnswerNeeds, leaveAnswer } from "./answer-message.ts";
import { Approval } from "./approval.ts";
import {
  type Asked,
  askApproval,
  endApproval,
  outliveAnswer,
  ownerOf,
  showOutliving,
} from "./approvals.ts";
import { askerOf } from "./asker.ts";
import type { SheetQuestion } from "./minds/mind.ts";
import type { OpenQuestions, Verdict } from "./open-questions.ts";
import { keepNow, showStage } from "./previews.ts";
import { isOpenRun } from "./scheduled-runs.ts";
import { dropTurn, keepTurn } from "./stored-turns.ts";
import type { Turn, Turns } from "./turns.ts";
import type { AskedWish } from "./wish.ts";

/** Whoever is asked again and again gets tired, and says yes. */
const MOST_REFUSED = 5;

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
  const known = knownAnswer(core, turn, wish);
  if (known) return known;
  // Its job has come round again meanwhile, and the next run waits for this one to end.
  const runId = turn.note?.runId;
  if (runId !== undefined && !isOpenRun(core.store, runId)) return new Approval("late");
  const wanted = JSON.stringify(wish);
  if (turn.refused.has(wanted) || turn.refused.size >= MOST_REFUSED) return new Approval(false);
  const { id, isAllowed } = core.change((changes) => leaveQuestion(core, turn, question, changes));
  const approval = (given: Verdict) =>
    new Approval(
      given,
      (outcome) => {
        core.questions.outliving.delete(id);
        endApproval(core, id, outcome);
      },
      (stop) => {
        core.questions.outliving.set(id, stop);
        outliveAnswer(core, id);
        return undefined;
      },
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
  if (isAllowed) return approval("yes");
  showStage(core, turn, "asking");
  // Whoever stops waiting goes on with its answer.
  givenUp?.addEventListener("abort", keep, { once: true });
  const answer = await core.questions.wait(id, turn.stop.signal, turn.over.signal);
  givenUp?.removeEventListener("abort", keep);
  if (core.isClosed) return new Approval(false);
  // Nobody said so: it was stopped, or has lapsed.
  if (answer === "no" || answer === "late") endApproval(core, id, "expired");
  if (isOver()) return new Approval(false);
  if (answer === "no") turn.refused.add(wanted);
  keep();
  showStage(core, turn, "working");
  return approval(answer);
}

/** What was decided before, for this once or for longer. */
function knownAnswer(
  core: CoreWith<QuestionNeeds>,
  turn: Turn,
  wish: AskedWish,
): Approval | undefined {
  const { place, agent, note } = turn;
  // Whoever only listens plans nothing, either.
  if (wish.kind === "job" && note?.listening === "overhears") return new Approval(false);
  if (wish.kind !== "computer" || wish.elsewhere) return undefined;
  if (note?.allowed && isSame(note.allowed, wish)) {
    const { allowed: _, approvalId: _id, ...left } = note;
    turn.note = left;
    return new Approval(true, (outcome) => endApproval(core, note.approvalId ?? "", outcome));
  }
  const ownerId = askerOf(core.store, turn) ?? "";
  const ahead = answerAhead(core, { conversation: place.conversation, agent, ownerId }, wish);
  // Whoever only listens disturbs nobody.
  if (ahead === undefined && note?.listening === "overhears") return new Approval(false);
  if (ahead === true)
    return wish.tool === "exec" && goesOnAfterEnd(core, turn)
      ? undefined
      : allowedAhead(core, turn, wish);
  return ahead === undefined ? undefined : new Approval(ahead);
}

/**
 * The last answer broke off as the application ended, maybe in the middle of a command. Whoever is
 * asked the same once more would run it again: that is for the person to say.
 */
function goesOnAfterEnd({ store }: CoreBase, { place, agent, answersId }: Turn): boolean {
  const last = store.get<MessageRow>(
    `SELECT * FROM messages WHERE conversation_id = ? AND thread_root_id IS ? AND author_id = ?
     ORDER BY seq DESC LIMIT 1`,
    place.conversation.id,
    place.threadRootId,
    agent.id,
  );
  const code = last && failureIn(readBody(last))?.code;
  return (
    answersId !== null && ["interrupted", "local_interrupted", "maybe_done"].includes(code ?? "")
  );
}

/** Nothing is shown of it, unless it goes on when its answer is whole. */
function allowedAhead(core: CoreWith<QuestionNeeds>, turn: Turn, wish: AskedWish): Approval {
  const { agent, place } = turn;
  const { conversation, streamId } = place;
  const personId = askerOf(core.store, turn) ?? "";
  let id: string | undefined;
  return new Approval(
    true,
    (outcome) => {
      if (id === undefined) return;
      core.questions.outliving.delete(id);
      endApproval(core, id, outcome);
    },
    (stop) => {
      const card = showOutliving(core, { conversation, agent, personId }, wish, streamId);
      id = card.id;
      core.questions.outliving.set(id, stop);
      // Groups show their cards apart from the messages.
      return conversation.kind === "group" ? undefined : card.notice;
    },
  );
}

/**
 * The answer goes on in a new message. Should the application end meanwhile, the question is
 * all there is of it. In a group the question has a place of its own, and the answer none yet.
 */
function leaveQuestion(
  core: CoreWith<AnswerNeeds>,
  turn: Turn,
  { said, wish }: SheetQuestion,
  changes: Changes,
): Asked {
  const { place, agent, note } = turn;
  const { conversation, streamId } = place;
  const personId = askerOf(core.store, turn) ?? "";
  const asking = { conversation, agent, personId };
  const askedFrom = { runId: note?.runId, turnId: turn.id };
  const asked = askApproval(core, asking, wish, streamId, changes, askedFrom);
  if (conversation.kind === "group") {
    const elsewhere = wish.kind === "computer" ? wish.elsewhere : undefined;
    const askedId = elsewhere?.ownerId ?? ownerOf(core, wish, personId);
    turn.askedId = askedId;
    if (!asked.isAllowed) tellAsked(core, conversation, askedId, agent.callsign, changes);
    return asked;
  }
  const reply = { ...said, blocks: [...(said.blocks ?? []), asked.notice] };
  const message = leaveAnswer(core, turn, reply, changes);
  tellReaders(core, conversation, message, changes, !asked.isAllowed);
  dropTurn(core.store, turn);
  turn.id = randomUUID();
  turn.draft = null;
  changes.conversation(streamId);
  return asked;
}

const isSame = (one: AskedWish, other: AskedWish) => JSON.stringify(one) === JSON.stringify(other);
