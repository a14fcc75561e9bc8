// Tries a password, which takes as long as the file wants it to.

import { ownBuffer, serveDocument } from "@orvane/core/worker/serve-document";
import { unlock } from "./unlock.ts";

export type UnlockCalls = {
  unlock(input: { readonly file: ArrayBuffer; readonly password: string | undefined }): ArrayBuffer;
};

serveDocument<UnlockCalls>({
  unlock: ({ file, password }) => ownBuffer(unlock(new Uint8Array(file), password)),
});
