/*
 * Builds bitmaps in memory to check both ends of the shrinking: a wide picture comes out as a JPEG
 * of 2000 dots, and one whose header claims too many is refused.
 */
import { OoxmlDecodedImageLimitError } from "@orvane/core/errors/coded-errors";
import { expect, test } from "vitest";
import { shrinkPicture } from "./office-work.ts";
import { smallerPicture } from "./smaller-picture.ts";

/** 3000 dots beside each other, as a program of Windows writes them. */
function wideBitmap(height = 1): Uint8Array {
  // 54 bytes of headers, then one row: 3000 dots of 3 bytes. A greater height changes only the
  // header.
  const bytes = Buffer.alloc(54 + 9000);
  bytes.write("BM");
  for (const [at, value] of [
    [2, bytes.length],
    [10, 54],
    [14, 40],
    [18, 3000],
    [22, height],
    [26, 1 | (24 << 16)],
  ] as const)
    bytes.writeUInt32LE(value, at);
  return bytes;
}

test("a picture that models can't be told becomes a smaller one of a kind they know", async () => {
  const bytes = Buffer.from((await shrinkPicture(["ann"], async () => wideBitmap()))!);
  expect(bytes.subarray(0, 3).toString("hex")).toBe("ffd8ff");
  // In this frame header the width follows 7 bytes after the marker's start.
  const frame = bytes.indexOf(Buffer.of(0xff, 0xc0));
  expect(bytes.readUInt16BE(frame + 7)).toBe(2000);
  expect(await shrinkPicture(["ann"], async () => Buffer.from("no picture"))).toBeUndefined();
});

test("a few bytes that unfold to gigabytes are refused by what they say of their size", async () => {
  // 3000 × 1,000,000 dots exceed the limit of 2 ** 27.
  await expect(smallerPicture(wideBitmap(1_000_000))).rejects.toThrow(OoxmlDecodedImageLimitError);
});
