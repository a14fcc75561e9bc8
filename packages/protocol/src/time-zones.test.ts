/*
 * Checks that isValidTimeZone holds on to no refused names, by comparing the used heap after
 * forced collections.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { isValidTimeZone } from "./time-zones.ts";

// Must come before the new context, which otherwise has no gc.
setFlagsFromString("--expose-gc");
const collectGarbage = runInNewContext("gc") as () => void;

test("zones that somebody makes up leave nothing in memory", () => {
  const heldBytes = () => {
    collectGarbage();
    return process.memoryUsage().heapUsed;
  };
  const before = heldBytes();
  for (let count = 0; count < 50; count += 1)
    expect(isValidTimeZone(String(count).padEnd(1_000_000, "x"))).toBe(false);
  // Held names would take about 50 MB.
  expect(heldBytes() - before).toBeLessThan(10_000_000);
});
