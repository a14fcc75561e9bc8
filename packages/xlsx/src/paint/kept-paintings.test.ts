/*
 * Follows one painting of 100 MB through three frames, asking KeptPaintings each time for room for
 * another under its limit of 128 MB.
 */
import { expect, test } from "vitest";
import { KeptPaintings } from "./kept-paintings.ts";

test("paintings out of sight make room for others, those in sight don't", () => {
  const kept = new KeptPaintings<{ bytes: number; release: () => void }>();
  const large = { bytes: 100 * 1024 * 1024, release: () => {} };
  const object = {};
  expect(kept.makeRoom(large.bytes)).toBe(true);
  kept.set(object, large);
  expect(kept.makeRoom(large.bytes)).toBe(false);
  kept.endFrame();
  // It may be painted later in this frame.
  expect(kept.makeRoom(large.bytes)).toBe(false);
  // Now the painting was seen two frames ago, so makeRoom may drop it.
  kept.endFrame();
  expect(kept.makeRoom(large.bytes)).toBe(true);
  expect(kept.peek(object)).toBeUndefined();
});
