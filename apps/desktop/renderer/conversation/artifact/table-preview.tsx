import { useMemo } from "react";
import { parseDelimitedText } from "./delimited.ts";

/** Fits on one line in any script, and needs no box of its own to be clamped in. */
const SHORT_CELL = 24;
const TITLED_CELL = 48;

interface DelimitedTablePreviewProps {
  readonly text: string;
  readonly delimiter: string;
}

export function DelimitedTablePreview({ text, delimiter }: DelimitedTablePreviewProps) {
  const { headers, rows } = useMemo(() => parseDelimitedText(text, delimiter), [text, delimiter]);
  if (headers.length === 0)
    return <pre className="select-text whitespace-pre-wrap p-4 font-mono text-xs">{text}</pre>;
  const number = "select-none px-3 text-right text-faint-foreground tabular-nums";
  return (
    <table className="min-w-full select-text border-separate border-spacing-0 text-left text-ui">
      <thead className="sticky top-0 z-1 bg-background [&_th]:h-9 [&_th]:border-b">
        <tr>
          <th className={`${number} font-normal`}>#</th>
          {headers.map((header, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
            <th key={column} title={header} className="max-w-70 truncate px-3 font-semibold">
              {header}
            </th>
          ))}
        </tr>
      </thead>
      <tbody className="[&_td]:border-b [&_td]:py-1.5 [&_td]:align-top">
        {rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place
          <tr key={index}>
            <td className={number}>{index + 1}</td>
            {row.map((cell, column) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
              <td key={column} className="whitespace-nowrap px-3">
                {cell.length > SHORT_CELL || cell.includes("\n") ? <LongCell text={cell} /> : cell}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function LongCell({ text }: { readonly text: string }) {
  return (
    <div
      title={text.length > TITLED_CELL ? text : undefined}
      className="line-clamp-3 w-max max-w-80 whitespace-pre-wrap"
    >
      {text}
    </div>
  );
}
