// Reads a document: one record with everything but the body, and then the body's blocks
// one after the other, so that a long text can leave in pieces.

import { regionOfLanguage } from "@orvane/core/fonts/cjk-language";
import { getOrMake } from "@orvane/core/get-or-make";
import type {
  Block,
  Comment,
  DocModel,
  ParserDiagnostic,
  Story as StoryRecord,
  StorySet,
} from "@orvane/core/models/word-document";
import type { FinalSection, SectionBreak } from "@orvane/core/models/word-section";
import { isDamage } from "../source/coded-failure.ts";
import { child, type XmlElement } from "../xml/xml-element.ts";
import { readComments } from "./comments.ts";
import type { DocumentFile } from "./document-file.ts";
import { holdsRevisions } from "./find-revisions.ts";
import { readFontTable } from "./font-table.ts";
import { type ReadNotes, readNoteSettings, readNotes } from "./notes.ts";
import { readPageBackground } from "./page-background.ts";
import { headerParts, readFinalSection, readSectionBreak, type StoryParts } from "./sections.ts";
import { hasCompatibility, readSettings } from "./settings.ts";
import { type NoteKind, Story } from "./story.ts";
import { readBlocks, sectionElements } from "./text/blocks.ts";
import { switchOf } from "./word-values.ts";

/** What is shorter has soon been read. */
const LONG_MARKUP = 100_000;

export class DocumentReader {
  /** The sections in order; the last one closes the body. */
  readonly #sections: readonly XmlElement[];
  readonly #finalSection: XmlElement | undefined;
  readonly #headers: readonly StoryParts[];
  readonly #footers: readonly StoryParts[];
  readonly #stories = new Map<string, StoryRecord>();
  readonly #diagnostics: ParserDiagnostic[] = [];
  /** How many sections have ended in the text that was read so far. */
  #endedSections = 0;

  readonly #document: DocumentFile;

  constructor(document: DocumentFile) {
    this.#document = document;
    const { main } = document;
    const body = child(main.root, "w:body");
    const { breaks, final } = sectionElements(body);
    this.#finalSection = final;
    this.#sections = [...breaks, ...(final ? [final] : [])];
    const partOf = (id: string | undefined) => main.relationships.partOf(id);
    this.#headers = headerParts(this.#sections, "w:headerReference", partOf);
    this.#footers = headerParts(this.#sections, "w:footerReference", partOf);
  }

  /** Everything but the body, whose blocks come after it. */
  readFrame(): DocModel {
    const document = this.#document;
    const { settings, theme } = document;
    const footnotes = this.readNotes("footnote");
    const endnotes = this.readNotes("endnote");
    const diagnostics = this.#diagnostics;
    return {
      body: [],
      diagnostics,
      section: this.readLastSection(),
      settings: readSettings(settings),
      ...this.readLastEdges(),
      footnotes: footnotes.notes,
      endnotes: endnotes.notes,
      comments: this.readComments(),
      ...this.#tolerate(() => readFontTable(document)),
      majorFont: theme.majorFont.latin,
      minorFont: theme.minorFont.latin,
      normalStyleFontSize: document.characterWidth,
      defaultBodyFontSize: document.defaultFontSize,
      cjkLanguage: regionOfLanguage(
        document.styles.defaultRun.langEastAsia ?? document.fonts.eastAsiaLanguage,
      ),
      __pageBackground: readPageBackground(document),
      __noteLayoutSettings: {
        ...readNoteSettings(settings, this.#sections),
        ...footnotes.separators,
        ...endnotes.separators,
      },
    };
  }

  /** Known for the whole text once the frame is read. */
  get hasRevisions(): boolean {
    const files = [this.#document, ...this.#document.mergedDocuments];
    return files.some((file) => this.#tolerate(() => holdsRevisions(file)));
  }

  readLastSection(): FinalSection {
    const hasEvenPages = switchOf(this.#document.settings, "w:evenAndOddHeaders") ?? false;
    return readFinalSection(this.#finalSection, hasEvenPages, this.#document);
  }

  /** Headers and footers of the last section. */
  readLastEdges(): Record<"headers" | "footers", StorySet> {
    return {
      headers: this.#storySet(this.#headers.at(-1)),
      footers: this.#storySet(this.#footers.at(-1)),
    };
  }

  readNotes(kind: NoteKind): ReadNotes {
    const own = readNotes(this.#document, kind, this.#document.cascade);
    const merged = this.#document.mergedDocuments.flatMap(
      (document) => this.#tolerate(() => readNotes(document, kind, document.cascade).notes) ?? [],
    );
    return merged.length > 0 ? { ...own, notes: [...(own.notes ?? []), ...merged] } : own;
  }

  readComments(): readonly Comment[] | undefined {
    const files = [this.#document, ...this.#document.mergedDocuments];
    const comments = files.flatMap((file) => this.#tolerate(() => readComments(file)) ?? []);
    return comments.length > 0 ? comments : undefined;
  }

  *readBody(): Generator<Block> {
    const { main, body } = this.#document;
    yield* readBlocks(body, new Story(this.#document, main), this.#document.cascade, {
      keepsMarkBehindBreak: hasCompatibility(this.#document.settings, "splitPgBreakAndParaMark"),
      endSection: (properties) => {
        const end = this.#readSectionBreak(properties);
        this.#endedSections++;
        return end;
      },
    });
  }

  get isLong(): boolean {
    const { letters = LONG_MARKUP } = this.#document.body;
    return letters >= LONG_MARKUP;
  }

  /** What will end the section that is being read, unless that is the last one. */
  get openSection(): SectionBreak | undefined {
    const properties = this.#sections[this.#endedSections];
    if (!properties || properties === this.#finalSection) return undefined;
    return this.#readSectionBreak(properties);
  }

  #readSectionBreak(properties: XmlElement): SectionBreak {
    const stories = {
      headers: this.#storySet(this.#headers[this.#endedSections]),
      footers: this.#storySet(this.#footers[this.#endedSections]),
    };
    return readSectionBreak(properties, stories, this.#document);
  }

  /** Programs name styles in English, whatever they show. */
  styleName(id: string): string | undefined {
    return this.#document.styles.nameOf(id);
  }

  #storySet(parts: StoryParts = {}): StorySet {
    const story = (part: string | undefined) => (part === undefined ? null : this.#readStory(part));
    return { default: story(parts.default), first: story(parts.first), even: story(parts.even) };
  }

  /** Sections that share a header each get a copy, since records leave as text. */
  #readStory(part: string): StoryRecord {
    const read = () => ({ body: this.#tolerate(() => this.#readContent(part)) ?? [] });
    return getOrMake(this.#stories, part, read);
  }

  #readContent(name: string): Block[] {
    const part = this.#document.readStory(name);
    return [...readBlocks(part.root, new Story(this.#document, part), this.#document.cascade)];
  }

  /** What only accompanies the text may be damaged without taking the text along. */
  #tolerate<Value>(read: () => Value): Value | undefined {
    try {
      return read();
    } catch (failure) {
      if (!isDamage(failure)) throw failure;
      const { message } = failure;
      this.#diagnostics.push({ code: "damaged-part", severity: "warning", message });
      return undefined;
    }
  }
}
