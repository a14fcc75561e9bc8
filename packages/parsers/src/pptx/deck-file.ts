// A deck's package and what all its slides share: the presentation part, masters,
// layouts, themes and table styles. Each is read once, when a slide first needs it.

import { getOrMake } from "@orvane/core/get-or-make";
import { type PictureFinder, pictureFinder } from "../drawing/drawing-context.ts";
import { plainTheme, readTheme, type Theme } from "../drawing/theme.ts";
import type { OfficeParts, Relationships } from "../package/office-package.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { indexPlaceholders, type PlaceholderIndex } from "./placeholder-index.ts";

export type Origin = "slide" | "layout" | "master";

/** A slide, or the layout or master below it. */
export interface SlidePart {
  readonly origin: Origin;
  readonly part: string;
  readonly root: XmlElement;
  readonly relationships: Relationships;
  readonly findPicture: PictureFinder;
  /** The placeholders of the sheet. A slide has none, since nothing lies above it. */
  readonly placeholders: PlaceholderIndex;
}

export interface StoredTheme {
  readonly theme: Theme;
  readonly findPicture: PictureFinder;
}

export interface ListedSlide {
  readonly id?: string;
  /** Missing when the package does not have it. */
  readonly part?: string;
}

export class DeckFile {
  readonly presentation: XmlElement;
  readonly relationships: Relationships;
  readonly slides: readonly ListedSlide[];
  readonly #sheets = new Map<string, SlidePart>();
  readonly #themes = new Map<string, StoredTheme>();
  #knownTableStyles: ReadonlyMap<string, XmlElement> | undefined;
  #knownAuthors: ReadonlyMap<string, string> | undefined;

  readonly file: OfficeParts;

  constructor(file: OfficeParts) {
    this.file = file;
    const part = file.relationshipsOf("").firstPart("officeDocument");
    const presentation = part === undefined ? undefined : file.readXml(part);
    if (part === undefined || presentation?.name !== "p:presentation") {
      throw new NotOoxmlError("The package holds no presentation");
    }
    this.presentation = presentation;
    this.relationships = file.relationshipsOf(part);
    this.slides = this.#listSlides();
  }

  #listSlides(): ListedSlide[] {
    const listed = new Set<string>();
    const entries = childrenOf(child(this.presentation, "p:sldIdLst"), "p:sldId");
    return entries.flatMap((entry): ListedSlide[] => {
      const part = this.relationships.partOf(attribute(entry, "r:id"));
      // No slide comes twice, whatever a damaged list says.
      if (part !== undefined && listed.has(part)) return [];
      if (part !== undefined) listed.add(part);
      return [{ id: attribute(entry, "id"), part }];
    });
  }

  readSlide(part: string): SlidePart {
    return this.#readSheet("slide", part);
  }

  /** The layout of a slide or the master of a layout. */
  sheetBelow(sheet: SlidePart): SlidePart | undefined {
    const origin = sheet.origin === "slide" ? "layout" : "master";
    const part = sheet.relationships.firstPart(origin === "layout" ? "slideLayout" : "slideMaster");
    if (sheet.origin === "master" || part === undefined) return undefined;
    return getOrMake(this.#sheets, part, () => this.#readSheet(origin, part));
  }

  #readSheet(origin: Origin, part: string): SlidePart {
    const root = this.file.readXml(part);
    return {
      origin,
      part,
      root,
      placeholders: origin === "slide" ? new Map() : indexPlaceholders(root),
      relationships: this.file.relationshipsOf(part),
      findPicture: pictureFinder(this.file, part),
    };
  }

  /** The theme of a master, or that of the presentation when there is none. */
  themeOf({ relationships }: { readonly relationships: Relationships }): StoredTheme {
    const part = relationships.firstPart("theme");
    if (part === undefined) return { theme: plainTheme, findPicture: () => undefined };
    return getOrMake(this.#themes, part, () => ({
      theme: readTheme(this.file.readXml(part)),
      findPicture: pictureFinder(this.file, part),
    }));
  }

  /** The theme of the first master. */
  get firstTheme(): StoredTheme {
    const master = this.relationships.firstPart("slideMaster");
    const owner = master === undefined ? this.relationships : this.file.relationshipsOf(master);
    return this.themeOf({ relationships: owner });
  }

  /** Names of those who commented, by the numbers or identifiers that comments use. */
  get authors(): ReadonlyMap<string, string> {
    this.#knownAuthors ??= new Map(
      this.relationships
        .partsOfKind("commentAuthors", "authors")
        .flatMap((part) => this.file.readXml(part).children)
        .map((author) => [attribute(author, "id") ?? "", attribute(author, "name") ?? ""]),
    );
    return this.#knownAuthors;
  }

  /** `a:tblStyle` elements by their identifiers. */
  get tableStyles(): ReadonlyMap<string, XmlElement> {
    if (!this.#knownTableStyles) {
      const part = this.relationships.firstPart("tableStyles");
      const list = part === undefined ? undefined : this.file.readXml(part);
      this.#knownTableStyles = new Map(
        childrenOf(list, "a:tblStyle").map((style) => [attribute(style, "styleId") ?? "", style]),
      );
    }
    return this.#knownTableStyles;
  }
}
