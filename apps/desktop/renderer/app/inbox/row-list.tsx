// A list of rows of one height. Of a long one only those near the view are in the page:
// what a list of thousands costs is what can be seen of it.

import { type ReactNode, useLayoutEffect, useRef, useState } from "react";

/** A row's height and the space below it, in pixels. */
const ROW_STEP = 54;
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
  const count = rows.length;
  const isEmpty = count === 0;

  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current);
    if (isEmpty || !scroller) return undefined;
    const follow = () => {
      const above = scroller.getBoundingClientRect().top - topOf(list.current);
      // In steps, so that not every few pixels are a new window.
      const step = Math.floor(above / ROW_STEP / DRAWN_BEYOND) * DRAWN_BEYOND;
      setFirst(Math.max(0, step - DRAWN_BEYOND));
      setShown(Math.ceil(scroller.clientHeight / ROW_STEP) + 3 * DRAWN_BEYOND);
    };
    follow();
    const observer = new ResizeObserver(follow);
    observer.observe(scroller);
    scroller.addEventListener("scroll", follow, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener("scroll", follow);
    };
  }, [isEmpty]);

  // New messages bring their conversations up. What is read further down stays in place:
  // the view goes along with the rows in it.
  const rowsBefore = useRef(rows);
  useLayoutEffect(() => {
    const before = rowsBefore.current;
    rowsBefore.current = rows;
    const scroller = scrollerOf(list.current);
    if (before === rows || !scroller || scroller.scrollTop === 0) return;
    const above = scroller.getBoundingClientRect().top - topOf(list.current);
    const top = Math.max(0, Math.floor(above / ROW_STEP));
    const inView = before.slice(top, Math.ceil((above + scroller.clientHeight) / ROW_STEP));
    if (inView.length === 0) return;
    const places = new Map(rows.map((row, index) => [keyOf(row), index]));
    const moves = inView
      .map((row, index) => (places.get(keyOf(row)) ?? Number.NaN) - top - index)
      .filter((move) => !Number.isNaN(move))
      .sort((one, other) => one - other);
    // One of them may have gone up itself: most of them say how far the rest moved.
    scroller.scrollTop += (moves[moves.length >> 1] ?? 0) * ROW_STEP;
  }, [rows, keyOf]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another active row is what moves the list
  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current);
    const activeIndex = rows.findIndex((row) => keyOf(row) === activeKey);
    if (activeIndex < 0 || !scroller) return;
    const view = scroller.getBoundingClientRect();
    const top = topOf(list.current) + activeIndex * ROW_STEP;
    const missing = Math.max(0, top + ROW_STEP - view.bottom) || Math.min(0, top - view.top);
    if (missing !== 0) scroller.scrollTop += missing;
  }, [activeKey]);

  const from = Math.min(first, Math.max(0, count - shown));
  const to = Math.min(count, from + shown);
  return (
    <ul ref={list} style={{ paddingTop: from * ROW_STEP, paddingBottom: (count - to) * ROW_STEP }}>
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
