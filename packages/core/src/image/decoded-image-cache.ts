// Decoded pictures of one document, kept for the next paint and the next place that
// shows them. A cache hangs on its owner: the function that yields the document's
// pictures, one and the same for the document's whole life. Paint under a lease: a
// bitmap that the cache gives up meanwhile stays usable until all leases of then have ended.
// Callers never close a bitmap from here.

import { getOrMake } from "../get-or-make.ts";
import {
  DEFAULT_DECODED_BYTE_BUDGET,
  type ImageResourceOptions,
  normalizeImageResources,
} from "./image-targets.ts";

interface Entry {
  readonly image: Promise<ImageBitmap | undefined>;
  /** Once it is there; until then the entry stays. */
  bitmap?: ImageBitmap;
}

interface Lease {
  /** Each lease gets a number of its own. */
  readonly id: number;
  readonly bytes: number;
}

export class DecodedImageCache {
  /** The one that was not asked for longest comes first. */
  readonly #entries = new Map<string, Entry>();
  /** How many entries hold a bitmap: a picture whose effects change nothing shares its source's. */
  readonly #holders = new Map<ImageBitmap, number>();
  readonly #leases = new Set<Lease>();
  /** What was given up, with the newest lease that may still need it; in the leases' order. */
  readonly #closeLater = new Map<ImageBitmap, number>();
  #lastLease = 0;
  #retainedBytes = 0;

  has(key: string): boolean {
    return this.#entries.has(key);
  }

  /** Callers that come while the picture is being made share it; a failure is not kept. */
  acquire(
    key: string,
    make: () => Promise<ImageBitmap | undefined>,
  ): Promise<ImageBitmap | undefined> {
    const known = this.#entries.get(key);
    if (known) {
      this.#entries.delete(key);
      this.#entries.set(key, known);
      return known.image;
    }
    const entry: Entry = {
      image: make().then(
        (bitmap) => {
          if (bitmap) this.#keep(entry, bitmap);
          else this.#entries.delete(key);
          return bitmap;
        },
        (error) => {
          this.#entries.delete(key);
          throw error;
        },
      ),
    };
    this.#entries.set(key, entry);
    return entry.image;
  }

  /** Gives back the function that ends the lease. */
  lease(bytes: number): () => void {
    const lease = { id: ++this.#lastLease, bytes };
    this.#leases.add(lease);
    this.#evict();
    return () => {
      if (!this.#leases.delete(lease)) return;
      const [oldest] = this.#leases;
      for (const [bitmap, newest] of this.#closeLater) {
        if (oldest && oldest.id <= newest) return;
        this.#closeLater.delete(bitmap);
        bitmap.close();
      }
    };
  }

  get retainedLimit(): number {
    if (this.#leases.size === 0) return DEFAULT_DECODED_BYTE_BUDGET;
    return Math.min(...[...this.#leases].map(({ bytes }) => bytes));
  }

  /** Keeps a bitmap usable beyond the lease under which it was had. Gives back how to end that. */
  hold(bitmap: ImageBitmap): () => void {
    this.#addHolder(bitmap);
    return () => this.#letGo(bitmap);
  }

  #keep(entry: Entry, bitmap: ImageBitmap): void {
    entry.bitmap = bitmap;
    this.#addHolder(bitmap);
    this.#evict(entry);
  }

  #addHolder(bitmap: ImageBitmap): void {
    const holders = this.#holders.get(bitmap) ?? 0;
    this.#holders.set(bitmap, holders + 1);
    this.#closeLater.delete(bitmap);
    if (holders === 0) this.#retainedBytes += bytesOf(bitmap);
  }

  #evict(newest?: Entry): void {
    const limit = this.retainedLimit;
    for (const [key, entry] of this.#entries) {
      if (this.#retainedBytes <= limit) return;
      if (!entry.bitmap || entry === newest) continue;
      this.#entries.delete(key);
      this.#letGo(entry.bitmap);
    }
  }

  #letGo(bitmap: ImageBitmap): void {
    const holders = (this.#holders.get(bitmap) ?? 1) - 1;
    if (holders > 0) {
      this.#holders.set(bitmap, holders);
      return;
    }
    this.#holders.delete(bitmap);
    this.#retainedBytes -= bytesOf(bitmap);
    if (this.#leases.size > 0) this.#closeLater.set(bitmap, this.#lastLease);
    else bitmap.close();
  }
}

function bytesOf({ width, height }: ImageBitmap): number {
  return width * height * 4;
}

const caches = new WeakMap<object, DecodedImageCache>();

export function decodedImageCacheOf(owner: object): DecodedImageCache {
  return getOrMake(caches, owner, () => new DecodedImageCache());
}

export function acquireDecodedImageLease(
  owner: object,
  imageResources?: ImageResourceOptions,
): () => void {
  const { decodedByteBudget } = normalizeImageResources(imageResources);
  return decodedImageCacheOf(owner).lease(decodedByteBudget);
}

/** Wrap each paint that shows pictures in this. */
export async function withImageLease<Result>(
  owner: object,
  imageResources: ImageResourceOptions | undefined,
  work: () => Promise<Result>,
): Promise<Result> {
  const release = acquireDecodedImageLease(owner, imageResources);
  try {
    return await work();
  } finally {
    release();
  }
}
