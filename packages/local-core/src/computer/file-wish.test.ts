import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trueChange } from "./file-wish.ts";

test("a change to a part of an older text is asked about as that part", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-wish-"));
  const path = join(folder, "menu.txt");
  writeFileSync(path, "Caf\u00e9 5", "latin1");
  const change = { path, before: "5", after: "6" };
  expect(await trueChange(change)).toEqual({ ...change, overwrites: false });
  rmSync(folder, { recursive: true });
});
