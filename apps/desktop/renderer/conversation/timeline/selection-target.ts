// Which selected text can be quoted: text of one message, and of nothing else.

import { textWithMarks } from "../../prose/copied-text.ts";
import { codeInWords, fencedCode } from "../../prose/marked-code.ts";
import { quotableSelection } from "../../prose/mentions/ranges.ts";

/**
 * Coordinates are those of the window, as getClientRects gives them, so they hold only until
 * something scrolls or is resized. The bounds are the part of the container that the window shows.
 * One of these is made afresh for each reading and isn't changed after.
 */
export interface SelectionTarget {
  readonly rectTop: number;
  readonly rectBottom: number;
  readonly centerX: number;
  readonly boundsLeft: number;
  readonly boundsRight: number;
  readonly boundsTop: number;
  readonly boundsBottom: number;
  readonly text: string;
  /** The same as markdown. */
  readonly quotable: string;
  readonly messageId: string | null;
  readonly senderName: string | null;
  /**
   * A copy of the range as it was selected, before its end is moved, so that it can be compared
   * with the live selection by containers and offsets.
   */
  readonly range: Range;
}

const fields = "input, textarea, select, [contenteditable=true]";
/**
 * Buttons count only where an end of the range lies in one. A selection may pass over a button
 * between its ends, but not over a field.
 */
const notText = `button, ${fields}, [data-selection-ignore]`;

function elementOf(node: Node): Element | null {
  return node instanceof Element ? node : node.parentElement;
}

/** A triple click ends the range where the next block begins; its text ends before. */
function normalizeSelectionEnd(range: Range): Range | undefined {
  // Offset 0 in an element means that nothing of that element is selected. An end within text, or
  // after some child, already stands where the selected text ends.
  if (range.endOffset !== 0 || range.endContainer.nodeType === Node.TEXT_NODE) return range;
  const walker = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
  let last: Text | undefined;
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    // A text node counts only if at least one of its characters is in the range, hence the test of
    // two neighbouring points. Where the selection starts behind the last letter of "Hello", from
    // is 5, the length isn't greater, and the node is passed over.
    const from = node === range.startContainer ? range.startOffset : 0;
    if (
      range.intersectsNode(node) &&
      node.length > from &&
      range.comparePoint(node, from) === 0 &&
      range.comparePoint(node, from + 1) === 0
    ) {
      last = node;
    }
  }
  if (!last) return undefined;
  // The range from getRangeAt is the live one: to move its end would change what the user sees
  // selected.
  const fixed = range.cloneRange();
  fixed.setEnd(last, last.length);
  return fixed;
}

/**
 * Gives the message only if both ends lie in the same one and nothing between them is forbidden.
 */
function messageOf(range: Range, container: Element | null): HTMLElement | undefined {
  const ends = [elementOf(range.startContainer), elementOf(range.endContainer)];
  const [start, end] = ends.map((element) => element?.closest<HTMLElement>("[data-message-id]"));
  if (!start || start !== end || (container && !container.contains(start))) return undefined;
  if (start.hasAttribute("data-system-event") || start.closest("[data-selection-disabled]"))
    return undefined;
  if (ends.some((element) => element?.closest(notText))) return undefined;
  // Both ends must share a cell, or both be outside of cells, where null equals null.
  const [startCell, endCell] = ends.map((element) => element?.closest("td, th") ?? null);
  if (startCell !== endCell) return undefined;
  // The table around a shared cell always meets the range, so tables are forbidden only when the
  // ends are outside of cells.
  const forbidden = `${fields}, [data-selection-ignore]${startCell ? "" : ", table"}`;
  const touched = [...start.querySelectorAll(forbidden)].some((element) =>
    range.intersectsNode(element),
  );
  return touched ? undefined : start;
}

/**
 * The box around those lines of the selection that are in view, so that a long selection is
 * measured by its visible part.
 */
function outerRect(range: Range, bounds: DOMRect): DOMRect | undefined {
  const lines = [...range.getClientRects()].filter(
    ({ width, height, left, right, top, bottom }) =>
      width > 0 &&
      height > 0 &&
      right > bounds.left &&
      left < bounds.right &&
      bottom > bounds.top &&
      top < bounds.bottom,
  );
  // With no line in view the whole range's box serves, wherever it is. Only a box with neither
  // width nor height gives nothing.
  if (lines.length === 0) {
    const whole = range.getBoundingClientRect();
    return whole.width > 0 || whole.height > 0 ? whole : undefined;
  }
  const left = Math.min(...lines.map((line) => line.left));
  const top = Math.min(...lines.map((line) => line.top));
  const right = Math.max(...lines.map((line) => line.right));
  const bottom = Math.max(...lines.map((line) => line.bottom));
  return new DOMRect(left, top, right - left, bottom - top);
}

function visibleBounds(container: Element | null): DOMRect {
  const { left, top, right, bottom } =
    container?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  // Left and top are clamped first, because width and height are counted from them. A container
  // from -20 to 500 in a window 400 high gives top 0 and height 400.
  const from = [Math.max(0, left), Math.max(0, top)] as const;
  return new DOMRect(
    ...from,
    Math.min(innerWidth, right) - from[0],
    Math.min(innerHeight, bottom) - from[1],
  );
}

/** Whoever quotes code means each of its signs. */
function asMarkdown(range: Range, written: string): string {
  const code = "[data-streamdown=code-block-body], [data-streamdown=inline-code]";
  // Asks for the common ancestor, so code that is selected together with words around it goes the
  // other way and keeps its marks.
  const isInCode = elementOf(range.commonAncestorContainer)?.closest(code);
  if (!isInCode) return textWithMarks(range, true)?.text ?? written;
  // The first line keeps its indentation, which matters beside the lines below it: "\n  a\n  b\n"
  // becomes "  a\n  b". A single line has nothing to align with and is trimmed at both ends.
  const lines = written.replace(/^\n+|\s+$/g, "");
  return lines.includes("\n") ? fencedCode(lines) : codeInWords(lines.trim());
}

/**
 * Reads the selection as it is now and gives undefined as soon as one condition fails. Without a
 * container the whole window is the bounds.
 */
export function selectionQuoteTarget(container: Element | null): SelectionTarget | undefined {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || selection.rangeCount !== 1) return undefined;
  const selected = selection.getRangeAt(0);
  const range = normalizeSelectionEnd(selected);
  if (!range || (container && !container.contains(range.commonAncestorContainer))) return undefined;
  const message = messageOf(range, container);
  if (!message) return undefined;
  const withLineFeeds = (text: string) => text.replace(/\r\n?/g, "\n");
  const written = withLineFeeds(textWithMarks(range)?.text ?? selection.toString());
  const text = written.trim();
  if (!text) return undefined;
  const bounds = visibleBounds(container);
  const rect = outerRect(range, bounds);
  if (!rect) return undefined;
  return {
    rectTop: rect.top,
    rectBottom: rect.bottom,
    centerX: rect.left + rect.width / 2,
    boundsLeft: bounds.left,
    boundsRight: bounds.right,
    boundsTop: bounds.top,
    boundsBottom: bounds.bottom,
    text,
    quotable: quotableSelection(
      withLineFeeds(asMarkdown(range, written)).trim(),
      [...message.querySelectorAll("[data-mention]")].filter((one) => range.intersectsNode(one)),
    ),
    messageId: message.dataset.messageId || null,
    senderName: message.dataset.senderName || null,
    range: selected.cloneRange(),
  };
}
