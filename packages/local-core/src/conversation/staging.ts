// Files beside a draft. The page sees them at once; their bytes follow.

import { randomUUID } from "node:crypto";
import { ATTACHMENT_LIMIT, type StagedAttachment } from "@orvane/protocol/records/drafts";
import type { Call, Command, LastingCommand } from "../call.ts";
import type { CoreBase } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import type { NewFile } from "../files/file-store.ts";
import { keepSource, pathOf, requireArrival } from "../files/sources.ts";
import { type Arguments, optionalText, record, text, texts } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import { type ConversationPlace, findPlace } from "./access.ts";

interface StagedRow {
  readonly local_id: string;
  readonly conversation_id: string;
  readonly stream_id: string;
  readonly name: string;
  readonly mime_type: string;
  readonly size: number;
  readonly source_path: string | null;
}

export const stage: LastingCommand<"conv.stageAttachment"> = async (call, args) => {
  const { core, store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const { conversation, streamId } = findPlace(
    store,
    workspaceId,
    text(args, "convStreamId"),
    account.id,
  );
  const sources = (Array.isArray(args.files) ? args.files : []).map(record);
  if (sources.length > ATTACHMENT_LIMIT)
    fail("quota", "too_many_attachments", `A message takes at most ${ATTACHMENT_LIMIT} files`);
  for (const source of sources) requireArrival(call, source);
  const { staged, coming } = core.change((changes) => {
    changes.composer(account.id, streamId);
    const files = sources.map((source) => {
      const before = stagedBefore(call, streamId, source);
      return before ?? { file: addStaged(call, { conversation, streamId }, source), source };
    });
    return {
      staged: files.map(({ file }) => file),
      coming: files.flatMap(({ file, source }) => (source ? [{ ...file, source }] : [])),
    };
  });
  void storeInTurn(core, coming, (index) => {
    const { name, mime_type, source } = coming[index] as StagedAttachment & { source: Arguments };
    const accountId = account.id;
    const file = {
      name,
      mimeType: mime_type,
      accountId,
      workspaceId,
      conversationId: conversation.id,
    };
    return keepSource(call, file, source);
  });
  return staged;
};

/** The sender's own name for a file, under which it may be told of again. */
function nameOf({ caller }: Call, source: Arguments): string | null {
  const localId = caller.isHere ? null : optionalText(source, "localId");
  if (localId !== null && !/^[\da-f-]{36}$/.test(localId))
    fail("validation", "invalid_argument", "That names no file");
  return localId;
}

/**
 * Whoever got no answer tells of a file again: it is there once. One that didn't arrive is waited
 * for anew.
 */
function stagedBefore(
  call: Call,
  streamId: string,
  source: Arguments,
): { readonly file: StagedAttachment; readonly source?: Arguments } | undefined {
  const { store, account } = call;
  const row = store.get<StagedRow & { account_id: string; status: StagedAttachment["status"] }>(
    "SELECT * FROM staged_files WHERE local_id = ?",
    nameOf(call, source),
  );
  if (!row) return undefined;
  if (row.account_id !== account.id || row.stream_id !== streamId)
    fail("validation", "invalid_argument", "That names another file");
  const { local_id, name, mime_type, size: size_bytes, status } = row;
  const file = { local_id, name, mime_type, size_bytes };
  if (status !== "failed") return { file: { ...file, status } };
  store.run("UPDATE staged_files SET status = 'uploading' WHERE local_id = ?", local_id);
  return { file: { ...file, status: "uploading" }, source };
}

function addStaged(
  call: Call,
  { conversation, streamId }: Pick<ConversationPlace, "conversation" | "streamId">,
  source: Arguments,
): StagedAttachment {
  const local_id = nameOf(call, source) ?? randomUUID();
  const name = text(source, "name");
  const mime_type = optionalText(source, "mimeType") ?? "application/octet-stream";
  call.store.run(
    `INSERT INTO staged_files (local_id, account_id, conversation_id, stream_id, name, mime_type,
       size, status, source_path) VALUES (?, ?, ?, ?, ?, ?, 0, 'uploading', ?)`,
    local_id,
    call.account.id,
    conversation.id,
    streamId,
    name,
    mime_type,
    pathOf(call, source),
  );
  return { local_id, name, mime_type, size_bytes: 0, status: "uploading" };
}

async function storeInTurn(
  core: CoreBase,
  staged: readonly Pick<StagedAttachment, "local_id">[],
  store: (index: number) => Promise<FileRow>,
): Promise<void> {
  for (const [index, { local_id }] of staged.entries()) {
    let file: FileRow | undefined;
    try {
      file = await store(index);
    } catch (error) {
      // The system's own message would put the name of somebody's file into the log.
      const reason = (error as NodeJS.ErrnoException).code ?? error;
      console.warn("[Core] a file could not be attached:", reason);
    }
    // The application may have ended meanwhile: the next start marks it as failed.
    if (!core.isClosed) core.attempt(() => finishStaging(core, local_id, file));
    // Each waits for the disk. Others have their turn in between.
    await new Promise(setImmediate);
  }
}

function finishStaging(core: CoreBase, localId: string, file: FileRow | undefined): void {
  core.change((changes) => {
    const row = core.store.get<{ account_id: string; stream_id: string }>(
      `UPDATE staged_files SET status = ?, file_key = ?, size = ? WHERE local_id = ?
       RETURNING account_id, stream_id`,
      file ? "ready" : "failed",
      file?.key ?? null,
      file?.size ?? 0,
      localId,
    );
    if (row) changes.composer(row.account_id, row.stream_id);
    // Taken back while it was being copied.
    else if (file) discard(core, file.key);
  });
}

function discard(core: CoreBase, key: string): void {
  core.store.run("DELETE FROM files WHERE key = ?", key);
}

function stagedRow({ store, account }: Call, args: Arguments): StagedRow {
  return (
    store.get<StagedRow>(
      `SELECT s.* FROM staged_files s
       JOIN participants p ON p.conversation_id = s.conversation_id AND p.account_id = s.account_id
       WHERE s.local_id = ? AND s.account_id = ?`,
      text(args, "localId"),
      account.id,
    ) ?? notFound("The file")
  );
}

export const retryStaged: LastingCommand<"conv.retryStagedAttachment"> = async (call, args) => {
  const { core, store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const row = stagedRow(call, args);
  const { source_path: path } = row;
  if (path === null) fail("validation", "file_unreadable", "The file has to be chosen again");
  findPlace(store, workspaceId, row.stream_id, account.id);
  core.change((changes) => {
    store.run("UPDATE staged_files SET status = 'uploading' WHERE local_id = ?", row.local_id);
    changes.composer(account.id, row.stream_id);
  });
  const file: NewFile = {
    name: row.name,
    mimeType: row.mime_type,
    accountId: account.id,
    workspaceId,
    conversationId: row.conversation_id,
  };
  void storeInTurn(core, [row], () => core.files.keepCopy(file, path));
  return {};
};

export const cancelStaged: Command<"conv.cancelStagedAttachment"> = (call, args, changes) => {
  const row = stagedRow(call, args);
  const key = call.store.value<string | null>(
    "DELETE FROM staged_files WHERE local_id = ? RETURNING file_key",
    row.local_id,
  );
  if (key) discard(call.core, key);
  changes.composer(call.account.id, row.stream_id);
};

/** All others that the computer had for itself are everybody's again. */
export const reserveStaged: Command<"conv.reserveAttachments"> = (call, args, changes) => {
  const { store, account } = call;
  const streamId = text(args, "convStreamId");
  findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const changed = store.run(
    `UPDATE staged_files SET reserved_by =
       CASE WHEN local_id IN (SELECT value FROM json_each(@localIds)) THEN @computer END
     WHERE account_id = @accountId AND stream_id = @streamId
       AND (reserved_by = @computer OR local_id IN (SELECT value FROM json_each(@localIds)))`,
    {
      localIds: JSON.stringify(texts(args, "localIds")),
      computer: call.caller.signIn ?? "here",
      accountId: account.id,
      streamId,
    },
  );
  if (changed > 0) changes.composer(account.id, streamId);
};

/** What an earlier run did not finish can be tried again by hand. */
export function failInterruptedStaging({ store }: Pick<CoreBase, "store">): void {
  store.run("UPDATE staged_files SET status = 'failed' WHERE status = 'uploading'");
}
