// Whether a document is protected stands in the beginning of its header, which can always
// be read.

import { viewOf } from "../compound/byte-view.ts";
import type { CompoundFile } from "../compound/compound-file.ts";

export const mainStream = "WordDocument";
/** What no password hides. */
export const readableBytes = 68;
export const protectionFlagsAt = 10;
const isProtected = 0x100;
const isObfuscated = 0x8000;
const usesSecondTable = 0x200;
const keyAt = 14;

interface PasswordMark {
  /** In the oldest way, which hides more than it protects. */
  readonly isObfuscated: boolean;
  /** What the password is tried on, or how many bytes tell that before the tables. */
  readonly key: number;
  readonly tableStream: string;
  /** The flags as they are without a password. */
  readonly plainFlags: number;
}

export function readPasswordMark(file: CompoundFile): PasswordMark | undefined {
  const header = file.read(mainStream, readableBytes);
  if (header?.length !== readableBytes) return undefined;
  const view = viewOf(header);
  const flags = view.getUint16(protectionFlagsAt, true);
  if (!(flags & isProtected)) return undefined;
  return {
    isObfuscated: (flags & isObfuscated) !== 0,
    key: view.getUint32(keyAt, true),
    tableStream: flags & usesSecondTable ? "1Table" : "0Table",
    plainFlags: flags & ~(isProtected | isObfuscated),
  };
}
