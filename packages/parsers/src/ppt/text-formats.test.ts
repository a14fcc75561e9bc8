/*
 * Feeds hand-packed masks and members to `FormatReader`. Where several formats share a buffer, a
 * wrong length in one would shift those behind it, so the later results also show that the earlier
 * ones ended in the right place.
 */
import { expect, test } from "vitest";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { FormatReader } from "./text-formats.ts";

test("the seventeenth bullet that a text names doesn't garble the letters behind it", () => {
  const hasSize = 1 << 17;
  const size = 12;
  const places = [15, 16, 17];
  // Each format is a long mask, a word of flags and a word of size. Place 16 sets bit 14 alone,
  // beyond the four bits from 10 to 13.
  const numbers = places.flatMap((place) => [
    hasSize | (place << 10),
    (place << 10) | (size << 16),
  ]);
  const reader = new FormatReader(new StreamBytes(new Uint8Array(Int32Array.from(numbers).buffer)));
  const read = places.map(() => reader.letters());
  expect(read).toEqual(places.map((addedBullet) => ({ addedBullet, size })));
});

test("embossed letters, which are often as light as the slide, cast a shadow", () => {
  const embossed = 1 << 9;
  const bytes = new Uint8Array(Int32Array.of(embossed, embossed).buffer);
  expect(new FormatReader(new StreamBytes(bytes)).letters()).toEqual({ shadow: true });
});

test("letters keep their language, whatever the spelling check has noted beside it", () => {
  const [spelling, english, direction, place] = [1, 0x0409, 0, [0, 0]];
  const marks = [1, 0, 7, 7];
  // The mask sets bits 0, 1, 2, 5, 6 and 9; the last brings a count of 1 and one long to skip.
  const noted = [0b10_0110_0111, 0, spelling, 0x0804, english, direction, ...place, ...marks];
  const words = Uint16Array.of(...noted, 0b10, 0, 0x0411);
  const reader = new FormatReader(new StreamBytes(new Uint8Array(words.buffer)));
  expect([reader.language(), reader.language()]).toEqual(["zh-CN", "ja-JP"]);
});
