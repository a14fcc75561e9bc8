// Small pictures of 3-D models, taken once for each address. A worker draws them one
// after the other, so that the conversation never waits for a large model.

export const MODEL3D_THUMBNAIL_MAX_BYTES = 8 * 1024 * 1024;
/** A file can be made to keep its reader busy for ever. */
const TIME_LIMIT_MS = 60_000;

const thumbnails = new Map<string, Promise<string | undefined>>();
let lastDrawing: Promise<Blob | undefined> = Promise.resolve(undefined);
let worker: Worker | undefined;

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
  lastDrawing = lastDrawing.then(() => draw(bytes));
  const picture = await lastDrawing;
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

function draw(bytes: ArrayBuffer): Promise<Blob | undefined> {
  worker ??= new Worker(new URL("../../sandbox/model3d/thumbnail.worker.ts", import.meta.url), {
    type: "module",
  });
  const current = worker;
  return new Promise((resolve) => {
    const giveUp = () => {
      clearTimeout(timer);
      current.terminate();
      worker = undefined;
      resolve(undefined);
    };
    const timer = setTimeout(giveUp, TIME_LIMIT_MS);
    current.onerror = giveUp;
    current.onmessage = ({ data }: MessageEvent<Blob | undefined>) => {
      clearTimeout(timer);
      resolve(data);
    };
    current.postMessage(bytes, [bytes]);
  });
}
