// A change to a file, as the person is asked about it. What would be lost is read from the file
// itself: whoever wants to write may say that there is none, or know another text of it.

import { lstat } from "node:fs/promises";
import { type FileChange, readText } from "@orvane/agent-host";
import type { ComputerWish } from "../teammates/minds/mind.ts";

/** If a text is longer, the question only says that it is replaced. */
const LONGEST_OLD = 1_000_000;

export interface TrueChange extends FileChange {
  /** There is a file, and its text isn't shown. */
  readonly overwrites: boolean;
}

export async function trueChange(change: FileChange, place = change.path): Promise<TrueChange> {
  const { before } = change;
  const isThere = await lstat(place).then(
    () => true,
    () => false,
  );
  if (!isThere) return { ...change, before: null, overwrites: false };
  const now = await readText(place).catch(() => undefined);
  if (before !== null && now !== undefined && plainLines(now).includes(plainLines(before)))
    return { ...change, overwrites: false };
  const isShown = now !== undefined && now.length <= LONGEST_OLD;
  return { ...change, before: isShown ? now : null, overwrites: !isShown };
}

const plainLines = (text: string) => text.replaceAll("\r\n", "\n");

export function changeInput(change: TrueChange): ComputerWish["input"] {
  const { path, before, after, overwrites } = change;
  return before === null
    ? { path, content: after, ...(overwrites && { overwrite: true }) }
    : { path, old_text: before, new_text: after };
}
