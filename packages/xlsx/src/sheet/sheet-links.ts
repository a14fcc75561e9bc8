// Where the cells of a sheet lead: to an address, or to a place in the workbook. A cell has a
// link of its own, or a formula that comes to one.

import { type FormulaRange, FormulaTrouble, readFormula } from "@orvane/core/formulas/formula-tree";
import { isSameSheet } from "@orvane/core/formulas/sheet-names";
import { covers } from "@orvane/core/models/cell-ranges";
import type { DrawingLink } from "@orvane/core/models/slide";
import type { CellLink, SheetCell, SheetRef } from "@orvane/core/models/workbook";
import { canOpenExternally } from "@orvane/core/viewer/external-link";
import { isWebOrMail } from "@orvane/core/web-or-mail";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { hasTab } from "../workbook/xlsx-workbook.ts";
import type { CellBook } from "./cell-book.ts";
import { cellsOfRow, type OpenSheet } from "./open-sheet.ts";
import { placeKey } from "./row-cells.ts";

export interface LinkedPlace {
  readonly kind: "place";
  readonly tip: string;
  /** Sheets count from 0. */
  readonly sheet: number;
  readonly from: CellAddress;
  readonly to: CellAddress;
}
export type FoundLink =
  | LinkedPlace
  | { readonly kind: "address"; readonly tip: string; readonly url: string }
  /** Nobody should be led there, but people may read where it is. */
  | { readonly kind: "closed"; readonly tip: string };

/** Whoever points at a link is told of it, even while rules take all the time that they may. */
const FOLLOWING_MS = 50;

/** More than merged cells usually have. Only few links reach over as many. */
const MANY_CELLS = 32;
const MOST_LARGE_LINKS = 1000;

export class SheetLinks {
  readonly #sheet: OpenSheet;
  /** By the cell, since each one that is copied is asked for. */
  readonly #links = new Map<number, CellLink>();
  readonly #largeLinks: CellLink[] = [];
  readonly #cells: CellBook;
  readonly #sheets: readonly SheetRef[];
  /** The cells whose formulas others repeat. */
  #firsts: ReadonlyMap<number, SheetCell> | undefined;

  constructor(sheet: OpenSheet, cells: CellBook, sheets: readonly SheetRef[]) {
    this.#sheet = sheet;
    this.#cells = cells;
    this.#sheets = sheets;
    for (const link of sheet.worksheet.links ?? []) this.#add(link);
  }

  /** Nothing for links that lead nowhere. */
  at(place: CellAddress): FoundLink | undefined {
    this.#sheet.formulas.grantTime(FOLLOWING_MS);
    const cell = cellsOfRow(this.#sheet, place.row).get(place.col);
    const link = this.#ownAt(place) ?? this.#computed(cell);
    return link && this.find(link);
  }

  /** The address on the web, or for mail, that goes with a cell to another program. */
  sharedAddress(cell: SheetCell): string | undefined {
    const { target } = this.#ownAt(cell) ?? this.#computed(cell) ?? {};
    const url = target?.kind === "external" ? target.url.trim() : "";
    return isWebOrMail(url) ? url : undefined;
  }

  #add(link: CellLink): void {
    const { startRow, endRow, startCol, endCol } = link.range;
    if ((endRow - startRow + 1) * (endCol - startCol + 1) > MANY_CELLS) {
      if (this.#largeLinks.length < MOST_LARGE_LINKS) this.#largeLinks.push(link);
      return;
    }
    for (let row = startRow; row <= endRow; row++) {
      for (let col = startCol; col <= endCol; col++) this.#links.set(placeKey(row, col), link);
    }
  }

  #ownAt({ row, col }: CellAddress): CellLink | undefined {
    return (
      this.#links.get(placeKey(row, col)) ??
      this.#largeLinks.findLast(({ range }) => covers(range, row, col))
    );
  }

  find({ target, tip }: Omit<CellLink, "range">): FoundLink | undefined {
    if (target.kind === "internal") return this.#placeOf(target.ref, tip);
    const url = target.url.trim();
    return canOpenExternally(url)
      ? { kind: "address", url, tip: tip === undefined ? url : `${url}\n${tip}` }
      : { kind: "closed", tip: url };
  }

  #computed(cell: SheetCell | undefined): Omit<CellLink, "range"> | undefined {
    const first = cell?.formula === undefined ? this.#firstOf(cell?.formulaGroup) : cell;
    // The cell shows the function's second value. The first is where it leads.
    const formula = first?.formula?.replace(/\bHYPERLINK\(/gi, "IF(TRUE,");
    if (!cell || !first || !formula || formula === first.formula) return undefined;
    const origin = { row: first.row, column: first.col };
    const open = this.#sheet.formulas.open(formula, origin);
    const address = open({ row: cell.row, column: cell.col });
    return typeof address === "string" ? { target: targetOf(address) } : undefined;
  }

  #firstOf(group: number | undefined): SheetCell | undefined {
    if (group === undefined) return undefined;
    this.#firsts ??= new Map(
      this.#sheet.worksheet.rows.flatMap(({ cells }) =>
        cells.flatMap((cell) =>
          cell.formula && cell.formulaGroup !== undefined ? [[cell.formulaGroup, cell]] : [],
        ),
      ),
    );
    return this.#firsts.get(group);
  }

  #placeOf(ref: string, tip = ref): LinkedPlace | undefined {
    const range = this.#rangeOf(ref);
    if (!range) return undefined;
    const { from, to, sheet: name = this.#sheet.worksheet.name } = range;
    const sheet = this.#sheets.findIndex((one) => hasTab(one) && isSameSheet(one.name, name));
    if (sheet < 0) return undefined;
    const corner = ({ row, column }: typeof from) => ({ row, col: column });
    return { kind: "place", tip, sheet, from: corner(from), to: corner(to) };
  }

  /** Links may leave out the quotes around the names of sheets. */
  #rangeOf(ref: string, mayBeNamed = true): FormulaRange | undefined {
    const end = ref.lastIndexOf("!");
    const sheet = ref.slice(0, Math.max(0, end)).replace(/^=?'?(.*?)'?$/s, "$1");
    const found = understood(ref.slice(end + 1));
    if (found?.kind === "range") {
      return end < 0 ? found : { ...found, sheet: sheet.replaceAll("''", "'") };
    }
    if (found?.kind !== "name" || !mayBeNamed) return undefined;
    const formula = this.#cells.names.find(found.name, sheet || this.#sheet.worksheet.name);
    return formula === undefined ? undefined : this.#rangeOf(formula, false);
  }
}

function understood(formula: string) {
  try {
    return readFormula(formula, { isInWorkbook: true });
  } catch (trouble) {
    if (trouble instanceof FormulaTrouble) return undefined;
    throw trouble;
  }
}

/** People write the address without its protocol. */
function targetOf(address: string): DrawingLink {
  if (address.startsWith("#")) return { kind: "internal", ref: address.slice(1) };
  return { kind: "external", url: address.replace(/^(?=www\.)/i, "https://") };
}
