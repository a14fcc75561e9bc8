import { MOST_CALL_BYTES } from "@orvane/protocol/core-messages";
import { expect, test } from "vitest";
import { draftToSend } from "./kept-drafts.ts";

test.each([
  [10, 3],
  [100_000, 3],
  [250_000, 1],
  [450_000, 0],
])("a draft of %i letters is sent with %i texts that it may replace", (length, count) => {
  const known = ["a", "b", "c"].map((letter) => "好".repeat(length) + letter);
  const sent = draftToSend({ args: { text: "好".repeat(length), known }, known: [known[2] ?? ""] });
  expect(sent.known).toEqual(count > 0 ? known.slice(0, count) : undefined);
  expect(Buffer.byteLength(JSON.stringify([JSON.stringify(sent)]))).toBeLessThan(MOST_CALL_BYTES);
});
