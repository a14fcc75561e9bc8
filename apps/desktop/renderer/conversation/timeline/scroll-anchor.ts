// The reading position: a piece of text and where it stands in the window. What
// changes its height above that piece moves the list, never the reader's line.

/** The reader's place is this far below the upper edge of the list. */
export const READING_LINE = 12;

export interface ScrollAnchor {
  readonly atVeryTop: boolean;
  readonly messageId: string;
  readonly subBlockIndex: number;
  readonly offsetPx: number;
  /** How much of a tall piece has gone above the line; its height may change. */
  readonly intraBlockRatio: number | null;
  /** How far the line lies below the piece, in the space that follows it. */
  readonly pastPx: number;
  element: Element;
}

const pieces =
  "[data-anchor-block], p, h1, h2, h3, h4, h5, h6, pre, blockquote, tr, hr, figure, li";

function heightOf(element: Element): number {
  return element.getBoundingClientRect().height;
}

function subBlocksOf(row: Element): readonly Element[] {
  const candidates = [...row.querySelectorAll(pieces)];
  const found = candidates.filter((element) => {
    const isWhole = element.parentElement?.closest("[data-anchor-block], pre");
    if (isWhole && row.contains(isWhole)) return false;
    const isShell = element.matches("li, blockquote") && element.querySelector(pieces) !== null;
    return !isShell && heightOf(element) > 0;
  });
  return found.length > 0 ? found : [row];
}

function rowById(content: Element, messageId: string): Element | null {
  return content.querySelector(`[data-message-id="${CSS.escape(messageId)}"]`);
}

export function captureScrollAnchor(scroller: Element, content: Element): ScrollAnchor | null {
  const view = scroller.getBoundingClientRect();
  if (view.width === 0 || view.height === 0) return null;
  const line = view.top + READING_LINE;
  const isBelowLine = (element: Element) => element.getBoundingClientRect().bottom > line + 1;
  const rows = [...content.querySelectorAll<HTMLElement>("[data-message-id]")];
  const first = rows.findIndex((element) => heightOf(element) > 0 && isBelowLine(element));
  const reached = rows[first];
  // In the space between two messages, what is read is the next one.
  const isPast = reached !== undefined && !subBlocksOf(reached).some(isBelowLine);
  const row = (isPast && rows[first + 1]) || reached;
  const messageId = row?.dataset.messageId;
  if (!row || !messageId) return null;
  if (scroller.scrollTop <= 1) {
    const offsetPx = row.getBoundingClientRect().top - line;
    return {
      atVeryTop: true,
      messageId,
      element: row,
      subBlockIndex: 0,
      offsetPx,
      intraBlockRatio: null,
      pastPx: 0,
    };
  }
  const blocks = subBlocksOf(row);
  const found = blocks.findIndex(isBelowLine);
  const subBlockIndex = found < 0 ? blocks.length - 1 : found;
  const element = blocks[subBlockIndex] ?? row;
  const { top, height } = element.getBoundingClientRect();
  const offsetPx = top - line;
  const isCut = offsetPx < -4 && height > 32 && !element.matches("[data-anchor-block]");
  const intraBlockRatio = isCut ? Math.min(1, -offsetPx / height) : null;
  const pastPx = isCut ? Math.max(0, -offsetPx - height) : 0;
  return {
    atVeryTop: false,
    messageId,
    element,
    subBlockIndex,
    offsetPx,
    intraBlockRatio,
    pastPx,
  };
}

/** How far the anchored piece has moved from its place; undefined when it can't be told. */
export function anchorDrift(
  scroller: Element,
  content: Element,
  anchor: ScrollAnchor,
): number | undefined {
  if (!anchor.element.isConnected) {
    const row = rowById(content, anchor.messageId);
    if (!row) return undefined;
    const blocks = subBlocksOf(row);
    anchor.element = blocks[Math.min(anchor.subBlockIndex, blocks.length - 1)] ?? row;
  }
  const view = scroller.getBoundingClientRect();
  const { top, height } = anchor.element.getBoundingClientRect();
  if (view.height === 0 || height === 0) return undefined;
  const wanted =
    anchor.intraBlockRatio === null
      ? anchor.offsetPx
      : -anchor.intraBlockRatio * height - anchor.pastPx;
  return top - (view.top + READING_LINE) - wanted;
}

/** Answers whether it had to scroll. */
export function restoreScrollAnchor(
  scroller: Element,
  content: Element,
  anchor: ScrollAnchor,
): boolean {
  const drift = anchor.atVeryTop
    ? -scroller.scrollTop
    : (anchorDrift(scroller, content, anchor) ?? 0);
  if (Math.abs(drift) <= 0.5) return false;
  scroller.scrollTop += drift;
  return true;
}
