// Whoever takes part in a conversation may stop its teammates. A question to somebody else stays all the
// same: only they answer it, and only whoever wanted it takes it back.

import type { Command } from "../call.ts";
import { findPlace } from "../conversation/access.ts";
import { optionalText, text } from "../input.ts";
import { askerOf } from "./asker.ts";
import type { OpenQuestions } from "./open-questions.ts";
import { leaveQuestions } from "./turn-questions.ts";
import type { Turns } from "./turns.ts";

export const stopAnswers: Command<
  "conv.stopAnswers",
  { readonly questions: OpenQuestions; readonly turns: Turns }
> = ({ core, store, account }, args) => {
  const streamId = text(args, "convStreamId");
  const { conversation } = findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const agentId = optionalText(args, "agentId") ?? undefined;
  const { replyToId } = args;
  for (const turn of core.turns.atWork(conversation.id)) {
    if (turn.agent.id !== (agentId ?? turn.agent.id)) continue;
    if (replyToId !== undefined && turn.answersId !== replyToId) continue;
    const isTheirs = [turn.askedId, askerOf(store, turn)].includes(account.id);
    if (!isTheirs) leaveQuestions(core, turn);
    turn.stop.abort();
  }
};
