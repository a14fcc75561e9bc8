// Code with numbered lines. A long line goes on in the next row, also where lines aren't
// wrapped: no browser draws one of many megabytes.

import { memo, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { CodeLine } from "../../prose/colour-requests.ts";
import { colourCode } from "../../prose/highlighter.ts";
import { clearMarks, rangeIn, showMarks, showRange } from "./found-marks.ts";
import type { FoundText } from "./place-search.ts";
import type { SelectedRows, TextPoint } from "./row-selection.ts";
import { RowsArea } from "./rows-area.tsx";
import type { TextReader } from "./text-reader.ts";
import { lastAtMost, rowText, type TextRows } from "./text-rows.ts";
import { useTextSearch } from "./text-search.ts";

/**
 * Counted in letters of the whole text; a longer one is drawn without colours.
 */
const MOST_COLOURED = 180_000;
const MOST_COLUMNS = 2000;
/**
 * Rows are placed by this number but drawn by their classes, so it has to agree with `h-5` and
 * `leading-5`, as the widths below do with `pl-16` and `pr-5`.
 */
const ROW_PX = 20;
/** The width of the numbers before the text, and that of the edge behind it. */
const NUMBERS_PX = 64;
const EDGE_PX = 20;

interface CodeViewerProps {
  readonly label: string;
  readonly text: TextReader;
  readonly language?: string;
  readonly wrapLines?: boolean;
}

/**
 * `RowsArea` measures how many columns fit, `useTextRows` cuts the text into rows by that, and
 * `RowsArea` asks for those in sight. All that is drawn, copied or searched uses `text` and not
 * `latest`, because only `text` belongs to `rows`: places from one would point to the wrong
 * letters in the other.
 */
export function CodeViewer({
  label,
  text: latest,
  language = "text",
  wrapLines = false,
}: CodeViewerProps) {
  const [type, setType] = useState({ fitting: 0, digitPx: 8 });
  const measure = useCallback((widthPx: number, digitPx: number) => {
    // 800 px with digits of 8 px leave (800 − 64 − 20) / 8, so 89 columns. A very narrow area
    // still gets 10.
    const fitting = Math.max(10, Math.floor((widthPx - NUMBERS_PX - EDGE_PX) / digitPx));
    // Giving back the same object lets React skip the render, so a resize cuts the rows anew only
    // when the columns change.
    setType((known) => (known.fitting === fitting ? known : { fitting, digitPx }));
  }, []);
  const { text, rows } = useTextRows(latest, wrapLines ? type.fitting : MOST_COLUMNS);
  const coloured = useHighlight(text, language);
  const textWidth = Math.ceil((rows?.widest ?? 0) * type.digitPx);
  // A row behind the last one has no start, so the end of the text stands in.
  const placeOf = ({ row, offset }: TextPoint) => (rows?.starts[row] ?? text.length) + offset;
  const { found, shown, sawRow } = useTextSearch(text, rows?.starts);
  // A terminal would run a line that is pasted with its end.
  const copyText = ({ start, end }: SelectedRows) =>
    text.slice(placeOf(start), placeOf(end)).replace(/(?:\r\n?|\n)$/, "");
  return (
    <RowsArea
      label={label}
      rowCount={rows?.starts.length ?? 0}
      rowPx={ROW_PX}
      headPx={12}
      widthPx={wrapLines ? 0 : NUMBERS_PX + textWidth + EDGE_PX}
      copyText={copyText}
      onMeasure={measure}
      shown={shown}
      // Words are read from where their language begins, code from the left.
      className={`font-mono text-[0.8125rem] leading-5 ${language === "text" ? "*:*:text-left *:*:[unicode-bidi:plaintext]" : ""}`}
    >
      {(inSight) => {
        if (!rows) return null;
        sawRow(inSight.first);
        const drawn = inSight.rows.map(({ row, top }) => {
          const line = rows.lines[row] ?? 0;
          const start = rows.starts[row] ?? 0;
          // A line that is cut into three rows shows its number at the first and none at the other
          // two.
          const isFirst = row === 0 || rows.lines[row - 1] !== line;
          return (
            <Row
              key={row}
              row={row}
              top={top}
              number={isFirst ? line + 1 : undefined}
              text={rowText(text, rows, row)}
              colours={coloured[line]}
              from={start}
            />
          );
        });
        return [...drawn, found && <FoundMarks key="found" found={found} rows={rows} />];
      }}
    </RowsArea>
  );
}

/** Marks what was found in the rows that are drawn. */
function FoundMarks({ found, rows }: { readonly found: FoundText; readonly rows: TextRows }) {
  // A hidden element that is there only to find the section around it.
  const self = useRef<HTMLElement>(null);
  const shown = useRef<FoundText>(undefined);
  // Has no dependencies on purpose: ranges point into drawn rows, and those come and go with
  // scrolling, so the marks are made again after each render.
  useLayoutEffect(() => {
    const area = self.current?.closest("section");
    if (!area) return;
    const { starts, ends } = found.places;
    const marks: Range[] = [];
    let current: Range | undefined;
    for (const element of area.querySelectorAll<HTMLElement>("[data-row]")) {
      const start = rows.starts[Number(element.dataset.row)] ?? 0;
      const end = start + element.textContent.length;
      // Begins behind the last place that ends at or before this row, so one that starts in the
      // row above is still marked. For a row from 100 and ends at 90, 100 and 120, that is the
      // third place.
      for (let at = lastAtMost(ends, start) + 1; (starts[at] ?? end) < end; at += 1) {
        // A place that crosses the edge of the row gives numbers outside it: 95 to 105 in a row
        // from 100 is −5 to 5.
        const mark = rangeIn(element, (starts[at] ?? 0) - start, (ends[at] ?? 0) - start);
        // What goes over two rows has two marks; the first is the one to scroll to.
        if (at === found.current) current ??= mark;
        marks.push(mark);
      }
    }
    showMarks(marks, current);
    // Each finding is scrolled to once, when its row is first drawn. Without the note in `shown`,
    // the next render would pull the reader back to it.
    if (current && shown.current !== found) showRange(area, current);
    if (current) shown.current = found;
  });
  useEffect(() => clearMarks, []);
  return <i ref={self} hidden />;
}

interface ReadText {
  readonly text: TextReader;
  readonly rows?: TextRows;
}

/** A text stays until the rows of the next one are there. */
function useTextRows(latest: TextReader, mostColumns: number): ReadText {
  const [read, setRead] = useState<ReadText>({ text: latest });
  useEffect(() => {
    // While lines are wrapped, the columns are 0 until the area has been measured.
    if (mostColumns === 0) return undefined;
    let current = true;
    latest.rows(mostColumns).then(
      (rows) => current && setRead({ text: latest, rows }),
      (error: unknown) => console.warn("[Files] a text has no lines:", error),
    );
    // Rows for an earlier text or width may come late and must not replace newer ones.
    return () => {
      current = false;
    };
  }, [latest, mostColumns]);
  return read;
}

interface RowProps {
  readonly row: number;
  readonly top: number;
  readonly number: number | undefined;
  readonly text: string;
  /** The colours of the whole line, whose letters are counted from the start of the file. */
  readonly colours: CodeLine | undefined;
  readonly from: number;
}

/**
 * A row whose props stay the same is not drawn again while others scroll in.
 */
const Row = memo(function Row({ row, top, number, text, colours, from }: RowProps) {
  return (
    <div
      data-row={row}
      data-number={number}
      style={{ top }}
      className="absolute h-5 w-full whitespace-pre pr-5 pl-16 before:absolute before:left-0 before:w-12 before:text-right before:text-faint-foreground before:content-[attr(data-number)_/_'']"
    >
      {colours ? colours.flatMap((token, at) => drawToken(token, at, from, text.length)) : text}
    </div>
  );
});

function drawToken(
  { content, offset = 0, htmlStyle }: CodeLine[number],
  at: number,
  from: number,
  length: number,
) {
  // Cuts the part of a token that lies in this row. "return" at 98, in a row from 100 with 50
  // letters, is sliced from 2 to 52 and gives "turn". Without `Math.max` a negative number would
  // count from the end of the token, and one that lies behind the row could show.
  const shown = content.slice(Math.max(0, from - offset), Math.max(0, from + length - offset));
  if (shown === "") return [];
  return [
    <span key={at} style={htmlStyle} className="dark:text-(--shiki-dark)!">
      {shown}
    </span>,
  ];
}

interface Coloured {
  readonly of: TextReader;
  readonly language: string;
  readonly lines: readonly CodeLine[];
}

const none: Coloured["lines"] = [];

/** The lines of this very text that have their colours already. */
function useHighlight(text: TextReader, language: string): Coloured["lines"] {
  const [result, setResult] = useState<Coloured>();
  useEffect(() => {
    if (language === "text" || text.length > MOST_COLOURED) return undefined;
    let lines = none;
    // A lone return becomes a line feed, so that it ends a line for the highlighter too. One
    // letter replaces one, which keeps the offsets true for the text as it is.
    const code = text.whole().replace(/\r(?!\n)/g, "\n");
    return colourCode(code, language, (more) => {
      if (!more) return;
      // Colours come in portions. Each makes a new list, while the lines already there stay the
      // same objects, so their rows needn't be drawn again.
      lines = [...lines, ...more];
      setResult({ of: text, language, lines });
    });
  }, [text, language]);
  // After a change the state still has the lines of the former text or language; they are held
  // back until the new ones come.
  return result?.of === text && result.language === language ? result.lines : none;
}
