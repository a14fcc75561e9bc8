/*
 * Searches one edited sentence in both readings and compares matches as run:start-end, the end
 * exclusive, with runs numbered in the full list.
 */
import { expect, test } from "vitest";
import { findTextMatches } from "./text-matcher.ts";
import { findInBothTexts } from "./text-under-review.ts";

const runs = [
  { text: "The col" },
  { text: "ou", change: "deletion" },
  { text: "o", change: "insertion" },
  { text: "r of law and colour" },
] as const;
const changeOf = (run: (typeof runs)[number]) => ("change" in run ? run.change : undefined);

// "ouo" would match only if deleted and inserted runs were read together, as "colouor". "law" is
// in both readings but must come back once.
test.each([
  ["colour", ["0:4-7 1:0-2 3:0-1", "3:13-19"]],
  ["color", ["0:4-7 2:0-1 3:0-1"]],
  ["law", ["3:5-8"]],
  ["ouo", []],
])("%j is found in the text as it was, or as it is to be", (query, expected) => {
  const found = findInBothTexts(runs, changeOf, (read) => findTextMatches(read, query));
  const places = found.map(({ slices }) =>
    slices.map(({ runIndex, start, end }) => `${runIndex}:${start}-${end}`).join(" "),
  );
  expect(places).toEqual(expected);
});
