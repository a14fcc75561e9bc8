/*
 * Tries `readPlainFile` on a file whose size the system gives as zero though it has content, and
 * `writeWhole` on a named pipe.
 */
import { execFileSync } from "node:child_process";
import { lstatSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readPlainFile, writeWhole } from "./folder.ts";

test("a file that tells no size is read no further than it may be", async () => {
  await expect(readPlainFile("/proc/self/status")).resolves.toHaveProperty("length");
  // Up to 101 bytes are read here, and that one byte more than allowed brings the refusal.
  await expect(readPlainFile("/proc/self/status", 100)).rejects.toThrow("too large");
});

test("no file takes the place of a pipe", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-folder-"));
  const pipe = join(folder, "pipe");
  execFileSync("mkfifo", [pipe]);
  await expect(writeWhole(pipe, "Milk")).rejects.toThrow("no plain file");
  expect(lstatSync(pipe).isFIFO()).toBe(true);
  // Nor is an unfinished `.tmp` left beside it.
  expect(readdirSync(folder)).toEqual(["pipe"]);
  rmSync(folder, { recursive: true });
});
