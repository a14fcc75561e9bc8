import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { PersonsAnswer } from "./save-dialog.ts";
import { removeFrom } from "./unfinished-download.ts";

// Times of the reports with all bytes, and of the end, as a browser gave them.
test.each([
  ["a cancelled dialog", [87, 89, 90], 981, true],
  ["one that a busy machine opened", [17, 18, 592], 1100, true],
  ["a place without room", [227, 227, 236, 2868], 2888, false],
  ["a place that fills up slowly", [227, 227, 236, 2868], 9000, false],
  ["a disk that was full before the question", [], 40, false],
])("%s is a no of the person: %4$s", (_name, reports, end, isNo) => {
  const answer = new PersonsAnswer();
  answer.reported(0, false);
  for (const time of reports) answer.reported(time, true);
  expect(answer.isNo(end)).toBe(isNo);
});

test("What is left of a file goes, and other downloads beside it stay", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-download-"));
  const others = ["Unconfirmed 2.crdownload", "Unconfirmed 3.crdownload", "oak.txt"];
  writeFileSync(join(folder, "Unconfirmed 1.crdownload"), "oak, el");
  for (const [at, text] of ["ash, el", "", "oak, el"].entries())
    writeFileSync(join(folder, others[at] ?? ""), text);
  expect(removeFrom(folder, Buffer.from("oak, elm"))).toBe(true);
  expect(readdirSync(folder).sort()).toEqual(others);
  rmSync(folder, { recursive: true });
});
