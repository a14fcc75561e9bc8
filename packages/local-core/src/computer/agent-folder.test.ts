/*
 * Checks which files of a shared agent folder go to which conversation, with real files in a
 * temporary folder.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { AgentFolder } from "./agent-folder.ts";

test("what is attached in one conversation, or made for it, is handed over in no other", async () => {
  const place = mkdtempSync(join(tmpdir(), "orvane-folder-"));
  // Both start from the same empty folder, so anything found later counts as new to each, unless
  // it was attached through either of them.
  const [one, other] = [new AgentFolder(place), new AgentFolder(place)];
  const picture = { key: "1", name: "a.png", mimeType: "image/png" };
  await one.attach(picture, (path) => writeFile(path, "x"));
  await writeFile(join(place, "b.png"), "x");
  expect(other.made().files.map(({ name }) => name)).toEqual(["b.png"]);
  // It was made for the other one, and is handed over there. A person would rather have it twice.
  expect(one.made(true).files).toEqual([]);
  expect(one.made().files).toHaveLength(1);
  await writeFile(join(place, "b.png"), "xy");
  // The new size and a time of one second after the epoch set the file apart from its earlier
  // state, however fast the test runs.
  await utimes(join(place, "b.png"), 1, 1);
  expect(one.made(true).files).toHaveLength(1);
  rmSync(place, { recursive: true });
});

test("a group gets the files that its answer names, and hears that there are others", async () => {
  const place = mkdtempSync(join(tmpdir(), "orvane-folder-"));
  const folder = new AgentFolder(place);
  for (const name of ["pay.csv", "plan.pdf"]) await writeFile(join(place, name), "x");
  // The answer contains "plan.pdf" but not "pay.csv", so the second is held back and only reported
  // as left.
  const { files, isSomeLeft } = folder.made(true, "Here is plan.pdf.");
  expect(files.map(({ name }) => name)).toEqual(["plan.pdf"]);
  expect(isSomeLeft).toBe(true);
  rmSync(place, { recursive: true });
});
