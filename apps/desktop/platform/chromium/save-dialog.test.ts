import { expect, test } from "vitest";
import { PersonsAnswer } from "./save-dialog.ts";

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
