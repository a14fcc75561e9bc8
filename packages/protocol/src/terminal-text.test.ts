/*
 * Checks which terminal codes plainOutput strips, and that it stays quick on hostile input.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../scripts/processor-time.ts";
import { plainOutput } from "./terminal-text.ts";

// An unended title may not cross a line break, so only its two opening characters go and "0;oak"
// stays.
test.each([
  ["colours", "\x1b[1;31mNo\x1b[0m \x9b38:2::1:2:3moak", "No oak"],
  ["titles and links", "\x1b]0;At work\x07\x1b]8;;https://a.b\x1b\\here\x1b]8;;\x1b\\", "here"],
  ["what never ends", "\x1b]0;oak\nfern\x07 \x1b[1\n", "0;oak\nfern\x07 1\n"],
])("%s", (_name, written, read) => expect(plainOutput(written)).toBe(read));

test("a text that is made to be slow is read at once", () => {
  const workedMs = watchProcessor();
  plainOutput(`\x1b${";?".repeat(150_000)}`);
  expect(workedMs()).toBeLessThan(3000);
});
