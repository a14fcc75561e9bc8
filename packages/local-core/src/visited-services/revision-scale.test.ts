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
