// Mentions stay ranges of the text while it is edited. Typing beside one keeps it;
// changing its name turns it back into words. Offsets are UTF-16 units.

import {
  diffTextEdit,
  type MentionRanges,
  shiftMentionRanges,
  validMentionRanges,
} from "@orvane/protocol/mention-ranges";
import type { ComposerMention } from "@orvane/protocol/records/drafts";
import { rightToLeftLetters } from "../../i18n/right-to-left.ts";
import { trimmedText } from "../trimmed-text.ts";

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
