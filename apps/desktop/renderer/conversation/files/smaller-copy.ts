// Copies of pictures that are too large for a page to draw: it would wait for each, whenever
// it is painted. They are made once for each address. Huge ones take long, and much memory: they
// are made one after the other, and others don't wait behind them.

import { picturePixels } from "../../sandbox/picture-pixels.ts";
import { PictureMaker } from "./picture-maker.ts";

const copies = new Map<string, Promise<string | undefined>>();
const startWorker = () =>
  new Worker(new URL("../../sandbox/smaller-copy.worker.ts", import.meta.url), { type: "module" });
const usual = new PictureMaker(startWorker);
const huge = new PictureMaker(startWorker);
/** The photos of most cameras have less. */
const HUGE_PIXELS = 2 ** 26;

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
  const picture = response.ok ? await copyOf(await response.blob()) : undefined;
  return picture && URL.createObjectURL(picture);
}

/**
 * It shows the same and says no more: photos tell where and when they were taken. Undefined for
 * what is no picture, or one that is far too large.
 */
export async function copyOf(file: Blob): Promise<Blob | undefined> {
  const maker = (await picturePixels(file)) > HUGE_PIXELS ? huge : usual;
  return maker.make(file);
}
