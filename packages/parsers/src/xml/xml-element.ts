// XML parts as small trees. Names carry the canonical prefix of their namespace
// ("a:solidFill", "r:id"), so readers never look at what a file calls it. Alternate
// content is resolved while reading: the first choice that the parsers understand, or
// else the fallback, stands in its place. Document types are refused.

import { ParserLimitError } from "../package/parser-limits.ts";
import { decodeXml } from "./decode-xml.ts";
import { cutXml } from "./long-markup.ts";
import { isUnderstood } from "./namespaces.ts";
import { XmlFault, type XmlHandler, XmlScanner } from "./xml-scanner.ts";

export interface XmlElement {
  /** The canonical prefix and the local name. An unknown namespace has the prefix "?". */
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  /** The elements inside. Text is not among them. */
  readonly children: readonly XmlElement[];
  /** The element's own text, without that of its children. */
  readonly text: string;
  /**
   * This element is the first of a choice. The file offers the fallback in place of the
   * whole choice.
   */
  readonly fallback?: readonly XmlElement[];
}

export interface XmlLimits {
  readonly maxDepth: number;
  /** The limit for a single tag or text. */
  readonly maxEventBytes: number;
  /** The limit for a whole tree, by an estimate. */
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
}

interface LongElement extends Pick<LongReading, "staysWhole"> {
  readonly name: string;
  readonly wrappers: ReadonlySet<string>;
}

/** Most elements have none, and share this list. */
const noChildren: OpenElement[] = [];
const ELEMENT_BYTES = 64;

export function parseXml(bytes: Uint8Array, limits: XmlLimits, part: string): XmlElement {
  return new TreeReader(decodeXml(bytes), limits, part).readAll();
}

/** So much is read at a time before the elements in it are handed out. */
const STREAMED_LETTERS = 64 * 1024;

export interface LongXml {
  /** The part as a tree, in which the long element holds only what was kept of it. */
  readonly tree: XmlElement;
  /** The children of the long element. They are read as they are asked for. */
  readonly children: Iterable<XmlElement>;
  /** The length of the part. Trees that were never markup have none. */
  readonly letters?: number;
}

export interface LongReading {
  /** Elements that only enclose others. Those are handed out in their place. */
  readonly wrappers?: ReadonlySet<string>;
  /** Whether a wrapper that begins with this element is handed out itself after all. */
  readonly staysWhole?: (beginning: XmlElement) => boolean;
  /**
   * The local name that all its children have. A part of many megabytes is then decoded in pieces,
   * each of which begins with one of them.
   */
  readonly item?: string;
  /** Decides what the tree has of the long element's markup. The prefix is "w:" or the like. */
  readonly keep?: (content: string, prefix: string) => string;
}

/**
 * Reads a part in which nearly everything stands in one child of the root, as the rows of a
 * sheet and the paragraphs of a text do.
 */
export function parseLongXml(
  bytes: Uint8Array,
  limits: XmlLimits,
  part: string,
  longElement: string,
  { wrappers = new Set(), staysWhole, item, keep = () => "" }: LongReading = {},
): LongXml {
  const local = longElement.slice(longElement.indexOf(":") + 1);
  const long = { name: longElement, wrappers, staysWhole };
  const pieces = item === undefined ? undefined : cutXml(bytes, local, item);
  if (pieces) {
    return {
      tree: new TreeReader(pieces.around, limits, part).readAll(),
      children: childrenIn(pieces.texts, (text) => new TreeReader(text, limits, part, long)),
    };
  }
  const text = decodeXml(bytes);
  const letters = text.length;
  const [opening, prefix = ""] = new RegExp(`<(\\w+:)?${local}(?:\\s[^<>]*)?>`).exec(text) ?? [];
  const start = opening === undefined || opening.endsWith("/>") ? -1 : text.indexOf(opening);
  const end = text.lastIndexOf(`</${prefix}${local}`);
  if (start < 0 || end < start) {
    const tree = new TreeReader(text, limits, part).readAll();
    return { tree, children: child(tree, longElement)?.children ?? [], letters };
  }
  const content = start + opening!.length;
  const kept = keep(text.slice(content, end), prefix);
  const around = text.slice(0, content) + kept + text.slice(end);
  // Its end tag tells whether all that began in it has ended.
  const whole = text.slice(0, text.indexOf(">", end) + 1);
  return {
    tree: new TreeReader(around, limits, part).readAll(),
    children: new TreeReader(whole, limits, part, long).readChildren(),
    letters,
  };
}

function* childrenIn(
  texts: Iterable<string>,
  open: (text: string) => TreeReader,
): Generator<XmlElement> {
  for (const text of texts) yield* open(text).readChildren();
}

class TreeReader implements XmlHandler {
  readonly #scanner: XmlScanner;
  readonly #limits: XmlLimits;
  readonly #part: string;
  readonly #long: LongElement | undefined;
  readonly #open: OpenElement[] = [];
  /** Whether each of the open elements hands its children out. */
  readonly #isLong: boolean[] = [];
  /** Children of the long element, which are no part of the tree. */
  #handedOut: OpenElement[] = [];
  #root: XmlElement | undefined;
  #treeBytes = 0;
  #tagBytes = 0;

  constructor(text: string, limits: XmlLimits, part: string, long?: LongElement) {
    this.#scanner = new XmlScanner(text, this);
    this.#limits = limits;
    this.#part = part;
    this.#long = long;
  }

  readAll(): XmlElement {
    this.#attempt(() => this.#scanner.readAll());
    return this.#root!;
  }

  *readChildren(): Generator<XmlElement> {
    for (let end = STREAMED_LETTERS, isMore = true; isMore; end += STREAMED_LETTERS) {
      isMore = this.#attempt(() => this.#scanner.readTo(end));
      const children = this.#handedOut;
      this.#handedOut = [];
      yield* children;
    }
  }

  #attempt<Result>(read: () => Result): Result {
    try {
      return read();
    } catch (error) {
      if (!(error instanceof XmlFault)) throw error;
      throw new Error(`${this.#part} is not well-formed XML: ${error.message}`);
    }
  }

  open(name: string, attributes: ReadonlyMap<string, string>): void {
    const { maxDepth } = this.#limits;
    const depth = this.#open.length + 1;
    if (depth > maxDepth) throw new ParserLimitError("xml-tree:depth", maxDepth, depth, this.#part);
    this.#charge(ELEMENT_BYTES + this.#tagBytes);
    this.#tagBytes = 0;
    this.#open.push({ name, attributes, children: noChildren, text: "", fallback: undefined });
    this.#isLong.push(
      name === this.#long?.name ||
        (this.#isLong.at(-1) === true && this.#long?.wrappers.has(name) === true),
    );
  }

  checkTag(attributes: number, letters: number): void {
    this.#tagBytes = ELEMENT_BYTES * attributes + 2 * letters;
    this.#checkEvent(this.#tagBytes);
  }

  text(text: string): void {
    this.#charge(2 * text.length);
    this.#open.at(-1)!.text += text;
  }

  close(): void {
    const element = this.#open.pop()!;
    const isLong = this.#isLong.pop();
    const parent = this.#open.at(-1);
    if (!parent) {
      this.#root = element;
      return;
    }
    const isInWrapper = this.#isLong.at(-2) === true;
    if (isInWrapper && this.#long?.staysWhole?.(element))
      this.#isLong[this.#isLong.length - 1] = false;
    const isHandedOut = this.#isLong.at(-1) === true;
    if (isHandedOut) this.#treeBytes = 0;
    // What it held was handed out already.
    if (isLong || (element.name === "mc:Choice" && !this.#isUsable(element))) return;
    if (!isHandedOut && parent.children === noChildren) parent.children = [];
    const siblings = isHandedOut ? this.#handedOut : parent.children;
    if (element.name === "mc:AlternateContent") {
      // Not by spreading: a choice may hold more children than a call takes arguments.
      for (const chosen of resolveAlternates(element)) siblings.push(chosen);
    } else siblings.push(element);
  }

  /** Every namespace that the choice requires is understood. */
  #isUsable({ attributes }: OpenElement): boolean {
    const prefixes = attributes.get("Requires") ?? "";
    return prefixes
      .split(/\s+/)
      .every((prefix) => prefix === "" || isUnderstood(this.#scanner.namespaceOf(prefix)));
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
    if (this.#treeBytes > maxTreeBytes)
      throw new ParserLimitError("xml-context:bytes", maxTreeBytes, this.#treeBytes, this.#part);
  }
}

function resolveAlternates({ children }: OpenElement): readonly OpenElement[] {
  const fallback = children.find(({ name }) => name === "mc:Fallback")?.children;
  const choice = children.find(({ name }) => name === "mc:Choice");
  if (!choice) return fallback ?? [];
  const [first] = choice.children;
  if (first) first.fallback = fallback;
  return choice.children;
}

export function child(element: XmlElement | undefined, name: string): XmlElement | undefined {
  return element?.children.find((candidate) => candidate.name === name);
}

export function childrenOf(element: XmlElement | undefined, name: string): XmlElement[] {
  return element?.children.filter((candidate) => candidate.name === name) ?? [];
}

/** Follows a path of names, and takes the first child of each. */
export function descendant(
  element: XmlElement | undefined,
  ...names: readonly string[]
): XmlElement | undefined {
  return names.reduce(child, element);
}

export function attribute(element: XmlElement | undefined, name: string): string | undefined {
  return element?.attributes.get(name);
}

/** The answer is undefined for what is no number, or one so large that arithmetic would lose it. */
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
