// A message on its way into a conversation. It is stored in one transaction with
// what the composer gives up for it; the teammates hear of it once it is on disk.

import { ATTACHMENT_LIMIT } from "@orvane/protocol/records/drafts";
import type { Call, Command, LastingCommand } from "../call.ts";
import type { Changes } from "../changes.ts";
import { diskTrouble, fail, notFound } from "../failure.ts";
import { flag, optionalText, text, texts } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { Answering } from "../teammates/answering.ts";
import type { Turns } from "../teammates/turns.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import { deliver, type Outgoing } from "./delivery.ts";
import { keepDraft, tellDraft } from "./drafts.ts";
import { keepUnsent } from "./outbox.ts";
import { requireSendable } from "./written.ts";

export const sendMessage: LastingCommand<"conv.sendMessage", { teammates: Answering }> = async (
  call,
  args,
) => {
  const { core, store, account } = call;
  const place = findPlace(store, text(args, "workspaceId"), text(args, "convStreamId"), account.id);
  const id = optionalText(args, "messageId");
  if (id !== null && hasArrived(call, id)) return {};
  requireSendable(args);
  const message: Outgoing = {
    ...(id !== null && { id }),
    content: text(args, "content"),
    entities: args.entities ?? [],
    replyTo: args.replyTo ?? null,
    fileKeys: [...new Set(texts(args, "attachmentIds"))],
  };
  if (message.fileKeys.length > ATTACHMENT_LIMIT)
    fail("validation", "too_many_attachments", `A message takes at most ${ATTACHMENT_LIMIT} files`);
  if (message.content.trim() === "" && message.fileKeys.length === 0)
    fail("validation", "empty_message", "A message needs a text or a file");

  const send = (deliverIt: (files: readonly FileRow[], changes: Changes) => void) =>
    core.change((changes) => {
      const files = message.fileKeys.map((key) => ownFile(call, place, key));
      deliverIt(files, changes);
      emptyComposer(call, place, message.fileKeys);
      if (flag(args, "clearDraft") === true)
        keepDraft(call, place, { ...args, text: "", entities: [], quote: null, replyTo: null });
      tellDraft(store, account.id, place.conversation, place.streamId, changes);
    });
  try {
    send((files, changes) => deliver(call, place, message, files, changes));
  } catch (error) {
    const trouble = diskTrouble(error);
    if (!trouble) throw error;
    send((files, changes) => keepUnsent(call, place, message, files, trouble, changes));
  }
  return {};
};

/** Whoever got no answer sends the message again, under the same name. */
function hasArrived({ store, account }: Call, id: string): boolean {
  if (!/^[\da-f-]{36}$/.test(id)) fail("validation", "invalid_argument", "That names no message");
  const authorId = store.value<string | null>("SELECT author_id FROM messages WHERE id = ?", id);
  if (authorId !== undefined && authorId !== account.id)
    fail("validation", "invalid_argument", "That names another message");
  return authorId !== undefined;
}

export const stopAnswers: Command<"conv.stopAnswers", { turns: Turns }> = (
  { core, store, account },
  args,
) => {
  const streamId = text(args, "convStreamId");
  const { conversation } = findPlace(store, text(args, "workspaceId"), streamId, account.id);
  core.turns.stopAnswers(conversation.id, optionalText(args, "agentId"));
};

/**
 * It is beside the draft. While a message waited for its connection, another one that the same
 * person wrote elsewhere may have taken it along: then both have it.
 */
function ownFile(
  { store, account, caller }: Call,
  { streamId, conversation }: ConversationPlace,
  key: string,
): FileRow {
  return (
    store.get<FileRow>(
      `SELECT f.* FROM files f LEFT JOIN staged_files s ON s.file_key = f.key
       WHERE f.key = @key AND f.account_id = @accountId AND f.conversation_id = @conversationId
         AND iif(s.file_key IS NULL, @isElsewhere, s.stream_id = @streamId AND s.status = 'ready')`,
      {
        key,
        accountId: account.id,
        conversationId: conversation.id,
        streamId,
        isElsewhere: caller.isHere ? 0 : 1,
      },
    ) ?? notFound("An attached file")
  );
}

/** Only what the message takes along leaves the composer. */
function emptyComposer(
  { store, account }: Call,
  { streamId }: ConversationPlace,
  fileKeys: readonly string[],
): void {
  store.run(
    `DELETE FROM staged_files WHERE account_id = ? AND stream_id = ?
       AND file_key IN (SELECT value FROM json_each(?))`,
    account.id,
    streamId,
    JSON.stringify(fileKeys),
  );
}
