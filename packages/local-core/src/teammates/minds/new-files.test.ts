/*
 * Runs newFiles against real temporary folders: take a snapshot with filesIn, write or touch
 * files, then see which ones are handed over. The cases cover the choice by number and kind, the
 * comparison of states, and the size limit.
 */
import { mkdtempSync, rmSync, truncateSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { filesIn, newFiles, tooLargeText } from "./new-files.ts";

const numbered = (count: number, ending: string) =>
  Array.from({ length: count }, (_, index) => `${index + 1}.${ending}`);

// Thirteen files exceed the ten that go along whatever their kind, but 12 charts are more than
// half of 13, so they go without the script. Among the project's twelve, only index.html counts as
// a piece, so nothing goes.
test.each([
  ["a chart for each month, and what drew them", [...numbered(12, "png"), "draw.py"], 12],
  ["a few files of any kind", ["draw.py", "notes.txt"], 2],
  ["a project", [...numbered(11, "ts"), "index.html"], 0],
])("of %s, people get what they asked for", (_what, names, count) => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-made-"));
  const before = filesIn(folder);
  for (const name of names) writeFileSync(join(folder, name), "x");
  const { files } = newFiles(folder, before);
  expect(files.map(({ name }) => name)).toEqual(names.slice(0, count));
  rmSync(folder, { recursive: true });
});

test("people get an archive again once it holds something else", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-made-"));
  const names = ["pages.zip", "notes.txt"];
  for (const name of names) writeFileSync(join(folder, name), "x");
  const before = filesIn(folder);
  // Both get a new time, but a text file's state stays 0, so only the archive differs from the
  // snapshot.
  for (const name of names) utimesSync(join(folder, name), 1, 1);
  expect(newFiles(folder, before).files.map(({ name }) => name)).toEqual(["pages.zip"]);
  rmSync(folder, { recursive: true });
});

test("people are told of a film that no message takes", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-made-"));
  writeFileSync(join(folder, "my_film.mp4"), "x");
  // Stretches the file to 40 MiB, above the limit of 32, without writing that much.
  truncateSync(join(folder, "my_film.mp4"), 40 * 1024 * 1024);
  const { files, tooLarge } = newFiles(folder, new Map());
  expect(files).toEqual([]);
  expect(tooLargeText("en", tooLarge)).toContain("in my folder: my\\_film.mp4");
  rmSync(folder, { recursive: true });
});
