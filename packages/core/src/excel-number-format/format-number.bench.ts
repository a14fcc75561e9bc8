/*
 * Times formatNumberText against numfmt on the same array of a million numbers, for a plain, a
 * grouped and a date code.
 */
import * as numfmt from "numfmt";
import { bench, describe } from "vitest";
import { formatNumberText } from "./format-number.ts";

/**
 * The formula gives the same numbers in each run, from 0 to below 60,000.
 */
const values = Array.from({ length: 1_000_000 }, (_, at) => (at * 7919.13) % 60_000);

for (const code of ["General", "#,##0.00", "yyyy-mm-dd hh:mm"]) {
  describe(`a million values as ${code}`, () => {
    bench(
      "ours",
      () => {
        for (const value of values) formatNumberText(value, code, false, "en-US");
      },
      { iterations: 3, warmupIterations: 1, time: 0 },
    );
    bench(
      "numfmt",
      () => {
        for (const value of values) numfmt.format(code, value);
      },
      { iterations: 3, warmupIterations: 1, time: 0 },
    );
  });
}
