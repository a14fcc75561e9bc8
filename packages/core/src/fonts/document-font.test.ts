/*
 * Checks that a scrambled font, given its GUID key, is prepared to the same bytes as the plain
 * one, and that a missing or malformed key throws.
 */
import { expect, test } from "vitest";
import { everySign, prepareDocumentFont, unscrambleFont } from "./document-font.ts";
import { buildSentinelFont } from "./route-sentinels.ts";

const key = "{00112233-4455-6677-8899-AABBCCDDEEFF}";

test("a font that is stored scrambled can be read with its key alone", () => {
  const font = buildSentinelFont(512, 716, 204, 8192, 3072, "sentinel");
  // XOR undoes itself, so the same function also scrambles.
  const scrambled = unscrambleFont(font, key)!;
  expect([...scrambled.slice(0, 2)]).toEqual([0x00 ^ 0xff, 0x01 ^ 0xee]);
  const signs = () => everySign;
  expect(prepareDocumentFont(scrambled, signs, key)).toEqual(prepareDocumentFont(font, signs));
  expect(() => prepareDocumentFont(scrambled, signs)).toThrow("cannot be read");
  expect(() => prepareDocumentFont(scrambled, signs, "no key")).toThrow("no GUID");
});
