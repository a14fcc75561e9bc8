// An answer becomes a message, and leaves what comes with it: files, a task for later, a
// question about what the teammate wants to do.

import type { MessageBlock } from "@orvane/protocol/records/messages";
import type { Changes } from "../changes.ts";
import { withPeopleMentioned } from "../conversation/mentions.ts";
import { addMessage } from "../conversation/messages.ts";
import type { CoreWith } from "../core-base.ts";
import type { MessageRow } from "../store/rows.ts";
import { roleIn } from "../workspace/access.ts";
import { answerBlocks, canAskInGroup, groupAnswer } from "./answers/message-body.ts";
import type { Reply } from "./answers/reply.ts";
import { type AskNeeds, askApproval, ownerOf } from "./approvals.ts";
import { askerOf, keeperOf, personOf } from "./asker.ts";
import { askingFor } from "./deeds.ts";
import { knownAnswer } from "./known-answer.ts";
import { keepUses } from "./minds/tool-uses.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";
import type { TeammateTools } from "./tools.ts";
import type { Turn } from "./turns.ts";

export type AnswerNeeds = AskNeeds & { tasks: ScheduledTasks; tools: TeammateTools };

export function leaveAnswer(
  core: CoreWith<AnswerNeeds>,
  turn: Turn,
  reply: Reply,
  changes: Changes,
): MessageRow {
  const { store, tasks } = core;
  const { id, place, agent } = turn;
  const { conversation } = place;
  const keeperId = keeperOf(store, turn);
  const files = (reply.files ?? []).map(({ bytes, name, mimeType }) =>
    core.files.keepBytes(
      {
        name,
        mimeType,
        accountId: keeperId,
        workspaceId: conversation.workspace_id,
        conversationId: conversation.id,
      },
      bytes,
    ),
  );
  const askerId = askerOf(store, turn);
  // Whoever has left the workspace meanwhile plans nothing there, nor does anybody in their place.
  if (askerId === undefined || roleIn(store, conversation.workspace_id, askerId)) {
    const { corrects } = reply;
    const told = corrects && tasks.toldIn(corrects.toldIn, keeperId);
    if (told) tasks.correct(told, corrects.to, id, changes);
    for (const task of reply.tasks ?? [])
      tasks.add(conversation, agent, keeperId, task, id, changes);
  }
  const question = askWish(core, turn, reply, changes);
  const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
  const body =
    conversation.kind === "group"
      ? withPeopleMentioned(core, conversation, groupAnswer(reply, files))
      : { blocks: [...answerBlocks(reply, files, id), ...question] };
  const message = addMessage(store, place, { id, author, body, now: Date.now() });
  keepUses(store, message, askerId ?? reply.personId, reply.uses);
  if (turn.note?.runId !== undefined) tasks.said(turn.note.runId, message.plain_text);
  return message;
}

/** Says below an answer to a group why it broke off. */
export function leaveError(core: CoreWith<AnswerNeeds>, turn: Turn, reply: Reply): MessageRow {
  const { place, agent } = turn;
  const { error, recoveryHint } = reply;
  const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
  const body = groupAnswer({ text: "", error, recoveryHint }, []);
  return addMessage(core.store, place, { author, body, now: Date.now() });
}

function askWish(
  core: CoreWith<AnswerNeeds>,
  turn: Turn,
  reply: Reply,
  changes: Changes,
): MessageBlock[] {
  const { wish } = reply;
  if (!wish || (turn.place.conversation.kind === "group" && !canAskInGroup(wish))) return [];
  // In a group, a reply may be for the owner of an account that somebody else needs.
  const personId = askerOf(core.store, turn) ?? personOf(turn.place, reply);
  const asking = askingFor(core.store, turn, personId, ownerOf(core, wish, personId));
  const isAllowed = wish.kind === "connector" && knownAnswer(core, asking, wish) === true;
  const { id, notice } = askApproval(core, asking, wish, isAllowed, changes);
  if (isAllowed) changes.afterwards(() => void core.tools.carryOutLate(id));
  return [notice];
}

/** Groups have no place for blocks, nor for a message that only keeps what was done. */
export function isEmpty(reply: Reply, isGroup: boolean): boolean {
  const { text, error, paused, wish, card, figures, files = [] } = reply;
  const { before = [], blocks = [], uses = [] } = reply;
  const parts = [...files, ...(isGroup ? [] : [...before, ...blocks, ...uses])];
  const holdsMore = error || paused || wish || card || figures || parts.length > 0;
  return text === "" && !holdsMore;
}
