// The numbers of a list and the source of a formula are no text of the page, but whoever
// copies a message wants them. Browsers leave out the one and write the other twice. And
// they run the mark of a note into the word before it, and text below code into the code.

import type { ClipboardEvent } from "react";
import { codeInWords, fencedCode } from "./marked-code.ts";
import { cellsLikeFormulas, markAsWords } from "./table-exports.ts";

function numberOf(item: Element, list: HTMLOListElement): number {
  let number = list.start - 1;
  for (const other of list.children) {
    number = other.hasAttribute("value") ? (other as HTMLLIElement).value : number + 1;
    if (other === item) break;
  }
  return number;
}

function bulletOf(item: Element): string {
  const list = item.parentElement;
  return list instanceof HTMLOListElement ? `${numberOf(item, list)}. ` : "- ";
}

/** Items in items stand below the words of those. */
function indentOf(item: Element, within: Element | null): string {
  const outer = item.parentElement?.closest("li");
  if (!outer || !within?.contains(outer)) return "";
  return indentOf(outer, within) + " ".repeat(bulletOf(outer).length);
}

function markOf(item: HTMLLIElement, within: Element | null): HTMLElement {
  const box = item.querySelector<HTMLInputElement>(":scope > input, :scope > p > input");
  const mark = document.createElement("span");
  mark.style.whiteSpace = "pre";
  mark.textContent = indentOf(item, within) + bulletOf(item);
  if (box) mark.textContent += `[${box.checked ? "x" : " "}]`;
  return mark;
}

/** An item of which only the end is copied goes without its mark. */
function isFromStart(item: Element, selected: Range): boolean {
  if (!item.contains(selected.startContainer)) return true;
  const before = document.createRange();
  before.setStart(item, 0);
  before.setEnd(selected.startContainer, selected.startOffset);
  return String(before).trim() === "";
}

/** Items that were selected within a list come without it, and other programs see none. */
function inItsList(html: string, list: Element | null, first: Element | undefined): string {
  if (!first || first.parentElement !== list) return html;
  return list instanceof HTMLOListElement
    ? `<ol start="${numberOf(first, list)}">${html}</ol>`
    : `<ul>${html}</ul>`;
}

/** Cells that were selected within a table come without it, and other programs see none. */
function inItsTable(cells: Node, place: Element | null): Node {
  let part = cells;
  for (let outer = place; outer?.closest("td, th, table")?.tagName === "TABLE"; ) {
    const shell = outer.cloneNode();
    shell.appendChild(part);
    part = shell;
    outer = outer.parentElement;
  }
  return part;
}

/** Other programs would show buttons, and the name of a code's language, which is hidden here. */
const notCopied =
  ".select-none, [data-streamdown=code-block-header], [data-streamdown=code-block-actions], [data-streamdown=table-wrapper] button";

/** Browsers write an empty line around paragraphs alone. */
const standsApart =
  "[data-streamdown=code-block], [data-streamdown=table-wrapper], h1, h2, h3, h4, h5, h6";

interface CopiedText {
  readonly text: string;
  readonly html: string;
}

/**
 * Nothing where the browser's own text says it all. Code has its marks only where the text becomes
 * part of another message: "# so" would be a heading there.
 */
export function textWithMarks(selected: Range, marksCode = false): CopiedText | undefined {
  const { commonAncestorContainer: place } = selected;
  const around = place instanceof Element ? place : place.parentElement;
  const copy = document.createElement("div");
  copy.append(inItsTable(selected.cloneContents(), around));
  const items = copy.querySelectorAll("li");
  const formulas = copy.querySelectorAll<HTMLElement>("[data-formula]");
  const noteMarks = copy.querySelectorAll<HTMLElement>("[data-note-mark]");
  const blocks = copy.querySelectorAll(standsApart);
  const codes = marksCode ? copy.querySelectorAll("[data-streamdown=inline-code]") : [];
  const marked = [items, formulas, noteMarks, blocks, codes, cellsLikeFormulas(copy)];
  if (marked.every(({ length }) => length === 0)) return undefined;

  const shown = [...(around?.querySelectorAll("li") ?? [])].filter((item) =>
    selected.intersectsNode(item),
  );
  for (const part of copy.querySelectorAll(notCopied)) part.remove();
  for (const formula of formulas) formula.replaceWith(formula.dataset.formula ?? "");
  for (const mark of noteMarks) mark.replaceWith(`[${mark.textContent}]`);
  for (const wayBack of copy.querySelectorAll("[role=doc-backlink]")) wayBack.remove();
  for (const loud of copy.querySelectorAll("[data-streamdown=strong]")) {
    const strong = document.createElement("strong");
    strong.append(...loud.childNodes);
    loud.replaceWith(strong);
  }
  // The page draws each line of code by itself, and would write an empty one as two.
  for (const code of copy.querySelectorAll("[data-streamdown=code-block-body] code")) {
    const lines = Array.from(code.children, (line) => line.textContent.replace("\n", ""));
    code.textContent = marksCode ? fencedCode(lines.join("\n")) : lines.join("\n");
  }
  for (const code of codes) code.textContent = codeInWords(code.textContent);
  for (const cell of cellsLikeFormulas(copy)) markAsWords(cell);
  const html = inItsList(copy.innerHTML, around, shown[0]);
  for (const [index, item] of items.entries()) {
    const original = shown[index];
    // Three clicks select up to the start of the next item.
    if (item.textContent === "") item.remove();
    else if (original && isFromStart(original, selected)) {
      const first = item.querySelector(":scope > p, :scope > div p") ?? item;
      const mark = markOf(original, around);
      // The blank behind a box is the first letter of the words, and stays out of most selections.
      if (mark.textContent.endsWith("]") && !/^\s/.test(first.textContent)) mark.append(" ");
      first.prepend(mark);
    }
  }
  for (const block of blocks) {
    const paragraph = document.createElement("p");
    block.replaceWith(paragraph);
    paragraph.append(block);
  }
  // Only what is in the page has lines, and only what it lays out has words.
  copy.className = "message-prose";
  const prose = around?.closest<HTMLElement>(".message-prose");
  copy.dataset.proseVariant = prose?.dataset.proseVariant ?? "";
  copy.dataset.copy = "";
  copy.style.cssText = "position:fixed;inset-inline-start:-200vw;width:100vw";
  document.body.append(copy);
  // biome-ignore lint/performance/useDomNodeTextContent: which that knows nothing of
  const text = copy.innerText;
  copy.remove();
  return { text, html };
}

/**
 * Three clicks select a line of code with its end, and a terminal would run what is pasted at once.
 */
function codeWithoutEnd(selected: Range): CopiedText | undefined {
  const { commonAncestorContainer: place } = selected;
  const element = place instanceof Element ? place : place.parentElement;
  const written = getSelection()?.toString() ?? "";
  if (!element?.closest("[data-streamdown=code-block-body]") || !written.endsWith("\n"))
    return undefined;
  const copy = document.createElement("pre");
  copy.textContent = written.slice(0, -1);
  return { text: copy.textContent, html: copy.outerHTML };
}

/** Only the element in which a selection begins hears of it, and those around that one. */
export function copyWithMarks(event: ClipboardEvent<HTMLElement>): void {
  const selection = getSelection();
  if (event.defaultPrevented || !selection || selection.isCollapsed) return;
  const selected = selection.getRangeAt(0);
  const copied = codeWithoutEnd(selected) ?? textWithMarks(selected);
  if (!copied) return;
  event.clipboardData.setData("text/plain", copied.text);
  event.clipboardData.setData("text/html", copied.html);
  event.preventDefault();
}
