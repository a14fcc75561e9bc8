import { expect, test } from "vitest";
import { decodeTextBytes } from "./text-bytes.ts";

test.each([
  ["UTF-8 with a mark", [0xef, 0xbb, 0xbf, 0x61]],
  ["UTF-16", [0xff, 0xfe, 0x61, 0x00]],
  ["UTF-16, high byte first", [0xfe, 0xff, 0x00, 0x61]],
])("%s is read without its mark", (_name, bytes) => {
  expect(decodeTextBytes(Uint8Array.from(bytes))).toBe("a");
});

test("Text that is no UTF-8 is read as Chinese systems write it", () => {
  const chinese = "c4e3bac3a3ac457863656cb1edb8f10d0ab5da32d0d0";
  expect(decodeTextBytes(Buffer.from(chinese, "hex"))).toBe("你好，Excel表格\r\n第2行");
});

test.each([
  "Name;Größe\r\nMüller;3",
  "DESCRIÇÃO;PREÇO\nInformação;5",
  "El niño comió 3 plátanos",
  "Déjà créée à l'été",
])("Text that spreadsheets of the West write keeps its accents: %j", (text) => {
  expect(decodeTextBytes(Buffer.from(text, "latin1"))).toBe(text);
});
