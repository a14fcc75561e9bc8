/*
 * Checks that drafts written at two computers are joined without losing words, first on fixed
 * examples, then in random runs and on very long texts. One helper turns texts into drafts, so
 * comparing whole drafts also shows whether a mention moved along with its words. The random runs
 * keep their own record of what was written and deleted, and hold the stored draft against it.
 * There, a computer's marks and `known` texts are updated together, since draftOfBoth looks for a
 * text found in both.
 */
import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { expect, test } from "vitest";
import { draftOfBoth, joinedDraft, knownToSend, type SeenTexts, withSeen } from "./joined-draft.ts";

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
  ["Dear Ben and Ann", "Dear Ben and Ann, hello", "Dear Ben", "Dear Ben, hello"],
  ["Dear Ann, we meet", "Dear Ann, soon we meet", "Dear @Ben, we", "Dear @Ben, soon we"],
  [
    "Dear Ben, we meet",
    "Dear Ben, hello we meet",
    "Dear Ben, hello! Soon we meet",
    "Dear Ben, hello! Soon we meet",
  ],
  ["Dear", "Dear old Ben", "Dear Ben", "Dear old Ben"],
  ["我们明天见", "我们明天在家见", "明天见", "明天在家见"],
  ["Milk\nTea", "Milk", "Milk\nTea and rye", "Milk\nand rye"],
])("from %j, one made %j, the other %j: %j", (before, there, ours, joined) => {
  // What was told on a broken line may never have arrived.
  const seen = ["", before, "Never seen"].reduce((all, text) => withSeen(all, "a", text), {});
  const marks = withSeen(seen, "b", "Home").a ?? [];
  // The latest mark, that of "Never seen", fits no text told here, and "On its way" has no mark.
  // So `before` is the latest text found on both sides, and both changes are worked out from it.
  const result = draftOfBoth(
    draft(there),
    { known: ["On its way", before, ""], marks },
    draft(ours),
  );
  expect(result).toEqual(draft(joined));
});

const wordsIn = (text: string) => text.split(/[ \n]+/).filter((word) => word !== "");

/** Each of two computers writes, deletes, saves and reads as chance has it. */
function writeAtTwo(seed: number) {
  let state = seed * 7919;
  // The same seed repeats the same run. Seed 1 starts from 7919, the next state is 382258060, and
  // chance(2) gives 1493195 % 2 = 1, so computer b moves first.
  const chance = (below: number) => {
    state = (state * 48271 + 11) % 2147483647;
    return (state >> 8) % below;
  };
  const [written, deleted] = [new Set<string>(), new Set<string>()];
  /** A line that both went on with in other words stands there twice. */
  let isDoubled = false;
  let there = draft("");
  let seen: SeenTexts = {};
  const computers = ["a", "b"].map((name) => ({ name, text: "", saved: "", known: [""] }));
  const share = (one: (typeof computers)[number], text: string) => {
    seen = withSeen(seen, one.name, text);
    Object.assign(one, { text, saved: text, known: [text, ...one.known].slice(0, 4) });
  };
  const save = (one: (typeof computers)[number]) => {
    if (one.text === one.saved) return;
    const marks = seen[one.name] ?? [];
    there = draftOfBoth(there, { known: one.known, marks }, draft(one.text));
    const words = wordsIn(there.text);
    isDoubled ||= new Set(words).size < words.length;
    // Its own text counts as seen, not the joined one, which it gets when it reads. If the joined
    // text were marked, words of the other computer would look deleted at the next save.
    share(one, one.text);
  };
  const read = (one: (typeof computers)[number]) => {
    if (one.text === one.saved) share(one, there.text);
  };
  const write = (one: (typeof computers)[number]) => {
    const words = one.text.split(/([ \n])/);
    const place = chance(words.length);
    const word = `word${written.size}`;
    if (chance(3) > 0) words.splice(place, 0, chance(3) > 0 ? " " : "\n", word, " ");
    else for (const gone of words.splice(place, 1 + chance(4))) deleted.add(gone);
    if (words.includes(word)) written.add(word);
    // A deleted separator would leave "word1word2", which counts as one unknown word, so a space
    // is put back.
    one.text = words.join("").replace(/(\d)(?=word)/g, "$1 ");
  };
  const steps = [write, write, save, read];
  for (let step = 0; step < 12; step += 1)
    for (const one of computers.slice(chance(2)).slice(0, 1)) steps[chance(4)]?.(one);
  // The first round saves whatever is still unsaved, and the second lets a read what b saved after
  // it.
  for (const one of [...computers, ...computers]) for (const step of [save, read]) step(one);
  return { left: wordsIn(there.text), written, deleted, isDoubled };
}

test("of what two computers write by turns, no word is lost, and none comes back", () => {
  for (let seed = 1; seed <= 1000; seed += 1) {
    const { left, written, deleted, isDoubled } = writeAtTwo(seed);
    const wanted = [...written].filter((word) => !deleted.has(word));
    expect({ seed, lost: wanted.filter((word) => !left.includes(word)) }).toEqual({
      seed,
      lost: [],
    });
    // Whoever deletes a word there may leave the other one.
    if (isDoubled) continue;
    expect({ seed, left: left.toSorted() }).toEqual({ seed, left: wanted.toSorted() });
  }
});

test("a long draft is known by little, and none takes longer than its length asks for", () => {
  const long = "Dear Ben, ".repeat(20_000);
  const known = knownToSend(["Dear", long]);
  expect(JSON.stringify(known).length).toBeLessThan(100);
  expect(joinedDraft(draft(long), known, draft("Dear Ann")).text).toBe("Dear Ann");
  // Compared line by line from each place on, these would take hours.
  const lines = "\n".repeat(200_000);
  const there = { ...draft(`${lines}${lines}home`), entities: draft("@Ben").entities };
  // About 200,000 places each fit 200,000 empty lines before "train" fails, so starting over at
  // each would take some 40 billion comparisons.
  const joined = joinedDraft(there, [`${lines}train`], draft("Late"));
  expect(joined.text).toBe(`Late\n${there.text}`);
  expect(joined.entities).toMatchObject([{ offset: 5 }]);
  const words = "Ben and ".repeat(60_000);
  const [ours, theirs] = [draft(`${words}Ann`), draft(`Dear ${words}`)];
  const marks = withSeen({}, "a", words).a ?? [];
  const both = draftOfBoth(theirs, { known: [words], marks }, ours);
  expect(both.text).toBe(`Dear ${words}Ann`);
});
