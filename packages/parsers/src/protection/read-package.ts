// How every loader gets hold of its document: from its bytes or its address, and out of the
// wrapping that a password puts around it.

import { readSource } from "@orvane/core/source/read-source";
import { DocumentWorker } from "@orvane/core/worker/document-worker";
import { CompoundFile } from "../compound/compound-file.ts";
import { isProtected } from "./is-protected.ts";
import type { UnlockCalls } from "./unlock.worker.ts";

/** Fails with the codes "encrypted" and "invalid-password" where a password is missing or wrong. */
export async function readPackage(
  source: string | ArrayBuffer,
  password: string | undefined,
  signal?: AbortSignal,
): Promise<ArrayBuffer> {
  const file = await readSource(source, signal);
  const compound = CompoundFile.open(new Uint8Array(file));
  if (!compound || !isProtected(compound)) return file;
  const worker = new DocumentWorker<UnlockCalls>(
    new Worker(new URL("./unlock.worker.ts", import.meta.url), { type: "module" }),
  );
  try {
    return await worker.call("unlock", { file, password: password || undefined });
  } finally {
    worker.stop(new Error("The file has been unlocked"));
  }
}
