import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { expect, test } from "vitest";
import { draftOfBoth, joinedDraft, knownToSend, withSeen } from "./joined-draft.ts";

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
  ["No", [""], "Not now", "Not now\nNo"],
  ["On a train\nFrom home", ["Late\nOn a train"], "On a train", "On a train\nFrom home"],
  ["On\nOn a train\nHome", ["On\nOn a train"], "On a train", "On a train\nHome"],
])("%j, of which %j was seen, and %j are %j", (there, known, ours, joined) => {
  const result = joinedDraft(draft(there), known, draft(ours));
  expect(result).toEqual(draft(joined));
});

test.each([
  ["Milk\nBread", "Milk", "Milk\nBread\nEggs", "Milk\nEggs"],
  ["Milk\nBread", "Milk\nBread\nEggs", "Bread", "Bread\nEggs"],
  ["Dear @Ben", "", "Dear @Ben", ""],
  ["Dear Ben", "", "Dear Ben\nLate", "Late"],
  ["Milk\nBread\nEggs", "Bread\nTea", "Milk\nRye\nEggs", "Rye\nTea"],
  ["Dear", "Dear Ben", "Dear Ann", "Dear Ann\nDear Ben"],
])("from %j, one made %j, the other %j: %j", (before, there, ours, joined) => {
  // What was told on a broken line may never have arrived.
  const seen = ["", before, "Never seen"].reduce((all, text) => withSeen(all, "a", text), {});
  const marks = withSeen(seen, "b", "Home").a ?? [];
  const result = draftOfBoth(
    draft(there),
    { known: ["On its way", before, ""], marks },
    draft(ours),
  );
  expect(result).toEqual(draft(joined));
});

test("a long draft is known by little, and none takes longer than its length asks for", () => {
  const long = "Dear Ben, ".repeat(20_000);
  const known = knownToSend(["Dear", long]);
  expect(JSON.stringify(known).length).toBeLessThan(100);
  expect(joinedDraft(draft(long), known, draft("Dear Ann")).text).toBe("Dear Ann");
  // Compared line by line from each place on, these would take hours.
  const lines = "\n".repeat(200_000);
  const there = { ...draft(`${lines}${lines}home`), entities: draft("@Ben").entities };
  const joined = joinedDraft(there, [`${lines}train`], draft("Late"));
  expect(joined.text).toBe(`Late\n${there.text}`);
  expect(joined.entities).toMatchObject([{ offset: 5 }]);
});
