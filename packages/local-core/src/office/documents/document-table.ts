// Tables of text documents. Columns are as wide as their words want to be; what needs more
// room than a page has gets smaller letters, or a page on its side.

import {
  type ITableCellOptions,
  Paragraph,
  type ParagraphChild,
  Table,
  TableCell,
  TableRow,
} from "docx";
import { columnNeeds, shareWidth } from "../text-width.ts";
import { colors } from "./document-look.ts";

export interface TableContent {
  /** The first row is the header. */
  readonly rows: readonly (readonly TableCellContent[])[];
  readonly alignments: readonly ("left" | "right" | "center" | null)[];
  readonly isRightToLeft: boolean;
}

interface TableCellContent {
  readonly text: string;
  runs(look: { readonly bold?: boolean; readonly size?: number }): ParagraphChild[];
}

/** Where a line begins depends on its language. */
const sides = { left: "start", center: "center", right: "end" } as const;
const CELL_MARGIN = 115;
const USUAL_SIZE = 20;
/** Nobody reads anything smaller. */
const SMALLEST = 14;

export interface FittedTables {
  /** More than one where the columns don't fit beside each other. */
  readonly tables: readonly Table[];
  readonly needsWidePage: boolean;
}

/** The widths are those of the text on a page, upright and on its side. */
export function fittedTables(content: TableContent, room: number, wideRoom: number): FittedTables {
  const rows = padded(content.rows);
  const needs = columnNeeds(rows.map((cells) => cells.map(({ text }) => text)));
  const least = needs.reduce((sum, need) => sum + need.least, 0);
  const fits = (width: number, size: number) =>
    least * digitWidth(size) + needs.length * 2 * CELL_MARGIN <= width;
  const ways = [
    [room, USUAL_SIZE],
    [room, 17],
    [wideRoom, USUAL_SIZE],
    [wideRoom, 17],
    [wideRoom, SMALLEST],
  ] as const;
  const [width, size] = ways.find(([width, size]) => fits(width, size)) ?? [wideRoom, SMALLEST];
  if (!fits(width, size) && needs.length > 2) {
    const halves = halvesOf({ ...content, rows }, needs.length);
    return {
      tables: halves.flatMap((half) => fittedTables(half, wideRoom, wideRoom).tables),
      needsWidePage: width > room,
    };
  }
  const digits = (width - needs.length * 2 * CELL_MARGIN) / digitWidth(size);
  const widths = shareWidth(needs, digits).map((share) =>
    Math.floor(share * digitWidth(size) + 2 * CELL_MARGIN),
  );
  return {
    tables: [tableOf({ ...content, rows }, widths, size)],
    needsWidePage: width > room,
  };
}

/** Both begin with the first column, which tells what the rows are about. */
function halvesOf({ rows, alignments, ...content }: TableContent, width: number): TableContent[] {
  const middle = Math.ceil((width + 1) / 2);
  return [
    [1, middle],
    [middle, width],
  ].map(([from, to]) => ({
    ...content,
    rows: rows.map((cells) => [...cells.slice(0, 1), ...cells.slice(from, to)]),
    alignments: [alignments[0] ?? null, ...alignments.slice(from, to)],
  }));
}

/**
 * The width in twips, of text whose size is given in half points. Where the font is
 * missing, others that are wider take its place.
 */
const digitWidth = (size: number) => size * 6.1;

const empty: TableCellContent = { text: "", runs: () => [] };

function padded(rows: TableContent["rows"]): TableContent["rows"] {
  const width = rows.reduce((most, { length }) => Math.max(most, length), 1);
  return rows.map((cells) => [
    ...cells,
    ...Array<TableCellContent>(width - cells.length).fill(empty),
  ]);
}

function tableOf(content: TableContent, widths: readonly number[], size: number): Table {
  const { rows, alignments, isRightToLeft } = content;
  const isNumeric = widths.map((_, column) =>
    rows.slice(1).every((cells) => isNumber(cells[column]?.text ?? "")),
  );
  const hasRows = rows.length > 1;
  const border = { style: "single", size: 4, color: colors.line } as const;
  const none = { style: "none", size: 0, color: "auto" } as const;
  return new Table({
    width: { size: widths.reduce((sum, width) => sum + width, 0), type: "dxa" },
    columnWidths: widths,
    layout: "fixed",
    visuallyRightToLeft: isRightToLeft,
    margins: { left: CELL_MARGIN, right: CELL_MARGIN, marginUnitType: "dxa" },
    borders: {
      top: border,
      bottom: border,
      insideHorizontal: border,
      left: none,
      right: none,
      insideVertical: none,
    },
    rows: rows.map((cells, row) => {
      const isHeader = row === 0 && hasRows;
      return new TableRow({
        cantSplit: true,
        tableHeader: isHeader,
        children: cells.map((cell, column) => {
          const side = alignments[column] ?? (hasRows && isNumeric[column] ? "right" : "left");
          const look = { ...(isHeader && { bold: true }), ...(size !== USUAL_SIZE && { size }) };
          const options: ITableCellOptions = {
            width: { size: widths[column] ?? 0, type: "dxa" },
            ...(isHeader && { shading: { type: "clear", color: "auto", fill: colors.shade } }),
            children: [
              new Paragraph({
                style: "TableText",
                alignment: sides[side],
                bidirectional: isRightToLeft,
                keepNext: isHeader,
                children: cell.runs(look),
              }),
            ],
          };
          return new TableCell(options);
        }),
      });
    }),
  });
}

const sign = String.raw`(?:\p{Sc}|[A-Z]{1,2}\p{Sc}|[A-Z]{3})?\s?`;
const number = new RegExp(
  String.raw`^(?:[-–—]|n/a|${sign}[-+−(△▲]?\s?${sign}\d[\d.,'’\s]*\)?\s?(?:%|\p{Sc}|[A-Z]{3}|\p{Ll}{1,3})?)?$`,
  "u",
);

/** Prices, shares and what is missing count as numbers, but no dates. */
const isNumber = (text: string) => number.test(text.trim());
