// Text in older metafiles is bytes, and the selected font says in which character set. Each
// character keeps its place in the string, since spacings are given for bytes, or for
// the units of newer text.

import { cjkLanguageOfCharset, cjkLanguageOfFamily } from "../../fonts/cjk-language.ts";
import { isSymbolFont } from "../../fonts/symbol-font.ts";
import { charsetLabel } from "../../text/charset-labels.ts";
import type { DecodedText, TextUnit } from "./decoded-text.ts";
import { decodeJohabText } from "./johab.ts";
import type { LogicalFont } from "./logical-font.ts";
import { strictDecoder } from "./strict-decoder.ts";
import { fenceOf, hasOwnSymbols, symbolTextOf } from "./symbol-text.ts";

export const substituteSymbolFamily = "Symbol";

const SYMBOL_CHARSET = 2;
const JOHAB_CHARSET = 130;
/** That of the computer on which the file was written; often the font tells where that was. */
const WRITERS_CHARSET = 1;

/** ANSI text is decoded without the platform, and so is the text of the first PCs. */
const builtInCharsets = new Map<number, (byte: number) => string>([
  [0, (byte) => (byte >= 0x80 && byte < 0xa0 ? ansiHigh[byte - 0x80]! : String.fromCharCode(byte))],
  [255, (byte) => (byte >= 0x80 ? oemHigh[byte - 0x80]! : String.fromCharCode(byte))],
]);

const ansiHigh = "€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";

const oemHigh =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»" +
  "░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀" +
  "αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";

const isHighLead = (byte: number) => byte >= 0x81 && byte <= 0xfe;

/** Which bytes begin a character of two, in the sets that have such. */
const leadBytes: ReadonlyMap<number, (byte: number) => boolean> = new Map([
  [128, (byte) => (byte >= 0x81 && byte <= 0x9f) || (byte >= 0xe0 && byte <= 0xfc)],
  [129, isHighLead],
  [134, isHighLead],
  [136, isHighLead],
]);

function labelOf(charset: number): string | undefined {
  return charset === WRITERS_CHARSET ? "windows-1252" : charsetLabel(charset);
}

/** Refuses bytes that the character set does not define. Undefined for sets without one. */
export function characterDecoder(charset: number): TextDecoder | undefined {
  const label = labelOf(charset);
  return label === undefined ? undefined : strictDecoder(label);
}

/** `drawsNatively` tells whether the face itself has the private-use text of a symbol font. */
export function decodeCharsetText(
  bytes: Uint8Array,
  charset: number,
  face: string,
  drawsNatively: (text: string) => boolean,
): DecodedText {
  // Programs that set formulas name the font and leave the character set as it was.
  if (charset === SYMBOL_CHARSET || isSymbolFont(face)) {
    return { units: decodeSymbols([...bytes], face, drawsNatively) };
  }
  if (charset === JOHAB_CHARSET) return decodeJohabText(bytes);
  if (charset === WRITERS_CHARSET) {
    const language = cjkLanguageOfFamily(face);
    const own =
      language && [...leadBytes.keys()].find((known) => cjkLanguageOfCharset(known) === language);
    const decoded = own && decodeCharsetText(bytes, own, face, drawsNatively);
    if (decoded && decoded.problem === undefined) return decoded;
  }
  const builtIn = builtInCharsets.get(charset);
  if (builtIn) {
    const units = Array.from(bytes, (byte, start): TextUnit => {
      const fence = fenceOf(byte, face);
      if (fence !== undefined) return { text: fence, start, count: 1, face: "symbol" };
      return unit(builtIn(byte), start, 1);
    });
    return { units };
  }
  if (labelOf(charset) === undefined) return { problem: "undefined character set" };
  const decoder = characterDecoder(charset);
  if (!decoder) return { problem: "character set decoder unavailable" };

  const units: TextUnit[] = [];
  const isLead = leadBytes.get(charset);
  for (let at = 0; at < bytes.length; ) {
    const count = isLead?.(bytes[at]!) ? 2 : 1;
    if (at + count > bytes.length) return { problem: "truncated double-byte character" };
    try {
      units.push(unit(decoder.decode(bytes.subarray(at, at + count)), at, count));
    } catch {
      return { problem: "byte undefined in code page" };
    }
    at += count;
  }
  return { units };
}

function unit(text: string, start: number, count: number): TextUnit {
  return { text, start, count, face: "authored" };
}

/** Symbols keep their bytes, often shifted to a place of their own. */
export function decodeUnicodeText(
  text: string,
  { charset, face }: Pick<LogicalFont, "charset" | "face">,
  drawsNatively: (text: string) => boolean,
): TextUnit[] {
  const codes = Array.from(text, (character) => character.charCodeAt(0));
  const areSymbols = codes.every((code) => code < 0x100 || (code >= SHIFT && code < SHIFT + 0x100));
  if (areSymbols && (charset === SYMBOL_CHARSET || isSymbolFont(face))) {
    const bytes = codes.map((code) => code & 0xff);
    return decodeSymbols(bytes, face, drawsNatively);
  }
  let start = 0;
  return Array.from(text, (character) => {
    start += character.length;
    return unit(character, start - character.length, character.length);
  });
}

const SHIFT = 0xf000;

function decodeSymbols(
  bytes: readonly number[],
  face: string,
  drawsNatively: (text: string) => boolean,
): TextUnit[] {
  const shifted = bytes.map((byte) => String.fromCharCode(SHIFT + byte));
  const isSubstituted =
    !isSymbolFont(face) &&
    !hasOwnSymbols(face) &&
    shifted.length > 0 &&
    !drawsNatively(shifted.join(""));
  const mappedFace = isSubstituted ? substituteSymbolFamily : face;
  return shifted.map((character, start) => {
    const symbol = symbolTextOf(bytes[start]!, mappedFace);
    if (symbol !== undefined) return { text: symbol, start, count: 1, face: "symbol" };
    return { text: character, start, count: 1, face: isSubstituted ? "substitute" : "authored" };
  });
}
