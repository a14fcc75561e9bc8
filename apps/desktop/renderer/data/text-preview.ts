/** More than any line shows. */
const LONGEST_PREVIEW = 1000;

/** A message in one line, without the marks of its markdown. */
export function messagePreviewText(text: string): string {
  return cutText(text, LONGEST_PREVIEW)
    .replace(/^\[ui-submit[^\]]*\]\s*/, "")
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/^\s*(?:#{1,6}\s+|>\s+|[-*+]\s+|\d+\.\s+)/, "")
    .replace(/[*_`~]+/g, "")
    .replace(/\s+/g, " ")
    .trim();
}

/** At most `length` units, never half a character. */
export function cutText(text: string, length: number): string {
  if (text.length <= length) return text;
  const isPair = /[\ud800-\udbff]/.test(text.charAt(length - 1));
  return text.slice(0, isPair ? length - 1 : length);
}
