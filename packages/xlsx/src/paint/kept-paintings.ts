// What was made for the objects over the cells. What is in sight stays; of the others, those
// that were seen last, as far as the memory goes.

interface Kept {
  readonly bytes: number;
  readonly release: () => void;
}

const MOST_BYTES = 128 * 1024 * 1024;

export class KeptPaintings<Painting extends Kept> {
  readonly #kept = new Map<object, { readonly painting: Painting; frame: number }>();
  #frame = 0;
  #bytes = 0;

  /** Looks at a painting, which doesn't count as having been seen. */
  peek(object: object): Painting | undefined {
    return this.#kept.get(object)?.painting;
  }

  get(object: object): Painting | undefined {
    const known = this.#kept.get(object);
    if (!known) return undefined;
    known.frame = this.#frame;
    this.#kept.delete(object);
    this.#kept.set(object, known);
    return known.painting;
  }

  /** Whether so much more may be kept, at the cost of what is out of sight. */
  makeRoom(bytes: number): boolean {
    for (const [object, { frame }] of this.#kept) {
      // The others may still come in this frame.
      if (this.#bytes + bytes <= MOST_BYTES || frame >= this.#frame - 1) break;
      this.#drop(object);
    }
    return this.#bytes + bytes <= MOST_BYTES;
  }

  set(object: object, painting: Painting): void {
    this.#drop(object);
    this.#kept.set(object, { painting, frame: this.#frame });
    this.#bytes += painting.bytes;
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
    this.#bytes -= known.painting.bytes;
    known.painting.release();
  }
}
