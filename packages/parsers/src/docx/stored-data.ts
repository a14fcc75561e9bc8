// What a file stores beside the text for programs that fill in templates: the properties of the
// document, and parts with markup of anybody's own. A value is found by the identifier of its
// part and a path such as "/ns0:order[1]/ns0:customer[1]". Nothing else of XPath is read.

import { getOrMake } from "@orvane/core/get-or-make";
import type { OfficeParts } from "../package/office-package.ts";
import { ifReadable } from "../source/coded-failure.ts";
import { element as makeElement } from "../xml/build-element.ts";
import { attribute, type XmlElement } from "../xml/xml-element.ts";

/** Each file has these parts under the same identifiers. Their relationships tell them apart. */
const properties: ReadonlyMap<string, string> = new Map([
  ["{6c3c8bc8-f283-45ae-878a-bab7291924a1}", "core-properties"],
  ["{6668398d-a668-4e3e-a5eb-62b293d839f1}", "extended-properties"],
]);

const plainStep = /^(?:[^:@[\]]+:)?([^:@[\]()*]+)(?:\[(\d+)\])?$/;

export class StoredData {
  readonly #file: OfficeParts;
  readonly #mainPart: string;
  #partsById: ReadonlyMap<string, string> | undefined;
  readonly #documents = new Map<string, XmlElement>();
  /** A list of a thousand entries is asked for each of them. */
  readonly #children = new WeakMap<XmlElement, ReadonlyMap<string, readonly XmlElement[]>>();

  constructor(file: OfficeParts, mainPart: string) {
    this.#file = file;
    this.#mainPart = mainPart;
  }

  /** There is none where the path leads nowhere, or to more than a text. */
  textAt(id: string, path: string): string | undefined {
    const [start, ...steps] = path.split("/");
    let place = start === "" ? this.#documentOf(id.toLowerCase()) : undefined;
    for (const step of steps) {
      const [, name = "", number = "1"] = plainStep.exec(step) ?? [];
      place = place && this.#childrenOf(place).get(name)?.[Number(number) - 1];
    }
    return place?.children.length === 0 ? place.text : undefined;
  }

  #childrenOf(element: XmlElement): ReadonlyMap<string, readonly XmlElement[]> {
    return getOrMake(this.#children, element, () => {
      const children = new Map<string, XmlElement[]>();
      for (const one of element.children) {
        const local = one.name.slice(one.name.indexOf(":") + 1);
        getOrMake(children, local, () => []).push(one);
      }
      return children;
    });
  }

  /** Where paths begin: it holds the part's root. */
  #documentOf(id: string): XmlElement {
    const read = () => makeElement("", {}, [this.#read(() => this.#partOf(id))]);
    return getOrMake(this.#documents, id, read);
  }

  #partOf(id: string): string | undefined {
    const kind = properties.get(id);
    if (kind !== undefined) return this.#file.relationshipsOf("").firstPart(kind);
    this.#partsById ??= new Map(
      this.#file
        .relationshipsOf(this.#mainPart)
        .partsOfKind("customXml")
        .flatMap((part) => {
          const description = this.#read(() =>
            this.#file.relationshipsOf(part).firstPart("customXmlProps"),
          );
          const itemId = attribute(description, "ds:itemID");
          return itemId === undefined ? [] : [[itemId.toLowerCase(), part]];
        }),
    );
    return this.#partsById.get(id);
  }

  #read(findPart: () => string | undefined): XmlElement | undefined {
    return ifReadable(() => {
      const part = findPart();
      return part === undefined ? undefined : this.#file.readXml(part);
    });
  }
}
