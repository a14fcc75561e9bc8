// Files beside drafts. Each is copied into the folder of files when it is chosen, for accounts at
// services as at home, and lies there under its own name until a message has taken it along.

import { randomUUID } from "node:crypto";
import { containingConversation } from "@orvane/protocol/conv-stream-id";
import type { CoreError } from "@orvane/protocol/core-protocol";
import { ATTACHMENT_LIMIT, type StagedAttachment } from "@orvane/protocol/records/drafts";
import type { OutboxAttachment } from "@orvane/protocol/records/messages";
import { fail, notFound } from "../failure.ts";
import { type FileStore, fileUrl, kindFrom, safeName } from "../files/file-store.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { WritingPlace } from "./drafts.ts";

export interface StagedFile {
  readonly key: string;
  readonly account_key: string;
  readonly workspace_id: string;
  readonly stream_id: string;
  readonly name: string;
  readonly mime_type: string;
  readonly size: number;
  readonly status: StagedAttachment["status"];
  /** Null for what has no place on the disk, such as a screenshot. */
  readonly source_path: string | null;
  /** The message that takes it along. Until there is one, it is beside the draft. */
  readonly message_id: string | null;
}

export class StagedFiles {
  readonly #store: Store;
  readonly #files: FileStore;
  /** The file is there, or isn't to be had. */
  readonly #came: (file: StagedFile) => void;

  constructor(store: Store, files: FileStore, came: (file: StagedFile) => void) {
    this.#store = store;
    this.#files = files;
    this.#came = came;
  }

  /** What an earlier run did not finish. Messages that never began to wait have no use for theirs. */
  resume(): void {
    this.#store.run(
      `DELETE FROM staged_files WHERE message_id IS NOT NULL
         AND message_id NOT IN (SELECT local_id FROM outbox UNION ALL SELECT id FROM posts)`,
    );
    const unfinished = this.#store.all<StagedFile>(
      "SELECT * FROM staged_files WHERE status = 'uploading' ORDER BY position",
    );
    void this.#copyAll(unfinished.map((file) => [file, undefined]));
    // It may have ended between a file's arrival and the message that waited for it.
    const whole = this.#store.all<StagedFile>(
      `SELECT * FROM staged_files WHERE status <> 'uploading'
         AND message_id IN (SELECT local_id FROM outbox WHERE error = 'null') GROUP BY message_id`,
    );
    setImmediate(() => whole.forEach(this.#came));
  }

  add(place: WritingPlace, given: unknown): readonly StagedAttachment[] {
    const sources = (Array.isArray(given) ? given : []).map(record);
    if (sources.length > ATTACHMENT_LIMIT)
      fail("quota", "too_many_attachments", `A message takes at most ${ATTACHMENT_LIMIT} files`);
    const added = this.#store.transaction(() =>
      sources.map((source): [StagedFile, Uint8Array | undefined] => {
        const data = optionalText(source, "data");
        const bytes = data === null ? undefined : Buffer.from(data, "base64");
        return [this.#add(place, source, bytes?.length ?? 0, this.#keyIn(source)), bytes];
      }),
    );
    // The rest comes later, under the names that these have.
    void this.#copyAll(added.filter(([{ source_path }, bytes]) => source_path ?? bytes));
    return added.map(([file]) => attachmentOf(file));
  }

  /** The bytes of one that was named before. Null: they never came whole. */
  receive(key: string, bytes: Uint8Array | null): void {
    void this.#copyAll([[{ key, source_path: null }, bytes ?? undefined]]);
  }

  /** A page names a file itself, so that a message can take it along at once. */
  #keyIn(source: Arguments): string {
    const key = optionalText(source, "localId") ?? randomUUID();
    if (!/^[\da-f-]{36}$/.test(key) || this.#files.has(key))
      fail("validation", "invalid_argument", "That names no new file");
    return key;
  }

  #add(
    { accountKey, workspaceId, streamId }: WritingPlace,
    source: Arguments,
    size: number,
    key: string = randomUUID(),
  ) {
    return this.#store.insert<StagedFile>("staged_files", {
      key,
      account_key: accountKey,
      workspace_id: workspaceId,
      conversation_id: containingConversation(streamId),
      stream_id: streamId,
      name: safeName(text(source, "name")),
      mime_type: kindFrom(optionalText(source, "mimeType")),
      size,
      status: "uploading",
      source_path: optionalText(source, "localPath"),
    }) as StagedFile;
  }

  /** One after the other, as each waits for the disk. Others have their turn in between. */
  async #copyAll(
    added: readonly (readonly [Pick<StagedFile, "key" | "source_path">, Uint8Array | undefined])[],
  ): Promise<void> {
    for (const [{ key, source_path: path }, bytes] of added) {
      await new Promise(setImmediate);
      let size: number | undefined;
      try {
        if (path !== null) size = await this.#files.copyIn(key, path);
        else if (bytes) size = await this.#files.writeIn(key, bytes);
      } catch (error) {
        // The system's own message would put the name of somebody's file into the log.
        const reason = (error as NodeJS.ErrnoException).code ?? error;
        console.warn("[Core] a file could not be attached:", reason);
      }
      this.#settle(key, size);
    }
  }

  #settle(key: string, size: number | undefined): void {
    let file: StagedFile | undefined;
    try {
      file = this.#store.get<StagedFile>(
        "UPDATE staged_files SET status = ?, size = coalesce(?, size) WHERE key = ? RETURNING *",
        size === undefined ? "failed" : "ready",
        size ?? null,
        key,
      );
    } catch (error) {
      // The application may have ended meanwhile. Its next start copies the file again.
      const { code } = error as NodeJS.ErrnoException;
      if (code === undefined) return;
      console.warn("[Core] an attached file could not be noted:", code);
      // The disk may be full, and nobody would know of it there.
      this.#files.clear(key);
      if (size !== undefined) this.#settle(key, undefined);
      return;
    }
    if (file) this.#came(file);
    // Taken out while it was being copied.
    else this.#files.clear(key);
  }

  /** A file that came from another computer. It is no message's yet, and beside no draft. */
  async arrived(place: WritingPlace, source: Arguments, path: string, arrival: string) {
    // What others name as a path would be one of this computer's.
    const { key } = this.#add(place, { ...source, localPath: null }, 0);
    this.#store.run("UPDATE staged_files SET message_id = ? WHERE key = ?", arrival, key);
    const size = await this.#files.moveIn(key, path);
    const sql = "UPDATE staged_files SET status = 'ready', size = ? WHERE key = ?";
    this.#store.run(sql, size, key);
    return key;
  }

  handArrived(arrival: string, messageId: string): void {
    const sql = "UPDATE staged_files SET message_id = ? WHERE message_id = ?";
    this.#store.run(sql, messageId, arrival);
  }

  beside(accountKey: string, streamId: string): readonly StagedAttachment[] {
    return this.#store
      .all<StagedFile>(
        `SELECT * FROM staged_files
         WHERE account_key = ? AND stream_id = ? AND message_id IS NULL ORDER BY position`,
        accountKey,
        streamId,
      )
      .map(attachmentOf);
  }

  /** In the order in which they were chosen. */
  of(messageId: string): readonly StagedFile[] {
    return this.#store.all(
      "SELECT * FROM staged_files WHERE message_id = ? ORDER BY position",
      messageId,
    );
  }

  /** The message takes these along. Gives those that aren't there. */
  hand({ accountKey, streamId }: WritingPlace, keys: readonly string[], messageId: string) {
    return keys.filter(
      (key) =>
        this.#store.run(
          `UPDATE staged_files SET message_id = ?
           WHERE key = ? AND account_key = ? AND stream_id = ? AND message_id IS NULL`,
          messageId,
          key,
          accountKey,
          streamId,
        ) === 0,
    );
  }

  /** They are their conversation's from here on. */
  deliver(messageId: string): readonly FileRow[] {
    const sent = this.#store.all<FileRow>(
      `INSERT INTO files
         SELECT key, workspace_id, conversation_id, account_key, name, mime_type, size, ?
         FROM staged_files WHERE message_id = ? ORDER BY position
       RETURNING *`,
      Date.now(),
      messageId,
    );
    this.drop(messageId);
    return sent;
  }

  /** Their message has gone. */
  drop(messageId: string): void {
    this.#store.run("DELETE FROM staged_files WHERE message_id = ?", messageId);
  }

  /** Ends once it is known whether the file is to be had by now. */
  async retry(accountKey: string, key: string): Promise<void> {
    const file = this.#find(accountKey, key) ?? notFound("The file");
    if (file.source_path === null)
      fail("validation", "file_unreadable", "The file has to be chosen again");
    await this.#copyAgain([file]);
    if (this.#find(accountKey, key)?.status === "failed")
      fail("validation", "upload_failed", "The file still can't be read");
  }

  /** Those of a message that could not be had. */
  retryOf(messageId: string): void {
    void this.#copyAgain(this.of(messageId));
  }

  /** Somebody may press twice: of two copies at once, each would end the other. */
  #copyAgain(files: readonly StagedFile[]): Promise<void> {
    const failed = files.filter(({ status }) => status === "failed");
    for (const { key } of failed)
      this.#store.run("UPDATE staged_files SET status = 'uploading' WHERE key = ?", key);
    return this.#copyAll(failed.map((file) => [file, undefined]));
  }

  #find(accountKey: string, key: string): StagedFile | undefined {
    return this.#store.get<StagedFile>(
      "SELECT * FROM staged_files WHERE key = ? AND account_key = ? AND message_id IS NULL",
      key,
      accountKey,
    );
  }

  /** False where there is none. */
  takeOut(accountKey: string, key: string): boolean {
    const sql = "DELETE FROM staged_files WHERE key = ? AND account_key = ? AND message_id IS NULL";
    return this.#store.run(sql, key, accountKey) > 0;
  }
}

const attachmentOf = ({ key, name, mime_type, size: size_bytes, status }: StagedFile) => ({
  local_id: key,
  name,
  mime_type,
  size_bytes,
  status,
  attachment_id: key,
  ...(status === "ready" && { preview_url: fileUrl({ key, name }) }),
});

/** As the rows of a message on its way show them. */
export const previewsOf = (files: readonly StagedFile[]): OutboxAttachment[] =>
  files.map(({ key, name, mime_type, size: size_bytes, status, source_path: local_path }) => ({
    id: key,
    url: status === "uploading" ? "" : fileUrl({ key, name }),
    name,
    mime_type,
    size_bytes,
    local_path,
  }));

/** Why a message with failed files doesn't go. What has a place on the disk may be back there. */
export function whyUnreadable(files: readonly StagedFile[]): CoreError {
  const isLost = files.some(({ status, source_path }) => status === "failed" && !source_path);
  return {
    category: "validation",
    code: isLost ? "file_lost" : "file_unreadable",
    message: "One of its files could not be read",
    retryable: false,
  };
}
