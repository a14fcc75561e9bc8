// One more try for a question whose answer failed, whoever asked it: the person, a colleague that
// handed the work on, or the clock.

import { firstNameOf } from "../account/accounts.ts";
import type { Command } from "../call.ts";
import { findPlace } from "../conversation/access.ts";
import type { ChatBody } from "../conversation/message-bodies.ts";
import { completeMessage, readBody } from "../conversation/messages.ts";
import { failureIn } from "../conversation/plain-text.ts";
import { notFound } from "../failure.ts";
import { text } from "../input.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { Answering } from "./answering.ts";
import { headings } from "./minds/alone-with-owner.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";
import type { Turns } from "./turns.ts";
import { UNANSWERED } from "./unanswered.ts";

export const answerAgain: Command<
  "conv.answerAgain",
  { readonly tasks: ScheduledTasks; readonly teammates: Answering; readonly turns: Turns }
> = ({ core, store, account }, args, changes) => {
  const streamId = text(args, "convStreamId");
  const place = findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const { id, kind, agent_id: agentId } = place.conversation;
  // A second press, while the first one is being answered.
  if (core.turns.isAnswering(id)) return;
  const last = store.get<MessageRow>(
    "SELECT * FROM messages WHERE conversation_id = ? ORDER BY seq DESC LIMIT 1",
    id,
  );
  const failure = last && failureIn(readBody(last));
  const question = store.get<MessageRow>(
    `SELECT * FROM messages WHERE conversation_id = ? AND author_id IS NOT ? AND seq < ?
     ORDER BY seq DESC LIMIT 1`,
    id,
    agentId,
    (failure?.code === UNANSWERED && askedAt(store, id)) || Number.MAX_SAFE_INTEGER,
  );
  if (kind !== "session" || !question) notFound("The question");
  if (failure) completeMessage(store, last.id, withoutFailure(readBody(last)));
  if (question.author_kind === "system" && core.tasks.runAgain(id, changes)) return;
  const { id: messageId, plain_text: content } = question;
  const heard = { messageId, content, entities: [], files: [], personId: account.id };
  const { again } = headings;
  core.teammates.hear(place, { ...heard, again, firstName: firstNameOf(account) }, changes);
};

/** What went wrong no longer counts, and whatever does so this time is told anew. */
const withoutFailure = ({ blocks }: ChatBody): ChatBody => ({
  blocks: blocks.filter(
    (block) => block.type !== "quote" && !(block.type === "notice" && block.key === "turn_error"),
  ),
});

/** Where nobody said yes to something, much may have been said since its card asked. */
const askedAt = (store: Store, conversationId: string): number | undefined =>
  store.value<number>(
    `SELECT m.seq FROM messages m JOIN approvals a ON a.conversation_id = m.conversation_id
     WHERE m.conversation_id = ? AND a.status = 'expired' AND instr(m.body, a.id) > 0
     ORDER BY m.seq DESC LIMIT 1`,
    conversationId,
  );
