// Mentions are ranges of the text that names them, and move along when it changes around them.

import type { ComposerMention } from "./records/drafts.ts";

export type MentionRanges = readonly ComposerMention[];

/** The old text's span from `a` to `b` became `n` characters at `a`. */
export interface TextEdit {
  readonly a: number;
  readonly b: number;
  readonly n: number;
}

function commonPrefix(left: string, right: string, most: number): number {
  let length = 0;
  while (length < most && left[length] === right[length]) length += 1;
  return length;
}

/** The caret tells which of several equal characters was typed. */
export function diffTextEdit(before: string, after: string, caret?: number): TextEdit {
  if (caret !== undefined) {
    const end = Math.min(Math.max(0, caret), after.length);
    const start = before.length - (after.length - end);
    if (start >= 0 && before.slice(start) === after.slice(end)) {
      const a = commonPrefix(before, after, Math.min(start, end));
      return { a, b: start, n: end - a };
    }
  }
  const shorter = Math.min(before.length, after.length);
  const a = commonPrefix(before, after, shorter);
  let suffix = 0;
  while (suffix < shorter - a && before.at(-1 - suffix) === after.at(-1 - suffix)) suffix += 1;
  return { a, b: before.length - suffix, n: after.length - suffix - a };
}

export function shiftMentionRanges(ranges: MentionRanges, { a, b, n }: TextEdit): MentionRanges {
  return ranges.flatMap((range) => {
    if (range.offset + range.length <= a) return [range];
    return range.offset >= b ? [{ ...range, offset: range.offset + n - (b - a) }] : [];
  });
}

export function validMentionRanges(text: string, ranges: MentionRanges): MentionRanges {
  const kept: ComposerMention[] = [];
  let end = 0;
  for (const range of ranges.toSorted((left, right) => left.offset - right.offset)) {
    const { offset, length, name } = range;
    const isWhole = offset >= 0 && length > 1 && text.slice(offset, offset + length) === `@${name}`;
    if (!isWhole) continue;
    if (offset >= end) kept.push(range);
    end = offset + length;
  }
  return kept;
}
