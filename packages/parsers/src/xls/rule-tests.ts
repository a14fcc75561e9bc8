// What rules test of a cell. Formulas are not calculated: a rule that has one can say which
// test it stands for.

import type { CellTest } from "@orvane/core/models/workbook";
import { firstText, readConstant } from "./xls-formulas.ts";
import type { RecordReader } from "./xls-records.ts";
import type { TextEdition } from "./xls-text.ts";

const operators = `- between notBetween equal notEqual greaterThan lessThan greaterThanOrEqual
lessThanOrEqual`.split(/\s+/);

/** Nothing where an operand would have to be calculated. */
export function comparison(
  operatorNumber: number,
  formulas: readonly Uint8Array[],
  edition: TextEdition,
): CellTest | undefined {
  const operator = operators[operatorNumber];
  const operands = formulas
    .map((formula) => readConstant(formula, edition))
    .filter((operand) => operand !== undefined);
  const isKnown = operands.length > 0 && operands.length === formulas.length;
  return operator && isKnown ? { kind: "compare", operator, operands } : undefined;
}

export const PARAMETER_BYTES = 16;

/** What an older rule tests for newer programs, behind the number of that rule. */
export function readStandIn(
  reader: RecordReader,
  formula: Uint8Array,
  edition: TextEdition,
): CellTest | undefined {
  reader.skip(1);
  const template = reader.u8();
  reader.skip(3);
  const hasLook = reader.u8() !== 0;
  if (hasLook) reader.skip(reader.u32() || 2);
  return reader.u8() === PARAMETER_BYTES
    ? templateTest(template, reader, formula, edition)
    : undefined;
}

const texts = ["containsText", "notContainsText", "beginsWith", "endsWith"];

/** What a rule with a formula stands for, by the number of its template. */
export function templateTest(
  template: number,
  parameters: RecordReader,
  formula: Uint8Array | undefined,
  edition: TextEdition,
): CellTest | undefined {
  switch (template) {
    case 0x05: {
      const flags = parameters.u8();
      const [bottom, percent] = [(flags & 0x1) === 0, (flags & 0x2) !== 0];
      return { kind: "top", rank: parameters.u16(), percent, bottom };
    }
    case 0x07:
    case 0x1b:
      return { kind: "duplicates", unique: template === 0x07 };
    case 0x08: {
      const operator = texts[parameters.u16()];
      const text = formula && firstText(formula, edition);
      return operator && text ? { kind: "text", operator, text } : undefined;
    }
    case 0x19:
    case 0x1a:
    case 0x1d:
    case 0x1e:
      return { kind: "average", above: (template & 0x1) !== 0, equal: template > 0x1b };
    default:
      return undefined;
  }
}
