// A table with columns of fixed widths, found by counting letters. So the browser can
// leave out the rows that aren't in view, and thousands open as quickly as ten.

import { memo, useMemo } from "react";
import { type DelimitedTable, parseDelimitedText } from "./delimited.ts";

const STRETCH = 50;
const ROW_PX = 31;
const NARROWEST = 4;
const WIDEST = 44;
const TITLED_CELL = 48;

interface DelimitedTablePreviewProps {
  readonly text: string;
  readonly delimiter: string;
}

export function DelimitedTablePreview({ text, delimiter }: DelimitedTablePreviewProps) {
  const table = useMemo(() => parseDelimitedText(text, delimiter), [text, delimiter]);
  const gridTemplateColumns = useMemo(() => columnsOf(table), [table]);
  const { headers, rows } = table;
  if (headers.length === 0)
    return <pre className="select-text whitespace-pre-wrap p-4 font-mono text-xs">{text}</pre>;
  const stretches = Array.from({ length: Math.ceil(rows.length / STRETCH) }, (_, index) =>
    rows.slice(index * STRETCH, (index + 1) * STRETCH),
  );
  return (
    <table className="block w-max min-w-full select-text text-left text-ui [&_tr]:grid [&_tr]:gap-x-6 [&_tr]:border-b [&_tr]:px-3">
      <thead className="sticky top-0 z-1 block bg-background">
        <tr style={{ gridTemplateColumns }} className="h-9 items-center">
          <th className={`${number} font-normal`}>#</th>
          {headers.map((header, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
            <th key={column} title={header} className="truncate font-semibold">
              {header}
            </th>
          ))}
        </tr>
      </thead>
      {stretches.map((some, index) => (
        <Rows
          // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is its place
          key={index}
          start={index * STRETCH}
          rows={some}
          gridTemplateColumns={gridTemplateColumns}
        />
      ))}
    </table>
  );
}

const number = "select-none text-right text-faint-foreground tabular-nums";

interface RowsProps {
  readonly start: number;
  readonly rows: DelimitedTable["rows"];
  readonly gridTemplateColumns: string;
}

const Rows = memo(function Rows({ start, rows, gridTemplateColumns }: RowsProps) {
  return (
    <tbody
      style={{ containIntrinsicBlockSize: `auto ${rows.length * ROW_PX}px` }}
      className="block [content-visibility:auto] [&_td]:my-1.5"
    >
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place
        <tr key={index} style={{ gridTemplateColumns }}>
          <td className={number}>{start + index + 1}</td>
          {row.map((cell, column) => (
            <td
              // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
              key={column}
              title={cell.length > TITLED_CELL ? cell : undefined}
              className="line-clamp-3 whitespace-pre-wrap [overflow-wrap:anywhere]"
            >
              {cell}
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  );
});

/** East Asian letters are twice as wide. */
function widthOf(text: string): number {
  return /[\u2e80-\uffff]/.test(text) ? text.length * 2 : text.length;
}

function columnsOf({ headers, rows }: DelimitedTable): string {
  const widths = headers.map((header, column) =>
    rows.reduce(
      (widest, row) => Math.max(widest, widthOf(row[column] ?? "")),
      Math.max(NARROWEST, widthOf(header)),
    ),
  );
  const columns = widths.map((width) => `${Math.min(WIDEST, width)}ch`);
  return `${String(rows.length).length + 1}ch ${columns.join(" ")}`;
}
