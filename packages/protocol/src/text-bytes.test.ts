/*
 * Feeds raw bytes to decodeTextBytes and compares whole strings, since no test looks at the
 * encoding that was chosen. The cases follow the decoder's own order: a mark at the start, UTF-16
 * without one, UTF-8, a stated encoding, the reader's locale, and last a guess from the bytes. Hex
 * strings stand where Buffer cannot write the old encoding itself.
 */
import { expect, test } from "vitest";
import { decodeTextBytes } from "./text-bytes.ts";

test.each([
  ["UTF-8 with a mark", [0xef, 0xbb, 0xbf, 0x61]],
  ["UTF-16", [0xff, 0xfe, 0x61, 0x00]],
  ["UTF-16, high byte first", [0xfe, 0xff, 0x00, 0x61]],
])("%s is read without its mark", (_name, bytes) => {
  expect(decodeTextBytes(Uint8Array.from(bytes), "en")).toBe("a");
});

test("UTF-16 is read where some program left its mark out", () => {
  // Six plain signs leave six zeros, all at odd places, which passes the least count of four and
  // means low byte first.
  const bytes = Buffer.from("a;名前;1\r\n", "utf16le");
  expect(decodeTextBytes(bytes, "en")).toBe("a;名前;1\r\n");
  // swap16 changes a buffer in place, so it works on a copy.
  expect(decodeTextBytes(Buffer.from(bytes).swap16(), "en")).toBe("a;名前;1\r\n");
});

// In the second row, c8b7c8cf is one run of four high bytes. An even run counts as paired, so it
// is read as gb18030.
test.each([
  ["c4e3bac3a3ac457863656cb1edb8f10d0ab5da32d0d0", "你好，Excel表格\r\n第2行"],
  ["c8b7c8cf", "确认"],
])("Text that is no UTF-8 is read as Chinese systems write it: %s", (bytes, text) => {
  expect(decodeTextBytes(Buffer.from(bytes, "hex"), "en")).toBe(text);
});

// The last row has traps for the guess: the ³ has no letter behind it, so it isn't Polish, and the
// á and í keep ý and ð from passing as Turkish.
test.each([
  "Name;Größe\r\nMüller;3",
  "DESCRIÇÃO;PREÇO\nInformação;5",
  "El niño comió 3 plátanos",
  "Déjà créée à l'été",
  "¿Qué? 5 m³ a £3, Þýðing á íslensku",
])("Text that spreadsheets of the West write keeps its accents: %j", (text) => {
  // Neither locale has an encoding of its own in the decoder, so both come to the guess.
  for (const locale of ["en", "zh-CN"])
    expect(decodeTextBytes(Buffer.from(text, "latin1"), locale)).toBe(text);
});

// In the first row five of six letters are among the frequent ones, about 0.83, well over the
// share of 0.38.
test.each([
  ["cff0e8e2e5f2", "Привет"],
  ["cde0e7e2e0ede8e52cd6e5ede00d0ad7e0e92c33", "Название,Цена\r\nЧай,3"],
])("Text that Russian systems write is read: %s", (bytes, text) => {
  expect(decodeTextBytes(Buffer.from(bytes, "hex"), "en")).toBe(text);
});

test.each([
  ["ja", "93fa967b8cea2c8365835883672c31", "日本語,テスト,1"],
  ["ko", "c7d1b1b9beee2c31", "한국어,1"],
  ["zh-HK", "c163c5e9a4a4a4e52c31", "繁體中文,1"],
  ["th", "e4b7c22c31", "ไทย,1"],
])("Spreadsheets of the reader's own country are read: %s", (locale, bytes, text) => {
  expect(decodeTextBytes(Buffer.from(bytes, "hex"), locale)).toBe(text);
});

// "en" brings no encoding of its own, so the bytes alone must decide.
test.each([
  ["Polish", "a3f3649f3b6d61b36120bff3b37461", "Łódź;mała żółta"],
  ["Czech", "4a69f8ed3b70f8ed6c699a206dec737461", "Jiří;příliš města"],
  ["Turkish", "49fefd6b20446ff0616e3b33", "Işık Doğan;3"],
  ["Greek", "cae1ebe7ecddf1e120f3e1f2", "Καλημέρα σας"],
  ["Hebrew", "faf7f6e9e120f9f0fae9", "תקציב שנתי"],
  ["Japanese", "8e52936391be98592c338cc293fc", "山田太郎,3個入"],
  ["Korean", "bcadbfefc6afbab0bdc32c31", "서울특별시,1"],
  ["Arabic", "c7e1caded1edd120c7e1d3e4e6ed", "التقرير السنوي"],
])("%s is read, whatever language the reader has chosen", (_name, bytes, text) => {
  expect(decodeTextBytes(Buffer.from(bytes, "hex"), "en")).toBe(text);
});

test("Quotation marks, dashes and the euro of Western programs are read", () => {
  const bytes = Buffer.from("93649165749694208520803320969320999c", "hex");
  expect(decodeTextBytes(bytes, "en")).toBe("“d‘et–” … €3 –“ ™œ");
});

test("A few broken bytes don't make all letters others", () => {
  // The lone 0xa9 becomes one replacement sign. Five other letters beyond ASCII are more than four
  // times one, so the text stays UTF-8; with four it wouldn't.
  const cut = Buffer.concat([Buffer.of(0xa9), Buffer.from("Année après année, 你好")]);
  expect(decodeTextBytes(cut, "en")).toBe("\ufffdAnnée après année, 你好");
});

// The last two rows state something useless: utf-8, which the bytes have already failed, and a
// name that TextDecoder refuses. Both fall through to the guess.
test.each([
  ["<meta charset=windows-1251>", "cff0e8e2e5f2", "Привет"],
  [
    `<meta http-equiv="Content-Type" content="text/html;charset=Shift_JIS">`,
    "93fa967b8cea",
    "日本語",
  ],
  [`<?xml version="1.0" encoding="ISO-8859-2"?>`, "b9e8", "šč"],
  ["<meta charset=utf-8>", "47f6dfe9", "Gößé"],
  ["<meta charset=klingon>", "47f6dfe9", "Gößé"],
])("%s says how the rest is written, if it can be so", (head, rest, text) => {
  const bytes = Buffer.concat([Buffer.from(head), Buffer.from(rest, "hex")]);
  expect(decodeTextBytes(bytes, "en")).toBe(head + text);
});
