// A file that holds nothing but a few parts of markup, made of what a workbook stores, and the
// pictures that they name.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { StoredPicture } from "../drawing/drawing-context.ts";
import { type OfficeParts, Relationships } from "../package/office-package.ts";
import type { XmlElement } from "../xml/xml-element.ts";

export class MadeParts implements OfficeParts {
  readonly usage = noResourceUsage;

  readonly #parts: ReadonlyMap<string, XmlElement>;
  readonly #relationships: Relationships;
  readonly #pictures: readonly (StoredPicture | undefined)[];

  /** All parts name others in the same way. */
  constructor(
    parts: ReadonlyMap<string, XmlElement>,
    relationships: Relationships,
    pictures: readonly (StoredPicture | undefined)[] = [],
  ) {
    this.#parts = parts;
    this.#relationships = relationships;
    this.#pictures = pictures;
  }

  get partNames(): Iterable<string> {
    return this.#parts.keys();
  }

  beginOperation(): void {}

  readXml(part: string): XmlElement {
    const root = this.#parts.get(part);
    if (!root) throw new Error(`The workbook has no part ${part}`);
    return root;
  }

  relationshipsOf(part: string): Relationships {
    return this.#parts.has(part) ? this.#relationships : new Relationships([]);
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    throw new Error(`The workbook has no part ${part}`);
  }

  pictureTypeOf(part: string): string {
    return this.#pictures.find((picture) => picture?.imagePath === part)?.mimeType ?? "";
  }
}
