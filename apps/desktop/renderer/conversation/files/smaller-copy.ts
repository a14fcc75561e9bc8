// Copies of pictures that are too large for a page to draw: it would wait for each, whenever
// it is painted. Huge ones take long, and much memory: they are made one after the other, and
// others don't wait behind them.

import { picturePixels } from "../../sandbox/picture-pixels.ts";
import { pictureByAddress } from "./made-pictures.ts";
import { PictureMaker } from "./picture-maker.ts";

const startWorker = () =>
  new Worker(new URL("../../sandbox/smaller-copy.worker.ts", import.meta.url), { type: "module" });
const usual = new PictureMaker(startWorker);
const huge = new PictureMaker(startWorker);
/** The photos of most cameras have less. */
const HUGE_PIXELS = 2 ** 26;
/** The shell lets pages draw no more, either. */
const MOST_DRAWN = 2 ** 25;

/** Its address; undefined for what is no picture, or one that is far too large. */
export const smallerCopy = pictureByAddress(async (url) => copyOf(await download(url)));

async function download(url: string): Promise<Blob> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(String(response.status));
  return response.blob();
}

const small = new Set<string>();

/** The shell looks at what comes by it. A picture that a person has just chosen doesn't. */
export function isKnownToFit(url: string): boolean {
  return !url.startsWith("blob:") || small.has(url);
}

/** Its own address, or that of a copy. */
export async function fittingPicture(url: string): Promise<string | undefined> {
  const pixels = await download(url).then(picturePixels, () => 0);
  if (pixels > MOST_DRAWN) return smallerCopy(url);
  small.add(url);
  return url;
}

/**
 * It shows the same and says no more: photos tell where and when they were taken. Undefined for
 * what is no picture, or one that is far too large.
 */
export async function copyOf(file: Blob): Promise<Blob | undefined> {
  const maker = (await picturePixels(file)) > HUGE_PIXELS ? huge : usual;
  return maker.make(file);
}
