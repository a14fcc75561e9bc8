/*
 * Checks the texts that stand before paragraphs and in fields. Single numbers are first turned
 * into labels by scheme; then whole lists of paragraphs run through `paragraphBulletLabel` in
 * order, sharing one set of counters, so that each label depends on the paragraphs before it.
 */
import type { Bullet, SlideParagraph } from "@orvane/core/models/slide";
import type { AutonumberCounters } from "@orvane/core/numerals/autonumber-count";
import { autonumberLabel } from "@orvane/core/numerals/autonumber-label";
import { expect, test } from "vitest";
import { slideFieldText } from "../font-display-text.ts";
import { paragraphBulletLabel } from "./autonumber.ts";

// Covers the ends of the schemes: letters stop after 26 and give way to digits, and zero has no
// Roman numeral, so only the full stop remains.
test.each([
  [3, "alphaLcParenR", "c)"],
  [27, "alphaLcParenR", "27)"],
  [12, "arabicDbPeriod", "１２."],
  [1994, "romanLcParenBoth", "(mcmxciv)"],
  [4000, "romanUcPlain", "MMMM"],
  [0, "romanUcPeriod", "."],
  [5, "circleNumDbPlain", "5."],
  [5, undefined, "5."],
])("%i in %s is %s", (number, scheme, label) => {
  expect(autonumberLabel(number, scheme)).toBe(label);
});

/**
 * Starting at 3 tells a list that begins anew, which shows 3 again, from one that goes on.
 */
const numbered: Bullet = { type: "autoNum", numType: "arabicPlain", startAt: 3 };
const dot: Bullet = { type: "char", char: "•" };
const item = (bullet: Bullet, lvl = 0, text = "x"): SlideParagraph => ({
  runs: [{ type: "text", text }],
  bullet,
  lvl,
});

// In the first case the deeper items count 3, 4 while the outer list goes on from 3 to 4. The
// deeper dot does not end the outer list, which reaches 5, and the last deeper item starts again
// at 3.
test.each<[string, SlideParagraph[], string[]]>([
  [
    "a list goes on behind deeper paragraphs, whose own lists begin anew",
    [
      item(numbered),
      item(numbered, 1),
      item(numbered, 1),
      item(numbered),
      item(dot, 1),
      item(numbered),
      item(numbered, 1),
    ],
    ["3", "3", "4", "4", "•", "5", "3"],
  ],
  [
    "a paragraph of the same level that is not numbered ends the list, and those below it",
    [item(numbered), item(numbered, 1), item(dot), item(numbered, 1), item(numbered)],
    ["3", "3", "•", "3", "3"],
  ],
  [
    "another scheme or another first number is another list",
    [
      item(numbered),
      item({ ...numbered, numType: "alphaLcPlain" }),
      item({ ...numbered, numType: "alphaLcPlain", startAt: 9 }),
    ],
    ["3", "c", "i"],
  ],
  [
    "an empty paragraph takes no number",
    [item(numbered), item(numbered, 0, ""), item(numbered)],
    ["3", "", "4"],
  ],
])("%s", (_name, paragraphs, labels) => {
  // The counters carry state from one paragraph to the next, so each case needs a map of its own.
  const counters: AutonumberCounters = new Map();
  expect(paragraphs.map((each) => paragraphBulletLabel(each, counters))).toEqual(labels);
});

// Without a slide number the field keeps its stored text.
test("fields show the number of the slide, and small capitals are capitals", () => {
  expect(slideFieldText({ text: "‹#›", fieldType: "slidenum" }, 12)).toBe("12");
  expect(slideFieldText({ text: "‹#›", fieldType: "slidenum" }, undefined)).toBe("‹#›");
  expect(slideFieldText({ text: "1 May", fieldType: "datetime1", caps: "small" }, 12)).toBe(
    "1 MAY",
  );
});
