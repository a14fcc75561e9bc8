// Messages that could not be delivered wait here, with all that belongs to them,
// for their sender's decision.

import { randomUUID } from "node:crypto";
import type { CoreError } from "@orvane/protocol/core-protocol";
import type { OutboxAttachment, OutboxItem } from "@orvane/protocol/records/messages";
import type { Call, Command } from "../call.ts";
import type { Changes } from "../changes.ts";
import { notFound } from "../failure.ts";
import { filesByKeys, fileUrl } from "../files/file-store.ts";
import { text } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { Answering } from "../teammates/answering.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import { deliver, type Outgoing } from "./delivery.ts";

interface OutboxRow {
  readonly local_id: string;
  readonly stream_id: string;
  readonly request: string;
  readonly error: string;
}

type Kept = Outgoing & { readonly attachments: readonly OutboxAttachment[] };

export function keepUnsent(
  { store, account }: Call,
  { streamId, conversation }: ConversationPlace,
  message: Outgoing,
  files: readonly FileRow[],
  error: CoreError,
  changes: Changes,
): void {
  const attachments = files.map((file) => ({
    id: file.key,
    url: fileUrl(file),
    name: file.name,
    mime_type: file.mime_type,
    size_bytes: file.size,
  }));
  const kept: Kept = { ...message, attachments };
  store.run(
    `INSERT INTO outbox (local_id, account_id, conversation_id, stream_id, request, error, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
    message.id ?? randomUUID(),
    account.id,
    conversation.id,
    streamId,
    JSON.stringify(kept),
    JSON.stringify(error),
    Date.now(),
  );
  changes.outbox(account.id, streamId, conversation.workspace_id);
}

export function outboxOf(store: Store, streamId: string, accountId: string): OutboxItem[] {
  return store
    .all<OutboxRow>(
      "SELECT * FROM outbox WHERE account_id = ? AND stream_id = ? ORDER BY created_at, rowid",
      accountId,
      streamId,
    )
    .map(({ local_id, request, error }) => {
      const { content, entities, replyTo, attachments } = JSON.parse(request) as Kept;
      return {
        local_id,
        content,
        entities: entities as OutboxItem["entities"],
        attachments_preview: attachments,
        reply_to: replyTo as OutboxItem["reply_to"],
        status: "failed",
        error: JSON.parse(error) as CoreError,
      };
    });
}

function take({ store, account }: Call, localId: string): OutboxRow {
  return (
    store.get<OutboxRow>(
      `DELETE FROM outbox WHERE local_id = ? AND account_id = ? AND EXISTS (
         SELECT 1 FROM participants p WHERE p.conversation_id = outbox.conversation_id
           AND p.account_id = outbox.account_id
       ) RETURNING *`,
      localId,
      account.id,
    ) ?? notFound("The message")
  );
}

export const retryOutbox: Command<"conv.retryOutbox", { teammates: Answering }> = (
  call,
  args,
  changes,
) => {
  const workspaceId = text(args, "workspaceId");
  const row = take(call, text(args, "localId"));
  const place = findPlace(call.store, workspaceId, row.stream_id, call.account.id);
  const message = JSON.parse(row.request) as Kept;
  deliver(call, place, message, filesByKeys(call.store, message.fileKeys), changes);
  changes.outbox(call.account.id, row.stream_id, workspaceId);
};

export const deleteOutbox: Command<"conv.deleteOutbox"> = (call, args, changes) => {
  const row = take(call, text(args, "localId"));
  const { fileKeys } = JSON.parse(row.request) as Kept;
  call.store.run(
    "DELETE FROM files WHERE account_id = ? AND key IN (SELECT value FROM json_each(?))",
    call.account.id,
    JSON.stringify(fileKeys),
  );
  changes.outbox(call.account.id, row.stream_id, text(args, "workspaceId"));
};
