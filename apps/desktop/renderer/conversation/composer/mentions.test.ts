/*
 * Checks the functions behind mentions and quotes without drawing anything. A mention is a range
 * over plain text, so most cases give a text, ranges and a caret and expect offsets. They follow a
 * mention from the query after an "@", through edits and caret moves, to the message that is sent
 * with quotes before it.
 */
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ComposerMention } from "@orvane/protocol/records/drafts";
import { describe, expect, test } from "vitest";
import { watchProcessor } from "../../../../../scripts/processor-time.ts";
import { collectMentionRanges, quotableText } from "../../prose/mentions/ranges.ts";
import {
  isReadFromRight,
  mentionEdgeForArrow,
  mentionRangeAtCaret,
  remapMentionRanges,
  snapCaretOutOfMention,
} from "./mention-edits.ts";
import { findMentionQuery, mentionCandidates } from "./mention-query.ts";
import { composeOutgoingMessage, makeQuote, parseQuoteDraft } from "./quotes.ts";

function anna(offset: number): ComposerMention {
  return { type: "mention", kind: "member", id: "u2", name: "Anna", offset, length: 5 };
}

test.each([
  ["a letter inside the name", "hi @Anna!", "hi @Anxna!", 7, []],
  ["its own last letter right behind it", "hi @Anna", "hi @Annaa", 9, [3]],
  ["words before it", "hi @Anna", "well, hi @Anna", 6, [9]],
  ["a part of it cut away", "hi @Anna now", "hi @A now", 5, []],
  ["a second mention put before it", "@Anna", "x @Anna", 2, [2]],
])("A mention lives as long as its text does: %s", (_, before, after, caret, offsets) => {
  const ranges = remapMentionRanges(before, after, [anna(before.indexOf("@"))], caret);
  expect(ranges.map(({ offset }) => offset)).toEqual(offsets);
});

test("A mention and its blank are one step for keys and clicks", () => {
  const text = "hi @Anna now";
  const ranges = [anna(3)];
  // The mention is 3 to 8, and the blank at 8 goes with it.
  const whole = { start: 3, end: 9 };
  expect(mentionRangeAtCaret(text, ranges, 9, "backspace")).toEqual(whole);
  expect(mentionRangeAtCaret(text, ranges, 8, "backspace")).toEqual(whole);
  expect(mentionRangeAtCaret(text, ranges, 3, "delete")).toEqual(whole);
  // Delete at 2 would take the blank before the "@", which isn't part of the mention.
  expect(mentionRangeAtCaret(text, ranges, 2, "delete")).toBeNull();
  // A caret inside goes to the nearer edge; 6 is as far from 3 as from 9 and goes to the end.
  expect([4, 5, 6, 8].map((caret) => snapCaretOutOfMention(text, ranges, caret))).toEqual([
    3, 3, 9, 9,
  ]);
  expect(mentionEdgeForArrow(text, ranges, 9, "left")).toBe(3);
  expect(mentionEdgeForArrow(text, ranges, 3, "right")).toBe(9);
});

// The accent is a sign of its own here, and the second text has full-width letters, so this passes
// only if text and name are compared folded. The length is that of the text, 5 in both.
test.each(["@Zoe\u0301", "＠ＺＯＥ\u0301"])("%s calls Zoé", (text) => {
  const zoe = { ...anna(0), name: "Zoé", length: text.length };
  expect(collectMentionRanges(text, [zoe], {})).toHaveLength(1);
  // A range alone isn't enough: the text under it has to spell the name.
  expect(collectMentionRanges(text, [{ ...zoe, name: "Zora" }], {})).toEqual([]);
});

describe("Who is meant", () => {
  test.each([
    ["mail@an", null],
    ["(@an", "an"],
    ["first\n@", ""],
    ["> said @an", null],
    ["@Anna", null],
  ])("after %j", (text, query) => {
    // Only here is the "@" already a mention, which is why its letters ask for nobody.
    const ranges = text === "@Anna" ? [anna(0)] : [];
    expect(findMentionQuery(text, text.length, ranges)?.query ?? null).toBe(query);
  });

  test("after very many empty lines, at once", () => {
    const workedMs = watchProcessor();
    // A search that began anew at every line break would need time that grows with the square of
    // their number.
    const text = `${"\n".repeat(200_000)}@an`;
    expect(findMentionQuery(text, text.length, [])).toEqual({
      triggerOffset: 200_000,
      query: "an",
    });
    expect(workedMs()).toBeLessThan(10_000);
  });

  // The ranks are Anna 0, Dan 1, Andy 2, Ann 3 as the viewer, and Jan 4. Everyone may be
  // mentioned, but no word for that holds "an".
  test("Agents come first, then who begins with the letters, the viewer last", () => {
    const people = ["Jan", "Ann", "Andy"].map((name) => ({ kind: "member", id: name, name }));
    const agents = ["Dan", "Anna"].map((name) => ({ kind: "agent", id: name, name }));
    const names = mentionCandidates("group", "an", {
      members: [...people, ...agents],
      unclearNames: new Map(),
      viewerId: "Ann",
      canMentionAll: true,
      locale: "en",
      labels: { agent: "Agent", human: "Human", all: "All", allHint: "" },
    }).map(({ name }) => name);
    expect(names).toEqual(["Anna", "Dan", "Andy", "Ann", "Jan"]);
  });

  // Taking accents off isn't enough for these: "Ł" has no form made of a letter and a mark, and
  // the curly apostrophe has to match the straight one.
  test.each([
    ["ipek", "İpek Yılmaz"],
    ["jose", "José"],
    ["lukasz", "Łukasz"],
    ["o'n", "Mary O’Neil"],
  ])("@%s finds %s", (query, name) => {
    const options = { unclearNames: new Map(), viewerId: "", canMentionAll: true, locale: "en" };
    const labels = { agent: "", human: "", all: "All", allHint: "" };
    const members = [{ kind: "member", id: "1", name }];
    const found = mentionCandidates("group", query, { ...options, labels, members });
    expect(found.map((one) => one.name)).toEqual([name]);
  });
});

// The digit has no direction, so the Hebrew letters decide for the first line. It ends at 12, and
// 13 begins the line that is read from the left.
test("Each line has a direction of its own for the arrow keys", () => {
  const text = "5 שלום @Ines\nand @Ines";
  expect([0, 12, 13, text.length].map((caret) => isReadFromRight(text, caret))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test("A name that holds marks is quoted as it is written, and all else as markdown", () => {
  // The mention starts at 8, and its 13 are the "@" and the 12 signs of the name.
  const text = "**Ask** @*Zed*_1 [HR], *now*";
  const entities = [
    { type: "mention", offset: 8, length: 13, kind: "user", id: "z", name: "*Zed*_1 [HR]" },
  ];
  const quotable = quotableText(text, entities, false);
  // The marks within the name are escaped, so that taking the markup off gives the name back
  // whole.
  expect(quotable).toBe("**Ask** @\\*Zed\\*\\_1 \\[HR], *now*");
  expect(stripPreviewMarkup(quotable)).toBe("Ask @*Zed*_1 [HR], now");
});

test("What an agent wrote is quoted as people read it", () => {
  // With `true` tags go and entities are decoded, but not within code; with `false` the text stays
  // as it is.
  const text = "**AT&amp;T** <b>so</b>, `a&lt;b`";
  expect(quotableText(text, undefined, true)).toBe("**AT&T** so, `a&lt;b`");
  expect(quotableText(text, undefined, false)).toBe(text);
});

test("Quotes lead the message, and its mentions move with the text", () => {
  const quotes = [makeQuote("one\n\ntwo"), makeQuote("three")].flatMap((quote) => quote ?? []);
  // Two blanks are cut from the front and 24 signs of quotes put there, so the mention moves from
  // 2 to 24.
  const { content, entities } = composeOutgoingMessage(quotes, "  @Anna look ", [anna(2)]);
  expect(content).toBe("> one\n>\n> two\n\n> three\n\n@Anna look");
  expect(entities.map(({ offset, length }) => content.slice(offset, offset + length))).toEqual([
    "@Anna",
  ]);
  // The first cell of a table is often empty, and so is the last.
  expect(composeOutgoingMessage([], " \n\tMay\n@Anna\t\n", [anna(7)])).toEqual({
    content: "\tMay\n@Anna\t",
    entities: [anna(5)],
  });
  // Quotes alone are a message, without empty lines after them.
  expect(composeOutgoingMessage(quotes.slice(1), " ", [])).toEqual({
    content: "> three",
    entities: [],
  });
  // Neighbouring quoted lines are one quote with a line break in it.
  expect(parseQuoteDraft("> from an\n> older draft")).toMatchObject([
    { text: "from an\nolder draft" },
  ]);
});
