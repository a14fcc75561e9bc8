import { expect, test } from "vitest";
import { RevisionScale } from "./revision-scale.ts";

test("an answer from before an event stays older than it, whatever is told late", () => {
  const scale = new RevisionScale();
  scale.restart(100);
  scale.note(8, 101);
  // A new message is told at once, and the change of a list before it only now.
  scale.note(10, 102);
  scale.note(9, 103);
  expect([8, 9, 10].map((theirs) => scale.ours(theirs))).toEqual([101, 101, 103]);
});

test("after a revision that is none, answers are as new as what was told before them", () => {
  const scale = new RevisionScale();
  scale.restart(100);
  scale.note(9e15, 101);
  scale.note(8, 102);
  const { told } = scale;
  scale.note(9, 103);
  expect(scale.ours(9, told)).toBe(102);
});
