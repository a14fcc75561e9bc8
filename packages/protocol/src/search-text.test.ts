/*
 * Checks that texts are compared in folded form while the marked places are cut from the original,
 * and that folding stays quick on long input.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../scripts/processor-time.ts";
import { foldForSearch, nameFilter, placesOf } from "./search-text.ts";

// A phrase found whole wins, so the lone "plan" before "plan report" stays unmarked; in quotes
// there is no falling back to single words. "か" misses "が" because marks are dropped only for the
// listed scripts, not for kana.
test.each([
  ["Once l’école ends", "L'ECOLE", ["l’école"]],
  ["Von Diyarbakır nach Łódź", "lodz diyarbakir", ["Diyarbakır", "Łódź"]],
  ["İİ İpek", "ipek", ["İpek"]],
  ["Die große Straße!", "strasse", ["Straße"]],
  ["ab  \n Hà\u00a0 Nội", "ha noi", ["Hà\u00a0 Nội"]],
  ["für 서울 gebaut".normalize("NFD"), "서울", ["서울".normalize("NFD")]],
  ["古いｻｰﾊﾞｰです", "サーバー", ["ｻｰﾊﾞｰ"]],
  ["か", "が", []],
  ["co\u00adop, coop", "coop", ["co\u00adop", "coop"]],
  ["plan A, the plan report", "plan report", ["plan report"]],
  ["a report, then a plan", '"plan report"', []],
  ["a report, then a plan", "plan report", ["report", "plan"]],
  ["👩‍💻 für ΟΔΟΣ", "οδός", ["ΟΔΟΣ"]],
])("in %j, %j marks %j", (text, query, marked) => {
  expect(placesOf(text, query).map(({ from, to }) => text.slice(from, to))).toEqual(marked);
});

test("names are found by their words in any order", () => {
  expect(nameFilter(" week  launch")("Launch week")).toBe(true);
  expect(nameFilter("week lunch")("Launch week")).toBe(false);
  expect(nameFilter(" ")("Launch week")).toBe(true);
});

test("a long text is folded and marked at once", () => {
  // Built before the watch starts, so the limit covers only folding and marking these 500,000
  // characters.
  const text = `${"e\u0301 \u200b\u0301 ".repeat(100_000)}end`;
  const workedMs = watchProcessor();
  expect(foldForSearch(text)).toContain("end");
  expect(placesOf(text, "end")).toHaveLength(1);
  expect(workedMs()).toBeLessThan(5000);
});
