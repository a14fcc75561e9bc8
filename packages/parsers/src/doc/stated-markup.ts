// Most modifiers state one thing: an element of the markup, or attributes of one that several of them
// make up. Tables say which. What is stated later replaces what was stated before.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type Attributes, borderMarkup, isOn, setting } from "./word-markup.ts";

type Value = Attributes[string];
type Read<Names, Stated> = (value: StreamBytes, names: Names) => Stated;

/** The element, without its prefix, and what reads its value or all of it. */
export type Statement<Names = unknown> = readonly [string, Read<Names, Value | XmlElement>];
/** The element, and what reads some of its attributes. */
export type PartStatement<Part, Names = unknown> = readonly [Part, Read<Names, Attributes>];

/** What reads a single attribute. */
export const attribute =
  <Names>(name: string, read: Read<Names, Value>): Read<Names, Attributes> =>
  (value, names) => ({ [name]: read(value, names) });

/** From here on, values have any size, and borders a colour of their own. */
const FIRST_OF_ANY_SIZE = 0xc000;

export class StatedMarkup<Part extends string = never, Names = unknown> {
  readonly elements = new Map<string, XmlElement>();
  /** Those of elements that several modifiers make up. */
  readonly parts: Readonly<Record<Part, Attributes>>;
  readonly #values = new Map<number, StreamBytes>();
  readonly #whole: ReadonlyMap<number, Statement<Names>>;
  readonly #attributes: ReadonlyMap<number, PartStatement<Part, Names>> | undefined;
  readonly #names: Names;

  constructor(
    names: Names,
    whole: ReadonlyMap<number, Statement<Names>>,
    parts: Readonly<Record<Part, Attributes>>,
    attributes?: ReadonlyMap<number, PartStatement<Part, Names>>,
  ) {
    this.#names = names;
    this.#whole = whole;
    this.parts = parts;
    this.#attributes = attributes;
  }

  take(code: number, value: StreamBytes): void {
    this.#values.delete(code);
    this.#values.set(code, value);
    const [name, read] = this.#whole.get(code) ?? [];
    if (name) this.set(name, read?.(value, this.#names));
    const [part, readAttributes] = this.#attributes?.get(code) ?? [];
    if (part) Object.assign(this.parts[part], readAttributes?.(value, this.#names));
  }

  set(name: string, stated: Value | XmlElement): void {
    this.elements.set(name, typeof stated === "object" ? stated : setting(name, stated));
  }

  value(code: number): StreamBytes | undefined {
    return this.#values.get(code);
  }

  isOn(code: number, isOnBelow = false): boolean {
    const value = this.value(code);
    return value === undefined ? isOnBelow : isOn(value);
  }

  borders(sides: ReadonlyMap<number, string>): XmlElement[] {
    const borders = new Map<string, XmlElement>();
    for (const [code, value] of this.#values) {
      const side = sides.get(code);
      if (side) borders.set(side, borderMarkup(side, value, 0, code >= FIRST_OF_ANY_SIZE));
    }
    return [...borders.values()];
  }

  /** All that was stated. Other parts may stand in for its own. */
  markup(parts: Readonly<Record<string, Attributes>> = this.parts): XmlElement[] {
    const made = Object.entries(parts).filter(([, stated]) => Object.keys(stated).length > 0);
    return [
      ...this.elements.values(),
      ...made.map(([name, stated]) => element(`w:${name}`, stated)),
    ];
  }
}
