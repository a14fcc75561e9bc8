// Small pictures of 3-D models, taken once for each address.

import { PictureMaker } from "./picture-maker.ts";

export const MODEL3D_THUMBNAIL_MAX_BYTES = 8 * 1024 * 1024;

const thumbnails = new Map<string, Promise<string | undefined>>();
const maker = new PictureMaker(
  () =>
    new Worker(new URL("../../sandbox/model3d/thumbnail.worker.ts", import.meta.url), {
      type: "module",
    }),
);

/** The address of a picture; undefined for whatever can't be drawn. */
export function modelThumbnail(url: string): Promise<string | undefined> {
  const known = thumbnails.get(url);
  if (known) return known;
  const thumbnail = makeThumbnail(url).catch(() => undefined);
  thumbnails.set(url, thumbnail);
  return thumbnail;
}

async function makeThumbnail(url: string): Promise<string | undefined> {
  const bytes = await download(url);
  if (!bytes) return undefined;
  const picture = await maker.make(bytes);
  return picture && URL.createObjectURL(picture);
}

async function download(url: string): Promise<ArrayBuffer | undefined> {
  const stop = new AbortController();
  const response = await fetch(url, { signal: stop.signal });
  const declared = Number(response.headers.get("Content-Length") ?? 0);
  if (!response.ok || declared > MODEL3D_THUMBNAIL_MAX_BYTES) {
    stop.abort();
    return undefined;
  }
  const bytes = await response.arrayBuffer();
  const { byteLength } = bytes;
  return byteLength > 0 && byteLength <= MODEL3D_THUMBNAIL_MAX_BYTES ? bytes : undefined;
}
