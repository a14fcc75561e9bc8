// Files of this computer for a service. Each goes by itself, under a name that the call to which
// it belongs tells as well.

import { randomUUID } from "node:crypto";
import { FairTurns } from "@orvane/protocol/fair-turns";
import { mostOfOne } from "../house-rules.ts";
import type { Arguments } from "../input.ts";
import { isPrivate } from "./lent-circles.ts";
import type { OwnWords } from "./own-words.ts";
import {
  type FileContent,
  piecesOf,
  streamFile,
  type TransferAccess,
  upload,
} from "./transfers.ts";

export class SentFiles {
  /** More than that is refused, once the line has carried some of it in vain. */
  readonly #turns = new FairTurns(mostOfOne.filesAtOnce);
  readonly #access: TransferAccess;
  readonly #ownWords: OwnWords;
  readonly #isConnected: () => boolean;

  constructor(access: TransferAccess, ownWords: OwnWords, isConnected: () => boolean) {
    this.#access = access;
    this.#ownWords = ownWords;
    this.#isConnected = isConnected;
  }

  async #send(
    { open, handle }: Outgoing,
    streamId: unknown,
    isWanted = () => true,
  ): Promise<boolean> {
    if (isPrivate(String(streamId))) await this.#ownWords.noteFile(open);
    const isStillWanted = () => this.#isConnected() && isWanted();
    return this.#turns.run([String(streamId)], () =>
      upload(this.#access, handle, open, isStillWanted),
    );
  }

  /** Until one of them fails: whoever waits for it hears of that, or loses patience. */
  async sendAll(
    files: readonly Outgoing[],
    streamId: unknown,
    isWanted: () => boolean,
  ): Promise<void> {
    for (const file of files) if (!(await this.#send(file, streamId, isWanted))) return;
  }

  /** Sends the file that these arguments describe, and gives them as the service is to get them. */
  sendFrom(args: Arguments): Arguments {
    const handle = randomUUID();
    const open = contentOf(args);
    if (open) void this.#send({ open, handle }, args.convStreamId);
    return toldFile(args, handle);
  }
}

interface Outgoing {
  readonly open: () => FileContent;
  /** The name by which the service waits for it. */
  readonly handle: string;
}

/** Undefined for what describes no file. */
function contentOf({ localPath, data }: Arguments): (() => FileContent) | undefined {
  if (typeof localPath === "string") return () => streamFile(localPath);
  return typeof data === "string" ? () => piecesOf(Buffer.from(data, "base64")) : undefined;
}

/** Without its bytes, and without its place on this disk. */
function toldFile(source: Arguments, fileHandle: string): Arguments {
  const { localPath: _path, data: _data, ...told } = source;
  return contentOf(source) ? { ...told, fileHandle } : told;
}
