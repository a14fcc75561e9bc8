/*
 * Checks which characters are written as their number and which stay, by comparing whole strings.
 * The table goes through `showControls`; the last test goes through `showCommand`, which numbers
 * odd blanks before it does the same.
 */
import { expect, test } from "vitest";
import { showCommand, showControls } from "./visible-controls.ts";

/** Letters that no program shows, and that every model reads. */
const unseen = (text: string) =>
  Array.from(text, (letter) => String.fromCodePoint(0xe0000 + letter.charCodeAt(0))).join("");

// Joiners and selectors stay inside Persian and Hindi words and in emoji, but are shown beside
// Latin or Cyrillic letters and from the third in a row. The sixth mark on one letter is shown,
// the first five are not. The Cyrillic letter in the mail address is shown because the rest of its
// word is Latin.
test.each([
  ["ls\u202e", "ls[U+202E]"],
  [`Hi${unseen("me")}`, "Hi[U+E006D][U+E0065]"],
  ["a\u200bb\u2060", "a[U+200B]b[U+2060]"],
  ["a\u200cb\u200d", "a[U+200C]b[U+200D]"],
  ["\ud83d\ude00\ufe01\ufe02\ufe03", "\ud83d\ude00\ufe01\ufe02[U+FE03]"],
  ["\u200d#a\n\ufe0f#b\t\u200c#c\r\n\u200d#d", "[U+200D]#a\n[U+FE0F]#b\t[U+200C]#c\r\n[U+200D]#d"],
  ["\u0347#a \u0301#b\n\ufffc#c;\u302a#d", "[U+0347]#a [U+0301]#b\n[U+FFFC]#c;[U+302A]#d"],
  ["sort <\u302a#a >\u302a#b", "sort <[U+302A]#a >[U+302A]#b"],
  ["one\r\n\ttwo", "one\r\n\ttwo"],
  ["a\ufe0f\u0436\u200d", "a[U+FE0F]\u0436[U+200D]"],
  [`e${"\u0301".repeat(6)}`, `e${"\u0301".repeat(5)}[U+0301]`],
  ["1\ufe0f\u20e3 \u2764\ufe0f\u200d\ud83d\udd25", "1\ufe0f\u20e3 \u2764\ufe0f\u200d\ud83d\udd25"],
  [
    "\u0645\u06cc\u200c\u062e\u0648\u0627\u0647\u0645",
    "\u0645\u06cc\u200c\u062e\u0648\u0627\u0647\u0645",
  ],
  [
    "\u0915\u094d\u200d\u0937 \u0928\u092e\u0938\u094d\u0924\u0947\n\u270d\ufe0f\ud83c\udff3\ufe0f\u200d\ud83c\udf08",
    "\u0915\u094d\u200d\u0937 \u0928\u092e\u0938\u094d\u0924\u0947\n\u270d\ufe0f\ud83c\udff3\ufe0f\u200d\ud83c\udf08",
  ],
  ["ann@p\u0430ypal.com", "ann@p[U+0430]ypal.com"],
  [
    "\u0412\u0435\u0440\u0430.pdf SMS\u043a\u0430 \u0394E",
    "\u0412\u0435\u0440\u0430.pdf SMS\u043a\u0430 \u0394E",
  ],
])("%j reads as %j", (text, shown) => {
  expect(showControls(text)).toBe(shown);
});

// Here a return is shown even before a line feed, where `showControls` leaves it. Plain blanks,
// tabs and line feeds stay.
test("what only looks like a blank can't part the words of a command", () => {
  expect(showCommand("ls\u00a0-l a\r\n\u2800 b\tc")).toBe("ls[U+00A0]-l a[U+000D]\n[U+2800] b\tc");
});
