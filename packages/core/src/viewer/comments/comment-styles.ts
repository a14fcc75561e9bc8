// The look of comments: quiet cards beside the page, with the colour of their author.

const styles = `
.ooxml-comment-cards { position: relative; color-scheme: inherit; }
.ooxml-comment-card {
  position: absolute; inset-inline: 0; box-sizing: border-box; padding: 0.6em 0.8em;
  border: 1px solid light-dark(#dcd9d2, #3d3b43); border-inline-start: 4px solid var(--ooxml-comment-author-accent);
  border-radius: 0.5em; background: light-dark(#fff, #242327); color: light-dark(#221f2b, #ecebe8);
  font-family: system-ui, sans-serif; line-height: 1.4; text-align: start; cursor: pointer;
}
.ooxml-comment-card[aria-pressed="true"] { box-shadow: 0 2px 12px rgb(0 0 0 / 0.25); z-index: 1; }
.ooxml-comment-message + .ooxml-comment-message { margin-top: 0.6em; }
.ooxml-comment-byline { font-size: 0.85em; opacity: 0.75; }
.ooxml-comment-author { font-weight: 600; margin-inline-end: 0.5em; unicode-bidi: isolate; }
.ooxml-comment-text { white-space: pre-wrap; overflow-wrap: anywhere; unicode-bidi: plaintext; }
.ooxml-comment-highlight {
  position: absolute; background: color-mix(in srgb, var(--ooxml-comment-author-accent) 18%, transparent);
  border-bottom: 1px solid var(--ooxml-comment-author-accent); box-sizing: border-box;
}
.ooxml-comment-highlight[data-active="true"] {
  background: color-mix(in srgb, var(--ooxml-comment-author-accent) 36%, transparent);
}
.ooxml-comment-marker {
  position: absolute; box-sizing: border-box; padding: 0; border: 2px solid #fff; border-radius: 50%;
  background: var(--ooxml-comment-author-accent); color: #fff; font: 600 0.75em system-ui, sans-serif;
  box-shadow: 0 1px 4px rgb(0 0 0 / 0.35); pointer-events: auto; cursor: pointer;
}
.ooxml-comment-marker[aria-pressed="true"] { outline: 2px solid var(--ooxml-comment-author-accent); outline-offset: 1px; }
`;

/**
 * Documents that already have the sheet, held weakly so that an entry keeps no discarded document
 * in memory.
 */
const styled = new WeakSet<Document>();

/**
 * Adopts the comment styles once per document: a repeated call finds the document in `styled` and
 * returns before another sheet is built.
 */
export function installCommentUiStyles(document: Document): void {
  if (styled.has(document)) return;
  styled.add(document);
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  // Appending leaves the sheets that the document has already adopted in place.
  document.adoptedStyleSheets.push(sheet);
}

/** White text can be read on all of them. */
const accents = ["#2f50c8", "#14714a", "#a83f0a", "#8a2f7a", "#0b6e86", "#7a5a00", "#bd2f35"];

/** The same for the same author, wherever they write. */
export function authorAccentColour(author = ""): string {
  // A missing or empty name skips the loop and keeps 0, which picks the first accent.
  let hash = 0;
  // Goes by code point, so `codePointAt(0)` is always defined. The remainder keeps the hash below
  // 65535. "Al" gives 65, then 65 * 31 + 108 = 2123.
  for (const letter of author) hash = (hash * 31 + letter.codePointAt(0)!) % 0xffff;
  // 2123 % 7 is 2, so "Al" gets #a83f0a. Different authors can share a colour, and changing the
  // list's length or order changes who gets which.
  return accents[hash % accents.length]!;
}
