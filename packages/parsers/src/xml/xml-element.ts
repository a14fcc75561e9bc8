// XML parts as small trees. Names carry the canonical prefix of their namespace
// ("a:solidFill", "r:id"), so readers never look at what a file calls it. Alternate
// content is resolved while reading: the first choice that the parsers understand, or
// else the fallback, stands in its place. Document types are refused.

import { type SaxesAttributeNS, SaxesParser, type SaxesTagNS } from "saxes";
import { ParserLimitError } from "../package/parser-limits.ts";
import { canonicalPrefix, isUnderstood } from "./namespaces.ts";

export interface XmlElement {
  /** Canonical prefix and local name; an unknown namespace has the prefix "?". */
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  /** Elements only. */
  readonly children: readonly XmlElement[];
  /** The element's own character data. */
  readonly text: string;
  /** On the first element of a choice: what the file offers in place of the whole choice. */
  readonly fallback?: readonly XmlElement[];
}

export interface XmlLimits {
  readonly maxDepth: number;
  /** Of one tag or text. */
  readonly maxEventBytes: number;
  /** Of a tree, estimated. */
  readonly maxTreeBytes: number;
}

export function xmlLimits(scale = 1): XmlLimits {
  return {
    maxDepth: 256,
    maxEventBytes: 16 * 1024 * 1024 * scale,
    maxTreeBytes: 192 * 1024 * 1024 * scale,
  };
}

interface OpenElement {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  children: OpenElement[];
  text: string;
  fallback: readonly XmlElement[] | undefined;
  /** Of a choice: every namespace that it requires is understood. */
  readonly isUsable: boolean;
  /** Its children are handed out. */
  readonly isLong: boolean;
}

interface LongElement {
  readonly name: string;
  readonly wrappers: ReadonlySet<string>;
}

const noAttributes: ReadonlyMap<string, string> = new Map();
const ELEMENT_BYTES = 64;

export function parseXml(bytes: Uint8Array, limits: XmlLimits, part: string): XmlElement {
  const reader = new TreeReader(limits, part);
  reader.write(decodeXml(bytes));
  return reader.close();
}

/** How much is read before the elements in it are handed out. */
const STREAMED_LETTERS = 64 * 1024;

export interface LongXml {
  /** The long element holds only what was kept of it. */
  readonly tree: XmlElement;
  /** Read as they are asked for. */
  readonly children: Iterable<XmlElement>;
}

export interface LongReading {
  /** Elements that only enclose others, which are handed out in their place. */
  readonly wrappers?: ReadonlySet<string>;
  /** Makes what the tree shall have of the long element's markup; `prefix` is "w:" or alike. */
  readonly keep?: (content: string, prefix: string) => string;
}

/**
 * Of a part in which nearly everything stands in one child of the root, as the rows of a sheet
 * and the paragraphs of a text do.
 */
export function parseLongXml(
  bytes: Uint8Array,
  limits: XmlLimits,
  part: string,
  longElement: string,
  { wrappers = new Set(), keep = () => "" }: LongReading = {},
): LongXml {
  const text = decodeXml(bytes);
  const local = longElement.slice(longElement.indexOf(":") + 1);
  const [opening, prefix = ""] = new RegExp(`<(\\w+:)?${local}(?:\\s[^<>]*)?>`).exec(text) ?? [];
  const start = opening === undefined || opening.endsWith("/>") ? -1 : text.indexOf(opening);
  const end = text.lastIndexOf(`</${prefix}${local}`);
  const reader = new TreeReader(limits, part);
  if (start < 0 || end < start) {
    reader.write(text);
    const tree = reader.close();
    return { tree, children: child(tree, longElement)?.children ?? [] };
  }
  const content = start + opening!.length;
  reader.write(text.slice(0, content));
  reader.write(keep(text.slice(content, end), prefix));
  reader.write(text.slice(end));
  return {
    tree: reader.close(),
    children: readChildren(
      // Its end tag tells whether all that began in it has ended.
      `${text.slice(0, end)}</${prefix}${local}>`,
      new TreeReader(limits, part, { name: longElement, wrappers }),
    ),
  };
}

function* readChildren(text: string, reader: TreeReader): Generator<XmlElement> {
  for (let at = 0; at < text.length; at += STREAMED_LETTERS) {
    reader.write(text.slice(at, at + STREAMED_LETTERS));
    yield* reader.handedOut.splice(0);
  }
}

class TreeReader {
  /** Children of the long element, which are no part of the tree. */
  readonly handedOut: OpenElement[] = [];
  readonly #parser = new SaxesParser({ xmlns: true });
  readonly #open: OpenElement[] = [];
  /** Of the tag that is being read; their namespaces are known once it ends. */
  #tagAttributes: SaxesAttributeNS[] = [];
  #tagBytes = 0;
  /** By namespace and local name: a tree is full of equal names, which become one string each. */
  readonly #names = new Map<string, Map<string, string>>();
  #root: XmlElement | undefined;
  #treeBytes = 0;

  readonly #limits: XmlLimits;
  readonly #part: string;
  readonly #longElement: LongElement | undefined;

  constructor(limits: XmlLimits, part: string, longElement?: LongElement) {
    this.#limits = limits;
    this.#part = part;
    this.#longElement = longElement;
    this.#parser.on("error", (error) => {
      throw new Error(`${part} is not well-formed XML: ${error.message}`);
    });
    this.#parser.on("doctype", () => {
      throw new Error(`${part} declares a document type, which no part may do`);
    });
    this.#parser.on("attribute", (attribute) => this.#addAttribute(attribute));
    this.#parser.on("opentag", (tag) => this.#openElement(tag));
    this.#parser.on("closetag", () => this.#closeElement());
    this.#parser.on("text", (text) => this.#addText(text));
    this.#parser.on("cdata", (text) => this.#addText(text));
  }

  write(text: string): void {
    this.#parser.write(text);
  }

  close(): XmlElement {
    this.#parser.close();
    if (!this.#root) throw new Error(`${this.#part} is empty`);
    return this.#root;
  }

  /** Counted while the tag is read: one with millions of them takes minutes to end. */
  #addAttribute(attribute: SaxesAttributeNS): void {
    this.#tagAttributes.push(attribute);
    this.#tagBytes += ELEMENT_BYTES + 2 * attribute.value.length;
    this.#checkEvent(this.#tagBytes);
  }

  #openElement(tag: SaxesTagNS): void {
    const { maxDepth } = this.#limits;
    if (this.#open.length >= maxDepth) {
      throw new ParserLimitError("xml-tree:depth", maxDepth, this.#open.length + 1, this.#part);
    }
    let attributes: Map<string, string> | undefined;
    for (const { name, uri, local, value } of this.#tagAttributes) {
      if (name.startsWith("xmlns")) continue;
      attributes ??= new Map();
      attributes.set(this.#canonicalName(uri, local), value);
    }
    this.#charge(ELEMENT_BYTES + this.#tagBytes);
    this.#tagAttributes = [];
    this.#tagBytes = 0;
    const name = this.#canonicalName(tag.uri, tag.local);
    this.#open.push({
      name,
      attributes: attributes ?? noAttributes,
      children: [],
      text: "",
      fallback: undefined,
      isUsable: name === "mc:Choice" && this.#understands(attributes?.get("Requires") ?? ""),
      isLong:
        name === this.#longElement?.name ||
        (this.#open.at(-1)?.isLong === true && this.#longElement?.wrappers.has(name) === true),
    });
  }

  #canonicalName(namespace: string, local: string): string {
    if (namespace === "") return local;
    const locals = this.#names.get(namespace) ?? new Map<string, string>();
    const name = locals.get(local) ?? `${canonicalPrefix(namespace)}:${local}`;
    this.#names.set(namespace, locals.set(local, name));
    return name;
  }

  #understands(prefixes: string): boolean {
    return prefixes
      .split(/\s+/)
      .every((prefix) => prefix === "" || isUnderstood(this.#parser.resolve(prefix)));
  }

  #addText(text: string): void {
    this.#charge(2 * text.length);
    const element = this.#open.at(-1);
    if (element) element.text += text;
  }

  #closeElement(): void {
    const element = this.#open.pop();
    const parent = this.#open.at(-1);
    if (!element) return;
    if (!parent) {
      this.#root = element;
      return;
    }
    if (parent.isLong) this.#treeBytes = 0;
    // What it held was handed out already.
    if (element.isLong) return;
    const siblings = parent.isLong ? this.handedOut : parent.children;
    if (element.name === "mc:AlternateContent") {
      // Not by spreading: a choice may hold more children than a call takes arguments.
      for (const chosen of resolveAlternates(element)) siblings.push(chosen);
    } else siblings.push(element);
  }

  #checkEvent(size: number): void {
    const { maxEventBytes } = this.#limits;
    if (size > maxEventBytes)
      throw new ParserLimitError("xml-event:bytes", maxEventBytes, size, this.#part);
  }

  #charge(size: number): void {
    const { maxTreeBytes } = this.#limits;
    this.#checkEvent(size);
    this.#treeBytes += size;
    if (this.#treeBytes > maxTreeBytes) {
      throw new ParserLimitError("xml-context:bytes", maxTreeBytes, this.#treeBytes, this.#part);
    }
  }
}

function resolveAlternates({ children }: OpenElement): readonly OpenElement[] {
  const fallback = children.find(({ name }) => name === "mc:Fallback")?.children;
  const choice = children.find(({ isUsable }) => isUsable);
  if (!choice) return fallback ?? [];
  const [first] = choice.children;
  if (first) first.fallback = fallback;
  return choice.children;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what XML does not allow
const forbiddenCharacters = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g;

/** Parts are UTF-8 or UTF-16, told apart by their first bytes. */
export function decodeXml(bytes: Uint8Array): string {
  const [first, second] = bytes;
  const isBigEndian = first === 0xfe || (first === 0 && second === 0x3c);
  const isLittleEndian = first === 0xff || (first === 0x3c && second === 0);
  const encoding = isBigEndian ? "utf-16be" : isLittleEndian ? "utf-16le" : "utf-8";
  return new TextDecoder(encoding).decode(bytes).replace(forbiddenCharacters, "");
}

export function child(element: XmlElement | undefined, name: string): XmlElement | undefined {
  return element?.children.find((candidate) => candidate.name === name);
}

export function childrenOf(element: XmlElement | undefined, name: string): XmlElement[] {
  return element?.children.filter((candidate) => candidate.name === name) ?? [];
}

/** Along a path of names, the first child of each. */
export function descendant(
  element: XmlElement | undefined,
  ...names: readonly string[]
): XmlElement | undefined {
  return names.reduce(child, element);
}

export function attribute(element: XmlElement | undefined, name: string): string | undefined {
  return element?.attributes.get(name);
}

/** Nothing for what is no number, or one so large that arithmetic would lose it. */
export function numberAttribute(element: XmlElement | undefined, name: string): number | undefined {
  const text = element?.attributes.get(name);
  if (text === undefined || text.trim() === "") return undefined;
  const value = Number(text);
  return Math.abs(value) <= Number.MAX_SAFE_INTEGER ? value : undefined;
}

export function booleanAttribute(
  element: XmlElement | undefined,
  name: string,
): boolean | undefined {
  switch (element?.attributes.get(name)) {
    case "1":
    case "true":
    case "on":
      return true;
    case "0":
    case "false":
    case "off":
      return false;
    default:
      return undefined;
  }
}
