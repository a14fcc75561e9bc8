/*
 * Checks that readLogFont finds the right face name from raw bytes when the font names only the
 * writer's character set.
 */
import { expect, test } from "vitest";
import { RecordCursor } from "../record-cursor.ts";
import { readLogFont } from "./log-font.ts";
import { logFont } from "./wmf-file.fixture.ts";

// The é of "Café" is a high byte as well, so that name must pass through the East Asian attempts
// without a match.
test.each([
  ["宋体", [0xcb, 0xce, 0xcc, 0xe5]],
  ["黑体", [0xba, 0xda, 0xcc, 0xe5]],
  ["ＭＳ 明朝", [0x82, 0x6c, 0x82, 0x72, 0x20, 0x96, 0xbe, 0x92, 0xa9]],
  ["新細明體", [0xb7, 0x73, 0xb2, 0xd3, 0xa9, 0xfa, 0xc5, 0xe9]],
  ["굴림", [0xb1, 0xbc, 0xb8, 0xb2]],
  ["Café", [0x43, 0x61, 0x66, 0xe9]],
])("a face named %s is known in the character set of its writer", (face, bytes) => {
  const name = String.fromCharCode(...bytes);
  const font = logFont({ charset: 1, face: name });
  expect(readLogFont(new RecordCursor(font, 0, font.length)).face).toBe(face);
});
