/*
 * Checks inflate against what zlib packs: round trips, damaged input and a limit on the size.
 * Z_FIXED forces the usual codes, Z_HUFFMAN_ONLY leaves out repeats, and level 0 stores the bytes
 * as they are.
 */
import { constants, deflateRawSync } from "node:zlib";
import { expect, test } from "vitest";
import { inflate } from "./inflate.ts";

/** The same each time, and of no pattern. */
function noise(length: number, most: number): Uint8Array {
  let state = 1;
  return Uint8Array.from({ length }, () => {
    state = (state * 48_271) % 0x7fffffff;
    return (state >> 8) % most;
  });
}

const words = Buffer.from(Array.from(noise(20_000, 200), (one) => `word${one} `).join(""));
/**
 * For the long codes, clz32 gives 16 for half of the numbers and 31 for just one. Signs that rare
 * can get more than ten bits, which `quick` doesn't hold.
 */
const texts = [
  ["nothing", new Uint8Array()],
  ["one byte", noise(1, 256)],
  ["words", words],
  ["signs with long codes", Uint8Array.from({ length: 2 ** 16 }, (_, at) => Math.clz32(at))],
  ["what can't be made smaller", noise(100_000, 256)],
  ["the same again and again", new Uint8Array(300_000)],
] as const;
const { Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY } = constants;
const ways = [Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY].map((strategy) => ({ strategy }));

test.each(texts)("gives back %s, whatever the file says of its size", (_name, text) => {
  for (const way of [...ways, { level: 0 }]) {
    const packed = deflateRawSync(text, way);
    // Zero makes the output grow from nothing; nine too many makes it cut its buffer down at the
    // end.
    for (const declared of [text.length, 0, text.length + 9]) {
      const content = inflate(packed, declared, () => {});
      expect(Buffer.compare(content, text)).toBe(0);
      expect(content.buffer.byteLength).toBe(text.length);
    }
    expect(() => inflate(packed.subarray(0, -1), text.length, () => {})).toThrow();
  }
});

test("ends with an error or some text, whatever was damaged", () => {
  const packed = deflateRawSync(words);
  const places = noise(300, packed.length);
  let refused = 0;
  for (const [at, place] of places.entries()) {
    const damaged = Uint8Array.from(packed);
    // The mask runs from 1 to 255 and is never 0, so the byte does change.
    damaged[(at * 251 + place) % packed.length]! ^= 1 + (at % 255);
    try {
      inflate(damaged, words.length, (size) => {
        if (size > 2 * words.length) throw new Error("It grows");
      });
    } catch {
      refused += 1;
    }
  }
  expect(refused).toBeGreaterThan(0);
});

test("tells sizes as they are reached, and stops at once where one is refused", () => {
  const packed = deflateRawSync(new Uint8Array(10_000_000));
  const sizes: number[] = [];
  const refuse = (size: number) => {
    sizes.push(size);
    if (size > 1_000_000) throw new Error("Too large");
  };
  expect(() => inflate(packed, 10_000_000, refuse)).toThrow("Too large");
  // Two checks are at most 65,536 + 258 bytes apart here, so the first size above 1,000,000 is at
  // most 1,065,794.
  expect(sizes.at(-1)).toBeLessThan(1_200_000);
});
