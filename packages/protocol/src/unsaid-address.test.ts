/*
 * Checks which host unsaidAddress reports for a link's words and target, and that it stays quick
 * on very long words. Undefined means that the words name no place, or one that the target belongs
 * to.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../scripts/processor-time.ts";
import { unsaidAddress } from "./unsaid-address.ts";

// A target may lie below the named host, but only at a dot: ".docs.bank.example" ends with
// ".bank.example", and ".evilbank.example" doesn't.
test.each([
  ["Log in at bank.example now", "https://evil.example", "evil.example"],
  ["Log in: (https://bank.example/x).", "https://evil.example", "evil.example"],
  ["Ask a.example or help@bank.example", "https://a.example", "a.example"],
  ["\u8bf7\u767b\u5f55bank.example", "https://evil.example", "evil.example"],
  ["\u8bf7\u767b\u5f55bank.example", "https://bank.example", undefined],
  ["bank.rs", "https://evil.example/bank.rs", "evil.example"],
  ["\u8bf7\u767b\u5f55bank.example\u7684\u7f51\u7ad9", "https://bank.example", undefined],
  ["https://bank.example\uc5d0\uc11c", "https://bank.example", undefined],
  ["bank.example", "https://evilbank.example", "evilbank.example"],
  ["bank.example", "https://docs.bank.example", undefined],
  ["The tests in main.ts, e.g. v1.2 of Node.js", "https://a.example", undefined],
  ["see README.md, src/main.rs, setup.py and run.ps1", "https://a.example", undefined],
  ["pandas.DataFrame, os.path, react@18.2.0, ASP.NET", "https://a.example", undefined],
  ["Dr.Smith and J.K.Rowling in St.Gallen at 10.30 a.m.", "https://a.example", undefined],
  ["1.\u5b89\u88c5\u6307\u5357", "https://a.example", undefined],
  ["https://a.example/b,c.example?to=https://d.example", "https://a.example", undefined],
])("%j over %s leads to a place that it doesn't say: %s", (words, href, place) => {
  expect(unsaidAddress(words, href)).toBe(place);
});

// The first four inputs are single words of 100,000 characters or more, of which placeAtStart
// reads at most 320 per part. The last one is some 50,000 tiny words instead.
test("addresses as long as a line are looked through in moments", () => {
  const long = "a".repeat(100_000);
  const workedMs = watchProcessor();
  for (const words of [
    `https://${long}\u4e00`,
    `${long}@${long}`,
    "a.".repeat(50_000),
    `"${long}`,
    ", ".repeat(50_000),
  ])
    for (let count = 0; count < 50; count += 1) unsaidAddress(words, "https://a.example");
  expect(workedMs()).toBeLessThan(3000);
});
