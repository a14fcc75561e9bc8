// What a workbook's formulas call by a name.

import type { NamedFormula } from "@orvane/core/models/workbook";
import { type FormulaSurroundings, formulaText } from "./formula-text.ts";
import { RecordReader, type XlsRecord } from "./xls-records.ts";
import type { TextEdition } from "./xls-text.ts";

export interface StoredName {
  readonly name: string;
  /** The program itself has made the name: it stands for filters and printed pages. */
  readonly isBuiltIn: boolean;
  /** The sheet that alone knows the name, counted from 1; 0 for a name that all know. */
  readonly sheet: number;
  readonly formula: Uint8Array;
}

const IS_BUILT_IN = 0x20;

export function readStoredName(record: XlsRecord, { isOlder, decode }: TextEdition): StoredName {
  const reader = new RecordReader(record);
  const isBuiltIn = (reader.u16() & IS_BUILT_IN) !== 0;
  reader.skip(1);
  const letters = reader.u8();
  const formulaBytes = reader.u16();
  reader.skip(2);
  const sheet = reader.u16();
  reader.skip(4);
  const name = isOlder
    ? decode(reader.bytes(letters))
    : reader.letters(letters, (reader.u8() & 1) !== 0);
  return { name, isBuiltIn, sheet, formula: reader.bytes(formulaBytes) };
}

export function namedFormulas(
  names: readonly StoredName[],
  surroundings: Omit<FormulaSurroundings, "origin">,
): NamedFormula[] {
  return names.flatMap(({ name, isBuiltIn, sheet, formula }) => {
    const text = isBuiltIn
      ? undefined
      : formulaText(formula, { ...surroundings, origin: { row: 1, column: 1 }, isNamed: true });
    return text === undefined
      ? []
      : [{ name, formula: text, ...(sheet > 0 && { sheet: sheet - 1 }) }];
  });
}
