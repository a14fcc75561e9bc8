// Which characters of a markdown source became which characters of the text that
// the parser made of it. Escapes, references and white space leave no trace of
// themselves, so the two are walked side by side.

/** Each position in the source has the text position that it produced, or -1. */
export type SourceAlignment = readonly number[];

const punctuation = /[!-/:-@[-`{-~]/;
const reference = /^&(?:#(\d{1,7}|[xX][\da-fA-F]{1,6})|[A-Za-z][A-Za-z\d]{1,31});/;
const LONGEST_REFERENCE = 40;
const MAX_REFERENCES = 256;

export function alignSourceToText(source: string, text: string): SourceAlignment | undefined {
  const produced = new Array<number>(source.length).fill(-1);
  const hopeless = new Set<number>();
  const state = (at: number, made: number) => at * (text.length + 1) + made;

  const walk = (from: number, madeBefore: number, references: number): boolean => {
    const start = state(from, madeBefore);
    if (references > MAX_REFERENCES || hopeless.has(start)) return false;
    let at = from;
    let made = madeBefore;
    const fail = () => {
      hopeless.add(start);
      produced.fill(-1, from, at + 1);
      return false;
    };
    while (at < source.length) {
      const found =
        source[at] === "&" ? reference.exec(source.slice(at, at + LONGEST_REFERENCE)) : null;
      if (found) {
        const next = at + found[0].length;
        for (const length of producedLengths(found[1], text, made))
          if (walk(next, made + length, references + 1)) return true;
      }
      const character = source[at] as string;
      if (character === text[made]) produced[at] = made++;
      else if (!isDropped(source, at, text[made])) return fail();
      at += 1;
    }
    return made === text.length || fail();
  };
  return walk(0, 0, 0) ? produced : undefined;
}

function isDropped(source: string, at: number, next: string | undefined): boolean {
  const character = source[at];
  if (character === " " || character === "\t" || character === "\r") return true;
  const escaped = source[at + 1];
  return (
    character === "\\" && escaped !== undefined && escaped === next && punctuation.test(escaped)
  );
}

/** How many characters of the text a reference may have produced. */
function producedLengths(numeric: string | undefined, text: string, made: number): number[] {
  if (numeric === undefined) return [1, 2, 3].filter((length) => made + length <= text.length);
  const decoded = decodeNumericReference(`#${numeric}`);
  return decoded !== undefined && text.startsWith(decoded, made) ? [decoded.length] : [];
}

// Where old pages meant the Windows character set by 0x80 to 0x9F.
const windowsCharacters = "€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";
const REPLACEMENT = "\ufffd";

/** What stands between "&" and ";" as the character that it means. */
function decodeNumericReference(body: string): string | undefined {
  const code = /^#x/i.test(body)
    ? Number.parseInt(body.slice(2), 16)
    : Number.parseInt(body.slice(1), 10);
  if (!Number.isFinite(code)) return undefined;
  if (code === 0 || code > 0x10ffff || (code >= 0xd800 && code <= 0xdfff)) return REPLACEMENT;
  const old = code >= 0x80 && code <= 0x9f ? windowsCharacters.charAt(code - 0x80) : "";
  if (old && old.charCodeAt(0) !== code) return old;
  const isControl =
    code <= 8 || code === 11 || (code >= 13 && code <= 31) || (code >= 127 && code <= 159);
  const isNonCharacter = (code >= 0xfdd0 && code <= 0xfdef) || (code & 0xfffe) === 0xfffe;
  return isControl || isNonCharacter ? REPLACEMENT : String.fromCodePoint(code);
}
