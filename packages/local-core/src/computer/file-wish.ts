// A change to a file, as the person is asked about it. What would be lost is read from the file
// itself: whoever wants to write may say that there is none, or know another text of it.

import { isUtf8 } from "node:buffer";
import { lstat } from "node:fs/promises";
import { type FileChange, readPlainFile } from "@orvane/agent-host";
import { areText } from "@orvane/protocol/text-bytes";
import type { ComputerWish } from "../teammates/wish.ts";

/** No question shows a longer text: of one that is there, it only says that it is replaced. */
export const LONGEST_SHOWN = 1_000_000;

export interface TrueChange extends FileChange {
  /** There is a file, and its text isn't shown. */
  readonly overwrites: boolean;
}

export const trueChange = async (change: FileChange): Promise<TrueChange> =>
  changeOf(change, await lookAt(change.path));

/** What a file holds by now; undefined where there is none. */
export interface FileNow {
  /** Empty where it can't be read. */
  readonly text: string;
  /** The same, with line ends of one kind. */
  readonly plain: string;
  readonly isRead: boolean;
  /** It is a text that a question can show whole. */
  readonly isShown: boolean;
}

export async function lookAt(place: string): Promise<FileNow | undefined> {
  const isThere = await lstat(place).then(
    () => true,
    () => false,
  );
  if (!isThere) return undefined;
  const bytes = await readPlainFile(place).catch(() => undefined);
  const text = bytes?.toString() ?? "";
  // Of what isn't written as we write, each letter may change.
  const isShown = bytes !== undefined && areText(bytes) && isUtf8(bytes);
  return {
    text,
    plain: plainLines(text),
    isRead: bytes !== undefined,
    isShown: isShown && text.length <= LONGEST_SHOWN,
  };
}

export function changeOf(change: FileChange, now: FileNow | undefined): TrueChange {
  const { before } = change;
  if (!now) return { ...change, before: null, overwrites: false };
  if (before !== null && now.isRead && now.plain.includes(plainLines(before)))
    return { ...change, overwrites: false };
  return { ...change, before: now.isShown ? now.text : null, overwrites: !now.isShown };
}

/** Models know of one kind of line end. A file keeps its own, unless nothing else is to change. */
export function withOldLineEnds(change: TrueChange): TrueChange {
  const { before, after } = change;
  if (!before?.includes("\r\n") || /(?<!\r)\n/.test(before)) return change;
  return plainLines(before) === plainLines(after)
    ? change
    : { ...change, after: plainLines(after).replaceAll("\n", "\r\n") };
}

const plainLines = (text: string) => text.replaceAll("\r\n", "\n");

export function changeInput(change: TrueChange): ComputerWish["input"] {
  const { path, before, after, overwrites } = change;
  return before === null
    ? { path, content: after, ...(overwrites && { overwrite: true }) }
    : { path, old_text: before, new_text: after };
}
