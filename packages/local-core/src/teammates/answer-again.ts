// One more try for a question whose answer failed, whoever asked it: the person, a colleague that
// handed the work on, or the clock.

import type { Command } from "../call.ts";
import { findPlace } from "../conversation/access.ts";
import type { ChatBody } from "../conversation/message-bodies.ts";
import { completeMessage, readBody } from "../conversation/messages.ts";
import { failureIn } from "../conversation/plain-text.ts";
import { notFound } from "../failure.ts";
import { optionalText, text } from "../input.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Answering } from "./answering.ts";
import { headings } from "./minds/alone-with-owner.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";
import type { Turns } from "./turns.ts";

export const answerAgain: Command<
  "conv.answerAgain",
  { readonly tasks: ScheduledTasks; readonly teammates: Answering; readonly turns: Turns }
> = ({ core, store, account }, args, changes) => {
  const streamId = text(args, "convStreamId");
  const place = findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const { id, kind, agent_id: agentId } = place.conversation;
  // A second press, while the first one is being answered.
  if (core.turns.isAnswering(id)) return;
  if (kind !== "session") notFound("The question");
  const named = optionalText(args, "question");
  const failed = store.get<MessageRow>(
    `SELECT * FROM messages WHERE conversation_id = ? AND instr(body, ?) > 0
     ORDER BY seq DESC LIMIT 1`,
    id,
    named === null ? "" : `"question":${JSON.stringify(named)}`,
  );
  const failure = failed && failureIn(readBody(failed));
  if (failure) completeMessage(store, failed.id, withoutFailure(readBody(failed)));
  const asked = named ?? failure?.question;
  // What is due is asked by the clock.
  if (asked !== undefined && core.tasks.runAgain(id, changes, asked)) return;
  const question =
    store.get<MessageRow>(
      `SELECT * FROM messages WHERE conversation_id = ? AND author_id IS NOT ?
       ORDER BY ? IN (id, ifnull(body ->> '$.question', '')) DESC, seq DESC LIMIT 1`,
      id,
      agentId,
      asked ?? null,
    ) ?? notFound("The question");
  if (question.author_kind === "system" && core.tasks.runAgain(id, changes)) return;
  const { id: messageId, plain_text: content } = question;
  const heard = { messageId, content, entities: [], files: [], personId: account.id };
  core.teammates.hear(place, { ...heard, again: headings.again }, changes);
};

/** What went wrong no longer counts, and whatever does so this time is told anew. */
const withoutFailure = ({ blocks }: ChatBody): ChatBody => ({
  blocks: blocks.filter(
    (block) => block.type !== "quote" && !(block.type === "notice" && block.key === "turn_error"),
  ),
});
