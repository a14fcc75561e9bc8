import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { filesIn, newFiles } from "./new-files.ts";

const numbered = (count: number, ending: string) =>
  Array.from({ length: count }, (_, index) => `${index + 1}.${ending}`);

test.each([
  ["a chart for each month, and what drew them", [...numbered(12, "png"), "draw.py"], 12],
  ["a few files of any kind", ["draw.py", "notes.txt"], 2],
  ["a project", [...numbered(11, "ts"), "index.html"], 0],
])("of %s, people get what they asked for", (_what, names, count) => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-made-"));
  const before = filesIn(folder);
  for (const name of names) writeFileSync(join(folder, name), "x");
  expect(newFiles(folder, before).map(({ name }) => name)).toEqual(names.slice(0, count));
  rmSync(folder, { recursive: true });
});
