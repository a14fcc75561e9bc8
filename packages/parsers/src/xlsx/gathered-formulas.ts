// The formulas of a sheet that lack results, gathered row by row among its other cells.

import { type FormulaCell, totals } from "@orvane/core/formulas/calculation";
import type { CellPlace } from "@orvane/core/formulas/formula-tree";
import { storedValue } from "@orvane/core/formulas/stored-value";
import type { CellValue, RichText, SheetCell, SheetRow } from "@orvane/core/models/workbook";
import { cellKey, type KnownFormulas } from "./sheet-results.ts";

export const hasFormula = ({ formula, formulaGroup, arrayRange }: SheetCell): boolean =>
  formula !== undefined || formulaGroup !== undefined || arrayRange !== undefined;

/** Programs that compute nothing store this for a result. */
export const isNothing = (value: CellValue): boolean =>
  (value.type === "number" && value.number === 0) || (value.type === "text" && value.text === "");

export function lacksResult(cell: SheetCell, wantsResults: boolean): boolean {
  const { value } = cell;
  return hasFormula(cell) && (value.type === "empty" || (wantsResults && isNothing(value)));
}

export const hasResult = (cell: SheetCell): boolean => hasFormula(cell) && !lacksResult(cell, true);

/** What these come to hangs on the day, the country or the program. */
const uncertain =
  /\b(?:TODAY|NOW|RAND\w*|TEXT|FIXED|DOLLAR|(?:DATE|TIME|NUMBER)?VALUE|CELL|INFO|MODE[\w.]*|LOOKUP|ADDRESS)\s*\(/i;

interface KnownOfSheet {
  readonly wantsResults: boolean;
  readonly hasOldResults: boolean | undefined;
  readonly texts: readonly RichText[];
}

export class GatheredFormulas implements KnownFormulas {
  readonly cells: FormulaCell[][] = [];
  readonly origins = new Map<string, CellPlace>();
  readonly arrays = new Map<string, CellPlace>();
  readonly hiddenRows = new Set<number>();
  readonly subtotals = new Set<string>();
  /** The first cells of arrays that may take free ones beside them. */
  readonly growing: CellPlace[] = [];
  /** Computed again, some have another result. */
  haveChance = false;
  /** By their groups, and by the places of arrays. */
  readonly #firsts = new Map<number | string, SheetCell>();
  readonly #known: KnownOfSheet;

  constructor(known: KnownOfSheet) {
    this.#known = known;
  }

  add(row: SheetRow): void {
    const { wantsResults, hasOldResults, texts } = this.#known;
    if (row.hidden) this.hiddenRows.add(row.index);
    const own: FormulaCell[] = [];
    for (const cell of row.cells) {
      const { formulaGroup, arrayRange } = cell;
      const group = arrayRange ? `${arrayRange.startRow} ${arrayRange.startCol}` : formulaGroup;
      if (group !== undefined && cell.formula !== undefined) this.#firsts.set(group, cell);
      const first = group === undefined ? cell : this.#firsts.get(group);
      // An array is computed as a whole.
      const asked = arrayRange ? first : cell;
      const isMissing = asked !== undefined && lacksResult(asked, wantsResults);
      const formula = first?.formula;
      const isOld =
        hasOldResults && !arrayRange && formula !== undefined && !uncertain.test(formula);
      if (formula !== undefined && totals(formula))
        this.subtotals.add(cellKey({ row: cell.row, column: cell.col }));
      if (!first || formula === undefined || !(isMissing || isOld)) {
        own[cell.col - 1] = storedValue(cell.value, texts);
        continue;
      }
      if (/\bRAND/i.test(formula)) this.haveChance = true;
      const stored = isMissing ? undefined : storedValue(cell.value, texts);
      own[cell.col - 1] = { formula, ...(stored !== undefined && { stored }) };
      const place = cellKey({ row: cell.row, column: cell.col });
      const beginning = { row: first.row, column: first.col };
      if (cell.growsWithResult) this.growing.push(beginning);
      if (arrayRange) this.arrays.set(place, beginning);
      else if (first !== cell) this.origins.set(place, beginning);
    }
    this.cells[row.index - 1] = own;
  }
}
