import { expect, test } from "vitest";
import { readPlainFile } from "./folder.ts";

test("a file that tells no size is read no further than it may be", async () => {
  await expect(readPlainFile("/proc/self/status")).resolves.toHaveProperty("length");
  await expect(readPlainFile("/proc/self/status", 100)).rejects.toThrow("too large");
});
