// Takes XML apart in one pass, and refuses what is not well-formed. Names are told by the
// canonical prefix of their namespace. A document type is refused: entities of its own could
// grow without end.

import { entryOf } from "@orvane/core/entry-of";
import { canonicalName } from "./namespaces.ts";

/** What is wrong with the text. */
export class XmlFault extends Error {}

export interface XmlHandler {
  /** The attributes don't hold the declarations of namespaces. */
  open(name: string, attributes: ReadonlyMap<string, string>): void;
  text(text: string): void;
  close(): void;
  /** Asked while a tag is read: one with millions of attributes needn't be read to its end. */
  checkTag(attributes: number, letters: number): void;
}

interface Tag {
  /** The name as the file writes it. */
  readonly writtenName: string;
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  readonly isEmpty: boolean;
}

/** What prefixes mean in an element that declares some, and in those within it. */
interface Scope {
  readonly outer: Scope | undefined;
  readonly namespaces: ReadonlyMap<string, string>;
  /** Canonical names by written ones. Without a prefix, only elements have a namespace. */
  readonly elementNames: Map<string, string>;
  readonly attributeNames: Map<string, string>;
  /** Files repeat the same few tags thousands of times. By all that stands between "<" and ">". */
  readonly tags: Map<string, Tag>;
}

interface OpenTag {
  readonly name: string;
  readonly scope: Scope;
}

const MOST_KNOWN = 5000;
const LONGEST_KNOWN = 100;
const NAME_PLACES = 128;
const noAttributes: ReadonlyMap<string, string> = new Map();
const wellFormedName =
  /^[A-Z_a-z\xc0-\uffef][-.\w\xb7\xc0-\uffef]*(?::[A-Z_a-z\xc0-\uffef][-.\w\xb7\xc0-\uffef]*)?$/;
const namedSigns: Readonly<Record<string, string>> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
};

const TAB = 9;
const LINE_FEED = 10;
const SPACE = 32;
const EXCLAMATION_MARK = 33;
const SLASH = 47;
const EQUALS = 61;
const GREATER = 62;
const QUESTION_MARK = 63;

/** Cells and rows of sheets name their places, so that none has the tag of another. */
const isUnique = (text: string, tag: number) =>
  text.startsWith("c r=", tag) || text.startsWith("row r=", tag);
const isSpace = (code: number) => code === SPACE || code === LINE_FEED || code === TAB;

export class XmlScanner {
  readonly #text: string;
  readonly #handler: XmlHandler;
  readonly #open: OpenTag[] = [];
  /** The names and values of the last tag, in a list that all tags share: they are many. */
  readonly #written: string[] = [];
  readonly #names: string[] = Array.from({ length: NAME_PLACES }, () => "");
  #scope: Scope = scopeWithin(
    undefined,
    new Map([["xml", "http://www.w3.org/XML/1998/namespace"]]),
  );
  #at = 0;
  #hasRoot = false;

  constructor(text: string, handler: XmlHandler) {
    this.#text = text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text;
    this.#handler = handler;
  }

  /** Goes on to the tag or text that reaches this far. False at the end. */
  readTo(end: number): boolean {
    const text = this.#text;
    while (this.#at < end && this.#at < text.length) {
      const tag = text.indexOf("<", this.#at);
      if (tag !== this.#at) this.#readText(tag < 0 ? text.length : tag);
      if (tag < 0) break;
      switch (text.charCodeAt(tag + 1)) {
        case SLASH:
          this.#readEndTag(tag + 2);
          break;
        case EXCLAMATION_MARK:
          this.#readDeclaration(tag);
          break;
        case QUESTION_MARK:
          this.#at = this.#endOf("?>", tag + 2);
          break;
        default:
          this.#readTag(tag + 1);
      }
    }
    return this.#at < text.length;
  }

  readAll(): void {
    this.readTo(this.#text.length);
    const open = this.#open.at(-1);
    if (open) throw new XmlFault(`the element ${open.name} has no end`);
    if (!this.#hasRoot) throw new XmlFault("there is no element");
  }

  /** The namespace of a prefix, within the element that was opened last. */
  namespaceOf(prefix: string): string | undefined {
    let scope: Scope | undefined = this.#scope;
    while (scope && !scope.namespaces.has(prefix)) scope = scope.outer;
    return scope?.namespaces.get(prefix);
  }

  #readText(end: number): void {
    const text = this.#text.slice(this.#at, end);
    this.#at = end;
    if (this.#open.length > 0) {
      if (text.includes("]]>")) throw new XmlFault('"]]>" stands in a text');
      this.#handler.text(withSigns(text));
    } else if (/[^ \t\n\ufeff]/.test(text))
      throw new XmlFault("text stands outside of the element");
  }

  #readDeclaration(start: number): void {
    const text = this.#text;
    if (text.startsWith("<!--", start)) this.#at = this.#endOf("-->", start + 4);
    else if (text.startsWith("<![CDATA[", start) && this.#open.length > 0) {
      this.#at = this.#endOf("]]>", start + 9);
      this.#handler.text(text.slice(start + 9, this.#at - 3));
    } else if (text.startsWith("<![if ", start) || text.startsWith("<![endif]", start)) {
      // Older vector markup marks so what is meant for office programs.
      this.#at = this.#endOf("]>", start);
    } else if (text.startsWith("<!DOCTYPE", start))
      throw new XmlFault("it declares a document type, which no part may do");
    else throw new XmlFault("a declaration is unknown");
  }

  #endOf(sign: string, from: number): number {
    const at = this.#text.indexOf(sign, from);
    if (at < 0) throw new XmlFault(`"${sign}" is missing`);
    return at + sign.length;
  }

  #readEndTag(start: number): void {
    const text = this.#text;
    const open = this.#open.pop();
    if (!open || !text.startsWith(open.name, start))
      throw new XmlFault("an end tag has no beginning");
    const end = this.#pastSpace(start + open.name.length);
    if (text.charCodeAt(end) !== GREATER) throw new XmlFault("an end tag has no beginning");
    this.#at = end + 1;
    this.#handler.close();
    this.#scope = this.#open.at(-1)?.scope ?? this.#scope;
  }

  #readTag(start: number): void {
    const outer = this.#scope;
    const end = this.#text.indexOf(">", start);
    const mayRepeat = end - start < LONGEST_KNOWN && !isUnique(this.#text, start);
    const written = mayRepeat && this.#text.slice(start, end);
    const known = written ? outer.tags.get(written) : undefined;
    const tag = known ?? this.#takeApart(start);
    if (known) this.#at = end + 1;
    // A tag always means the same if it has no ">" in a value and no prefixes of its own.
    else if (written && this.#at === end + 1 && this.#scope === outer)
      if (outer.tags.size < MOST_KNOWN) outer.tags.set(written, tag);
    if (this.#open.length === 0) {
      if (this.#hasRoot) throw new XmlFault("there is more than one element");
      this.#hasRoot = true;
    }
    this.#handler.open(tag.name, tag.attributes);
    if (tag.isEmpty) {
      this.#handler.close();
      this.#scope = outer;
    } else this.#open.push({ name: tag.writtenName, scope: this.#scope });
  }

  #takeApart(start: number): Tag {
    const text = this.#text;
    let at = this.#endOfName(start);
    const writtenName = this.#nameIn(start, at);
    const attributes = this.#written;
    let count = 0;
    let declared: Map<string, string> | undefined;
    let letters = 0;
    for (;;) {
      const next = this.#pastSpace(at);
      const code = text.charCodeAt(next);
      if (code === GREATER || code === SLASH) {
        at = next;
        break;
      }
      if (next === at) throw new XmlFault("a tag has no end");
      at = this.#endOfName(next);
      const name = this.#nameIn(next, at);
      at = this.#pastSpace(at);
      if (text.charCodeAt(at) !== EQUALS) throw new XmlFault("an attribute has no value");
      const first = this.#pastSpace(at + 1) + 1;
      at = this.#endOfValue(first);
      const value = attributeValue(text.slice(first, at));
      at++;
      letters += value.length;
      if (name === "xmlns" || name.startsWith("xmlns:")) {
        declared ??= new Map();
        declared.set(name.slice(6), value);
      } else {
        attributes[2 * count] = name;
        attributes[2 * count + 1] = value;
        count++;
      }
      this.#handler.checkTag(count + (declared?.size ?? 0), letters);
    }
    const isEmpty = text.charCodeAt(at) === SLASH;
    if (isEmpty) at++;
    if (text.charCodeAt(at) !== GREATER) throw new XmlFault("a tag has no end");
    this.#at = at + 1;
    if (declared) this.#scope = scopeWithin(this.#scope, declared);
    const name = this.#canonicalName(writtenName, this.namespaceOf("") ?? "");
    return { writtenName, name, attributes: this.#attributesOf(count), isEmpty };
  }

  #attributesOf(count: number): ReadonlyMap<string, string> {
    if (count === 0) return noAttributes;
    const written = this.#written;
    const attributes = new Map<string, string>();
    for (let at = 0; at < 2 * count; at += 2)
      attributes.set(this.#canonicalName(written[at]!, ""), written[at + 1]!);
    // Two names of unknown namespaces may have become one.
    if (attributes.size < count) {
      const names = written.slice(0, 2 * count).filter((_, at) => at % 2 === 0);
      if (new Set(names).size < count) throw new XmlFault("an attribute is given twice");
    }
    return attributes;
  }

  /** A name without a prefix belongs to the usual namespace. */
  #canonicalName(written: string, usual: string): string {
    const { elementNames, attributeNames } = this.#scope;
    const names = usual === "" ? attributeNames : elementNames;
    const known = names.get(written);
    if (known !== undefined) return known;
    if (!wellFormedName.test(written)) throw new XmlFault("a name has signs that none may have");
    const colon = written.indexOf(":");
    const namespace = colon < 0 ? usual : this.namespaceOf(written.slice(0, colon));
    if (colon >= 0 && !namespace)
      throw new XmlFault(`the prefix of ${written.slice(0, 100)} is unknown`);
    const local = written.slice(colon + 1);
    const name = namespace ? canonicalName(namespace, local) : local;
    names.set(written, name);
    return name;
  }

  /** The same few names stand everywhere: most were read before, and are found without a copy. */
  #nameIn(start: number, end: number): string {
    const text = this.#text;
    const length = end - start;
    const ends = text.charCodeAt(start) * 7 + text.charCodeAt(end - 1);
    const place = (length * 31 + ends) % NAME_PLACES;
    const known = this.#names[place];
    if (known?.length === length && text.startsWith(known, start)) return known;
    const name = text.slice(start, end);
    this.#names[place] = name;
    return name;
  }

  #endOfName(start: number): number {
    const text = this.#text;
    let at = start;
    for (; at < text.length; at++) {
      const code = text.charCodeAt(at);
      if (code === EQUALS || code === GREATER || code === SLASH || isSpace(code)) break;
    }
    return at;
  }

  /** The search begins with the value's first letter, behind the quote. */
  #endOfValue(first: number): number {
    const quote = this.#text[first - 1];
    if (quote !== '"' && quote !== "'") throw new XmlFault("a value has no quotes");
    const end = this.#text.indexOf(quote, first);
    if (end < 0) throw new XmlFault("a value has no end");
    return end;
  }

  #pastSpace(start: number): number {
    let at = start;
    while (isSpace(this.#text.charCodeAt(at))) at++;
    return at;
  }
}

const scopeWithin = (outer: Scope | undefined, namespaces: ReadonlyMap<string, string>): Scope => ({
  outer,
  namespaces,
  elementNames: new Map(),
  attributeNames: new Map(),
  tags: new Map(),
});

function attributeValue(written: string): string {
  if (!/[<&\t\n]/.test(written)) return written;
  if (written.includes("<")) throw new XmlFault("a value has no end");
  // Values have one line.
  return withSigns(written.replace(/[\t\n]/g, " "));
}

/** Some signs stand for those that markup needs for itself. */
function withSigns(text: string): string {
  if (!text.includes("&")) return text;
  return text.replace(
    /&(?:#(\d+|x[\da-fA-F]+);|(\w+);)?/g,
    (_all, code?: string, name?: string) => {
      const sign =
        code === undefined
          ? entryOf(namedSigns, name)
          : signOf(Number(code.startsWith("x") ? `0${code}` : code));
      if (!sign) throw new XmlFault("an entity is unknown");
      return sign;
    },
  );
}

/** Undefined for numbers that no sign of a text has. */
function signOf(code: number): string | undefined {
  const isSign =
    code >= SPACE
      ? code <= 0x10ffff && (code < 0xd800 || code > 0xdfff)
      : [9, 10, 13].includes(code);
  return isSign && code !== 0xfffe && code !== 0xffff ? String.fromCodePoint(code) : undefined;
}
