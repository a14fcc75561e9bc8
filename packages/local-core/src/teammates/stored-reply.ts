// An answer on its way, as the store keeps it until it is given.

import type { MadeFile, Reply } from "./answers/reply.ts";

type StoredFile = Omit<MadeFile, "bytes"> & { readonly base64: string };

/**
 * JSON cannot hold raw bytes, so each file carries them as base64, a third longer.
 */
export function storedReply({ files, ...reply }: Reply): string {
  const stored = files?.map(
    ({ bytes, ...file }): StoredFile => ({
      ...file,
      base64: Buffer.from(bytes).toString("base64"),
    }),
  );
  // A reply without files gets no such key, while an empty list is kept as one.
  return JSON.stringify({ ...reply, ...(stored && { files: stored }) });
}

/**
 * Reverses storedReply. The text is parsed unchecked, so it must come from there.
 */
export function replyFrom(text: string): Reply {
  const { files, ...reply } = JSON.parse(text) as Omit<Reply, "files"> & {
    readonly files?: readonly StoredFile[];
  };
  const made = files?.map(
    ({ base64, ...file }): MadeFile => ({ ...file, bytes: Buffer.from(base64, "base64") }),
  );
  return { ...reply, ...(made && { files: made }) };
}
