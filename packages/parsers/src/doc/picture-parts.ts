// The pictures of a document, as parts that its markup links to.

import type { ArtPicture } from "../office-art/art-pictures.ts";
import type { Relationship } from "../package/office-package.ts";

export class PictureParts {
  private readonly pictures = new Map<string, ArtPicture>();
  readonly links: Relationship[] = [];

  /** The relationship that leads to the picture; the same for the same name. */
  link(name: string, picture: ArtPicture | undefined): string | undefined {
    if (!picture) return undefined;
    const part = `media/${name}`;
    if (!this.pictures.has(part)) {
      this.pictures.set(part, picture);
      this.links.push({ id: part, kind: "image", part });
    }
    return part;
  }

  typeOf(part: string): string {
    return this.pictures.get(part)?.mimeType ?? "";
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    const picture = this.pictures.get(part);
    if (!picture) throw new Error(`The document has no part ${part}`);
    return new Uint8Array(picture.read());
  }
}
