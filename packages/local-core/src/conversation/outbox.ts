// Messages from the moment in which they were sent until their conversation has them. They go in
// their order, each once its files are there. One that can't be delivered waits for its sender's
// decision, and holds up none of those behind it.

import type { CoreError } from "@orvane/protocol/core-protocol";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { accountById } from "../account/accounts.ts";
import type { Call, Command } from "../call.ts";
import type { Changes } from "../changes.ts";
import type { CoreWith } from "../core-base.ts";
import { CoreFailureError, diskTrouble, notFound } from "../failure.ts";
import { text } from "../input.ts";
import type { Store } from "../store/store.ts";
import type { Answering } from "../teammates/answering.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import { deliver, type Outgoing } from "./delivery.ts";
import { tellComposer } from "./drafts.ts";
import { previewsOf, type StagedFile, type StagedFiles, whyUnreadable } from "./staged-files.ts";

export interface Sending {
  readonly staged: StagedFiles;
  readonly teammates: Answering;
}

interface OutboxRow {
  readonly local_id: string;
  readonly account_id: string;
  readonly stream_id: string;
  readonly request: string;
  /** "null" while it waits for its files. */
  readonly error: string;
}

/**
 * This is the JSON text of null, not an SQL NULL: post writes it by stringifying an absent
 * refusal, queries compare it as a string, and outboxOf parses it back to null.
 */
const WAITING = "null";

/**
 * It only queues the message; deliverNext takes it from there. With a refusal the row starts out
 * as failed, so nextIn passes over it until retryOutbox resets it.
 */
export function post(
  { store, account }: Call,
  { streamId, conversation }: ConversationPlace,
  message: Outgoing,
  refusal: CoreError | null,
): void {
  store.insert("outbox", {
    local_id: message.id,
    account_id: account.id,
    conversation_id: conversation.id,
    stream_id: streamId,
    request: JSON.stringify(message),
    error: JSON.stringify(refusal),
    created_at: Date.now(),
  });
}

/**
 * Two messages may share a millisecond, so rowid settles their order. Refused rows don't match:
 * with A refused and B and C waiting, it gives B.
 */
const nextIn = (store: Store, accountId: string, streamId: string) =>
  store.get<OutboxRow>(
    `SELECT * FROM outbox WHERE account_id = ? AND stream_id = ? AND error = '${WAITING}'
     ORDER BY created_at, rowid LIMIT 1`,
    accountId,
    streamId,
  );

/**
 * The first message that waits there goes, if its files have come. Answers whether the next one may
 * have its turn. Nobody has seen a message wait that was posted in the same step.
 */
export function deliverNext(
  core: CoreWith<Sending>,
  accountId: string,
  place: ConversationPlace,
  changes: Changes,
  posted?: string,
): boolean {
  const { store, staged } = core;
  const row = nextIn(store, accountId, place.streamId);
  if (!row) return false;
  const files = staged.of(row.local_id);
  // The row stays first in line, so nothing behind it overtakes. This comes before the check for
  // failed files: with one file failed and another uploading, the message still waits.
  if (files.some(({ status }) => status === "uploading")) return false;
  if (row.local_id !== posted)
    changes.outbox(accountId, place.streamId, place.conversation.workspace_id);
  if (files.some(({ status }) => status === "failed")) {
    // Once refused, the row no longer matches nextIn, so the next turn finds the message behind
    // it.
    refuse(store, row.local_id, whyUnreadable(files));
    return true;
  }
  // This has to stand or fall with the delivery below: if that throws, deliverAll marks this same
  // row as refused, which needs it to be there again.
  store.run("DELETE FROM outbox WHERE local_id = ?", row.local_id);
  const message = { ...(JSON.parse(row.request) as Outgoing), id: row.local_id };
  const account = accountById(store, accountId) ?? notFound("The account");
  deliver({ core, store, account }, place, message, staged.deliver(row.local_id), changes);
  return true;
}

const refuse = (store: Store, localId: string, error: CoreError) =>
  store.run("UPDATE outbox SET error = ? WHERE local_id = ?", JSON.stringify(error), localId);

/** A file has been copied, or can't be. A message may have waited for it. */
export function fileCame(core: CoreWith<Sending>, file: StagedFile): void {
  const { account_key: accountId, stream_id: streamId, workspace_id: workspaceId } = file;
  core.change((changes) => tellComposer(core, accountId, streamId, changes));
  // No sent message waits for such a file, so only the composer has to hear of it.
  if (file.message_id === null) return;
  deliverAll(core, accountId, workspaceId, streamId);
}

/** What waits there goes, as far as its files have come. */
function deliverAll(
  core: CoreWith<Sending>,
  accountId: string,
  workspaceId: string,
  streamId: string,
): void {
  const { store } = core;
  const place = findPlace(store, workspaceId, streamId, accountId);
  // Each message gets a change of its own, so a later failure leaves earlier deliveries in place.
  // If B of A, B and C throws, A has gone, B is refused, and goesOn is still true from A, so C
  // gets its turn.
  for (let goesOn = true; goesOn; ) {
    // Read before the attempt, by the same query that deliverNext uses, so that the catch knows
    // which row failed.
    const next = nextIn(store, accountId, streamId);
    try {
      goesOn = core.change((changes) => deliverNext(core, accountId, place, changes));
    } catch (error) {
      const refusal = error instanceof CoreFailureError ? error.failure : diskTrouble(error);
      // An error that gives no refusal can't be noted on the row. Going on would pick the same row
      // again without end, so it is thrown and the message keeps waiting.
      if (!refusal || !next) throw error;
      core.change((changes) => {
        refuse(store, next.local_id, refusal);
        changes.outbox(accountId, streamId, workspaceId);
      });
    }
  }
}

/**
 * Lists waiting and refused messages together, in the order in which nextIn takes them.
 */
export function outboxOf(
  { store, staged }: CoreWith<Pick<Sending, "staged">>,
  streamId: string,
  accountId: string,
): OutboxItem[] {
  return store
    .all<OutboxRow>(
      "SELECT * FROM outbox WHERE account_id = ? AND stream_id = ? ORDER BY created_at, rowid",
      accountId,
      streamId,
    )
    .map(({ local_id, request, error }) => {
      const { content, entities, replyTo } = JSON.parse(request) as Outgoing;
      return {
        local_id,
        content,
        entities: entities as OutboxItem["entities"],
        attachments_preview: previewsOf(staged.of(local_id)),
        reply_to: replyTo as OutboxItem["reply_to"],
        status: error === WAITING ? "sending" : "failed",
        error: JSON.parse(error) as CoreError | null,
      };
    });
}

/**
 * The row must belong to the caller, who must still take part in its conversation. Otherwise it
 * counts as not found, so neither retry nor delete touches it.
 */
function rowOf({ store, account }: Call, localId: string): OutboxRow {
  return (
    store.get<OutboxRow>(
      `SELECT * FROM outbox WHERE local_id = ? AND account_id = ? AND EXISTS (
         SELECT 1 FROM participants p WHERE p.conversation_id = outbox.conversation_id
           AND p.account_id = outbox.account_id)`,
      localId,
      account.id,
    ) ?? notFound("The message")
  );
}

/**
 * The row keeps its created_at, so it returns to its old place: a message from 10 goes before one
 * from 20 that still waits.
 */
export const retryOutbox: Command<"conv.retryOutbox", Sending> = (call, args, changes) => {
  const { core, store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const { local_id: localId, stream_id: streamId } = rowOf(call, text(args, "localId"));
  const place = findPlace(store, workspaceId, streamId, account.id);
  store.run(`UPDATE outbox SET error = '${WAITING}' WHERE local_id = ?`, localId);
  // Must come before the loop: files that still count as failed would have deliverNext refuse the
  // message again at once.
  core.staged.retryOf(localId);
  changes.outbox(account.id, streamId, workspaceId);
  // All turns run within this command's own changes, and unlike in deliverAll, an error here isn't
  // noted on the row but leaves the command.
  while (deliverNext(core, account.id, place, changes));
};

export const deleteOutbox: Command<"conv.deleteOutbox", Sending> = (call, args, changes) => {
  const { core, store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const { local_id: localId, stream_id: streamId, error } = rowOf(call, text(args, "localId"));
  store.run("DELETE FROM outbox WHERE local_id = ?", localId);
  core.staged.drop(localId);
  changes.outbox(account.id, streamId, workspaceId);
  // A refused message held up nobody, since nextIn skips it, so its removal sets nothing in
  // motion.
  if (error !== WAITING) return;
  // It held up those behind it, unless its sender is no longer there.
  changes.afterwards(() => core.attempt(() => deliverAll(core, account.id, workspaceId, streamId)));
};
