// What rules test of a cell: a comparison, a formula, or what newer programs know by the
// number of a template.

import type { CellTest } from "@orvane/core/models/workbook";
import type { RecordReader } from "./xls-records.ts";

const operators = `- between notBetween equal notEqual greaterThan lessThan greaterThanOrEqual
lessThanOrEqual`.split(/\s+/);

/** Nothing where a formula can't be computed. */
export function comparison(
  operatorNumber: number,
  formulas: readonly (string | undefined)[],
): CellTest | undefined {
  const operator = operators[operatorNumber];
  const operands = formulas.filter((formula) => formula !== undefined);
  const isKnown = operands.length > 0 && operands.length === formulas.length;
  return operator && isKnown ? { kind: "compare", operator, operands } : undefined;
}

export const PARAMETER_BYTES = 16;

/** Tests that look at all cells of a rule; others say the same with their formula. */
export function templateTest(template: number, parameters: RecordReader): CellTest | undefined {
  switch (template) {
    case 0x05: {
      const flags = parameters.u8();
      const [bottom, percent] = [(flags & 0x1) === 0, (flags & 0x2) !== 0];
      return { kind: "top", rank: parameters.u16(), percent, bottom };
    }
    case 0x07:
    case 0x1b:
      return { kind: "duplicates", unique: template === 0x07 };
    case 0x19:
    case 0x1a:
    case 0x1d:
    case 0x1e: {
      const deviations = parameters.u16();
      const [above, equal] = [(template & 0x1) !== 0, template > 0x1b];
      return { kind: "average", above, equal, ...(deviations > 0 && { deviations }) };
    }
    default:
      return undefined;
  }
}
