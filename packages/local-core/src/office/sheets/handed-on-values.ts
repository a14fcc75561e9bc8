// Formulas that look for a cell hand on what it is: the day that a lookup finds is a day, too,
// and not the number by which programs know it.

import { columnNumber } from "@orvane/core/formulas/column-names";
import type { AskedColumn, Draft } from "./asked-cells.ts";
import type { ValueKind } from "./cell-values.ts";
import { countingCalls } from "./column-facts.ts";

type Drafts = readonly (readonly Draft[])[];
type Kind = Pick<Draft, "kind" | "currency">;

const handsOn =
  /^\(*(?:(?:IFERROR|IFNA|IF|IFS|SWITCH|CHOOSE|LET)\(.*)?(?:[VHX]?LOOKUP|INDEX|OFFSET|FILTER|SORT|SORTBY|UNIQUE|TAKE|DROP|TRANSPOSE|CHOOSECOLS|CHOOSEROWS|VSTACK|HSTACK|MIN|MAX|MINIFS|MAXIFS|LARGE|SMALL|MEDIAN|IF|IFS|SWITCH|CHOOSE|IFERROR|IFNA)\(/i;

const range =
  /(?<![\w.])\$?([A-Z]{1,3})(?:\$?\d{1,7}(?::\$?([A-Z]{1,3})\$?\d{1,7})?|:\$?([A-Z]{1,3}))(?![\w(])/gi;

const chooses = /^(?:IFERROR|IFNA|IFS?|SWITCH|CHOOSE)\(/i;
const argument = /[,(]\s*(-?\d+(?:\.\d+)?)\s*(?=[,)])/g;

/** The 1 in "IF(B2>9,1,0)" is no price, though one may be as high. */
const names = (formula: string, value: number): boolean =>
  [...formula.matchAll(argument)].some(([, number]) => Number(number) === value);

export function withHandedKinds(columns: readonly AskedColumn[], rows: Drafts): Drafts {
  const kinds = new ColumnKinds(columns, rows);
  return rows.map((cells) =>
    cells.map((cell) => {
      const formula = cell.formula ?? cell.filledBy ?? "";
      if (typeof cell.value !== "number" || cell.kind || !handsOn.test(formula)) return cell;
      if (chooses.test(formula) && names(formula, cell.value)) return cell;
      return { ...cell, ...kinds.kindOf(cell.value, formula) };
    }),
  );
}

/** What the written numbers of each column are. */
class ColumnKinds {
  readonly #columns: readonly AskedColumn[];
  readonly #rows: Drafts;
  readonly #known = new Map<number, ReadonlyMap<number, Kind>>();

  constructor(columns: readonly AskedColumn[], rows: Drafts) {
    this.#columns = columns;
    this.#rows = rows;
  }

  /** That of the first cell with this number, in the columns that the formula names. */
  kindOf(value: number, formula: string): Kind {
    for (const column of columnsIn(formula, this.#columns.length)) {
      const kind = this.#kindsIn(column).get(value);
      if (kind) return kind;
    }
    return {};
  }

  #kindsIn(column: number): ReadonlyMap<number, Kind> {
    const known = this.#known.get(column);
    if (known) return known;
    const kinds = new Map<number, Kind>();
    const format = this.#columns[column]?.format;
    const usual: ValueKind | undefined = format === "text" ? undefined : format;
    for (const cells of this.#rows) {
      const { value, formula, filledBy, kind = usual, currency } = cells[column] ?? { value: null };
      const isWritten = formula === undefined && filledBy === undefined;
      if (typeof value === "number" && isWritten && kind && !kinds.has(value))
        kinds.set(value, { kind, ...(currency !== undefined && { currency }) });
    }
    this.#known.set(column, kinds);
    return kinds;
  }
}

const texts = /"(?:[^"]|"")*"/g;

/** Columns count from 0. Those whose cells are only counted hand nothing on. */
function columnsIn(formula: string, count: number): ReadonlySet<number> {
  const found = new Set<number>();
  const handed = formula.replace(texts, "").replace(countingCalls, "");
  for (const [, first = "", cellEnd, columnEnd] of handed.matchAll(range)) {
    const ends = [first, cellEnd ?? columnEnd ?? first].map((letters) =>
      columnNumber(letters.toUpperCase()),
    );
    for (let at = Math.min(...ends); at <= Math.min(count, Math.max(...ends)); at += 1)
      found.add(at - 1);
  }
  return found;
}
