// The page's registered faces in a worker, under the same names, so that it measures and
// draws text as the page does.

import { type FaceFollower, keepSource, type SharedFace, waitForFace } from "./face-registry.ts";
import { defaultFontSet } from "./font-set.ts";

/** The page has loaded the same face already; only a machine that is busy takes longer. */
const MOST_MS = 2000;

interface MirroredFace {
  readonly face: Promise<FontFace>;
  /** Ends when text waits no longer for it. */
  readonly arrival: Promise<unknown>;
}

export class MirroredFaces implements FaceFollower {
  readonly #faces = new Map<number, MirroredFace>();

  add({ id, family, source, descriptors }: SharedFace): void {
    const create = async () => {
      const own = source instanceof Blob ? await source.arrayBuffer() : source;
      const face = new FontFace(family, own, descriptors);
      keepSource(face, source);
      defaultFontSet()?.add(face);
      return face.load();
    };
    const face = create();
    this.#faces.set(id, { face, arrival: waitForFace(face, { ms: MOST_MS }) });
  }

  remove(id: number): void {
    this.#faces.get(id)?.face.then(
      (face) => defaultFontSet()?.delete(face),
      // A face that could not be loaded draws nothing.
      () => {},
    );
    this.#faces.delete(id);
  }

  clear(): void {
    for (const id of [...this.#faces.keys()]) this.remove(id);
  }

  /** Ends when text can be drawn with all that have come so far. */
  async loaded(): Promise<void> {
    await Promise.all(Array.from(this.#faces.values(), ({ arrival }) => arrival));
  }

  /** The faces that an answer names were posted before it. */
  async loadedWith<Answer>(answer: Promise<Answer>): Promise<Answer> {
    const found = await answer;
    await this.loaded();
    return found;
  }
}
