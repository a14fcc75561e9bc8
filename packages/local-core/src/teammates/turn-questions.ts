// A program that wants more than to talk waits in the middle of its answer until the person
// has decided. What it had said by then stays as a message, with the question below it.

import { randomUUID } from "node:crypto";
import type { Changes } from "../changes.ts";
import { isAllowedAhead } from "../computer/allowed.ts";
import { linkOf } from "../computer/links.ts";
import { tellAsked, tellReaders } from "../conversation/notices.ts";
import type { CoreWith } from "../core-base.ts";
import { type AnswerNeeds, leaveAnswer } from "./answer-message.ts";
import type { Reply } from "./answers/reply.ts";
import { askApproval, endQuestion } from "./approvals.ts";
import { personOf } from "./asker.ts";
import type { ComputerWish, Permission, Sheet } from "./minds/mind.ts";
import type { OpenQuestions } from "./open-questions.ts";
import { showStage } from "./previews.ts";
import { dropTurn, keepTurn } from "./stored-turns.ts";
import type { Turn, Turns } from "./turns.ts";

export type QuestionNeeds = AnswerNeeds & { questions: OpenQuestions; turns: Turns };

export async function askInTurn(
  core: CoreWith<QuestionNeeds>,
  turn: Turn,
  ...[draft, wish, beginAnew]: Parameters<Sheet["ask"]>
): Promise<Permission> {
  const { place, agent, note } = turn;
  const { conversation } = place;
  const without = (isAllowed: boolean): Permission => ({ isAllowed, report: () => undefined });
  const reportOn = (id: string) => (isDone: boolean) =>
    endQuestion(core, id, isDone ? "done" : "failed");
  const asking = { conversation, agent, ownerId: personOf(place, draft) };
  if (note?.allowed && isSame(note.allowed, wish)) {
    // That yes was for once.
    turn.note = { text: note.text, runId: note.runId };
    return { isAllowed: true, report: reportOn(note.approvalId ?? "") };
  }
  const isGroup = conversation.kind === "group";
  const isElsewhere = wish.elsewhere !== undefined;
  if (!isElsewhere) {
    if (isAllowedAhead(core, asking, wish)) return without(true);
    // Nobody but its owner says what happens on a computer.
    const owner = linkOf(core.store, conversation.workspace_id)?.account_id;
    if (isGroup || asking.ownerId !== owner) return without(false);
  }
  const approvalId = core.change((changes) => leaveQuestion(core, turn, draft, wish, changes));
  if (!isGroup) beginAnew();
  // With us, the answer at another computer would be lost: the next start is to say so.
  if (isElsewhere && !isGroup) core.attempt(() => keepTurn(core.store, turn));
  showStage(core, turn, "asking");
  const isAllowed = await core.questions.wait(approvalId, turn.stop.signal);
  if (core.isClosed) return without(false);
  if (turn.stop.signal.aborted) endQuestion(core, approvalId, "expired");
  // The program may have ended meanwhile, and the answer with it.
  if (!core.turns.in(conversation.id).includes(turn)) return without(false);
  if (!isElsewhere) core.attempt(() => keepTurn(core.store, turn));
  showStage(core, turn, "working");
  return { isAllowed, report: reportOn(approvalId) };
}

/**
 * The answer goes on in a new message. Should the application end meanwhile, the question is
 * all there is of it. In a group the question has a place of its own, and the answer none yet.
 */
function leaveQuestion(
  core: CoreWith<QuestionNeeds>,
  turn: Turn,
  draft: Reply,
  wish: ComputerWish,
  changes: Changes,
): string {
  const { place, agent } = turn;
  const { conversation, streamId } = place;
  const asking = { conversation, agent, personId: personOf(place, draft) };
  const { id, notice } = askApproval(core, asking, wish, streamId, changes);
  if (conversation.kind === "group") {
    const askedId = wish.elsewhere?.ownerId ?? asking.personId;
    tellAsked(core, conversation, askedId, agent.callsign, changes);
    return id;
  }
  const reply = { ...draft, blocks: [...(draft.blocks ?? []), notice] };
  tellReaders(core, conversation, leaveAnswer(core, turn, reply, changes), changes);
  dropTurn(core.store, turn);
  turn.id = randomUUID();
  turn.draft = null;
  changes.conversation(streamId);
  return id;
}

const isSame = (one: ComputerWish, other: ComputerWish) =>
  JSON.stringify([one.tool, one.input]) === JSON.stringify([other.tool, other.input]);
