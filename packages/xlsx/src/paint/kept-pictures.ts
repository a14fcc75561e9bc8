// What was made for the objects over the cells: pictures and painted charts. Those in
// sight stay; of the others the ones that were seen last, as far as the memory goes.

import type { DrawableImage } from "@orvane/core/image/content-frame";

interface Kept {
  readonly image: DrawableImage;
  /** Made for so many device pixels to a unit. */
  readonly scale: number;
  readonly bytes: number;
  readonly release: () => void;
}

const MOST_BYTES = 192 * 1024 * 1024;

export class KeptPictures {
  readonly #kept = new Map<object, Kept & { frame: number }>();
  #frame = 0;
  #bytes = 0;

  get(object: object): Kept | undefined {
    const known = this.#kept.get(object);
    if (!known) return undefined;
    known.frame = this.#frame;
    this.#kept.delete(object);
    this.#kept.set(object, known);
    return known;
  }

  set(object: object, kept: Kept): void {
    this.#drop(object);
    this.#kept.set(object, { ...kept, frame: this.#frame });
    this.#bytes += kept.bytes;
  }

  endFrame(): void {
    for (const [object, { frame }] of this.#kept) {
      if (this.#bytes <= MOST_BYTES) break;
      if (frame !== this.#frame) this.#drop(object);
    }
    this.#frame += 1;
  }

  clear(): void {
    for (const object of [...this.#kept.keys()]) this.#drop(object);
  }

  #drop(object: object): void {
    const known = this.#kept.get(object);
    if (!known) return;
    this.#kept.delete(object);
    this.#bytes -= known.bytes;
    known.release();
  }
}
