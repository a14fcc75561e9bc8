/*
 * Tests the reader of the table's sector list by itself and then the opening of whole files.
 * `listOf` builds bare bytes without a signature and calls `readFatSectorList` directly, so that
 * single numbers in the header and the lists can be wrong. The other tests go through
 * `CompoundFile.open`, the last one with a file from `compoundFile`.
 */
import { expect, test } from "vitest";
import { compoundFile } from "./compound-file.fixture.ts";
import { CompoundFile, readFatSectorList } from "./compound-file.ts";

const free = 0xffffffff;
const end = 0xfffffffe;

/** A file of 512-byte sectors, whose header lists these. */
function listOf(listed: readonly number[], facts: { fat?: number; lists?: readonly number[][] }) {
  const { fat = 1, lists = [] } = facts;
  // Filled with 0xff, so that unwritten slots read as free marks. Behind the header lie 152
  // sectors, which makes 5000 a number out of range but leaves 10 to 118 valid.
  const bytes = new Uint8Array(512 * 3 + 512 * 150).fill(0xff);
  const view = new DataView(bytes.buffer);
  listed.forEach((sector, slot) => {
    view.setUint32(76 + slot * 4, sector, true);
  });
  lists.forEach((slots, at) => {
    slots.forEach((sector, slot) => {
      view.setUint32((at + 1) * 512 + slot * 4, sector, true);
    });
  });
  const firstDifatSector = lists.length > 0 ? 0 : end;
  const header = { sectorSize: 512, numFatSectors: fat, numDifatSectors: lists.length };
  return readFatSectorList(bytes, { ...header, firstDifatSector });
}

test("the sectors of the table are exactly those that the header promises", () => {
  const full = Array.from({ length: 109 }, (_, at) => at + 10);
  // A list fills one sector of 128 numbers: a table sector, 126 free marks, and the number of the
  // next list.
  const list = (first: number, next: number) => [first, ...Array(126).fill(free), next];
  expect(listOf([7], {})).toEqual([7]);
  expect(listOf([7, 3], {})).toBeUndefined();
  expect(listOf([7, 7], { fat: 2 })).toBeUndefined();
  expect(listOf([5000], {})).toBeUndefined();
  expect(listOf(full, { fat: 110, lists: [list(5, end)] })).toEqual([...full, 5]);
  expect(listOf(full, { fat: 110, lists: [list(5, 0)] })).toBeUndefined();
  // The second list holds nothing but marks and leads back to the first. No sector is repeated, so
  // only the missing end of the chain gives it away.
  expect(listOf(full, { fat: 110, lists: [list(5, 1), list(free, 0)] })).toBeUndefined();
});

test("other files are no compound files", () => {
  expect(CompoundFile.open(new Uint8Array(511))).toBeUndefined();
  expect(CompoundFile.open(new Uint8Array(4096))).toBeUndefined();
});

test("each of thousands of embedded objects is found", () => {
  const names = Array.from({ length: 4000 }, (_, index) => `_${index}`);
  const streams = names.map((name) => [`${name}/x`, new Uint8Array()] as const);
  // These make 8001 entries with the root, and the 4000 storages hang on one another in a single
  // row of siblings.
  const file = CompoundFile.open(compoundFile(Object.fromEntries(streams)));
  expect(names.filter((name) => !file?.inside(name)?.has("x"))).toEqual([]);
});
