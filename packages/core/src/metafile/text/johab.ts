// Johab, an older Korean character set that no platform decodes: the two bytes of a
// syllable hold its three letters in five bits each. Hanja and signs lie in an area of
// their own, which follows the usual Korean table.

import type { DecodedText, TextUnit } from "./decoded-text.ts";
import { strictDecoder } from "./strict-decoder.ts";

/**
 * Positions matter in both strings: an initial is found at its field minus 2, a final at its index
 * minus 1, because final index 0 means none.
 */
const initialJamo = "ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ";
const finalJamo = "ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ";
const INITIAL_FILL = 1;
const MEDIAL_FILL = 2;

/**
 * The first bad or cut-off character gives up the whole string; units already collected are not
 * returned.
 */
export function decodeJohabText(bytes: Uint8Array): DecodedText {
  const units: TextUnit[] = [];
  const koreanDecoder = strictDecoder("euc-kr");
  for (let at = 0; at < bytes.length; ) {
    const lead = bytes[at]!;
    if (lead < 0x80) {
      const text = lead === 0x5c ? "₩" : String.fromCharCode(lead);
      units.push({ text, start: at, count: 1, face: "authored" });
      at += 1;
      continue;
    }
    const trail = bytes[at + 1];
    if (trail === undefined) return { problem: "truncated double-byte character" };
    // The lead bytes of syllables (0x84–0xd3) and of signs (0xd9 and up) don't overlap, so the
    // second attempt cannot reinterpret a valid syllable.
    const text = decodeHangul(lead, trail) ?? decodeSign(lead, trail, koreanDecoder);
    if (text === undefined) return { problem: "byte undefined in code page" };
    units.push({ text, start: at, count: 2, face: "authored" });
    at += 2;
  }
  return { units };
}

function isBetween(value: number, first: number, last: number): boolean {
  return value >= first && value <= last;
}

/**
 * Below the top bit lie five bits each for initial, vowel and final. 0xd3bd holds 20, 29 and 29,
 * which become indexes 18, 20 and 27, and (18 * 21 + 20) * 28 + 27 added to 0xac00 gives U+D7A3.
 */
function decodeHangul(lead: number, trail: number): string | undefined {
  if (!isBetween(lead, 0x84, 0xd3)) return undefined;
  if (!isBetween(trail, 0x41, 0x7e) && !isBetween(trail, 0x81, 0xfe)) return undefined;
  const code = (lead << 8) | trail;
  const initialField = (code >> 10) & 31;
  const medialField = (code >> 5) & 31;
  const initial = isBetween(initialField, 2, 20) ? initialField - 2 : undefined;
  const medial = medialIndex(medialField);
  const final = finalIndex(code & 31);
  if (final === undefined) return undefined;

  if (initial !== undefined && medial !== undefined) {
    return String.fromCharCode(0xac00 + (initial * 21 + medial) * 28 + final);
  }
  const hasNoInitial = initialField === INITIAL_FILL;
  // Without a vowel only a single letter is valid: 0x8444 has final index 3 and gives the third
  // final, while an initial together with a final is refused.
  if (medialField === MEDIAL_FILL) {
    if (hasNoInitial) return final === 0 ? "\u3164" : finalJamo[final - 1];
    return final === 0 && initial !== undefined ? initialJamo[initial] : undefined;
  }
  const isVowel = hasNoInitial && medial !== undefined && final === 0;
  return isVowel ? String.fromCharCode(0x314f + medial) : undefined;
}

/** The codes leave gaps, so that no trail byte is a control character. */
function medialIndex(field: number): number | undefined {
  // Yields 0 to 20 without holes: 7 gives 4 and 10 gives 5.
  if (isBetween(field, 3, 7)) return field - 3;
  if (isBetween(field, 10, 15)) return field - 5;
  if (isBetween(field, 18, 23)) return field - 7;
  return isBetween(field, 26, 29) ? field - 9 : undefined;
}

/** 0 for syllables that end in their vowel. */
function finalIndex(field: number): number | undefined {
  if (isBetween(field, 1, 17)) return field - 1;
  return isBetween(field, 19, 29) ? field - 2 : undefined;
}

function decodeSign(lead: number, trail: number, decoder?: TextDecoder): string | undefined {
  const isFirstArea = isBetween(lead, 0xd9, 0xde);
  if (!isFirstArea && !isBetween(lead, 0xe0, 0xf9)) return undefined;
  if (!isBetween(trail, 0x31, 0x7e) && !isBetween(trail, 0x91, 0xfe)) return undefined;
  // Each lead byte covers two rows of 94 columns, and trails from 0xa1 belong to the second. For
  // 0xe0 0x31 the row is 0x4a and the column 0x21, so 0xca 0xa1 is decoded.
  const firstRow = isFirstArea ? (lead - 0xd9) * 2 + 0x21 : (lead - 0xe0) * 2 + 0x4a;
  const row = firstRow + (trail >= 0xa1 ? 1 : 0);
  const column = trail >= 0xa1 ? trail - 0x80 : trail <= 0x7e ? trail - 0x10 : trail - 0x22;
  try {
    return decoder?.decode(Uint8Array.of(row + 0x80, column + 0x80));
  } catch {
    return undefined;
  }
}
