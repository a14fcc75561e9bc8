// Mentions stay ranges of the text while it is edited. Typing beside one keeps it;
// changing its name turns it back into words. Offsets are UTF-16 units.

import type { ComposerMention } from "@orvane/protocol/records/drafts";
import { rightToLeftLetters } from "../../i18n/right-to-left.ts";
import { trimmedText } from "../trimmed-text.ts";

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

export function remapMentionRanges(
  before: string,
  after: string,
  ranges: MentionRanges,
  caret?: number,
): MentionRanges {
  if (ranges.length === 0) return ranges;
  if (before === after) return validMentionRanges(after, ranges);
  return validMentionRanges(after, shiftMentionRanges(ranges, diffTextEdit(before, after, caret)));
}

export function trimmedMentionText(text: string, ranges: MentionRanges) {
  const trimmed = trimmedText(text);
  const lead = text.indexOf(trimmed);
  const moved = ranges.map((range) => ({ ...range, offset: range.offset - lead }));
  return { text: trimmed, ranges: validMentionRanges(trimmed, moved) };
}

/** A mention and the blank after it are one step for the caret. */
function reachEnd(text: string, { offset, length }: ComposerMention): number {
  const end = offset + length;
  return text[end] === " " ? end + 1 : end;
}

export function mentionRangeAtCaret(
  text: string,
  ranges: MentionRanges,
  caret: number,
  direction: "backspace" | "delete",
): { readonly start: number; readonly end: number } | null {
  const found = ranges.find((range) =>
    direction === "delete"
      ? caret === range.offset
      : caret === range.offset + range.length || caret === reachEnd(text, range),
  );
  return found ? { start: found.offset, end: reachEnd(text, found) } : null;
}

export function snapCaretOutOfMention(text: string, ranges: MentionRanges, caret: number): number {
  const around = ranges.find((range) => range.offset < caret && caret < reachEnd(text, range));
  if (!around) return caret;
  const end = reachEnd(text, around);
  return caret - around.offset < end - caret ? around.offset : end;
}

/** The first letter of the caret's line tells; arrow keys go the way that the line is read. */
export function isReadFromRight(text: string, caret: number): boolean {
  const lineStart = text.slice(0, caret).lastIndexOf("\n") + 1;
  const [line = ""] = text.slice(lineStart).split("\n", 1);
  return rightToLeftLetters.test(/\p{L}/u.exec(line)?.[0] ?? "");
}

export function mentionEdgeForArrow(
  text: string,
  ranges: MentionRanges,
  caret: number,
  direction: "left" | "right",
): number | null {
  for (const range of ranges) {
    const end = reachEnd(text, range);
    if (direction === "left" && range.offset < caret && caret <= end) return range.offset;
    if (direction === "right" && range.offset <= caret && caret < end) return end;
  }
  return null;
}
