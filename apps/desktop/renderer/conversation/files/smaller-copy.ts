// Copies of pictures that are too large for a page to draw: it would wait for each, whenever
// it is painted. They are made once for each address.

import { PictureMaker } from "./picture-maker.ts";

const copies = new Map<string, Promise<string | undefined>>();
const maker = new PictureMaker(
  () =>
    new Worker(new URL("../../sandbox/smaller-copy.worker.ts", import.meta.url), {
      type: "module",
    }),
);

/** Its address; undefined for what is no picture, or one that is far too large. */
export function smallerCopy(url: string): Promise<string | undefined> {
  const known = copies.get(url);
  if (known) return known;
  const copy = makeCopy(url).catch(() => undefined);
  copies.set(url, copy);
  // It may be there, or whole, the next time.
  void copy.then((address) => address ?? copies.delete(url));
  return copy;
}

async function makeCopy(url: string): Promise<string | undefined> {
  const response = await fetch(url);
  const picture = response.ok ? await maker.make(await response.blob()) : undefined;
  return picture && URL.createObjectURL(picture);
}
