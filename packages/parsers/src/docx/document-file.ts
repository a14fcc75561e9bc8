// A document's package and what all its stories share: theme, styles, lists and
// settings. Every story lies in a part of its own, with relationships of its own.

import { type DrawingContext, drawingContext, pictureFinder } from "../drawing/drawing-context.ts";
import { plainTheme, readTheme, standardColorMap, type Theme } from "../drawing/theme.ts";
import type { OfficeParts, Relationships } from "../package/office-package.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { ifReadable, unlessUnreadable } from "../source/coded-failure.ts";
import { attribute, child, type LongXml, type XmlElement } from "../xml/xml-element.ts";
import type { LinkedTexts } from "./drawings/linked-boxes.ts";
import { Numberings } from "./lists/numberings.ts";
import { defaultGeometry, readGeometry } from "./sections.ts";
import { compatibilityMode, isSettingOn } from "./settings.ts";
import { StoredData } from "./stored-data.ts";
import { DEFAULT_FONT_SIZE, type ThemeFonts } from "./styles/font-facts.ts";
import { TextFormats } from "./styles/run-format.ts";
import { StyleSheet } from "./styles/style-sheet.ts";
import { TextCascade } from "./styles/text-cascade.ts";

/** A part with text: the main one, a header, the footnotes … */
export interface StoryPart {
  readonly root: XmlElement;
  readonly relationships: Relationships;
  readonly drawing: DrawingContext;
  /** Types of older shapes by their identifiers; a later shape may go by an earlier type. */
  readonly shapeTypes: Map<string, XmlElement>;
  readonly linkedTexts: LinkedTexts;
}

/** Relationships to documents that are shown within the text. */
const MERGED_KIND = "aFChunk";
/** Links back to the top name this place, without any bookmark. */
const DOCUMENT_START = "_top";
const DEEPEST_MERGING = 4;
const MOST_MERGED_BYTES = 128 * 1024 * 1024;

interface Merging {
  readonly idPrefix: string;
  readonly depth: number;
  /** What all merged documents of a file share. */
  readonly budget: { bytes: number };
}

export interface MainXml extends LongXml {
  /** Whether its text shows tracked changes, where that was found out in passing. */
  readonly isChanged?: boolean | undefined;
}

export class DocumentFile {
  /** Its body may have been left without text; `body` has all of it. */
  readonly main: StoryPart;
  readonly body: Omit<MainXml, "tree">;
  readonly settings: XmlElement | undefined;
  readonly theme: Theme;
  readonly fonts: ThemeFonts;
  readonly formats: TextFormats;
  readonly styles: StyleSheet;
  /** The styles of text that stands in no table. */
  readonly cascade: TextCascade;
  readonly numberings: Numberings;
  readonly storedData: StoredData;
  /** Notes and comments of merged documents may not be taken for those of others. */
  readonly idPrefix: string;
  readonly #merged = new Map<string, DocumentFile | undefined>();
  readonly #merging: Merging;
  readonly #mainPart: string;
  readonly #colorMap: ReadonlyMap<string, string>;

  readonly file: OfficeParts;

  constructor(
    file: OfficeParts,
    readMain: (file: OfficeParts, part: string) => MainXml = readWhole,
    merging: Merging = { idPrefix: "", depth: 0, budget: { bytes: MOST_MERGED_BYTES } },
  ) {
    this.file = file;
    this.idPrefix = merging.idPrefix;
    this.#merging = merging;
    const part = file.relationshipsOf("").firstPart("officeDocument");
    const main = part === undefined ? undefined : readMain(file, part);
    if (part === undefined || main?.tree.name !== "w:document") {
      throw new NotOoxmlError("The package holds no text document");
    }
    this.body = main;
    this.#mainPart = part;
    this.storedData = new StoredData(file, part);
    this.settings = this.readFirst("settings");
    const theme = this.readFirst("theme");
    this.theme = theme ? readTheme(theme) : plainTheme;
    this.#colorMap = readColorMapping(this.settings);
    const languages = child(this.settings, "w:themeFontLang");
    this.fonts = {
      theme: this.theme,
      eastAsiaLanguage: attribute(languages, "w:eastAsia"),
      bidiLanguage: attribute(languages, "w:bidi"),
    };
    this.formats = new TextFormats(this.fonts);
    const colors = { scheme: this.theme.colors, colorMap: this.#colorMap };
    const stylesPart = this.partOf("styles");
    this.styles = new StyleSheet(this.readFirst("styles"), stylesPart ?? part, colors);
    this.cascade = new TextCascade(
      this.styles,
      undefined,
      isSettingOn(this.settings, "overrideTableStyleFontSizeAndJustification"),
    );
    this.main = this.#storyPart(part, main.tree);
    this.numberings = new Numberings(
      this.readFirst("numbering"),
      this.styles,
      this.drawingContextOf(this.partOf("numbering") ?? part),
    );
  }

  /** Since 2013, objects of a cell stand in it, whatever they say. */
  get keepsObjectsInCells(): boolean {
    return compatibilityMode(this.settings) >= 15;
  }

  /** The width between the margins of the last section's page. */
  get textWidth(): number {
    const section = child(child(this.main.root, "w:body"), "w:sectPr");
    const { pageWidth, marginLeft, marginRight } = { ...defaultGeometry, ...readGeometry(section) };
    return Math.max(0, pageWidth - marginLeft - marginRight);
  }

  /** The width of a character where a file counts lengths in characters. */
  get characterWidth(): number {
    return this.styles.paragraphStyle(undefined).run.fontSize ?? this.defaultFontSize;
  }

  get defaultFontSize(): number {
    return this.styles.defaultRun.fontSize ?? DEFAULT_FONT_SIZE;
  }

  /** The only part of a kind that the document relates to. */
  partOf(kind: string): string | undefined {
    return this.file.relationshipsOf(this.#mainPart).firstPart(kind);
  }

  readFirst(kind: string): XmlElement | undefined {
    const part = this.partOf(kind);
    return part === undefined ? undefined : this.file.readXml(part);
  }

  readStory(part: string): StoryPart {
    return this.#storyPart(part, this.file.readXml(part));
  }

  /** What tells a note or comment from all others in the file. */
  idOf(element: XmlElement): string {
    return this.idPrefix + (attribute(element, "w:id") ?? "");
  }

  /** What a bookmark goes by among those of all documents that are merged into one. */
  placeOf(bookmark: string): string {
    return bookmark === DOCUMENT_START ? bookmark : this.idPrefix + bookmark;
  }

  /**
   * A document that is a part of this one and shown in its text. There is none where it can't be
   * read, or documents hold one another too deeply.
   */
  mergedDocument(part: string): DocumentFile | undefined {
    if (!this.#merged.has(part)) this.#merged.set(part, this.#openMerged(part));
    return this.#merged.get(part);
  }

  /** All of them, with those that they hold. */
  get mergedDocuments(): readonly DocumentFile[] {
    const parts = new Set(this.main.relationships.partsOfKind(MERGED_KIND));
    return [...parts].flatMap((part) => {
      const merged = this.mergedDocument(part);
      return merged ? [merged, ...merged.mergedDocuments] : [];
    });
  }

  /** Whether there is room for so much more text from other parts. Each time that it is shown counts. */
  takesMerged(bytes: number): boolean {
    const { budget } = this.#merging;
    budget.bytes -= bytes;
    return budget.bytes >= 0;
  }

  #openMerged(part: string): DocumentFile | undefined {
    const { depth, budget } = this.#merging;
    if (depth === DEEPEST_MERGING || budget.bytes < 0) return undefined;
    return ifReadable(() => {
      if (!startsAsArchive(this.file.read(part))) return undefined;
      const inner = this.file.openInner?.(part);
      const idPrefix = `${this.idPrefix}${part}:`;
      const merging = { idPrefix, depth: depth + 1, budget };
      if (!inner) return undefined;
      const document = new DocumentFile(inner, readWhole, merging);
      // Each has limits of its own, and stays in memory.
      this.takesMerged(inner.usage.distinctInflatedBytes);
      return document;
    });
  }

  #storyPart(part: string, root: XmlElement): StoryPart {
    return {
      root,
      relationships: this.file.relationshipsOf(part),
      drawing: this.drawingContextOf(part),
      shapeTypes: new Map(),
      linkedTexts: { part, begun: new Map() },
    };
  }

  drawingContextOf(part: string): DrawingContext {
    const themePart = this.partOf("theme");
    return drawingContext(
      this.theme,
      this.#colorMap,
      pictureFinder(this.file, part),
      themePart === undefined ? undefined : pictureFinder(this.file, themePart),
    );
  }
}

/** The parts beside the main one that have text or pictures. */
const textKinds = ["header", "footer", "footnotes", "endnotes", "comments", "numbering"];

/** The main part comes first. */
export function textParts(file: OfficeParts): readonly string[] {
  const main = file.relationshipsOf("").firstPart("officeDocument") ?? "";
  return [...new Set([main, ...file.relationshipsOf(main).partsOfKind(...textKinds)])];
}

/** Their text is not looked through for signs. */
export function holdsMergedParts(file: OfficeParts): boolean {
  return textParts(file).some(
    (part) =>
      unlessUnreadable(() => file.relationshipsOf(part).partsOfKind(MERGED_KIND)).length > 0,
  );
}

function startsAsArchive([first, second]: Uint8Array): boolean {
  return first === 0x50 && second === 0x4b;
}

export function readWhole(file: OfficeParts, part: string): LongXml {
  const tree = file.readXml(part);
  return { tree, children: child(tree, "w:body")?.children ?? [] };
}

const themeNames: ReadonlyMap<string, string> = new Map([
  ["dark1", "dk1"],
  ["light1", "lt1"],
  ["dark2", "dk2"],
  ["light2", "lt2"],
  ["hyperlink", "hlink"],
  ["followedHyperlink", "folHlink"],
]);

/** What "text 1" and its like stand for in this document. */
function readColorMapping(settings: XmlElement | undefined): ReadonlyMap<string, string> {
  const mapping = child(settings, "w:clrSchemeMapping");
  if (!mapping) return standardColorMap;
  const roles = Array.from(mapping.attributes, ([name, value]) => {
    const role = name.replace("w:", "").replace(/^t(\d)$/, "tx$1");
    return [themeNames.get(role) ?? role, themeNames.get(value) ?? value] as const;
  });
  return new Map([...standardColorMap, ...roles]);
}
