/*
 * Takes an answer through the whole round, from the context that names it to the full text put
 * together again.
 */
import { expect, test } from "vitest";
import { unlessKnown, withKnown, withKnownAnswer } from "./known-answers.ts";

/**
 * Five hundred names exceed the 2000 characters below which nothing is shortened.
 */
const answer = (rev: number, name: string) =>
  JSON.stringify({ ok: true, rev, data: { members: Array.from({ length: 500 }, () => name) } });
const context = JSON.stringify({ windowId: "main", traceId: "t" });

test.each([
  ["what the application has still is not sent again", "Ann", "Ann", 60],
  ["what has changed is sent whole", "Ann", "Ben", answer(9, "Ben").length],
  ["a first answer is sent whole", undefined, "Ann", answer(9, "Ann").length],
])("%s", (_name, had, has, most) => {
  // Revision 3 still matches 9, as the print leaves out the beginning.
  const known = had && answer(3, had);
  const sent = unlessKnown(withKnown(context, known), answer(9, has));
  expect(sent.length).toBeLessThanOrEqual(most);
  expect(withKnownAnswer(sent, known)).toBe(answer(9, has));
});
