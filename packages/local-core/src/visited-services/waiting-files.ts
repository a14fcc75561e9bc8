// Files for messages that a service doesn't have yet. Each is kept here, by its place on this disk
// or with its bytes, until the service has all of it.

import { statSync } from "node:fs";
import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import { fail } from "../failure.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import type { Store } from "../store/store.ts";

export interface WaitingFile {
  readonly localId: string;
  /** As it was attached, with nothing else. */
  readonly args: Arguments;
  readonly source: Arguments;
  readonly status: "uploading" | "failed";
  /** Null until the service has been told of it. */
  readonly serviceName: string | null;
}

/** What has no place on the disk, such as a screenshot, is kept up to so many letters of Base64. */
const MOST_LETTERS = 64 * 1024 * 1024;

export class WaitingFiles {
  readonly #store: Store;
  readonly #accountKey: string;

  constructor(store: Store, accountKey: string) {
    this.#store = store;
    this.#accountKey = accountKey;
  }

  /** Keeps all of them, each under the `localId` that it has, or undefined for none. */
  keep(args: Arguments, sources: readonly Arguments[]): readonly StagedAttachment[] | undefined {
    const files = sources.map((source) => ({ source, size: sizeOf(source) }));
    if (files.some(({ size }) => size === undefined)) return undefined;
    return this.#store.transaction(() =>
      files.map(({ source, size: size_bytes = 0 }): StagedAttachment => {
        const local_id = text(source, "localId");
        const mime_type = optionalText(source, "mimeType") ?? "application/octet-stream";
        const name = text(source, "name");
        this.#store.run(
          `INSERT INTO waiting_files
             (local_id, account_key, stream_id, name, mime_type, size_bytes, request)
           VALUES (?, ?, ?, ?, ?, ?, ?)`,
          local_id,
          this.#accountKey,
          text(args, "convStreamId"),
          name,
          mime_type,
          size_bytes,
          JSON.stringify({ ...args, files: [source] }),
        );
        return { local_id, name, mime_type, size_bytes, status: "uploading" };
      }),
    );
  }

  /** In their order, without what they hold. */
  get coming(): readonly string[] {
    return this.#store
      .all<{ readonly local_id: string }>(
        `SELECT local_id FROM waiting_files
         WHERE account_key = ? AND status = 'uploading' ORDER BY position`,
        this.#accountKey,
      )
      .map(({ local_id }) => local_id);
  }

  find(localId: string): WaitingFile | undefined {
    const row = this.#store.get<{
      readonly request: string;
      readonly status: WaitingFile["status"];
      readonly service_name: string | null;
    }>(
      `SELECT request, status, service_name FROM waiting_files
       WHERE local_id = ? AND account_key = ?`,
      localId,
      this.#accountKey,
    );
    if (!row) return undefined;
    const args = record(JSON.parse(row.request));
    const [source] = args.files as readonly unknown[];
    const { status, service_name: serviceName } = row;
    return { localId, args, source: record(source), status, serviceName };
  }

  of(streamId: string): readonly StagedAttachment[] {
    return this.#store.all(
      `SELECT local_id, name, mime_type, size_bytes, status FROM waiting_files
       WHERE account_key = ? AND stream_id = ? ORDER BY position`,
      this.#accountKey,
      streamId,
    );
  }

  /** Those that the service knows of, by its names for them. */
  toldIn(streamId: string): ReadonlyMap<string, string> {
    const told = this.#store.all<{ readonly service_name: string; readonly local_id: string }>(
      `SELECT service_name, local_id FROM waiting_files
       WHERE account_key = ? AND stream_id = ? AND service_name IS NOT NULL`,
      this.#accountKey,
      streamId,
    );
    return new Map(told.map(({ service_name, local_id }) => [service_name, local_id]));
  }

  /** False when it was taken out meanwhile. */
  noteTold(localId: string, serviceName: string): boolean {
    const sql = "UPDATE waiting_files SET service_name = ? WHERE local_id = ?";
    return this.#store.run(sql, serviceName, localId) > 0;
  }

  /** A conversation or a workspace is gone. */
  dropAbout(placeId: string): void {
    this.#store.run(
      `DELETE FROM waiting_files WHERE account_key = ?
         AND (instr(stream_id, ?) OR json_extract(request, '$.workspaceId') = ?)`,
      this.#accountKey,
      placeId,
      placeId,
    );
  }

  drop(localId: string): void {
    this.#store.run("DELETE FROM waiting_files WHERE local_id = ?", localId);
  }

  /** Its person can have it tried again, or take it out. */
  mark(localId: string, status: WaitingFile["status"]): void {
    this.#store.run("UPDATE waiting_files SET status = ? WHERE local_id = ?", status, localId);
  }
}

function sizeOf({ localPath, data }: Arguments): number | undefined {
  if (typeof data === "string")
    return data.length > MOST_LETTERS ? undefined : Buffer.byteLength(data, "base64");
  if (typeof localPath !== "string") return undefined;
  const { size } =
    statSync(localPath, { throwIfNoEntry: false }) ??
    fail("validation", "file_unreadable", "The file is gone");
  return size;
}
