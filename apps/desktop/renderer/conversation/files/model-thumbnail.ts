// Small pictures of 3-D models.

import { pictureByAddress } from "./made-pictures.ts";
import { PictureMaker } from "./picture-maker.ts";

/**
 * 8 * 1024 * 1024 is 8,388,608 bytes. The model card checks the same limit before it asks.
 */
export const MODEL3D_THUMBNAIL_MAX_BYTES = 8 * 1024 * 1024;

/**
 * One maker serves all models, so they are drawn one at a time.
 */
const maker = new PictureMaker(
  () =>
    new Worker(new URL("../../sandbox/model3d/thumbnail.worker.ts", import.meta.url), {
      type: "module",
    }),
);

/** The address of a picture; undefined for whatever can't be drawn. */
export const modelThumbnail = pictureByAddress(async (url) => {
  const bytes = await download(url);
  return bytes && maker.make(bytes);
});

async function download(url: string): Promise<ArrayBuffer | undefined> {
  const stop = new AbortController();
  const response = await fetch(url, { signal: stop.signal });
  // Throwing differs from returning undefined: a failed request is tried again next time, while
  // undefined is kept as the answer.
  if (!response.ok) throw new Error(String(response.status));
  // A missing header counts as 0, so the real length is checked again after the download.
  const declared = Number(response.headers.get("Content-Length") ?? 0);
  if (declared > MODEL3D_THUMBNAIL_MAX_BYTES) {
    stop.abort();
    return undefined;
  }
  const bytes = await response.arrayBuffer();
  const { byteLength } = bytes;
  return byteLength > 0 && byteLength <= MODEL3D_THUMBNAIL_MAX_BYTES ? bytes : undefined;
}
