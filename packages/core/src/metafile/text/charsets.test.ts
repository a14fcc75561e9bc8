/*
 * Checks how bytes or UTF-16 text from a metafile become separate pieces of text, depending on
 * character set, face name and whether the machine draws the face's private-use symbols. The byte
 * cases run through one helper that flattens a result to a string, while the last test calls the
 * Unicode decoder directly. Font availability is faked by two constant functions, so no canvas is
 * needed.
 */
import { expect, test } from "vitest";
import { decodeCharsetText, decodeUnicodeText } from "./charsets.ts";

const native = () => true;
const missing = () => false;

/**
 * The bars show where one unit ends and the next begins, so a pair of bytes wrongly split would
 * fail. A problem takes the place of the text.
 */
function decode(charset: number, bytes: readonly number[], face = "Arial", draws = native) {
  const decoded = decodeCharsetText(Uint8Array.from(bytes), charset, face, draws);
  return decoded.problem ?? decoded.units.map(({ text }) => text).join("|");
}

test.each<[string, charset: number, bytes: readonly number[], expected: string]>([
  ["ANSI text", 0, [0x41, 0x80, 0xe4], "A|€|ä"],
  ["OEM text", 255, [0x41, 0x80, 0xe1], "A|Ç|ß"],
  ["Cyrillic text", 204, [0xcf], "П"],
  ["Japanese text", 128, [0x41, 0x93, 0xfa], "A|日"],
  ["a Japanese string that ends early", 128, [0x93], "truncated double-byte character"],
  ["bytes that Korean does not define", 129, [0xc9, 0x41], "byte undefined in code page"],
  ["an unknown set, even for plain letters", 99, [0x41], "undefined character set"],
  ["Johab syllables", 130, [0x88, 0x61, 0xd3, 0xbd, 0x5c], "가|힣|₩"],
  [
    "single Johab letters",
    130,
    [0x88, 0x41, 0x84, 0x61, 0x84, 0x44, 0x84, 0x41],
    "ㄱ|ㅏ|ㄳ|\u3164",
  ],
  ["Johab hanja", 130, [0xe0, 0x31], "伽"],
  ["a Johab string that ends early", 130, [0x88], "truncated double-byte character"],
  ["bytes that Johab does not define", 130, [0x80, 0x41], "byte undefined in code page"],
])("%s", (_name, charset, bytes, expected) => {
  expect(decode(charset, bytes)).toBe(expected);
});

test("symbols are mapped through their font, or through a substitute for a missing one", () => {
  expect(decode(2, [0x61], "Symbol")).toBe("α");
  expect(decode(2, [0x61], "House Signs", missing)).toBe("α");
  // A face that draws its own symbols keeps the byte in the private-use area: 0xf000 + 0x61 is
  // U+F061.
  expect(decode(2, [0x61], "House Signs", native)).toBe("\uf061");
  expect(decode(2, [0x4b, 0x24, 0x26], "MT Extra", missing)).toBe("…|ˆ|˙");
  expect(decode(0, [0x61, 0x66, 0x62], "Fences", missing)).toBe("(|)|b");
});

test("where a file doesn't tell its character set, the font does", () => {
  expect(decode(1, [0x61], "Symbol")).toBe("α");
  expect(decode(1, [0xd6, 0xd0], "SimSun")).toBe("中");
  // 0xd6 0xff is no valid Chinese pair, so the whole string is decoded again as windows-1252, byte
  // by byte.
  expect(decode(1, [0xd6, 0xff], "SimSun")).toBe("Ö|ÿ");
  expect(decode(1, [0xd6, 0xd0])).toBe("Ö|Ð");
});

test("newer files keep symbols as bytes, shifted or not, and all other text as it is", () => {
  const wide = (text: string, charset: number, face: string) =>
    decodeUnicodeText(text, { charset, face }, missing).map((unit) => unit.text);
  expect(wide("\uf061b", 2, "Symbol")).toEqual(["α", "β"]);
  // U+03B1 lies outside both 0x00–0xff and 0xf000–0xf0ff, so it stays text despite the symbol
  // face.
  expect(wide("α", 0, "Symbol")).toEqual(["α"]);
  expect(wide("a𝄞", 0, "Arial")).toEqual(["a", "𝄞"]);
});
