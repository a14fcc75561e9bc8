/** A message's text without its markup, as a system notice shows it. */
export function stripPreviewMarkup(preview: string): string {
  return preview
    .replace(/^\[ui-submit[^\]]*\]\s*/, "")
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/^\s*(?:#{1,6}|>|[-*+]|\d+\.)\s+/, "")
    .replace(/[*_~`]+/g, "")
    .replace(/\s+/g, " ")
    .trim();
}
