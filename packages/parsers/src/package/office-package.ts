// An opened package: its parts by name, what type each one has, and which parts or
// addresses it relates to. Relationships that lead outside keep their address as text;
// nothing here ever opens one.

import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { getOrMake } from "@orvane/core/get-or-make";
import {
  attribute,
  childrenOf,
  type LongReading,
  type LongXml,
  parseLongXml,
  parseXml,
  type XmlElement,
  xmlLimits,
} from "../xml/xml-element.ts";
import { InnerPackage, outerPartOf } from "./inner-package.ts";
import { NotOoxmlError, type PackageLimits, ParserLimitError } from "./parser-limits.ts";
import { extensionOf, relationshipsPartOf, resolveTarget } from "./part-names.ts";
import { findWrittenPicture, readWrittenPicture } from "./written-picture.ts";
import { ZipArchive } from "./zip-archive.ts";

export interface Relationship {
  readonly id: string;
  /** The last segment of the type, such as "slideLayout", "image" or "hyperlink". */
  readonly kind: string;
  /** The part that the relationship leads to, if the package has it. */
  readonly part?: string;
  /** The target as it is written, when it lies outside of the package. */
  readonly external?: string;
  /** The target when it is a place in the file, such as "#Sheet1!A1". */
  readonly place?: string;
}

export class Relationships {
  readonly #byId: ReadonlyMap<string, Relationship>;

  readonly all: readonly Relationship[];
  readonly #common: Relationships | undefined;

  /** `common` are those that many parts share. */
  constructor(all: readonly Relationship[], common?: Relationships) {
    this.all = all;
    this.#common = common;
    this.#byId = new Map(all.map((relationship) => [relationship.id, relationship]));
  }

  get(id: string | undefined): Relationship | undefined {
    return id === undefined ? undefined : (this.#byId.get(id) ?? this.#common?.get(id));
  }

  partOf(id: string | undefined): string | undefined {
    return this.get(id)?.part;
  }

  /** The same, with names that begin like this. */
  behind(prefix: string): Relationships {
    return new Relationships(
      this.all.map((one) => (one.part === undefined ? one : { ...one, part: prefix + one.part })),
      this.#common?.behind(prefix),
    );
  }

  partsOfKind(...kinds: readonly string[]): string[] {
    return this.all.flatMap(({ kind, part }) => (part && kinds.includes(kind) ? part : []));
  }

  firstPart(kind: string): string | undefined {
    return this.partsOfKind(kind)[0];
  }
}

/**
 * What the readers of markup ask of a file. Older formats answer as well, with trees that
 * were never text.
 */
export interface OfficeParts {
  readonly usage: ResourceUsage;
  /** A limit holds for what one operation may cost. This starts the count anew. */
  beginOperation(): void;
  readXml(part: string): XmlElement;
  /** Formats that store no markup don't have this. Their trees are only made whole. */
  readLongXml?(part: string, longElement: string, reading?: LongReading): LongXml;
  /**
   * A part without relationships has an empty list. Those of the file itself go by an empty
   * name.
   */
  relationshipsOf(part: string): Relationships;
  read(part: string): Uint8Array<ArrayBuffer>;
  pictureTypeOf(part: string): string;
  readonly partNames: Iterable<string>;
  /** Older formats don't have them. */
  readonly contentTypes?: Iterable<string>;
  /** The author left tracked changes visible, for print too. Newer documents don't say. */
  readonly showsRevisions?: boolean;
  /** Tracked changes were found while the parts were made. Others are looked through for them. */
  readonly hasRevisions?: boolean;
  /** The package that a part is. */
  openInner?(part: string): OfficeParts | undefined;
}

/**
 * A small file may refer to one large part thousands of times. One operation therefore
 * parses no more than this, and four times what the package has turned out to hold.
 */
const FREE_PARSING = 32 * 1024 * 1024;
/** What a part costs beyond its bytes. */
const COST_OF_PARSING = 4096;

const contentTypesPart = "[Content_Types].xml";
const markup = /\.(?:xml|rels)$/i;
/** Few files are asked for what is said about them. */
const unread = /^(?:customXml|docProps)\//;

const pictureTypes: ReadonlyMap<string, string> = new Map([
  ["png", "image/png"],
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
  ["jpe", "image/jpeg"],
  ["jfif", "image/jpeg"],
  ["gif", "image/gif"],
  ["bmp", "image/bmp"],
  ["dib", "image/bmp"],
  ["tif", "image/tiff"],
  ["tiff", "image/tiff"],
  ["svg", "image/svg+xml"],
  ["emf", "image/x-emf"],
  ["emz", "image/x-emz"],
  ["wmf", "image/x-wmf"],
  ["wmz", "image/x-wmz"],
  ["pict", "image/x-pict"],
  ["pct", "image/x-pict"],
  ["webp", "image/webp"],
  ["wdp", "image/vnd.ms-photo"],
  ["jxr", "image/vnd.ms-photo"],
]);

export class OfficePackage implements OfficeParts {
  readonly #zip: ZipArchive;
  readonly #namesByLowerCase: ReadonlyMap<string, string>;
  readonly #typesByExtension = new Map<string, string>();
  readonly #typesByPart = new Map<string, string>();
  readonly #relationships = new Map<string, Relationships>();
  readonly #xmlLimits;
  readonly #freeParsing: number;
  readonly #mostPartBytes: number;
  #parsedBytes = 0;
  readonly #inner = new Map<string, InnerPackage>();
  readonly #limits: PackageLimits;

  /**
   * For those who can wait a moment: the browser inflates the markup, which takes a fraction of
   * what a program of ours takes that has only just started.
   */
  static async open(bytes: Uint8Array, limits: PackageLimits): Promise<OfficePackage> {
    const zip = new ZipArchive(bytes, limits);
    await zip.inflateAhead((name) => markup.test(name) && !unread.test(name));
    return new OfficePackage(bytes, limits, zip);
  }

  constructor(bytes: Uint8Array, limits: PackageLimits, zip = new ZipArchive(bytes, limits)) {
    this.#limits = limits;
    // No limit is written as 0.
    this.#mostPartBytes = limits.maxArchiveEntryBytes || Number.POSITIVE_INFINITY;
    this.#zip = zip;
    this.#xmlLimits = xmlLimits(limits.internalLimitScale);
    this.#freeParsing = FREE_PARSING * limits.internalLimitScale;
    this.#namesByLowerCase = new Map(
      Array.from(this.#zip.names, (name) => [name.toLowerCase(), name]),
    );
    const types = this.#findPart(contentTypesPart);
    if (types === undefined) throw new NotOoxmlError("The ZIP file is no office package");
    this.#readContentTypes(this.readXml(types));
  }

  get usage(): ResourceUsage {
    return this.#zip.usage;
  }

  beginOperation(): void {
    this.#zip.beginOperation();
    for (const inner of this.#inner.values()) inner.beginOperation();
    this.#parsedBytes = 0;
  }

  get partNames(): Iterable<string> {
    return this.#zip.names;
  }

  get contentTypes(): Iterable<string> {
    return [...this.#typesByExtension.values(), ...this.#typesByPart.values()];
  }

  /** Known before the part is read, but not to be relied on. */
  declaredBytesOf(part: string): number {
    return this.#zip.declaredBytesOf(part);
  }

  /** Makes the reading of one part as quick, however large it is. */
  inflatePart(part: string): Promise<void> {
    return this.#zip.inflateAhead((name) => name === part, this.#mostPartBytes);
  }

  /** Undefined for what takes long to read, and for what isn't there. */
  peek(part: string): Uint8Array | undefined {
    return this.#zip.peek(part);
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    const outer = this.#zip.has(part) ? undefined : outerPartOf(part);
    if (outer === undefined) return this.#zip.read(part);
    const written = findWrittenPicture(part, outer);
    return written
      ? readWrittenPicture(this.#zip.read(outer), written)
      : this.openInner(outer).read(part);
  }

  openInner(part: string): OfficeParts {
    const open = () => new OfficePackage(this.read(part).slice(), this.#limits);
    return getOrMake(this.#inner, part, () => new InnerPackage(open(), part));
  }

  readXml(part: string): XmlElement {
    return parseXml(this.#readMarkup(part), this.#xmlLimits, part);
  }

  /** Reads the part as `parseLongXml` does. */
  readLongXml(part: string, longElement: string, reading?: LongReading): LongXml {
    return parseLongXml(this.#readMarkup(part), this.#xmlLimits, part, longElement, reading);
  }

  #readMarkup(part: string): Uint8Array {
    const bytes = this.#zip.read(part);
    this.#parsedBytes += bytes.length + COST_OF_PARSING;
    const limit = this.#freeParsing + 4 * this.usage.distinctInflatedBytes;
    if (this.#parsedBytes > limit) {
      throw new ParserLimitError("xml-context:bytes", limit, this.#parsedBytes, part);
    }
    return bytes;
  }

  relationshipsOf(part: string): Relationships {
    return getOrMake(this.#relationships, part, () => {
      const list = this.#findPart(relationshipsPartOf(part));
      return new Relationships(
        list === undefined
          ? []
          : childrenOf(this.readXml(list), "rel:Relationship").map((element) =>
              this.#readRelationship(part, element),
            ),
      );
    });
  }

  contentTypeOf(part: string): string | undefined {
    return (
      this.#typesByPart.get(part.toLowerCase()) ?? this.#typesByExtension.get(extensionOf(part))
    );
  }

  /** Files name their pictures' types loosely; the extension decides where it is known. */
  pictureTypeOf(part: string): string {
    return pictureTypes.get(extensionOf(part)) ?? this.contentTypeOf(part) ?? "";
  }

  /** Part names count in any letter case, entries in their own. */
  #findPart(name: string): string | undefined {
    return this.#zip.has(name) ? name : this.#namesByLowerCase.get(name.toLowerCase());
  }

  /** Targets are addresses; some writers escape them there, but not in the entry's name. */
  #findTarget(name: string): string | undefined {
    const part = this.#findPart(name);
    if (part !== undefined || !name.includes("%")) return part;
    try {
      return this.#findPart(decodeURIComponent(name));
    } catch {
      return undefined;
    }
  }

  #readContentTypes(types: XmlElement): void {
    for (const type of types.children) {
      const contentType = attribute(type, "ContentType")?.toLowerCase();
      if (contentType === undefined) continue;
      const extension = attribute(type, "Extension")?.toLowerCase();
      const part = attribute(type, "PartName")?.toLowerCase();
      if (type.name === "ct:Default" && extension !== undefined) {
        this.#typesByExtension.set(extension, contentType);
      }
      if (type.name === "ct:Override" && part !== undefined) {
        this.#typesByPart.set(part.replace(/^\//, ""), contentType);
      }
    }
  }

  #readRelationship(source: string, element: XmlElement): Relationship {
    const id = attribute(element, "Id") ?? "";
    const type = attribute(element, "Type") ?? "";
    const target = attribute(element, "Target") ?? "";
    const kind = type.slice(type.lastIndexOf("/") + 1);
    if (attribute(element, "TargetMode") === "External") return { id, kind, external: target };
    if (target.startsWith("#")) return { id, kind, place: target };
    const name = resolveTarget(source, target);
    const part = name === undefined ? undefined : this.#findTarget(name);
    return part === undefined ? { id, kind } : { id, kind, part };
  }
}
