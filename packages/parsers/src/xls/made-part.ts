// A file that holds nothing but one part of markup, made of what a workbook stores, and the
// pictures that it names.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { StoredPicture } from "../drawing/drawing-context.ts";
import { type OfficeParts, Relationships } from "../package/office-package.ts";
import type { XmlElement } from "../xml/xml-element.ts";

/**
 * Answers for an office package out of memory: the tree and relationships given to the constructor
 * go out under a single part name. Any other name makes readXml throw, yet gets an empty set from
 * relationshipsOf.
 */
export class MadePart implements OfficeParts {
  readonly usage = noResourceUsage;
  readonly partNames: readonly [string];

  readonly #root: XmlElement;
  readonly #relationships: Relationships;
  readonly #pictures: readonly (StoredPicture | undefined)[];

  constructor(
    part: string,
    root: XmlElement,
    relationships: Relationships,
    pictures: readonly (StoredPicture | undefined)[] = [],
  ) {
    this.partNames = [part];
    this.#root = root;
    this.#relationships = relationships;
    this.#pictures = pictures;
  }

  beginOperation(): void {}

  readXml(part: string): XmlElement {
    if (part !== this.partNames[0]) throw new Error(`The workbook has no part ${part}`);
    return this.#root;
  }

  relationshipsOf(part: string): Relationships {
    return part === this.partNames[0] ? this.#relationships : new Relationships([]);
  }

  /**
   * Throws even for the part's own name, as its markup is held as elements and not as bytes.
   */
  read(part: string): Uint8Array<ArrayBuffer> {
    throw new Error(`The workbook has no part ${part}`);
  }

  /**
   * Gaps in the list are passed over, and a path that no picture has gives an empty string instead
   * of an error.
   */
  pictureTypeOf(part: string): string {
    return this.#pictures.find((picture) => picture?.imagePath === part)?.mimeType ?? "";
  }
}
