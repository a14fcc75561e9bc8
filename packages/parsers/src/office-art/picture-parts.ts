// The pictures of an older file, as parts that its markup links to.

import type { Relationship } from "../package/office-package.ts";
import type { ArtPicture, LinkedPicture } from "./art-pictures.ts";

export class PictureParts {
  readonly #pictures = new Map<string, ArtPicture>();
  #linked = new Map<string, Relationship>();

  /** What is linked from here on belongs to another part. */
  beginPart(): ReadonlyMap<string, Relationship> {
    this.#linked = new Map();
    return this.#linked;
  }

  /** The same for the same name. */
  link(name: string, picture: ArtPicture): LinkedPicture {
    const part = `media/${name}`;
    this.#pictures.set(part, picture);
    this.#linked.set(part, { id: part, kind: "image", part });
    return { ...picture, link: part };
  }

  typeOf(part: string): string {
    return this.#pictures.get(part)?.mimeType ?? "";
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    const picture = this.#pictures.get(part);
    if (!picture) throw new Error(`The file has no part ${part}`);
    return new Uint8Array(picture.read());
  }
}
