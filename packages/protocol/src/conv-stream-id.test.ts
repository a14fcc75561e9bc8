/*
 * Checks that conversation texts survive parsing and rebuilding, that malformed ones give
 * undefined, and that a thread folds to its group.
 */
import { expect, test } from "vitest";
import { containingConversation, makeConvStreamId, parseConvStreamId } from "./conv-stream-id.ts";

test.each(["session:s1", "group:g1", "direct:d1", "thread:g1:m1"])(
  "%s survives the way there and back",
  (text) => {
    const ref = parseConvStreamId(text);
    expect(ref && makeConvStreamId(ref)).toBe(text);
  },
);

// A third part belongs to threads alone: "group:g1:m1" fails for having one, "thread:g1" for
// lacking it.
test.each(["", "group", "group:", "thread:g1", "group:g1:m1", "thread:g1:m1:x", "team:t1"])(
  "%j names no conversation",
  (text) => {
    expect(parseConvStreamId(text)).toBeUndefined();
  },
);

test("a thread folds to its group", () => {
  expect(containingConversation("thread:g1:m1")).toBe("group:g1");
  expect(containingConversation("session:s1")).toBe("session:s1");
});
