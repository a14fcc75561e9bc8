// A package with a password lies encrypted in a compound file.

import { OoxmlError } from "@orvane/core/errors/coded-errors";
import { CompoundFile } from "../compound/compound-file.ts";
import { openPackageKey } from "./package-key.ts";

const sizeBytes = 8;

/** The package inside a protected file. */
export function unlock(file: Uint8Array, password: string): Uint8Array<ArrayBuffer> {
  try {
    const compound = CompoundFile.open(file);
    const decrypt = openPackageKey(compound?.read("EncryptionInfo") ?? damaged(), password);
    const stored = compound?.read("EncryptedPackage") ?? damaged();
    const size = new DataView(stored.buffer, stored.byteOffset).getUint32(0, true);
    return decrypt(stored.subarray(sizeBytes)).slice(0, size);
  } catch (cause) {
    throw cause instanceof OoxmlError ? cause : damaged();
  }
}

function damaged(): never {
  throw new OoxmlError("not-ooxml", "The protected file is damaged.");
}
