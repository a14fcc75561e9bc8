import { expect, test } from "vitest";
import { showControls } from "./visible-controls.ts";

/** Letters that no program shows, and that every model reads. */
const unseen = (text: string) =>
  Array.from(text, (letter) => String.fromCodePoint(0xe0000 + letter.charCodeAt(0))).join("");

test.each([
  ["ls\u202e", "ls[U+202E]"],
  [`Hi${unseen("me")}`, "Hi[U+E006D][U+E0065]"],
  ["a\u200bb\u2060", "a[U+200B]b[U+2060]"],
  ["a\u200cb\u200d", "a[U+200C]b[U+200D]"],
  ["\ud83d\ude00\ufe01\ufe02\ufe03", "\ud83d\ude00\ufe01\ufe02[U+FE03]"],
  ["one\n\ttwo", "one\n\ttwo"],
  ["1\ufe0f\u20e3 \u2764\ufe0f\u200d\ud83d\udd25", "1\ufe0f\u20e3 \u2764\ufe0f\u200d\ud83d\udd25"],
  [
    "\u0645\u06cc\u200c\u062e\u0648\u0627\u0647\u0645",
    "\u0645\u06cc\u200c\u062e\u0648\u0627\u0647\u0645",
  ],
])("%j reads as %j", (text, shown) => {
  expect(showControls(text)).toBe(shown);
});
