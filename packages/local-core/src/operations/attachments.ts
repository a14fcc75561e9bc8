// Files on their way into messages. The shell has replaced each handle by the
// path that it stands for, and asked the user where a download goes.

import { randomUUID } from "node:crypto";
import type { StagedAttachment } from "../../../../apps/desktop/shared/records/drafts.ts";
import { findConversation } from "../conversations.ts";
import type { Call, Command, LastingCommand, LocalCore } from "../core.ts";
import { fail, notFound } from "../failure.ts";
import type { NewFile } from "../files.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import { requireRole } from "../people.ts";
import type { FileRow } from "../rows.ts";
import { draftKeyOf } from "./drafts.ts";

/**
 * The columns that retrying and cancelling read; the table has more. `source_path` is null for a
 * file that came without a path, and such a file can't be retried.
 */
interface StagedRow {
  readonly local_id: string;
  readonly account_id: string;
  readonly conversation_id: string;
  readonly name: string;
  readonly mime_type: string;
  readonly source_path: string | null;
}

/**
 * Works in two phases. A transaction adds a row for each file as `uploading`, and these are
 * returned at once; the contents are then stored without being waited for, and finishStaging
 * settles each row as `ready` or `failed`.
 */
export const stage: LastingCommand = async (call, args) => {
  const { core, store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const convStreamId = text(args, "convStreamId");
  // Called for its check alone, before anything is written.
  findConversation(store, workspaceId, convStreamId, account.id);
  // Anything but an array counts as no files. The order is kept, because storeAll pairs rows and
  // sources by their index.
  const sources = (Array.isArray(args.files) ? args.files : []).map(record);

  const staged = core.change((changes) => {
    const key = draftKeyOf(store, convStreamId);
    // The size of 0 is a placeholder until the file is stored and its real size is known.
    const added = sources.map((source): StagedAttachment => {
      const local_id = randomUUID();
      const name = text(source, "name");
      const mime_type = optionalText(source, "mimeType") ?? "application/octet-stream";
      store
        .prepare(
          `INSERT INTO staged_files (local_id, account_id, conversation_id, name, mime_type, size, status, source_path)
           VALUES (?, ?, ?, ?, ?, 0, 'uploading', ?)`,
        )
        .run(local_id, account.id, key, name, mime_type, optionalText(source, "localPath"));
      return { local_id, name, mime_type, size_bytes: 0, status: "uploading" };
    });
    tellDraft(convStreamId, workspaceId, changes);
    return added;
  });
  // The files follow while the page already shows them.
  void storeAll(core, workspaceId, staged, sources, account.id);
  return staged;
};

/**
 * Stores the files one after another. A file that can't be stored doesn't stop those behind it,
 * since finishStaging catches that error and marks just its own row.
 */
async function storeAll(
  core: LocalCore,
  workspaceId: string,
  staged: readonly StagedAttachment[],
  sources: readonly Arguments[],
  accountId: string,
): Promise<void> {
  for (const [index, { local_id, name, mime_type }] of staged.entries()) {
    const file = { name, mimeType: mime_type, workspaceId, accountId };
    // Passed as a function so that `keep` runs inside the try block of finishStaging. It can throw
    // before it returns a promise, and called here directly it would end the loop.
    await finishStaging(core, local_id, () => keep(core, file, sources[index] ?? {}));
  }
}

/**
 * A path wins over bytes when both are given. Without a path, `data` is read as base64; with
 * neither, this throws at once instead of returning a rejected promise.
 */
function keep(core: LocalCore, file: NewFile, source: Arguments): Promise<FileRow> | FileRow {
  const path = optionalText(source, "localPath");
  if (path !== null) return core.files.keepCopy(file, path);
  const data = optionalText(source, "data");
  if (data === null) fail("validation", "file_unreadable", "The file has neither a path nor bytes");
  return core.files.keepBytes(file, Buffer.from(data, "base64"));
}

/**
 * The slow storing happens outside the transaction, and only its outcome is written inside one.
 * Staging and retrying both end here.
 */
async function finishStaging(
  core: LocalCore,
  localId: string,
  store: () => Promise<FileRow> | FileRow,
) {
  // Stays undefined when storing fails, which is what turns the row to `failed` below.
  let file: FileRow | undefined;
  try {
    file = await store();
  } catch (error) {
    console.warn(
      "[Core] a file could not be stored:",
      error instanceof Error ? error.message : error,
    );
  }
  core.change((changes) => {
    // RETURNING gives a row only if it still exists. Cancelling deletes it, possibly while the
    // copy is under way; then no row comes back and the fresh copy is removed, as nothing would
    // refer to it.
    const row = core.store
      .prepare<unknown[], { conversation_id: string }>(
        "UPDATE staged_files SET status = ?, file_key = ?, size = ? WHERE local_id = ? RETURNING conversation_id",
      )
      .get(file ? "ready" : "failed", file?.key ?? null, file?.size ?? 0, localId);
    if (row)
      changes.tell(`conv:${row.conversation_id}`, "draft_changed", {
        convStreamId: row.conversation_id,
      });
    // Taken back while it was being copied.
    else if (file) core.files.remove([file.key]);
  });
}

/**
 * The account is part of the condition, so a local id of someone else's file fails just like an
 * unknown one.
 */
function stagedRow({ store, account }: Call, localId: string): StagedRow {
  return (
    store
      .prepare<unknown[], StagedRow>(
        "SELECT * FROM staged_files WHERE local_id = ? AND account_id = ?",
      )
      .get(localId, account.id) ?? notFound("The file")
  );
}

export const retryStaged: LastingCommand = async (call, args) => {
  const { core, account } = call;
  const workspaceId = text(args, "workspaceId");
  const row = stagedRow(call, text(args, "localId"));
  const { source_path: path } = row;
  // Bytes sent by the page were not kept in the row, so only a file with a path can be read again.
  if (path === null) fail("validation", "file_unreadable", "The file has to be chosen again");
  // A transaction of its own, so the row already says `uploading` before the copying starts.
  core.change((changes) => {
    core.store
      .prepare("UPDATE staged_files SET status = 'uploading' WHERE local_id = ?")
      .run(row.local_id);
    tellDraft(row.conversation_id, workspaceId, changes);
  });
  const file = { name: row.name, mimeType: row.mime_type, workspaceId, accountId: account.id };
  void finishStaging(core, row.local_id, () => core.files.keepCopy(file, path));
  return {};
};

/**
 * Removes only the row. A copy still under way finds it gone when it finishes, and clears itself
 * up in finishStaging.
 */
export const cancelStaged: Command = (call, args, changes) => {
  const row = stagedRow(call, text(args, "localId"));
  call.store.prepare("DELETE FROM staged_files WHERE local_id = ?").run(row.local_id);
  tellDraft(row.conversation_id, text(args, "workspaceId"), changes);
};

/**
 * Staged files belong to the draft, so the open conversation and the workspace's inbox both hear
 * of a change.
 */
function tellDraft(
  convStreamId: string,
  workspaceId: string,
  changes: Parameters<Command>[2],
): void {
  changes.tell(`conv:${convStreamId}`, "draft_changed", { convStreamId });
  changes.inbox(workspaceId);
}

/** Pictures of people, agents, groups and workspaces. */
export const upload: LastingCommand = async ({ core, store, account }, args) => {
  const workspaceId = optionalText(args, "workspaceId");
  // Membership is checked only when a workspace is named; a picture may come without one.
  if (workspaceId !== null) requireRole(store, workspaceId, account.id);
  const mimeType = optionalText(args, "mimeType") ?? "application/octet-stream";
  // The arguments themselves serve as the source, with `localPath` or `data`. Unlike staging, this
  // waits, because the answer needs the stored file's address.
  const file = await keep(
    core,
    { name: text(args, "name"), mimeType, workspaceId, accountId: account.id },
    args,
  );
  return { file_url: core.files.url(file) };
};

/**
 * A file that has a row but whose contents are gone fails in the same way as one that isn't found.
 */
function attachment({ core, account }: Call, args: Arguments): FileRow {
  const file = core.files.find(text(args, "url"), account.id);
  return file && core.files.exists(file) ? file : notFound("The attachment");
}

export const localCopy: LastingCommand = async (call, args) => ({
  path: await call.core.files.localCopy(attachment(call, args)),
});

export const download: LastingCommand = async (call, args) => {
  await call.core.files.saveAs(attachment(call, args), text(args, "destPath"));
  return {};
};
