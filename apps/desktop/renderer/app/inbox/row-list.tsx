// A list of rows of one height. Of a long one only those near the view are in the page:
// what a list of thousands costs is what can be seen of it.

import { type ReactNode, useDeferredValue, useLayoutEffect, useRef, useState } from "react";
import { textScale } from "../../design/lines-in-sight.ts";

/** A row's height and the space below it, in pixels while text has its usual size. */
const USUAL_ROW_STEP = 54;
const DRAWN_BEYOND = 10;

interface RowListProps<Row> {
  readonly rows: readonly Row[];
  readonly keyOf: (row: Row) => string;
  /** Comes into view when it becomes another one, not when it moves. */
  readonly activeKey: string | undefined;
  /** One list item of the height of a row. */
  readonly drawRow: (row: Row) => ReactNode;
}

export function RowList<Row>({ rows, keyOf, activeKey, drawRow }: RowListProps<Row>) {
  const list = useRef<HTMLUListElement>(null);
  const [first, setFirst] = useState(0);
  const [shown, setShown] = useState(0);
  // What nobody sees yet is drawn once the rest can be read.
  const beyond = useDeferredValue(3 * DRAWN_BEYOND, 0);
  const count = rows.length;
  const isEmpty = count === 0;
  const rowStep = USUAL_ROW_STEP * textScale();

  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current);
    if (isEmpty || !scroller) return undefined;
    const follow = () => {
      const above = scroller.getBoundingClientRect().top - topOf(list.current);
      // The window moves in steps, so that not every few pixels are a new one.
      const step = Math.floor(above / rowStep / DRAWN_BEYOND) * DRAWN_BEYOND;
      setFirst(Math.max(0, step - DRAWN_BEYOND));
      setShown(Math.ceil(scroller.clientHeight / rowStep));
    };
    follow();
    const observer = new ResizeObserver(follow);
    observer.observe(scroller);
    scroller.addEventListener("scroll", follow, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener("scroll", follow);
    };
  }, [isEmpty, rowStep]);

  // New messages bring their conversations up. What is read further down stays in place:
  // the view goes along with the rows in it. The browser would go along with the one that goes up.
  const rowsBefore = useRef(rows);
  useLayoutEffect(() => {
    const before = rowsBefore.current;
    rowsBefore.current = rows;
    if (before.every((row, index) => row === rows[index])) return;
    const scroller = scrollerOf(list.current);
    if (!scroller || scroller.scrollTop === 0) return;
    const above = scroller.getBoundingClientRect().top - topOf(list.current);
    const top = Math.max(0, Math.floor(above / rowStep));
    const inView = before.slice(top, Math.ceil((above + scroller.clientHeight) / rowStep));
    if (inView.length === 0) return;
    const places = new Map(rows.map((row, index) => [keyOf(row), index]));
    const moves = inView
      .map((row, index) => (places.get(keyOf(row)) ?? Number.NaN) - top - index)
      .filter((move) => !Number.isNaN(move))
      .sort((one, other) => one - other);
    // One of them may have gone up itself: most of them say how far the rest moved.
    scroller.scrollTop += (moves[moves.length >> 1] ?? 0) * rowStep;
  }, [rows, keyOf, rowStep]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another active row is what moves the list
  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current);
    const activeIndex = rows.findIndex((row) => keyOf(row) === activeKey);
    if (activeIndex < 0 || !scroller) return;
    const view = scroller.getBoundingClientRect();
    const top = topOf(list.current) + activeIndex * rowStep;
    const missing = Math.max(0, top + rowStep - view.bottom) || Math.min(0, top - view.top);
    if (missing !== 0) scroller.scrollTop += missing;
  }, [activeKey]);

  const from = Math.min(first, Math.max(0, count - shown - beyond));
  const to = Math.min(count, from + shown + beyond);
  return (
    <ul ref={list} style={{ paddingTop: from * rowStep, paddingBottom: (count - to) * rowStep }}>
      {rows.slice(from, to).map(drawRow)}
    </ul>
  );
}

function scrollerOf(list: Element | null): HTMLElement | null {
  return list?.closest<HTMLElement>("[data-scroller]") ?? null;
}

function topOf(list: Element | null): number {
  return list?.getBoundingClientRect().top ?? 0;
}
