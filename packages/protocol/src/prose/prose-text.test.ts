/*
 * Checks how readProse parts a message into passages, which definitions it takes out of them and
 * how it numbers notes. Joined passage texts show what is still drawn and what is told elsewhere.
 * One case goes on to wholeTree, to see which blocks the passages become.
 */
import { expect, test } from "vitest";
import { readProse } from "./prose-text.ts";
import { wholeTree } from "./whole-tree.ts";

const filler = "Some words.\n\n".repeat(40);

test("Links by name lead somewhere in every passage, and their list isn't told", () => {
  const text = `See [the guide][G].\n\n${filler}Or [g].\n\n[g]: https://a.example\n[h]: https://b.example\n`;
  const { passages } = readProse(text, false);
  const first = passages[0];
  const last = passages.at(-1);
  expect(passages.length).toBeGreaterThan(2);
  // Written as [G] and defined as [g], the two match through sameName; "the guide" is looked up
  // too, but nothing defines it.
  expect(first?.links).toBe("[g]: https://a.example\n");
  // Nobody speaks of it: it is there to be read.
  expect(last?.text).toBe("[h]: https://b.example\n");
  expect(passages.map((passage) => passage.text).join("")).not.toContain("[g]: ");
});

test.each([
  "[Ann]: Thanks.\n\n[Ann]: bye",
  "[Ann]: https://a.example\n[Ann]: see?",
  "As [Ann]\n\n[Ann]: 5.",
])("Whoever speaks by their name in brackets is heard: %j", (text) => {
  const { passages } = readProse(text, false);
  expect(passages.map((passage) => passage.text).join("")).toBe(text);
});

test("Notes are counted as the text speaks of them, wherever they stand", () => {
  const text = `One[^b].\n\n[^a]: First\n    goes on\n\n${filler}Two[^a], three[^c].\n\n[^b]: Second\n\n[^b]: Third`;
  const { notes, passages } = readProse(text, false);
  // Numbers follow first mention, not definition: b comes before a, and c gets none since no note
  // defines it.
  expect(notes.map(({ name, number }) => [name, number])).toEqual([
    ["b", 1],
    ["a", 2],
  ]);
  // The blank after the colon stays, while the four that indent the second line go.
  expect(notes[1]?.passage.text).toBe(" First\ngoes on\n\n");
  expect(passages.map((passage) => passage.text).join("")).not.toContain("First");
  // Another text by the same name is no note, and stands where it was written.
  expect(passages.at(-1)?.text).toContain("Third");
  // The same number while the notes are yet to come.
  expect([...readProse("So[^7].", true).noteNumbers]).toEqual([["7", 1]]);
});

test.each(["***", "#", "- -", "===", "<!-- so -->"])(
  "A message of nothing but marks is them: %s",
  (text) => {
    expect(readProse(text, false).passages).toMatchObject([{ kind: "plain", text }]);
  },
);

test("A long answer isn't cut within an item, a formula or before its next words are known", () => {
  const item = "1. One\n\n    goes on\n\n";
  const { passages } = readProse(item.repeat(60), false);
  // A cut inside an item would make some passage begin with "goes on".
  for (const { text } of passages) expect(text).toMatch(/^1\. One/);
  const formula = `${filler}\\[\na\n\nb\n\\]`;
  expect(readProse(formula, false).passages.at(-1)?.text).toContain("\\[\na\n\nb\n\\]");
  const starts = (text: string) => readProse(text, true).passages.map(({ start }) => start);
  const whole = filler + item + filler;
  const all = starts(whole);
  // Each prefix stands for a moment of arrival: a start found early must still be one at the end,
  // or passages already drawn would shift.
  for (let length = 1; length < whole.length; length += 7)
    for (const start of starts(whole.slice(0, length))) expect(all).toContain(start);
});

test.each(["- ", "* "])("A long line of %j parts a text, and is no list", (sign) => {
  const text = `**Oak**\n\n${sign.repeat(60)}\n\n**Birch**`;
  // toMatchObject compares array lengths too, so this also demands a single passage.
  expect(readProse(text, false).passages).toMatchObject([{ kind: "markdown" }]);
  const types = wholeTree(text).children.map(({ type }) => type);
  expect(types).toEqual(["paragraph", "thematicBreak", "paragraph"]);
  const deep = readProse(`${"> ".repeat(60)}${sign.repeat(60)}`, false);
  expect(deep.passages).toMatchObject([{ kind: "plain" }]);
});
