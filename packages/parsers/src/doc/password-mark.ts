// Whether a document is protected stands in the beginning of its header, which can always
// be read.

import { viewOf } from "../compound/byte-view.ts";
import type { CompoundFile } from "../compound/compound-file.ts";

export const mainStream = "WordDocument";
/** A password hides nothing in these first bytes. */
export const READABLE_BYTES = 68;
export const PROTECTION_FLAGS_AT = 10;
const IS_PROTECTED = 0x100;
const IS_OBFUSCATED = 0x8000;
const USES_SECOND_TABLE = 0x200;
const KEY_AT = 14;

interface PasswordMark {
  /** The file is protected in the oldest way, which hides more than it protects. */
  readonly isObfuscated: boolean;
  /** What the password is tried on, or how many bytes tell that before the tables. */
  readonly key: number;
  readonly tableStream: string;
  /** The flags as they are without a password. */
  readonly plainFlags: number;
}

export function readPasswordMark(file: CompoundFile): PasswordMark | undefined {
  const header = file.read(mainStream, READABLE_BYTES);
  if (header?.length !== READABLE_BYTES) return undefined;
  const view = viewOf(header);
  const flags = view.getUint16(PROTECTION_FLAGS_AT, true);
  if (!(flags & IS_PROTECTED)) return undefined;
  return {
    isObfuscated: (flags & IS_OBFUSCATED) !== 0,
    key: view.getUint32(KEY_AT, true),
    tableStream: flags & USES_SECOND_TABLE ? "1Table" : "0Table",
    plainFlags: flags & ~(IS_PROTECTED | IS_OBFUSCATED),
  };
}
