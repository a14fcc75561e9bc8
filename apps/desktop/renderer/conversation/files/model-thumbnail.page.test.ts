/*
 * Checks by counting fetches which results of modelThumbnail are remembered: a file that can't be
 * drawn is, a failed request isn't.
 */
import { afterEach, expect, test, vi } from "vitest";
import { MODEL3D_THUMBNAIL_MAX_BYTES, modelThumbnail } from "./model-thumbnail.ts";

/**
 * The spy only counts; requests still go through to the real fetch.
 */
const asked = vi.spyOn(window, "fetch");
afterEach(() => asked.mockClear());

const addressOf = (...parts: BlobPart[]) => URL.createObjectURL(new Blob(parts));

// The first file is 8 bytes of text plus the full limit, so it is just over.
test.each([
  ["too large", addressOf("v 0 0 0\n", new Uint8Array(MODEL3D_THUMBNAIL_MAX_BYTES))],
  ["unreadable", addressOf("hello")],
])("A file that is %s has no picture, and isn't asked for again", async (_name, address) => {
  // Two calls at once and a third afterwards must share a single request.
  const [picture, same] = await Promise.all([modelThumbnail(address), modelThumbnail(address)]);
  expect([picture, same, await modelThumbnail(address)]).toEqual([undefined, undefined, undefined]);
  expect(asked).toHaveBeenCalledTimes(1);
});

test("A file that can't be had is asked for again the next time", async () => {
  const address = "/no-such-model.glb";
  expect([await modelThumbnail(address), await modelThumbnail(address)]).toEqual([
    undefined,
    undefined,
  ]);
  expect(asked).toHaveBeenCalledTimes(2);
});
