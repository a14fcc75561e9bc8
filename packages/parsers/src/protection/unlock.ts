// Protected files. A newer package lies encrypted in a compound file of its own; an older
// document keeps its streams where they are, and those are protected.

import { errorCode, OoxmlError } from "@orvane/core/errors/coded-errors";
import { viewOf } from "../compound/byte-view.ts";
import { CompoundFile } from "../compound/compound-file.ts";
import { unlockDocument } from "../doc/doc-protection.ts";
import { unlockPresentation } from "../ppt/ppt-protection.ts";
import { unlockWorkbooks } from "../xls/xls-protection.ts";
import { missingPassword, openPackageKey } from "./package-key.ts";

const SIZE_BYTES = 8;

/**
 * Office programs protect a file with it when only its structure must stay as it is, and try it
 * before they ask anybody.
 */
const OPEN_PASSWORD = "VelvetSweatshop";

/** The package inside, or the same file as it would be without a password. */
export function unlock(file: Uint8Array, given: string | undefined): Uint8Array<ArrayBuffer> {
  const password = given ?? OPEN_PASSWORD;
  try {
    const plain = new Uint8Array(file);
    const compound = CompoundFile.open(plain) ?? damaged();
    if (compound.has("EncryptionInfo")) return unlockPackage(compound, password);
    unlockWorkbooks(compound, password);
    unlockDocument(compound, password);
    unlockPresentation(compound, password);
    return plain;
  } catch (cause) {
    const isMissing = given === undefined && errorCode(cause) === "invalid-password";
    if (isMissing) throw missingPassword();
    throw cause instanceof OoxmlError ? cause : damaged();
  }
}

function unlockPackage(compound: CompoundFile, password: string): Uint8Array<ArrayBuffer> {
  const decrypt = openPackageKey(compound.read("EncryptionInfo") ?? damaged(), password);
  const stored = compound.read("EncryptedPackage") ?? damaged();
  const size = viewOf(stored).getUint32(0, true);
  return decrypt(stored.subarray(SIZE_BYTES)).slice(0, size);
}

function damaged(): never {
  throw new OoxmlError("not-ooxml", "The protected file is damaged.");
}
