// Some characters have no face and still change how their line reads, or carry words that
// nobody sees: a command can show other words than run, and a letter take a secret along.
// Whoever has to agree to a text sees them by their number.

const controls = new RegExp(
  [
    // Line ends and tabs show.
    "[\\0-\\x08\\x0b\\x0c\\x0e-\\x1f\\x7f-\\x9f]",
    "[\\u061c\\u200e\\u200f\\u202a-\\u202e\\u2066-\\u2069]",
    "[\\u00ad\\u034f\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b\\u2028\\u2029]",
    "[\\u2060-\\u2065\\u206a-\\u206f\\u3164\\ufeff\\uffa0\\ufff0-\\ufffb]",
    "[\\u{e0000}-\\u{e0fff}]",
    // These join letters and colour emoji, where there are some.
    "(?<=[\\x20-\\x7e])[\\u200c\\u200d\\ufe00-\\ufe0e]",
    "(?<=[\\u200c\\u200d\\ufe00-\\ufe0f]{2})[\\u200c\\u200d\\ufe00-\\ufe0f]",
  ].join("|"),
  "gu",
);

export function showControls(text: string): string {
  return text.replace(controls, (character) => {
    const number = character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, "0");
    return `[U+${number}]`;
  });
}
