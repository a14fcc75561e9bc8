// The text area has the platform's own undo. This remembers which mentions each
// text had, so that they come back with it.

import { type MentionRanges, validMentionRanges } from "./mention-edits.ts";

/** One for each letter, of which an undo takes back many. */
const ENTRIES_KEPT = 300;

interface Entry {
  readonly text: string;
  readonly entities: MentionRanges;
}

export interface DraftHistory {
  readonly entries: readonly Entry[];
  readonly at: number;
}

export function newDraftHistory(text: string, ranges: MentionRanges): DraftHistory {
  return { entries: [{ text, entities: validMentionRanges(text, ranges) }], at: 0 };
}

export function pushDraftHistory(
  { entries, at }: DraftHistory,
  text: string,
  entities: MentionRanges,
): DraftHistory {
  const before = entries.slice(0, at + 1);
  if (before.at(-1)?.text === text) before.pop();
  const kept = [...before, { text, entities }].slice(-ENTRIES_KEPT);
  return { entries: kept, at: kept.length - 1 };
}

export function findDraftHistory(
  { entries, at }: DraftHistory,
  text: string,
  isUndo: boolean,
): number {
  return isUndo
    ? entries.findLastIndex((entry, index) => index < at && entry.text === text)
    : entries.findIndex((entry, index) => index > at && entry.text === text);
}
