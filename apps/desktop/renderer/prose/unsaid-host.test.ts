import { expect, test } from "vitest";
import { sayHost } from "./unsaid-host.ts";

test("addresses as long as a line are looked through in moments", () => {
  const address = `https://${"a".repeat(4000)}\u4e00`;
  const started = performance.now();
  for (let count = 0; count < 50; count += 1)
    sayHost({
      type: "element",
      tagName: "a",
      properties: { href: address },
      children: [{ type: "text", value: address }],
    });
  expect(performance.now() - started).toBeLessThan(3000);
});
