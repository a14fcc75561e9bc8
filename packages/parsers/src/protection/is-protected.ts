/*
 * Tells whether a compound file carries a password mark, asking for `EncryptionInfo` first and
 * then format by format, until one check says yes.
 */
import type { CompoundFile } from "../compound/compound-file.ts";
import { readPasswordMark } from "../doc/password-mark.ts";
import { isPresentationProtected } from "../ppt/stored-places.ts";
import { isWorkbookProtected } from "../xls/password-record.ts";

/** Nobody reads it without its password. */
export function isProtected(file: CompoundFile): boolean {
  return (
    file.has("EncryptionInfo") ||
    isWorkbookProtected(file) ||
    isPresentationProtected(file) ||
    readPasswordMark(file) !== undefined
  );
}
