// Some characters have no face and still change how their line reads, or carry words that
// nobody sees: a command can show other words than run, and a letter take a secret along. Others
// have the face of another one: the same address can be two people's.
// Whoever has to agree to a text sees them by their number.

import { likeLatin } from "@orvane/protocol/lookalikes";

const controls = new RegExp(
  [
    // Line ends and tabs show.
    "[\\0-\\x08\\x0b\\x0c\\x0e-\\x1f\\x7f-\\x9f]",
    "[\\u061c\\u200e\\u200f\\u202a-\\u202e\\u2066-\\u2069]",
    "[\\u00ad\\u034f\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b\\u2028\\u2029]",
    "[\\u2060-\\u2065\\u206a-\\u206f\\u3164\\ufeff\\uffa0\\ufff0-\\ufffc]",
    "[\\u{1bca0}-\\u{1bca3}\\u{1d159}\\u{1d173}-\\u{1d17a}\\u{e0000}-\\u{e0fff}]",
    // These join letters and colour emoji, where there are some.
    "(?<=^|[\\s\\x20-\\x7e\\p{sc=Latn}\\p{sc=Grek}\\p{sc=Cyrl}])[\\u200c\\u200d\\ufe00-\\ufe0f](?!\\u20e3)",
    // A mark without a letter hides among its neighbours, and makes a word of the sign before a remark.
    "(?<=^|[\\s;&|()<>`])\\p{M}",
    // Marks in a pile cover the lines around them.
    "(?<=\\p{M}{5})\\p{M}",
    "(?<=[\\u200c\\u200d\\ufe00-\\ufe0f]{2})[\\u200c\\u200d\\ufe00-\\ufe0f]",
  ].join("|"),
  "gu",
);

const numberOf = (character: string) =>
  `[U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, "0")}]`;

/** No word of any language has only these among its Latin letters: it passes for another one. */
function showLookalikes(text: string): string {
  if (text.search(likeLatin) < 0) return text;
  return text.replace(/\p{L}+/gu, (word) =>
    /^\p{sc=Latn}+$/u.test(word.replace(likeLatin, "")) ? word.replace(likeLatin, numberOf) : word,
  );
}

export const showControls = (text: string): string =>
  showLookalikes(text.replace(controls, numberOf));

/** Long runs are told as gaps. */
const likeBlanks = /(?:[^\S\n]|\u2800){40,}|[\r\u00a0\u1680\u2000-\u200a\u202f\u205f\u2800\u3000]/g;

/** A shell takes only a blank for one: all that looks like it belongs to the word. */
export const showCommand = (command: string): string =>
  showControls(command.replace(likeBlanks, (run) => (run.length === 1 ? numberOf(run) : run)));
