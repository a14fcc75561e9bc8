// An independent formatter judges ours over some 200 codes and ten values each.
// Where the two part on purpose, the reason stands beside the code.

import * as numfmt from "numfmt";
import { expect, test } from "vitest";
import { formatNumberText } from "./format-number.ts";

const numbers =
  "0 0.0 0.00 0.000 #,##0 #,##0.0 #,##0.00 000 00000.00 0% 0.0% 0.00% 0.00E+00 0.0E+0 0E+0 0.000E+00 ##0.0E+0".split(
    " ",
  );
const wrappings = [
  (code: string) => code,
  (code: string) => `${code};-${code}`,
  (code: string) => `${code};(${code})`,
  (code: string) => `"x "${code}" y"`,
  (code: string) => `[Red]${code};[Blue]-${code};"nil"`,
  (code: string) => `[>100]${code};[<=100]"low "${code}`,
  (code: string) => `\\$${code}_)`,
  (code: string) => `${code};${code}" less";"zero"`,
  (code: string) => `+${code};-${code};"±"0`,
];
const amounts = [0, 1, -1, 0.5, 12.3456, -1234.567, 0.0049, 999999.995, 45000.75, 1234567.891];

const dates =
  "yyyy-mm-dd|dd/mm/yy|d.m.yyyy|mmm d, yyyy|mmmm yyyy|dddd, d mmmm|h:mm|hh:mm:ss|h:mm AM/PM|hh:mm:ss.00|[h]:mm:ss|[mm]:ss|[ss]|mm:ss.0|yyyy-mm-dd hh:mm|m/d/yyyy h:mm|mmss.0|ddd|mmmmm|yy|d-mmm|h A/P".split(
    "|",
  );
// Days from March 1900 on, at whole seconds: before, the judge has a day 0, and it
// rounds seconds where ours cuts them off.
const moments = [61, 366, 1000.5, 32516, 36526.25, 44196, 45000.75, 45291, 73050.125, 2958465];

const fractions = ["# ?/?", "# ??/??", "?/?", "0 ?/8", "# ?/4"];

/** A zero has no digits with which the judge could fill the engineering places. */
const partsOnPurpose = (code: string, value: number) => value === 0 && code.includes("##0.0E+0");

function disagreements(
  codes: readonly string[],
  values: readonly number[],
  read = (text: string) => text,
) {
  const found: string[] = [];
  for (const code of codes) {
    for (const value of values) {
      const ours = formatNumberText(value, code, false, "en-US");
      const theirs = String(numfmt.format(code, value));
      if (partsOnPurpose(code, value)) continue;
      if (read(ours) !== read(theirs)) found.push(`${code} of ${value}: ${ours} | ${theirs}`);
    }
  }
  return found;
}

test("numbers, dates and fractions read the same to both", () => {
  const codes = wrappings.flatMap((wrap) => numbers.map(wrap));
  expect(disagreements(codes, amounts)).toEqual([]);
  expect(disagreements(dates, moments)).toEqual([]);
  // The judge pads fractions to the width of their places, and keeps a leading 0.
  const unpadded = (text: string) =>
    text
      .replace(/\s+/g, " ")
      .replace(/^0 (?=\d+\/)/, "")
      .trim();
  expect(disagreements(fractions, amounts, unpadded)).toEqual([]);
});
