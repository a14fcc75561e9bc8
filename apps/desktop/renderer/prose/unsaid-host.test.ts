/*
 * Holds sayHost to a bound on a host of 4000 letters without a dot, which its patterns would
 * search anew from each letter if it were not cut.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../../scripts/processor-time.ts";
import { sayHost } from "./unsaid-host.ts";

test("addresses as long as a line are looked through in moments", () => {
  const address = `https://${"a".repeat(4000)}\u4e00`;
  const workedMs = watchProcessor();
  for (let count = 0; count < 50; count += 1)
    sayHost({
      type: "element",
      tagName: "a",
      properties: { href: address },
      children: [{ type: "text", value: address }],
    });
  expect(workedMs()).toBeLessThan(3000);
});
