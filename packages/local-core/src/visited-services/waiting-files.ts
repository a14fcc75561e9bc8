// Files that were attached while their service was out of reach. They wait here, by their place on
// this disk or with their bytes, and go once it is back. Pages know them by the same name all along.

import { randomUUID } from "node:crypto";
import { statSync } from "node:fs";
import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import type { Store } from "../store/store.ts";

export interface WaitingFile {
  readonly localId: string;
  /** As it is to be handed to the service. */
  readonly args: Arguments;
}

/** What has no place on the disk, such as a screenshot, is kept up to so many letters of Base64. */
const MOST_LETTERS = 64 * 1024 * 1024;

export class WaitingFiles {
  /** The names that pages know, by those of the service. */
  readonly #ownNames = new Map<string, string>();

  readonly #store: Store;
  readonly #accountKey: string;

  constructor(store: Store, accountKey: string) {
    this.#store = store;
    this.#accountKey = accountKey;
  }

  /** Undefined when one of them can't be kept. */
  keep(args: Arguments): readonly StagedAttachment[] | undefined {
    const sources = (Array.isArray(args.files) ? args.files : []).map(record);
    const files = sources.flatMap((source) => {
      const size_bytes = sizeOf(source);
      if (size_bytes === undefined) return [];
      const mime_type = optionalText(source, "mimeType") ?? "application/octet-stream";
      const named = { local_id: randomUUID(), name: text(source, "name"), mime_type, size_bytes };
      return [{ ...named, status: "uploading" } as const];
    });
    if (files.length < sources.length) return undefined;
    for (const [index, { local_id, name, mime_type, size_bytes }] of files.entries())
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
        JSON.stringify({ ...args, files: [sources[index]] }),
      );
    return files;
  }

  /** The first that the service can be given. */
  next(): WaitingFile | undefined {
    const row = this.#store.get<{ local_id: string; request: string }>(
      `SELECT local_id, request FROM waiting_files
       WHERE account_key = ? AND status = 'uploading' ORDER BY position`,
      this.#accountKey,
    );
    return row && { localId: row.local_id, args: record(JSON.parse(row.request)) };
  }

  of(streamId: string): readonly StagedAttachment[] {
    return this.#store.all(
      `SELECT local_id, name, mime_type, size_bytes, status FROM waiting_files
       WHERE account_key = ? AND stream_id = ? ORDER BY position`,
      this.#accountKey,
      streamId,
    );
  }

  /** The service has it, under a name of its own. False when it was taken out meanwhile. */
  handedOver(localId: string, name: string): boolean {
    const isWanted = this.drop(localId);
    if (isWanted) this.#ownNames.set(name, localId);
    return isWanted;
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

  /** Tells whether it was one of these. */
  drop(localId: string): boolean {
    return this.#store.run("DELETE FROM waiting_files WHERE local_id = ?", localId) > 0;
  }

  /** Its person can have it tried again, or take it out. */
  mark(localId: string, status: "uploading" | "failed"): boolean {
    const sql = "UPDATE waiting_files SET status = ? WHERE local_id = ?";
    return this.#store.run(sql, status, localId) > 0;
  }

  ownNameOf(name: string): string {
    return this.#ownNames.get(name) ?? name;
  }

  serviceNameOf(localId: string): string {
    for (const [name, own] of this.#ownNames) if (own === localId) return name;
    return localId;
  }
}

function sizeOf({ localPath, data }: Arguments): number | undefined {
  if (typeof data === "string")
    return data.length > MOST_LETTERS ? undefined : Buffer.byteLength(data, "base64");
  return typeof localPath === "string"
    ? statSync(localPath, { throwIfNoEntry: false })?.size
    : undefined;
}
