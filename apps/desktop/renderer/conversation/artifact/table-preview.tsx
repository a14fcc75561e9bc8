// A table under its header. Only the cells in sight are drawn.

import { memo, useEffect, useMemo, useState } from "react";
import { rowAt } from "../timeline/virtual-rows.ts";
import { cellAt, cellCount, columnAt, type DelimitedTable, WIDEST } from "./delimited.ts";
import type { FoundText } from "./place-search.ts";
import type { SelectedRows } from "./row-selection.ts";
import { MOST_PX, RowsArea, type RowsInSight } from "./rows-area.tsx";
import type { TextReader } from "./text-reader.ts";
import { lastAtMost } from "./text-rows.ts";
import { useTextSearch } from "./text-search.ts";

/**
 * Shows a delimited table as a grid that draws only the rows and columns in sight, and those where
 * a selection ends. The table comes from the text reader, its column edges are worked out from the
 * measured width of a digit, and RowsArea does the scrolling and picks the rows. Found places are
 * offsets in the text: they become a cell to scroll to, and for each row a string of marks that
 * colours its cells. Rows are memoized, so what is handed to them has to keep its identity while
 * nothing changes.
 */
const ROW_PX = 31;
/** Room for three lines: all rows have it where some cells are longer than the widest column. */
const HIGH_ROW_PX = 67;
const HEAD_PX = 36;
const GAP_PX = 24;
const EDGE_PX = 12;
/** More letters than fit the widest column. */
const DRAWN_LETTERS = 200;
const TITLE_LETTERS = 2000;
const TITLED_CELL = 40;

/** Undefined while the table is being read, null where there is none. */
export function useDelimitedTable(
  reader: TextReader,
  delimiter: string | undefined,
): DelimitedTable | null | undefined {
  const [read, setRead] = useState<{ of: TextReader; table: DelimitedTable | null }>();
  useEffect(() => {
    if (delimiter === undefined) return;
    reader.table(delimiter).then(
      (table) => setRead({ of: reader, table: table ?? null }),
      (error: unknown) => {
        console.warn("[Files] a table is shown as text:", error);
        setRead({ of: reader, table: null });
      },
    );
  }, [reader, delimiter]);
  if (delimiter === undefined) return null;
  // A table that was read by another reader counts as not read yet, so it can't appear under a new
  // file.
  return read?.of === reader ? read.table : undefined;
}

interface DelimitedTablePreviewProps {
  readonly label: string;
  readonly text: TextReader;
  readonly table: DelimitedTable;
}

export function DelimitedTablePreview({ label, text, table }: DelimitedTablePreviewProps) {
  const [digitPx, setDigitPx] = useState(8);
  const edges = useMemo(() => columnEdges(table, digitPx), [table, digitPx]);
  // One column of the widest kind makes all rows high, because RowsArea finds a row's place by
  // multiplying and needs one height.
  const rowPx = table.columnWidths.includes(WIDEST) ? HIGH_ROW_PX : ROW_PX;
  const { found, shown, sawRow } = useTextSearch(text, table.rowStarts);
  // RowsArea scrolls whenever it gets a new record. Without the memo each render would pull the
  // reader back to the found cell.
  const shownCell = useMemo(() => {
    if (!shown) return undefined;
    const column = columnAt(table, shown.row, shown.place);
    // The first column comes with the numbers of the rows.
    const leftPx = column > 0 ? (edges[column] ?? 0) : 0;
    return { row: shown.row, leftPx, rightPx: edges[column + 1] ?? 0 };
  }, [table, edges, shown]);
  const copyText = ({ start, end }: SelectedRows) => {
    // Within a single cell the browser copies the selected letters itself; beyond that, whole
    // cells are taken from the file.
    if (start.row === end.row && start.column === end.column) return undefined;
    const rows: string[] = [];
    for (let row = start.row; row <= end.row; row += 1) {
      // Whole rows are selected up to the start of the next one.
      if (row === end.row && row > start.row && end.column === 0 && end.offset === 0) break;
      const from = row === start.row ? start.column : 0;
      // The last column is included: an end in column 2 gives 3, so cells 0 to 2. An end behind
      // the whole row has an infinite column and is cut to the row's own count. A row shorter than
      // the starting column gives no cells.
      const to = Math.min(cellCount(table, row), row === end.row ? end.column + 1 : Infinity);
      const cells = Array.from({ length: Math.max(0, to - from) }, (_, index) =>
        pasted(cellAt(text, table, row, from + index)),
      );
      // What stands below each other stays so: the others begin with their first column.
      const before = row === start.row && row < end.row ? from : 0;
      rows.push("\t".repeat(before) + cells.join("\t"));
    }
    return rows.join("\n");
  };
  // Row 0 is the header, which RowsArea counts like the rest though it has its own height. headPx
  // evens this out: with rows of 31 it is 36 - 31 = 5, so row 1 begins at 5 + 31 = 36, right below
  // the header. With rows of 67 it is -31, and row 1 begins at 36 again.
  return (
    <RowsArea
      label={label}
      rowCount={table.rowStarts.length}
      rowPx={rowPx}
      headPx={HEAD_PX - rowPx}
      keptPx={HEAD_PX}
      widthPx={edges.at(-1) ?? 0}
      onMeasure={(_width, digit) => setDigitPx(digit)}
      copyText={copyText}
      shown={shownCell}
      className="text-ui"
    >
      {(inSight) => {
        sawRow(inSight.first);
        return <Cells {...{ text, table, edges, rowPx, inSight, found }} />;
      }}
    </RowsArea>
  );
}

/** Spreadsheets take what stands in quotes for one cell, whatever lines it has. */
const pasted = (cell: string) =>
  /[\t\r\n]|^"/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;

interface CellsProps {
  readonly text: TextReader;
  readonly table: DelimitedTable;
  readonly edges: Float64Array;
  readonly rowPx: number;
  readonly inSight: RowsInSight;
  readonly found: FoundText | undefined;
}

function Cells({ text, table, edges, rowPx, inSight, found }: CellsProps) {
  const { rows, left, width, selected } = inSight;
  const first = rowAt(edges, left);
  const last = rowAt(edges, left + width);
  const ends = selected ? [selected.start.column, selected.end.column] : [];
  // Columns outside the sight that hold an end of the selection, as a string, because a new array
  // would defeat the memo below. With columns 3 to 6 in sight and ends in 1 and 4 the key is "1",
  // and 1, 3, 4, 5 and 6 are drawn. The last condition drops the infinite column of an end behind
  // the row.
  const key = [...new Set(ends)]
    .filter((column) => column < first || (column > last && column < edges.length - 1))
    .join();
  const columns = useMemo(() => {
    // Splitting a key without columns would still give one piece, which Number turns into column
    // 0.
    const drawn = key === "" ? [] : key.split(",").map(Number);
    for (let column = first; column <= last; column += 1) drawn.push(column);
    return drawn.sort((one, other) => one - other);
  }, [first, last, key]);
  const shared = { text, table, edges, rowPx, columns };
  return (
    <table
      aria-rowcount={table.rowStarts.length}
      aria-colcount={edges.length - 1}
      className="block h-full text-left"
    >
      <thead className="sticky top-0 z-1 block bg-background font-semibold">
        <Row {...shared} row={0} marks={marksIn(table, found, 0)} />
      </thead>
      <tbody className="block">
        {rows.map(
          ({ row, top }) =>
            row > 0 && (
              <Row key={row} {...shared} row={row} top={top} marks={marksIn(table, found, row)} />
            ),
        )}
      </tbody>
    </table>
  );
}

/** The columns of a row in which something was found, and the one that the reader has come to. */
function marksIn(table: DelimitedTable, found: FoundText | undefined, row: number): string {
  if (!found) return "";
  const { starts } = found.places;
  const end = table.rowStarts[row + 1] ?? Number.POSITIVE_INFINITY;
  // Places in columns 2 and 5, the reader being at the second, give " 2 5! ". The spaces on both
  // sides keep 5 from being found in 15. A string also compares by value, so rows whose marks stay
  // the same aren't drawn again.
  const marks: string[] = [];
  for (
    let at = lastAtMost(starts, (table.rowStarts[row] ?? 0) - 1) + 1;
    at < starts.length && (starts[at] ?? 0) < end;
    at += 1
  )
    marks.push(`${columnAt(table, row, starts[at] ?? 0)}${at === found.current ? "!" : ""}`);
  return marks.length > 0 ? ` ${marks.join(" ")} ` : "";
}

interface RowProps extends Omit<CellsProps, "inSight" | "found"> {
  readonly columns: readonly number[];
  readonly row: number;
  readonly top?: number;
  readonly marks: string;
}

const Row = memo(function Row({ text, table, edges, rowPx, columns, row, top, marks }: RowProps) {
  // Only the header comes without a top: it stays in the flow of its sticky head, while the others
  // are placed by their top.
  const isHeader = top === undefined;
  const lines = isHeader || rowPx === ROW_PX ? "truncate" : "line-clamp-3 wrap-anywhere";
  const Cell = isHeader ? "th" : "td";
  return (
    <tr
      data-row={row}
      aria-rowindex={row + 1}
      style={{ top, height: isHeader ? HEAD_PX : rowPx }}
      className={`${isHeader ? "relative" : "absolute"} block w-full border-b *:absolute *:inset-y-0 *:flex *:items-center`}
    >
      <td
        data-number={isHeader ? "#" : row}
        style={{ left: EDGE_PX, width: (edges[0] ?? 0) - EDGE_PX - GAP_PX / 2 }}
        className="justify-end font-normal text-faint-foreground tabular-nums before:content-[attr(data-number)]"
      />
      {columns.map((column) => {
        const cell = cellAt(text, table, row, column, TITLE_LETTERS);
        const left = edges[column] ?? 0;
        return (
          <Cell
            key={column}
            data-column={column}
            aria-colindex={column + 1}
            aria-current={marks.includes(` ${column}! `) || undefined}
            title={cell.length > TITLED_CELL || isHeader ? cell : undefined}
            style={{ left, width: (edges[column + 1] ?? left) - left }}
            className={`px-3 ${groundOf(marks, column)} ${table.hasWords[column] ? "" : "justify-end tabular-nums"}`}
          >
            <span dir="auto" className={lines}>
              {cell.slice(0, DRAWN_LETTERS)}
            </span>
          </Cell>
        );
      })}
    </tr>
  );
});

/** In the colours of documents. */
function groundOf(marks: string, column: number): string {
  // Asked first, since a cell with several places can hold both marks.
  if (marks.includes(` ${column}! `)) return "bg-[rgb(255_140_0/0.55)]";
  return marks.includes(` ${column} `) ? "bg-[rgb(255_214_0/0.42)]" : "";
}

/** Where each column begins, behind the rows' numbers; one more entry ends the last. */
function columnEdges({ columnWidths, rowStarts }: DelimitedTable, digitPx: number): Float64Array {
  const edges = new Float64Array(columnWidths.length + 1);
  // Room for the row numbers, two digits at least: 1000 rows at 8px a digit give 12 + 12 + 4 * 8 =
  // 56.
  edges[0] = EDGE_PX + GAP_PX / 2 + Math.max(2, String(rowStarts.length).length) * digitPx;
  // An equal share of MOST_PX is the limit for each column, so that together they don't pass it.
  // With 200,000 columns it is 40px, and a column of 10 digits at 8px gets 40 instead of 104.
  const widest = MOST_PX / columnWidths.length;
  columnWidths.forEach((digits, column) => {
    edges[column + 1] = (edges[column] ?? 0) + Math.min(widest, digits * digitPx + GAP_PX);
  });
  return edges;
}
