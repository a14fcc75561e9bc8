// Marks what was found in a text of the panel, without a change to what is drawn. The match that
// the reader has stepped to has a colour of its own.

const FOUND = "found";
const CURRENT = "found-current";

export function showMarks(found: readonly Range[], current: Range | undefined): void {
  CSS.highlights.set(FOUND, new Highlight(...found));
  CSS.highlights.set(CURRENT, new Highlight(...(current ? [current] : [])));
}

export function clearMarks(): void {
  CSS.highlights.delete(FOUND);
  CSS.highlights.delete(CURRENT);
}

/** The part of an element's text from one letter to another, as far as it reaches. */
export function rangeIn(element: Element, start: number, end: number): Range {
  const range = document.createRange();
  const nodes = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let done = 0;
  for (let node = nodes.nextNode() as Text | null; node; node = nodes.nextNode() as Text | null) {
    const { length } = node;
    if (start >= done && start <= done + length) range.setStart(node, start - done);
    if (end > done) range.setEnd(node, Math.min(length, end - done));
    done += length;
  }
  return range;
}

/** Brings a mark to the middle of the area that scrolls it, unless it is in sight. */
export function showRange(area: HTMLElement, range: Range): void {
  const isInSight = () => {
    const { left, right, top, bottom } = range.getBoundingClientRect();
    const view = area.getBoundingClientRect();
    const isAcross = left >= view.left && right <= view.right;
    return isAcross && top >= view.top && bottom <= view.bottom;
  };
  if (isInSight()) return;
  const { parentElement } = range.startContainer;
  // A table or a program in the text may scroll by itself.
  parentElement?.scrollIntoView({ block: "center", inline: "nearest" });
  if (isInSight()) return;
  const { top, left, right } = range.getBoundingClientRect();
  const view = area.getBoundingClientRect();
  area.scrollTop += (top - view.top - view.height / 2) / area.currentCSSZoom;
  const beyond = right > view.right ? right - view.right : Math.min(0, left - view.left);
  area.scrollLeft += beyond / area.currentCSSZoom;
}
