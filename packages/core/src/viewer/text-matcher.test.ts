/*
 * Checks which stretches of text a query finds when the text is cut into runs. Each match is
 * written as one string, its text followed by its slices, so that a case is a row of plain values.
 * Offsets count UTF-16 units within a run, and the end is exclusive. The last table goes without
 * the helper, since it also sets some runs apart from the text around them.
 */
import { expect, test } from "vitest";
import { findTextMatches } from "./text-matcher.ts";

/** Each match as its text and its slices "run:start-end"; "¶" begins a passage. */
function find(runs: readonly string[], query: string, matchCase = false): string[] {
  // The sign that begins a passage stays part of its run and counts in the offsets: "one" in
  // "¶one" lies at 1-4.
  const matches = findTextMatches(
    runs.map((text) => ({ text })),
    query,
    { matchCase },
    (_previous, { text }) => text.startsWith("¶"),
  );
  // The text is given as it stands in the runs, not as it was typed: "hello" yields "Hello". A
  // match over several runs has a slice for each that it takes letters from, so the empty run 1 of
  // the first case has none.
  return matches.map(({ text, slices }) =>
    [text, ...slices.map(({ runIndex, start, end }) => `${runIndex}:${start}-${end}`)].join(" "),
  );
}

test.each([
  [
    "a match runs over pieces of formatting",
    ["He", "", "ll", "o hello"],
    "hello",
    ["Hello 0:0-2 2:0-2 3:0-1", "hello 3:2-7"],
  ],
  ["two matches share a run", ["aba", "b"], "ab", ["ab 0:0-2", "ab 0:2-3 1:0-1"]],
  ["no match runs into the next passage", ["one", "¶one"], "e¶", []],
  ["every passage is searched", ["one", "¶one"], "one", ["one 0:0-3", "one 1:1-4"]],
  ["blanks match each other", ["a\u00a0\t", "b"], "a b", ["a\u00a0\tb 0:0-3 1:0-1"]],
  [
    "a blank that begins a match is as long as it gets",
    ["a  \tb b"],
    " b",
    ["  \tb 0:1-5", " b 0:5-7"],
  ],
  ["a row of blanks is gone through once", [`${" ".repeat(300_000)}x`], " y", []],
  ["a row of blanks that nobody sees, too", [`a${"\ufeff".repeat(300_000)}`], "a b", []],
  ["and a row of strokes that stretch words", ["\u0640".repeat(300_000)], "\u0640b", []],
  ["a word is found by its last accent", ["cafe\u0323\u0301s"], "\u0301s", ["\u0301s 0:5-7"]],
  ["signs of patterns are signs", ["1+1 (a|b)"], "+1 (a|b)", ["+1 (a|b) 0:1-9"]],
  ["a backslash is no hyphen", ["C:-a C:\\a"], "C:\\a", ["C:\\a 0:5-9"]],
  ["hyphens match each other", ["a‑b a‐b a-b"], "a-b", ["a‑b 0:0-3", "a‐b 0:4-7", "a-b 0:8-11"]],
  [
    "dashes and quotes of other countries",
    ["«Plan» – Part 2"],
    '"plan" - part',
    ["«Plan» – Part 0:0-13"],
  ],
  ["letters whose small form is longer keep their place", ["İİx"], "X", ["x 0:2-3"]],
  [
    "accents count only where they are typed, however they are stored",
    ["Café cafe\u0301", " cafe"],
    "cafe",
    ["Café 0:0-4", "cafe\u0301 0:5-10", "cafe 1:1-5"],
  ],
  ["typed accents count", ["Café cafe\u0301 cafe"], "CAFÉ", ["Café 0:0-4", "cafe\u0301 0:5-10"]],
  ["letters of their own are no accented ones", ["мой мои"], "мои", ["мои 0:4-7"]],
  ["vowels of Hindi are letters", ["किम कम"], "कम", ["कम 0:4-6"]],
  ["vowel points and stretched words", ["שָׁלוֹם", "محـــمَد"], "محمد", ["محـــمَد 1:0-8"]],
  ["a typed point may stand among others", ["حَقُّ הַבַּיִת"], "حقّ", ["حَقُّ 0:0-5"]],
  ["so may a dot in Hebrew", ["הַבַּיִת"], "הבּית", ["הַבַּיִת 0:0-8"]],
  ["letters with hamza have vowels, too", ["إِنَّ أُمَّ"], "إن أم", ["إِنَّ أُمَّ 0:0-11"]],
  ["a heap of points is gone through once", [`ق${"\u064f".repeat(99_999)}`], "ق\u0650\u0651", []],
  ["also for points by themselves", ["\u064f".repeat(399_999)], "\u064f\u0651", []],
  ["but accents are told apart", ["việt"], "viêt", []],
  [
    "quotes and signs that nobody sees",
    ["“don’t” re\u00adad"],
    '"don\'t" read',
    ["“don’t” re\u00adad 0:0-13"],
  ],
  ["wide digits are digits", ["計画２０２４", "年度"], "2024年度", ["２０２４年度 0:2-6 1:0-2"]],
  ["narrow kana have their marks behind them", ["ｻｰﾊﾞｰ"], "サーバ", ["ｻｰﾊﾞ 0:0-4"]],
  ["kana with marks are letters of their own", ["か"], "が", []],
  ["headings in capitals", ["MASSNAHMEN SINAV"], "maßnahmen sınav", ["MASSNAHMEN SINAV 0:0-16"]],
  ["letters that a keyboard lacks", ["Łódź"], "lodz", ["Łódź 0:0-4"]],
  ["single Korean letters don't move what follows", ["ㅋㅠ ab"], "ab", ["ab 0:3-5"]],
  ["two letters in one are found once", ["Maß"], "s", ["ß 0:2-3"]],
  ["nothing to be seen is nothing to be found", ["a\u200bb"], "\u200b", []],
])("%s", (_name, runs, query, matches) => {
  // The order counts too: matches are expected from the first run to the last.
  expect(find(runs, query)).toEqual(matches);
});

// Asking for case changes nothing about accents and strokes: "Lodz" still finds "Łódź", but no
// longer "łódź".
test("capital letters count when they are asked to", () => {
  expect(find(["Ab ab"], "ab", true)).toEqual(["ab 0:3-5"]);
  expect(find(["Łódź łódź"], "Lodz", true)).toEqual(["Łódź 0:0-4"]);
});

test.each([
  [
    "a sentence goes on behind the number of its note",
    "argues, however",
    ["argues, however 0:6-13 2:0-8"],
  ],
  ["the number is found by itself", "1", ["1 1:0-1", "1 2:9-10"]],
  ["but not with the words beside it", "argues,1", []],
])("%s", (_name, query, expected) => {
  // The note's number is a run between two pieces of one sentence. The last run ends in the same
  // digit as ordinary text, at 9-10.
  const runs = ["Smith argues,", "1", " however 1"].map((text) => ({ text }));
  // Goes by the whole run, so the digit within " however 1" isn't set apart.
  const isApart = ({ text }: { readonly text: string }) => text === "1";
  // No test for passages is given, so all three runs are read as one passage and only the
  // set-apart run divides them. The match takes 6-13 of run 0 and 0-8 of run 2, with no slice for
  // run 1.
  const found = findTextMatches(runs, query, {}, undefined, isApart).map(({ text, slices }) =>
    [text, ...slices.map(({ runIndex, start, end }) => `${runIndex}:${start}-${end}`)].join(" "),
  );
  expect(found).toEqual(expected);
});
