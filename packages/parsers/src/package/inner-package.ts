// A package that is a part of another one. Its parts go by names that lead through the outer
// one, "word/report.docx!/word/media/image1.png": whoever has such a name can read the part there.

import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { getOrMake } from "@orvane/core/get-or-make";
import type { XmlElement } from "../xml/xml-element.ts";
import type { OfficeParts, Relationships } from "./office-package.ts";

const END = "!/";

/** The part of the outer package that a name leads through, if it leads into one. */
export function outerPartOf(name: string): string | undefined {
  const end = name.indexOf(END);
  return end < 0 ? undefined : name.slice(0, end);
}

export class InnerPackage implements OfficeParts {
  readonly #file: OfficeParts;
  readonly #prefix: string;
  readonly #relationships = new Map<string, Relationships>();

  constructor(file: OfficeParts, outerPart: string) {
    this.#file = file;
    this.#prefix = outerPart + END;
  }

  #ownName(part: string): string {
    return part.startsWith(this.#prefix) ? part.slice(this.#prefix.length) : part;
  }

  get usage(): ResourceUsage {
    return this.#file.usage;
  }

  get partNames(): Iterable<string> {
    return Array.from(this.#file.partNames, (name) => this.#prefix + name);
  }

  beginOperation(): void {
    this.#file.beginOperation();
  }

  readXml(part: string): XmlElement {
    return this.#file.readXml(this.#ownName(part));
  }

  relationshipsOf(part: string): Relationships {
    return getOrMake(this.#relationships, part, () =>
      this.#file.relationshipsOf(this.#ownName(part)).behind(this.#prefix),
    );
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    return this.#file.read(this.#ownName(part));
  }

  pictureTypeOf(part: string): string {
    return this.#file.pictureTypeOf(this.#ownName(part));
  }

  openInner(part: string): OfficeParts | undefined {
    const inner = this.#file.openInner?.(this.#ownName(part));
    return inner && new InnerPackage(inner, this.#prefix.slice(0, -END.length));
  }
}
