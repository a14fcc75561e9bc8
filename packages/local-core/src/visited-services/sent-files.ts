// Files of this computer for a service. Each goes by itself, under a name that only we two
// know; the call that it belongs to tells the name.

import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import { type Arguments, record, text } from "../input.ts";
import { SUCCESS } from "./known-answers.ts";
import { isPrivate } from "./lent-circles.ts";
import type { OwnWords } from "./own-words.ts";
import { type FileContent, streamFile, type TransferAccess, upload } from "./transfers.ts";

type Forward = (context: string, name: string, argsText: string) => Promise<string>;

export class SentFiles {
  /** What each staged file was made of, should it fail. */
  readonly #stagedFrom = new Map<string, Arguments & { readonly files: readonly unknown[] }>();

  readonly #access: TransferAccess;
  readonly #ownWords: OwnWords;
  readonly #forward: Forward;

  constructor(access: TransferAccess, ownWords: OwnWords, forward: Forward) {
    this.#access = access;
    this.#ownWords = ownWords;
    this.#forward = forward;
  }

  async stage(context: string, args: Arguments): Promise<string> {
    const sources = (Array.isArray(args.files) ? args.files : []).map(record);
    const answer = await this.call(context, "conv.stageAttachment", args, sources);
    const result = JSON.parse(answer) as CoreResult<readonly { readonly local_id: string }[]>;
    if (result.ok)
      for (const [index, { local_id }] of result.data.entries())
        this.#stagedFrom.set(local_id, { ...args, files: [sources[index]] });
    return answer;
  }

  /** The service has nothing left of what failed: it is sent anew. */
  async stageAgain(context: string, args: Arguments): Promise<string> {
    const localId = text(args, "localId");
    const before = this.#stagedFrom.get(localId);
    if (!before)
      return JSON.stringify(
        coreFailure("validation", "file_unreadable", "The file has to be chosen again"),
      );
    this.#stagedFrom.delete(localId);
    await this.#forward(context, "conv.cancelStagedAttachment", JSON.stringify(args));
    return this.stage(context, before);
  }

  /** What a file was made of, once the service has it. Nothing for one that was asked for before. */
  async takeBytes(localId: string): Promise<Uint8Array | undefined> {
    const { localPath, data } = record(this.#stagedFrom.get(localId)?.files?.[0]);
    this.#stagedFrom.delete(localId);
    if (typeof data === "string") return Buffer.from(data, "base64");
    return typeof localPath === "string" ? readFile(localPath) : undefined;
  }

  /** Calls what takes files. Without `sources`, `args` themselves describe the only one. */
  async call(
    context: string,
    name: string,
    args: Arguments,
    sources: readonly Arguments[] = [args],
  ): Promise<string> {
    const contents = new Map<string, () => FileContent>();
    const files = sources.map(({ localPath, data, ...source }) => {
      const fileHandle = randomUUID();
      if (typeof localPath === "string") contents.set(fileHandle, () => streamFile(localPath));
      else if (typeof data === "string")
        contents.set(fileHandle, () => Buffer.from(data, "base64"));
      else return source;
      return { ...source, fileHandle };
    });
    const isOne = sources[0] === args;
    const sent = isOne ? files[0] : { ...args, files };
    const answer = this.#forward(context, name, JSON.stringify(sent));
    const send = async () => {
      for (const [handle, open] of contents) {
        if (isPrivate(String(args.convStreamId))) await this.#ownWords.noteFile(open);
        await upload(this.#access, handle, open);
      }
    };
    // A picture is answered once it is there; files of a message arrive meanwhile.
    if (isOne || SUCCESS.test(await answer)) void send();
    return answer;
  }
}
