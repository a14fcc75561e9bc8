/*
 * Turns what a model gave, whatever its shape, into a sheet. Cells are made first, since column
 * widths are measured from them, and rows are cut to the number of columns last.
 */
import type { Column, Sheet } from "../../office/workbook.ts";
import { type Input, list } from "./tool-schema.ts";

const WIDEST = 48;

/** A sheet as a model describes it. What it leaves out or gets wrong is left empty. */
export function sheetFrom(input: Input): Sheet {
  const rows = list(input.rows).map((row) => list(row).map(cellFrom));
  const columns = list(input.columns).map((given, index): Column => {
    const { title = "", format } = (given ?? {}) as Input;
    const lengths = rows.map((row) => textOf(row[index] ?? "").length);
    // From 11 to 48: a title of 5 letters over a longest cell of 12 gives 12 + 3 = 15.
    const width = Math.min(WIDEST, Math.max(8, String(title).length, ...lengths) + 3);
    const isFormat = format === "number" || format === "percent" || format === "money";
    return { title: String(title), width, ...(isFormat && { format }) };
  });
  const { title = "", column } = (input.chart ?? {}) as Input;
  // Columns count from 0. A number given as text, such as "1", draws no chart.
  const isDrawn = Number.isInteger(column) && columns[Number(column)] !== undefined;
  return {
    // Names of sheets have fewer characters than those of files.
    name:
      String(input.title)
        .replace(/[[\]:*?/\\']/g, " ")
        .slice(0, 31)
        .trim() || "Sheet",
    columns,
    rows: rows.map((row) => row.slice(0, columns.length)),
    totals: [],
    ...(isDrawn && { chart: { title: String(title), column: Number(column) } }),
  };
}

type Cell = Sheet["rows"][number][number];

function cellFrom(value: unknown): Cell {
  if (typeof value === "number" && Number.isFinite(value)) return value;
  const { formula, result } = (value ?? {}) as Input;
  // "=A1+B1" is kept as "A1+B1", and a missing or unreadable result becomes 0.
  if (typeof formula === "string")
    return { formula: formula.replace(/^=/, ""), result: Number(result) || 0 };
  return value === null || value === undefined ? "" : String(value);
}

/**
 * A formula is measured by its result, not by its own length.
 */
const textOf = (cell: Cell) => String(typeof cell === "object" ? cell.result : cell);
