import type { NamedFormula, SheetRef } from "../models/workbook.ts";
import { isSameSheet } from "./sheet-names.ts";

export class NamedFormulas {
  readonly #sheets: readonly SheetRef[];
  /** By their names in capitals: formulas ask for many, and workbooks may have thousands. */
  readonly #formulas = new Map<string, NamedFormula[]>();

  constructor(names: readonly NamedFormula[], sheets: readonly SheetRef[]) {
    this.#sheets = sheets;
    for (const named of names) {
      const name = named.name.toUpperCase();
      const same = this.#formulas.get(name);
      if (same) same.push(named);
      else this.#formulas.set(name, [named]);
    }
  }

  /** Names of a single sheet count more there than those of all sheets. */
  find(wanted: string, sheetName: string): string | undefined {
    const same = this.#formulas.get(wanted) ?? [];
    const sheet = this.#sheets.findIndex(({ name }) => isSameSheet(name, sheetName));
    const found =
      same.find((one) => one.sheet === sheet) ?? same.find((one) => one.sheet === undefined);
    return found?.formula;
  }
}
