// Reads CSS font-family lists as they stand in canvas font texts and computed
// styles. A list that CSS would refuse gives nothing, never half a list.

export interface FontFamilyItem {
  /** The name as it is written, quotes included. */
  readonly text: string;
  /**
   * For a quoted name, the string with its escapes resolved; otherwise the text with each run of
   * white space made one space.
   */
  readonly name: string;
  /** An unquoted CSS keyword such as serif, which names no face of its own. */
  readonly generic: boolean;
}

export const genericFamilyKeywords: ReadonlySet<string> = new Set([
  "serif",
  "sans-serif",
  "monospace",
  "cursive",
  "fantasy",
  "system-ui",
  "ui-serif",
  "ui-sans-serif",
  "ui-monospace",
  "ui-rounded",
  "math",
  "emoji",
  "fangsong",
]);

export function parseFontFamilyList(text: string): FontFamilyItem[] | undefined {
  const items: FontFamilyItem[] = [];
  let at = 0;
  while (at < text.length) {
    at = skipSpace(text, at);
    const start = at;
    const quote = text[at];
    let name: string;
    if (quote === '"' || quote === "'") {
      const string = readString(text, at + 1, quote);
      if (!string) return undefined;
      name = string.value;
      at = skipSpace(text, string.end);
      // Only a comma or the end may follow a closing quote: `"A" B` refuses the whole list.
      if (at < text.length && text[at] !== ",") return undefined;
    } else {
      const comma = text.indexOf(",", at);
      at = comma < 0 ? text.length : comma;
      name = text.slice(start, at).trim().replace(/\s+/g, " ");
    }
    // Refuses `""` as well as the gap in `A,,B`, where the second name starts right at a comma.
    if (name === "") return undefined;
    // Quotes turn a keyword into an ordinary name, so `"serif"` is not generic.
    const generic = quote !== '"' && quote !== "'" && genericFamilyKeywords.has(name.toLowerCase());
    items.push({ text: text.slice(start, at).trim(), name, generic });
    at += 1;
  }
  return items.length > 0 ? items : undefined;
}

function skipSpace(text: string, from: number): number {
  let at = from;
  while (at < text.length && /\s/.test(text[at]!)) at += 1;
  return at;
}

function readString(
  text: string,
  from: number,
  quote: string,
): { value: string; end: number } | undefined {
  // Sticky, so it matches only at `lastIndex`. The one white space after the digits belongs to the
  // escape: `\41 B` reads as "AB".
  const hexadecimal = /([0-9a-f]{1,6})\s?/iy;
  let value = "";
  for (let at = from; at < text.length; ) {
    const character = text[at]!;
    if (character === quote) return { value, end: at + 1 };
    at += 1;
    if (character !== "\\") {
      value += character;
      continue;
    }
    hexadecimal.lastIndex = at;
    const code = hexadecimal.exec(text);
    if (code) {
      value += escapedCodePoint(Number.parseInt(code[1]!, 16));
      at = hexadecimal.lastIndex;
    } else if (at < text.length) {
      // Takes a whole code point, so that an escaped surrogate pair is not split.
      const escaped = String.fromCodePoint(text.codePointAt(at)!);
      value += escaped;
      at += escaped.length;
    }
  }
  // The closing quote never came, which makes the caller refuse the list.
  return undefined;
}

function escapedCodePoint(code: number): string {
  // Six digits reach 0xffffff, and `String.fromCodePoint` throws above 0x10ffff.
  return code === 0 ? "\ufffd" : String.fromCodePoint(Math.min(code, 0x10ffff));
}
