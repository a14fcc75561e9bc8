/*
 * Checks how one text reads under each decimal sign, and that hopeless input fails fast.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../../scripts/processor-time.ts";
import { writtenNumber } from "./written-number.ts";

// "1.234" fits both readings, so the sign decides: a fraction in English, thousands in Spanish.
// "0,05" can't be grouped, so both agree.
test.each([
  ["1.234,5", "1234.5", "1234.5"],
  ["1,234.5", "1234.5", "1234.5"],
  ["1.234", "1.234", "1234"],
  ["1,234", "1234", "1.234"],
  ["1.234.567", "1234567", "1234567"],
  ["12,34,567", "1234567", "1234567"],
  ["0,05", "0.05", "0.05"],
  ["0.125", "0.125", "0.125"],
  ["-,5", "-0.5", "-0.5"],
  ["1234.567", "1234.567", "1234.567"],
  [" +1 234,50 ", "1234.50", "1234.50"],
  ["１２．５", "12.5", "12.5"],
  ["−3,", "-3", "-3"],
  ["1e+21", "1e+21", "1e+21"],
  ["1,2,3", undefined, undefined],
  ["1.234,567.8", undefined, undefined],
  ["1-2", undefined, undefined],
  ["12 kg", undefined, undefined],
  ["-", undefined, undefined],
  ["", undefined, undefined],
])("%j is %s in English and %s in Spanish", (text, english, spanish) => {
  expect([writtenNumber(text, "."), writtenNumber(text, ",")]).toEqual([english, spanish]);
});

test("A long text that is no number is seen to be none at once", () => {
  const workedMs = watchProcessor();
  // The final `x` spoils the match only at the very end, where a careless pattern would retry
  // every split. All five texts share the limit.
  for (const piece of ["1", "1.234,", "1 ", ".", "123."])
    writtenNumber(`${piece.repeat(150_000)}x`, ".");
  expect(workedMs()).toBeLessThan(3000);
});
