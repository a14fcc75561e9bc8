// The pictures of an older file, as parts that its markup links to.

import { type ColorExchange, exchangeColors } from "@orvane/core/metafile/exchange-colors";
import type { Relationship } from "../package/office-package.ts";
import type { ArtPicture, LinkedPicture } from "./art-pictures.ts";

/** Each takes as long as another picture, and the file grows by nothing but a list of colours. */
const MOST_RECOLORINGS = 16;

export class PictureParts {
  readonly #pictures = new Map<string, ArtPicture>();
  /** The links to each picture in other colours, by the picture's own link. */
  readonly #recolored = new Map<string, Set<string>>();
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

  /** One that has many colours already keeps its own in all others. */
  linkRecolored(picture: LinkedPicture, colors: ColorExchange): LinkedPicture {
    const name = `${picture.link}/${Array.from(colors, (pair) => pair.join("-")).join()}`;
    const known = this.#recolored.get(picture.link) ?? new Set();
    if (!known.has(name) && known.size === MOST_RECOLORINGS) return picture;
    this.#recolored.set(picture.link, known.add(name));
    return this.link(name, { ...picture, read: () => exchangeColors(picture.read(), colors) });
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
