import { MOST_CALL_BYTES } from "@orvane/protocol/core-messages";
import { expect, test } from "vitest";
import { joinedDraft } from "../conversation/joined-draft.ts";
import { texts } from "../input.ts";
import { draftToSend } from "./kept-drafts.ts";

test.each([10, 100_000, 450_000])(
  "a draft of %i letters leaves room for what it replaces",
  (length) => {
    const text = "好".repeat(length);
    const known = ["a", "b", "c"].map((letter) => text + letter);
    const sent = draftToSend({ args: { text, known }, known: [known[2] ?? ""] });
    expect(Buffer.byteLength(JSON.stringify([JSON.stringify(sent)]))).toBeLessThan(MOST_CALL_BYTES);
    const draft = (words: string) => ({ text: words, entities: [], quote: null, reply_to: null });
    for (const there of known)
      expect(joinedDraft(draft(there), texts(sent, "known"), draft(text)).text).toBe(text);
  },
);
