// A scrolling area with rows of one height, of which only those in sight are drawn, and
// those in which a selection begins and ends. However many there are, it opens at once.

import {
  type ClipboardEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { useLatest } from "../../data/latest.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { matchesKeyCombo } from "../../design/keys.ts";
import { useScrollPlace } from "./file-frame.tsx";
import { type SelectedRows, selectedRows } from "./row-selection.ts";

/** Browsers place things exactly up to here. Longer lists scroll faster than they move. */
export const MOST_PX = 8_000_000;
const OVERSCAN = 12;
/** So much of what comes before it shows that there is more. */
const EDGE_PX = 24;

export interface RowsInSight {
  readonly rows: readonly { readonly row: number; readonly top: number }[];
  /** The uppermost that is seen. Those before it are drawn ahead. */
  readonly first: number;
  readonly left: number;
  readonly width: number;
  readonly selected: SelectedRows | undefined;
}

/** Another record shows its row anew. */
export interface RowToShow {
  readonly row: number;
  /** The part of it that matters, where it is wider than the area. */
  readonly leftPx?: number;
  readonly rightPx?: number;
}

interface RowsAreaProps {
  readonly label: string;
  readonly rowCount: number;
  readonly rowPx: number;
  /** The height of what stands above the rows. */
  readonly headPx: number;
  /** So much of it stays in sight, over the rows. */
  readonly keptPx?: number;
  readonly widthPx: number;
  /** The text from one end of a selection to the other; undefined leaves it to the browser. */
  readonly copyText: (selected: SelectedRows) => string | undefined;
  /** Tells the width of the area, and that of a digit in its type. */
  readonly onMeasure: (widthPx: number, digitPx: number) => void;
  /** It is brought to the middle, unless it is in sight. */
  readonly shown?: RowToShow | undefined;
  readonly className?: string;
  readonly children: (inSight: RowsInSight) => ReactNode;
}

export function RowsArea({
  label,
  rowCount,
  rowPx,
  headPx,
  keptPx = 0,
  widthPx,
  copyText,
  onMeasure,
  shown,
  className,
  children,
}: RowsAreaProps) {
  const area = useRef<HTMLElement>(null);
  const [sight, setSight] = useSight(area);
  const { top: scrolled, left, width, height, digitPx, selected } = sight;
  useLayoutEffect(() => {
    if (width > 0) onMeasure(width, digitPx);
  }, [onMeasure, width, digitPx]);

  const wholePx = headPx + rowCount * rowPx;
  const drawnPx = Math.min(wholePx, MOST_PX);
  const top =
    wholePx > drawnPx ? (scrolled * (wholePx - height)) / Math.max(1, drawnPx - height) : scrolled;
  const from = Math.max(0, Math.floor(top / rowPx) - OVERSCAN);
  const to = Math.min(rowCount, Math.ceil((top + height) / rowPx) + OVERSCAN);
  const ends = selected ? [selected.start.row, selected.end.row] : [];
  const drawn = new Set(ends);
  for (let row = from; row < to; row += 1) drawn.add(row);
  const rows = [...drawn]
    .filter((row) => row < rowCount)
    .sort((one, other) => one - other)
    .map((row) => {
      const place = headPx + row * rowPx + scrolled - top;
      return { row, top: Math.max(-rowPx, Math.min(drawnPx - rowPx, place)) };
    });

  useScrollPlace(area, `rows of ${rowPx}px`);
  const showRow = useLatest(({ row, leftPx = 0, rightPx = 0 }: RowToShow) => {
    const isAside = leftPx < left || rightPx > left + width;
    if (area.current && isAside) area.current.scrollLeft = leftPx - EDGE_PX;
    const place = headPx + row * rowPx;
    if (place >= top + keptPx && place + rowPx <= top + height) return;
    const goal = Math.max(0, place - height / 2);
    const scale = wholePx > drawnPx ? (drawnPx - height) / (wholePx - height) : 1;
    if (area.current) area.current.scrollTop = goal * scale;
  });
  useLayoutEffect(() => {
    if (shown) showRow(shown);
  }, [shown, showRow]);

  const onCopy = (event: ClipboardEvent) => {
    const copied = area.current && selectedRows(area.current);
    const text = copied ? copyText(copied) : undefined;
    if (text === undefined) return;
    event.preventDefault();
    event.clipboardData.setData("text/plain", text);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (!matchesKeyCombo(event.nativeEvent, "Mod+A")) return;
    event.preventDefault();
    const point = { column: 0, offset: 0 };
    const last = rowCount - 1;
    const all = { start: { ...point, row: 0 }, end: { ...point, row: last } };
    flushSync(() => setSight({ ...sight, selected: all }));
    const rowElement = (row: number) => area.current?.querySelector(`[data-row="${row}"]`);
    const [first, end] = [rowElement(0), rowElement(last)];
    if (first && end) getSelection()?.setBaseAndExtent(first, 0, end, end.childNodes.length);
  };
  return (
    <section
      ref={area}
      aria-label={label}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it
      tabIndex={0}
      onCopy={onCopy}
      onKeyDown={onKeyDown}
      className={mergeClassNames("min-h-0 grow select-text overflow-auto outline-none", className)}
    >
      <div className="relative min-w-full" style={{ height: drawnPx, width: widthPx }}>
        {children({ rows, first: Math.floor(top / rowPx), left, width, selected })}
      </div>
    </section>
  );
}

interface Sight {
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly height: number;
  readonly digitPx: number;
  readonly selected: SelectedRows | undefined;
}

const nothing: Sight = { top: 0, left: 0, width: 0, height: 0, digitPx: 8, selected: undefined };

function useSight(area: RefObject<HTMLElement | null>) {
  const [sight, setSight] = useState(nothing);
  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return undefined;
    const type = document.createElement("canvas").getContext("2d");
    if (type) type.font = getComputedStyle(element).font;
    const digitPx = type?.measureText("0").width || nothing.digitPx;
    const look = () =>
      setSight({
        top: element.scrollTop,
        left: element.scrollLeft,
        width: element.clientWidth,
        height: element.clientHeight,
        digitPx,
        // Read here too: rows that scroll away before the page tells of it would take it along.
        selected: selectedRows(element),
      });
    look();
    element.addEventListener("scroll", look, { passive: true });
    document.addEventListener("selectionchange", look);
    const sizes = new ResizeObserver(look);
    sizes.observe(element);
    return () => {
      element.removeEventListener("scroll", look);
      document.removeEventListener("selectionchange", look);
      sizes.disconnect();
    };
  }, [area]);
  return [sight, setSight] as const;
}
