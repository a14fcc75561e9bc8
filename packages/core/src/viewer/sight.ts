/** What of the window an element can be seen through: its scrolling and clipping ancestors. */
export function sightOf({ ownerDocument, parentElement }: Element): DOMRectReadOnly {
  const { clientWidth, clientHeight } = ownerDocument.documentElement;
  let [left, top, right, bottom] = [0, 0, clientWidth, clientHeight];
  for (let host = parentElement; host && host !== ownerDocument.body; host = host.parentElement) {
    // An ancestor whose overflow is visible cuts nothing off, so it leaves the four edges alone.
    if (getComputedStyle(host).overflow === "visible") continue;
    const box = host.getBoundingClientRect();
    // The box includes borders, the client sizes don't: with a box at 100, a border of 2 and a
    // client width of 300, the content shows from 102 to 402.
    const [x, y] = [box.left + host.clientLeft, box.top + host.clientTop];
    left = Math.max(left, x);
    top = Math.max(top, y);
    right = Math.min(right, x + host.clientWidth);
    bottom = Math.min(bottom, y + host.clientHeight);
  }
  // Edges cross when nothing is in sight; the size is then 0, not negative.
  return new DOMRectReadOnly(left, top, Math.max(0, right - left), Math.max(0, bottom - top));
}
