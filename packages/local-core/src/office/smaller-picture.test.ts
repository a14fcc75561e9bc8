import { expect, test } from "vitest";
import { shrinkPicture } from "./office-work.ts";

/** 3000 dots beside each other, as a program of Windows writes them. */
function wideBitmap(): Uint8Array {
  const bytes = Buffer.alloc(54 + 9000);
  bytes.write("BM");
  for (const [at, value] of [
    [2, bytes.length],
    [10, 54],
    [14, 40],
    [18, 3000],
    [22, 1],
    [26, 1 | (24 << 16)],
  ] as const)
    bytes.writeUInt32LE(value, at);
  return bytes;
}

test("a picture that models can't be told becomes a smaller one of a kind they know", async () => {
  const bytes = Buffer.from((await shrinkPicture("ann", async () => wideBitmap()))!);
  expect(bytes.subarray(0, 3).toString("hex")).toBe("ffd8ff");
  const frame = bytes.indexOf(Buffer.of(0xff, 0xc0));
  expect(bytes.readUInt16BE(frame + 7)).toBe(2000);
  expect(await shrinkPicture("ann", async () => Buffer.from("no picture"))).toBeUndefined();
});
