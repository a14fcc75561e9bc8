import { expect, test } from "vitest";
import { watchProcessor } from "../../../scripts/processor-time.ts";
import { unsaidAddress } from "./unsaid-address.ts";

test("addresses as long as a line are looked through in moments", () => {
  const long = "a".repeat(100_000);
  const workedMs = watchProcessor();
  for (const words of [`https://${long}\u4e00`, `${long}@${long}`, "a.".repeat(50_000), `"${long}`])
    for (let count = 0; count < 50; count += 1) unsaidAddress(words, "https://a.example");
  expect(workedMs()).toBeLessThan(3000);
});
