// The texts that undo and redo lead through, one for each run of typing.

const ENTRIES_KEPT = 50;

export interface DraftEntry {
  readonly text: string;
  /** The caret, or what was selected, before the next change. */
  readonly selection: readonly [start: number, end: number];
  /** Brings back what belongs to the text besides its letters. */
  readonly restore: (() => void) | undefined;
}

export interface DraftHistory {
  readonly entries: readonly DraftEntry[];
  readonly at: number;
}

export function newDraftHistory(entry: DraftEntry): DraftHistory {
  return { entries: [entry], at: 0 };
}

/** What could be redone until then is forgotten. */
export function pushDraftHistory({ entries, at }: DraftHistory, entry: DraftEntry): DraftHistory {
  const before = entries.slice(0, at + 1);
  if (before.at(-1)?.text === entry.text) before.pop();
  const kept = [...before, entry].slice(-ENTRIES_KEPT);
  return { entries: kept, at: kept.length - 1 };
}

/** The text stays. */
export function replaceDraftEntry({ entries, at }: DraftHistory, entry: DraftEntry): DraftHistory {
  return { entries: entries.with(at, entry), at };
}

/** The entry that undo or redo leads to, or -1. */
export function findDraftHistory({ entries, at }: DraftHistory, isUndo: boolean): number {
  const text = entries[at]?.text;
  return isUndo
    ? entries.findLastIndex((entry, index) => index < at && entry.text !== text)
    : entries.findIndex((entry, index) => index > at && entry.text !== text);
}
