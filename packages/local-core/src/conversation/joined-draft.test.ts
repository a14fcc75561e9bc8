import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { expect, test } from "vitest";
import { joinedDraft } from "./joined-draft.ts";

const draft = (text: string): StoredDraft => {
  const offset = text.indexOf("@");
  const ben = { type: "mention", kind: "member", id: "b", name: "Ben", offset, length: 4 } as const;
  return { text, entities: offset < 0 ? [] : [ben], quote: null, reply_to: null };
};

test.each([
  ["", [], "Dear", "Dear"],
  ["Dear", ["Dear"], "Dear Ben", "Dear Ben"],
  ["Dear", ["Dear"], "", ""],
  ["From home", [""], "On a train", "On a train\nFrom home"],
  ["From home", ["On a train"], "", "From home"],
  ["On\nFrom home", ["On", ""], "On a train", "On a train\nFrom home"],
  ["On a train\nFrom", ["From", ""], "From @Ben", "On a train\nFrom @Ben"],
  ["On a train\nFrom @Ben", ["On a train"], "", "From @Ben"],
  ["From @Ben", [""], "O", "O\nFrom @Ben"],
  ["A\nB\nC", ["B"], "", "A\nC"],
  ["Of it", ["O"], "On", "On\nOf it"],
  ["On a train\nFrom", ["On\nFrom", "From"], "On\nFrom @Ben", "On a train\nFrom @Ben"],
  ["From home", ["On a train"], "On a train\nLate", "On a train\nLate\nFrom home"],
])("%j, of which %j was seen, and %j are %j", (there, known, ours, joined) => {
  const result = joinedDraft(draft(there), known, draft(ours));
  expect(result).toEqual(draft(joined));
});
