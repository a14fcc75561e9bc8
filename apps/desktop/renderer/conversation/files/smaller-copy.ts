// Copies of pictures that are too large for a page to draw: it would wait for each, whenever
// it is painted. The shell has most of them made elsewhere.

import { pictureFacts } from "../../sandbox/picture-facts.ts";
import { pictureByAddress } from "./made-pictures.ts";
import { PictureMaker } from "./picture-maker.ts";

const maker = new PictureMaker(
  () =>
    new Worker(new URL("../../sandbox/smaller-copy.worker.ts", import.meta.url), {
      type: "module",
    }),
);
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

/**
 * Its own address, or that of a copy. One that moves gets a copy, too: thousands of frames would
 * keep the page busy.
 */
export async function fittingPicture(url: string): Promise<string | undefined> {
  const facts = await download(url).then(pictureFacts, () => undefined);
  if (!facts || facts.isMoving || facts.pixels > MOST_DRAWN) return smallerCopy(url);
  small.add(url);
  return url;
}

/**
 * It shows the same and says no more: photos tell where and when they were taken. Undefined for
 * what is no picture, or one that is far too large.
 */
export const copyOf = (file: Blob, mostWidth?: number): Promise<Blob | undefined> =>
  maker.make({ file, mostWidth });
