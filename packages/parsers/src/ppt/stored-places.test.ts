/*
 * Lays out streams byte by byte, with lists of places and the edits that point at them, and checks
 * that `readPlaces` neither reads a shared list without bound nor gives up at a broken link. The
 * user's stream holds the place of the newest edit at byte 16.
 */
import { expect, test } from "vitest";
import { viewOf } from "../compound/byte-view.ts";
import { pptType } from "./ppt-records.ts";
import { readPlaces } from "./stored-places.ts";

test("thousands of editions that share one long list cost no more than a few", () => {
  const [listBytes, editBytes, edits] = [8_000_000, 36, 9000];
  const stream = new Uint8Array(8 + listBytes + edits * editBytes);
  const view = viewOf(stream);
  const begin = (at: number, type: number, size: number) => {
    view.setUint16(at + 2, type, true);
    view.setUint32(at + 4, size, true);
  };
  begin(0, pptType.places, listBytes);
  // A full run fills 16,384 bytes, its header and 4095 places, and each run names the same parts
  // from 1 on.
  for (let at = 8; at < listBytes; at += 4096 * 4) view.setUint32(at, (4095 << 20) | 1, true);
  const editAt = (index: number) => 8 + listBytes + index * editBytes;
  for (let index = 0; index < edits; index += 1) {
    begin(editAt(index), pptType.edit, editBytes - 8);
    view.setUint32(editAt(index) + 16, index === 0 ? 0 : editAt(index - 1), true);
    view.setUint32(editAt(index) + 24, index, true);
  }
  const user = new Uint8Array(20);
  viewOf(user).setUint32(16, editAt(edits - 1), true);

  // The second edit to claim the list brings the bytes left below zero, which ends the walk; the
  // id is still that of the newest edit.
  expect(readPlaces(stream, user)).toMatchObject({
    documentId: edits - 1,
    places: { size: 4095 },
  });
});

test("parts are found where the way to their list is damaged", () => {
  const stream = new Uint8Array(16 + 36);
  const view = viewOf(stream);
  view.setUint16(2, pptType.places, true);
  view.setUint32(4, 8, true);
  view.setUint32(8, (1 << 20) | 5, true);
  view.setUint32(12, 77, true);
  view.setUint16(16 + 2, pptType.edit, true);
  view.setUint32(16 + 4, 28, true);
  // The list should be told of here.
  view.setUint32(16 + 8 + 12, 999, true);
  const user = new Uint8Array(20);
  viewOf(user).setUint32(16, 16, true);
  // Place 999 lies beyond the 52 bytes, so the scan of the whole stream has to find part 5.
  expect([...readPlaces(stream, user).places]).toEqual([[5, 77]]);
});
