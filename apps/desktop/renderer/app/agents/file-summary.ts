// What a collapsed file shows of itself: its first paragraph, in one line.

function stripHtmlComments(text: string): string {
  // Nothing behind the last end is a comment: there a search for one would only read on.
  const end = text.lastIndexOf("-->") + 3;
  return text.slice(0, end).replace(/<!--[\s\S]*?-->/g, "") + text.slice(end);
}

const HEADING_OR_RULE = /^\s*(?:#|-{3,}\s*$)/;
const LIST_ITEM = /^\s*(?:[-*]|\d+\.)\s/;
const MARKER = /^\s*(?:[-*>]|\d+\.)\s+/;

export function firstParagraphSummary(text: string | undefined): string {
  const taken: string[] = [];
  for (const line of stripHtmlComments(text ?? "").split("\n")) {
    if (HEADING_OR_RULE.test(line)) continue;
    const hasBegun = taken.length > 0;
    if (hasBegun && (!line.trim() || LIST_ITEM.test(line))) break;
    if (line.trim()) taken.push(line.replace(MARKER, "").replace(/[*_`]/g, "").trim());
  }
  return taken.join(" ");
}

/** The text below the title line, which the reader sees already. */
export function withoutTitle(text: string): string {
  const plain = stripHtmlComments(text).trimStart();
  return plain.replace(/^#[^\n]*\n+/, "");
}
