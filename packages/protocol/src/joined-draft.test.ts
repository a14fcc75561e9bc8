/*
 * Plays two windows that change the same draft and checks that joining keeps the work of both.
 * Each case has the draft both knew, the news from one window and what the other has written; the
 * edit from the known draft to the written one is replayed on the news. Text, mentions and quotes
 * are covered, at small sizes and at very large ones.
 */
import { expect, test } from "vitest";
import { emptyDraft, joinedDraft } from "./joined-draft.ts";

// Sending counts as deleting the known words only: of "Hi Hello you there, Ben" the pieces "Hello
// " and "there" go, and "Hi ", "you " and ", Ben" stay. In the last row the news equals the common
// text, so the written text is taken as it is.
test.each([
  [
    "both went on behind the same words",
    "When ",
    "When do we ",
    "When leave?",
    "When do we leave?",
  ],
  ["one wrote before them", "Ben", "Dear Ben", "Ben, hello", "Dear Ben, hello"],
  ["one replaced the word behind the other's", "to にほ", "to see にほ", "to 日本", "to see 日本"],
  ["one deleted what the other went on from", "Hello", "", "Hello there", " there"],
  ["one sent it, and the other had begun anew", "Hello", "", "Never mind", "Never mind"],
  [
    "one sent the words in which the other wrote",
    "Hello there",
    "Hi Hello you there, Ben",
    "",
    "Hi you , Ben",
  ],
  [
    "one replaced a passage in which the other wrote",
    "to the old tree",
    "to the very old tree",
    "to a tree",
    "to very a tree",
  ],
  ["one deleted the sign that the other changed", "Hi 😀", "Hi ", "Hi 😁", "Hi 😁"],
  ["only one has written", "meet on Monday", "meet on Monday", "never mind", "never mind"],
])("two texts are one where %s", (_case, common, news, written, joined) => {
  // The table begins with the common text, but joinedDraft takes the news first.
  const [before, there, here] = [common, news, written].map((text) => ({ ...emptyDraft, text }));
  expect(joinedDraft(there!, before!, here!).text).toBe(joined);
});

test("a name that becomes a mention is one also behind another window's words", () => {
  const draft = (text: string) => ({ ...emptyDraft, text });
  const mention = { type: "mention", kind: "agent", id: "a1", name: "Wren", length: 5 } as const;
  // The blank goes in at 8, just where the mention ends (3 + 5), so the mention belongs to the
  // edit and is carried over; "Oh, " moves its offset from 3 to 7.
  const written = { ...draft("Hi @Wren "), entities: [{ ...mention, offset: 3 }] };
  expect(joinedDraft(draft("Oh, Hi @Wren"), draft("Hi @Wren"), written)).toEqual({
    ...draft("Oh, Hi @Wren "),
    entities: [{ ...mention, offset: 7 }],
  });
});

test("the longest drafts are joined at once, and keep the names that nobody took out", () => {
  const name = "@Wren ";
  const mention = { type: "mention", kind: "agent", id: "a1", name: "Wren", length: 5 } as const;
  const words = Array.from({ length: 10_000 }, (_, index) => `w${index} ${name}`);
  const draft = (text: string) => ({
    ...emptyDraft,
    text,
    entities: Array.from(text.matchAll(/@Wren/g), ({ index }) => ({ ...mention, offset: index })),
  });
  const quotes = Array.from({ length: 10_000 }, (_, id) => ({ id }));
  const quoting = (...items: readonly object[]) => JSON.stringify({ v: 1, items });
  const [common, news] = [draft(words.join("")), draft(`${words.join("and ")}and ${name}`)];
  const joined = joinedDraft(
    { ...news, quote: quoting(...quotes, { id: "new" }) },
    { ...common, quote: quoting(...quotes) },
    { ...draft(name), quote: quoting() },
  );
  expect(joined.text.match(/w\d/g)).toBeNull();
  // The expected mentions are read off the joined text, so each name left in it needs an entity at
  // its shifted offset.
  expect(joined.entities).toEqual(draft(joined.text).entities);
  expect(joined.quote).toBe(quoting({ id: "new" }));
}, 30_000);

test("what two windows quote and take out holds for both", () => {
  const quoting = (...ids: readonly string[]) => ({
    ...emptyDraft,
    quote:
      ids.length > 0 ? JSON.stringify({ v: 1, items: ids.map((id) => ({ id, text: id })) }) : null,
  });
  // The order is news, common, written, as in joinedDraft.
  const join = (...drafts: readonly (readonly string[])[]) => {
    const [news, common, written] = drafts.map((ids) => quoting(...ids));
    return joinedDraft(news!, common!, written!);
  };
  // "a" was taken out by the writer, "b" is kept by both, "c" is new in the news, and "d" is new
  // in the written draft and goes last.
  expect(join(["a", "b", "c"], ["a", "b"], ["b", "d"])).toEqual(quoting("b", "c", "d"));
  // Each window took out the other's remaining quote, so none is left and the quote is null, not
  // an empty list.
  expect(join(["a"], ["a", "b"], ["b"])).toEqual(quoting());
});
