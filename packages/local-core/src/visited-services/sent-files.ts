// Files of this computer for a service. Each goes by itself, under a name that the call to which
// it belongs tells as well.

import { randomUUID } from "node:crypto";
import type { Arguments } from "../input.ts";
import { isPrivate } from "./lent-circles.ts";
import type { OwnWords } from "./own-words.ts";
import {
  type FileContent,
  piecesOf,
  type Sent,
  streamFile,
  type TransferAccess,
  upload,
} from "./transfers.ts";

export class SentFiles {
  readonly #access: TransferAccess;
  readonly #ownWords: OwnWords;
  readonly #isConnected: () => boolean;

  constructor(access: TransferAccess, ownWords: OwnWords, isConnected: () => boolean) {
    this.#access = access;
    this.#ownWords = ownWords;
    this.#isConnected = isConnected;
  }

  async send(source: Arguments, handle: string, streamId: unknown): Promise<Sent> {
    const open = contentOf(source);
    if (!open) return "refused";
    if (isPrivate(String(streamId))) await this.#ownWords.noteFile(open);
    return upload(this.#access, handle, open, this.#isConnected);
  }

  /** Sends the file that these arguments describe, and gives them as the service is to get them. */
  sendFrom(args: Arguments): Arguments {
    const handle = randomUUID();
    if (contentOf(args)) void this.send(args, handle, args.convStreamId);
    return toldFile(args, handle);
  }
}

/** Undefined for what describes no file. */
export function contentOf({ localPath, data }: Arguments): (() => FileContent) | undefined {
  if (typeof localPath === "string") return () => streamFile(localPath);
  return typeof data === "string" ? () => piecesOf(Buffer.from(data, "base64")) : undefined;
}

/** Without its bytes, and without its place on this disk. */
export function toldFile(source: Arguments, fileHandle: string): Arguments {
  const { localPath: _path, data: _data, ...told } = source;
  return contentOf(source) ? { ...told, fileHandle } : told;
}
