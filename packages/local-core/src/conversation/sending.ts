// A message on its way into a conversation. It is stored in one transaction with
// what the composer gives up for it; the teammates hear of it once it is on disk.

import { randomUUID } from "node:crypto";
import type { CoreError } from "@orvane/protocol/core-protocol";
import { ATTACHMENT_LIMIT } from "@orvane/protocol/records/drafts";
import type { Call, LastingCommand } from "../call.ts";
import { diskTrouble, fail, notFound } from "../failure.ts";
import { type Arguments, flag, optionalText, record, text, texts } from "../input.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import type { Outgoing } from "./delivery.ts";
import { keepDraft, tellDraft, type WritingPlace } from "./drafts.ts";
import { deliverNext, post, type Sending } from "./outbox.ts";
import { requireSendable } from "./written.ts";

export const sendMessage: LastingCommand<"conv.sendMessage", Sending> = async (call, args) => {
  const { core, store, account, caller } = call;
  const place = findPlace(store, text(args, "workspaceId"), text(args, "convStreamId"), account.id);
  const id = optionalText(args, "messageId") ?? randomUUID();
  if (isKnown(call, id)) return {};
  requireSendable(args);
  const message: Outgoing = {
    id,
    content: text(args, "content"),
    entities: args.entities ?? [],
    replyTo: args.replyTo ?? null,
  };
  const keys = [...new Set(texts(args, "attachmentIds"))];
  const sources = caller.isHere || !Array.isArray(args.files) ? [] : args.files.map(record);
  if (keys.length + sources.length === 0 && wentElsewhere(call, place, args)) return {};
  if (keys.length + sources.length > ATTACHMENT_LIMIT)
    fail("validation", "too_many_attachments", `A message takes at most ${ATTACHMENT_LIMIT} files`);
  if (message.content.trim() === "" && keys.length + sources.length === 0)
    fail("validation", "empty_message", "A message needs a text or a file");
  const written = {
    accountKey: account.id,
    workspaceId: place.conversation.workspace_id,
    streamId: place.streamId,
  };
  const arrival = randomUUID();
  const send = (refusal: CoreError | null) =>
    core.change((changes) => {
      // It may have come twice, and both have waited for their files.
      if (isKnown(call, id)) return false;
      if (core.staged.hand(written, keys, id).length > 0) notFound("An attached file");
      core.staged.handArrived(arrival, id);
      post(call, place, message, refusal);
      if (flag(args, "clearDraft") === true)
        keepDraft(call, place, { ...args, text: "", entities: [], quote: null, replyTo: null });
      tellDraft(call, place, changes);
      if (!refusal) while (deliverNext(core, account.id, place, changes, id));
      if (store.has("SELECT 1 FROM outbox WHERE local_id = ?", id))
        changes.outbox(account.id, place.streamId, place.conversation.workspace_id);
      return true;
    });
  try {
    const files = await takeArrivals(call, written, sources, arrival);
    return send(null) ? { files } : {};
  } catch (error) {
    const trouble = diskTrouble(error);
    // Another computer keeps its message until it is told that this one has it.
    if (!trouble || !caller.isHere) throw error;
    send(trouble);
  } finally {
    core.staged.drop(arrival);
  }
  return {};
};

/** Files of other computers come beside the message. Gives their names here. */
async function takeArrivals(
  { core, account }: Call<Sending>,
  place: WritingPlace,
  sources: readonly Arguments[],
  arrival: string,
): Promise<readonly string[]> {
  const keys: string[] = [];
  for (const source of sources)
    keys.push(
      await core.arrivals.take(account.id, text(source, "fileHandle"), (path) =>
        core.staged.arrived(place, source, path, arrival),
      ),
    );
  return keys;
}

/** Whoever got no answer sends the message again, under the same name. */
function isKnown({ store, account }: Call, id: string): boolean {
  if (!/^[\da-f-]{36}$/.test(id)) fail("validation", "invalid_argument", "That names no message");
  const authorId = store.value<string | null>(
    `SELECT author_id FROM messages WHERE id = @id
     UNION ALL SELECT account_id FROM outbox WHERE local_id = @id`,
    { id },
  );
  if (authorId !== undefined && authorId !== account.id)
    fail("validation", "invalid_argument", "That names another message");
  return authorId !== undefined;
}

/**
 * Whoever sends a draft without a connection finds it at their other computers, as if it were still to
 * be sent. From there it may have gone first, word for word. Where other words went in its place, only
 * its person knows whether these are still to go.
 */
function wentElsewhere(
  { store, account, caller }: Call,
  { streamId, conversation, threadRootId }: ConversationPlace,
  args: Arguments,
): boolean {
  const sent = store.values<number | null>(
    `SELECT coalesce(m.body ->> '$.content', m.body ->> '$.blocks[0].text') = @content
     FROM drafts d JOIN messages m ON m.conversation_id = @conversationId
       AND m.thread_root_id IS @threadRootId AND m.author_id = d.account_key
       AND m.created_at >= d.saved_at
     WHERE d.account_key = @accountKey AND d.stream_id = @streamId AND d.computer = @computer
       AND d.version = @version AND d.draft = 'null'`,
    {
      conversationId: conversation.id,
      threadRootId,
      accountKey: account.id,
      streamId,
      computer: caller.signIn,
      version: optionalText(args, "draftVersion"),
      content: text(args, "content"),
    },
  );
  if (sent.length > 0 && !sent.includes(1))
    fail("conflict", "sent_elsewhere", "Other words went in its place from another computer");
  return sent.length > 0;
}
