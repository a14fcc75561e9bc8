import { expect, test } from "vitest";
import { codeLanguageOf } from "./code-language.ts";
import { decodeTextBytes } from "./decode-text.ts";
import { parseDelimitedText } from "./delimited.ts";

test.each([
  ["UTF-8 with a mark", [0xef, 0xbb, 0xbf, 0x61]],
  ["UTF-16", [0xff, 0xfe, 0x61, 0x00]],
  ["UTF-16, high byte first", [0xfe, 0xff, 0x00, 0x61]],
])("%s is read without its mark", (_name, bytes) => {
  expect(decodeTextBytes(Uint8Array.from(bytes))).toBe("a");
});

test("Text that is no UTF-8 is read as Chinese systems write it", () => {
  expect(decodeTextBytes(Uint8Array.of(0xc4, 0xe3, 0xba, 0xc3))).toBe("你好");
});

test.each([
  ["a quoted cell over two lines", 'a,b\r\n"x\ny",2', [["x\ny", "2"]]],
  ["doubled quotes", 'a\n"say ""hi"""', [['say "hi"']]],
  ["a quote amid a cell", 'a\n5" pipe', [['5" pipe']]],
  ["blank lines, and short rows", "a,b\n\n\n1\n", [["1", ""]]],
])("A table reads %s", (_name, text, rows) => {
  expect(parseDelimitedText(text, ",").rows).toEqual(rows);
});

test("A long table stops after its first rows, beside the header", () => {
  const text = Array.from({ length: 2501 }, (_, index) => `row,${index}`).join("\n");
  const { headers, rows } = parseDelimitedText(`\ufeff${text}`, ",");
  expect([headers, rows.length, rows.at(-1)]).toEqual([["row", "0"], 2000, ["row", "2000"]]);
});

test.each([
  ["Dockerfile", "dockerfile"],
  ["src/GNUmakefile", "makefile"],
  ["a.tsx?raw", "tsx"],
  ["deploy.zsh", "bash"],
  ["data.tsv", "text"],
])("%s is written in %s", (name, language) => {
  expect(codeLanguageOf(name)).toBe(language);
});
