// The page's registered faces in a worker, under the same names, so that it measures and
// draws text as the page does.

import { type FaceFollower, type SharedFace, waitForFace } from "./face-registry.ts";
import { defaultFontSet } from "./font-set.ts";

/** The page has loaded the same face already; only a machine without rest takes longer. */
const mostMs = 5000;

export class MirroredFaces implements FaceFollower {
  readonly #faces = new Map<number, Promise<FontFace>>();

  add({ id, family, source, descriptors }: SharedFace): void {
    const create = async () => {
      const bytes = typeof source === "string" ? source : await source.arrayBuffer();
      const face = new FontFace(family, bytes, descriptors);
      defaultFontSet()?.add(face);
      return face.load();
    };
    const face = create();
    this.#faces.set(id, face);
    // Names that the machine does not know are tried and given up on the page as well.
    face.catch(() => {});
  }

  remove(id: number): void {
    void this.#faces.get(id)?.then(
      (face) => defaultFontSet()?.delete(face),
      () => {},
    );
    this.#faces.delete(id);
  }

  /** Ends when text can be drawn with all that have come so far. */
  async loaded(): Promise<void> {
    await waitForFace(Promise.allSettled(this.#faces.values()), { ms: mostMs });
  }
}
