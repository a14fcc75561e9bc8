import { cutText } from "@orvane/protocol/cut-text";

/** More than any line shows. */
const LONGEST_PREVIEW = 1000;

/** A message in one line, without the marks of its markdown. */
export function messagePreviewText(text: string): string {
  return (
    cutText(text, LONGEST_PREVIEW)
      .replace(/^\[ui-submit[^\]]*\]\s*/, "")
      .replace(/!?\[([^\]]*)\]\([^)]*\)/g, "$1")
      .replace(/^\s*(?:#{1,6}\s+|>\s+|[-*+]\s+|\d+\.\s+)/, "")
      .replace(/[*`~]+/g, "")
      // Inside a word it belongs to a name, as of a file.
      .replace(/(?<![\p{L}\p{N}_])_+|_+(?![\p{L}\p{N}_])/gu, "")
      .replace(/\s+/g, " ")
      .trim()
  );
}
