// A .doc as the readers of markup see it: the parts that a newer file would have, made of
// what the older one stores. Each part is made when it is asked for.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { PictureParts } from "../office-art/picture-parts.ts";
import { type OfficeParts, type Relationship, Relationships } from "../package/office-package.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readComments, readHeaderStories, readNotes, readThreads } from "./attached-stories.ts";
import { PlaceList, storedList } from "./file-header.ts";
import { fontTable } from "./fonts.ts";
import { readFormData } from "./form-data.ts";
import { readLists } from "./lists.ts";
import { readSection } from "./section-markup.ts";
import { readSettings, type SettingFacts } from "./settings-markup.ts";
import { StoredDocument, type StoredFile } from "./stored-document.ts";
import { StoryBuilder } from "./story-builder.ts";
import { readMarks } from "./text-marks.ts";
import { TextSigns } from "./text-signs.ts";

const mainPart = "document";
const SECTION_BYTES = 12;
const noRelationships = new Relationships([]);

/**
 * The constructor reads the settings, the headers and the sections at once, but leaves the markup
 * to `#makers`. `readXml` runs a maker and notes the links that came up meanwhile, so
 * `relationshipsOf` answers fully for a part only after that part was read.
 */
export class DocParts implements OfficeParts {
  readonly usage = noResourceUsage;
  readonly partNames = [];
  readonly #document: StoredDocument;
  readonly #settings: SettingFacts;
  readonly #pictures = new PictureParts();
  readonly #makers: ReadonlyMap<string, () => XmlElement>;
  readonly #links: readonly Relationship[];
  readonly #relationships = new Map([
    ["", new Relationships([{ id: mainPart, kind: "officeDocument", part: mainPart }])],
  ]);

  constructor(file: StoredFile, limitScale: number) {
    const document = new StoredDocument(file, limitScale);
    this.#document = document;
    const { header, names, fonts, styles } = document;
    this.#settings = readSettings(header.list(storedList.settings), header.facts.isEastAsian);
    const headers = readHeaderStories(header);
    const sections = readSections(document, headers.references);
    // The last section is left out, because its markup closes the body in `readMain`. The others
    // are looked up by the letter that ends them.
    const sectionEnds = new Map(sections.slice(0, -1));
    // `builder` is declared after this line, and each of the two needs the other. That works
    // because the arrow function runs only when text is read; calling it while `TextSigns` is
    // being constructed would throw.
    const signs = new TextSigns(document, this.#pictures, (range) => builder.build(range));
    const builder = new StoryBuilder(document, {
      marks: readMarks(header),
      sectionEnd: (letter) => sectionEnds.get(letter),
      objectAt: (letter, code, facts) => signs.read(letter, code, facts),
      formData: (place) => readFormData(document.data, place),
    });
    const read = builder.build.bind(builder);
    const readMain = () => {
      const [, last] = sections.at(-1) ?? [];
      const body = element("w:body", {}, [...read(header.range("main")), last]);
      const ground = element("w:background", {}, signs.drawings.pageGround());
      return element("w:document", {}, [ground, body]);
    };
    // Headers and footers alike get the root `w:hdr`, since the map of parts does not tell them
    // apart. The reference in the section says which of the two a part is.
    this.#makers = new Map([
      [mainPart, readMain],
      ["styles", () => styles.markup(names)],
      ["numbering", () => readLists(header, names, builder.olderLists)],
      ["settings", () => this.#settings.markup],
      ["fontTable", () => fontTable(fonts)],
      ["footnotes", () => readNotes(header, "footnote", headers.lines, read)],
      ["endnotes", () => readNotes(header, "endnote", headers.lines, read)],
      ["comments", () => readComments(header, read)],
      ["commentsExtended", () => readThreads(header)],
      ...Array.from(headers.parts, ([part, range]): [string, () => XmlElement] => [
        part,
        () => element("w:hdr", {}, read(range)),
      ]),
    ]);
    // The id equals the name of the part, which is what `readHeaderStories` writes as `r:id`.
    // Changing one without the other would leave the sections without their headers.
    this.#links = Array.from(this.#makers.keys(), (part) => ({ id: part, kind: part, part }));
  }

  beginOperation(): void {}

  readXml(part: string): XmlElement {
    const make = this.#makers.get(part);
    if (!make) throw new Error(`The document has no part ${part}`);
    // This must come before `make`, so that pictures found during the making are gathered for this
    // part; `linked` is read only afterwards. A second call makes the markup again and replaces
    // the links.
    const linked = this.#pictures.beginPart();
    const root = make();
    const own = part === mainPart ? this.#links : [];
    this.#relationships.set(part, new Relationships([...own, ...linked.values()]));
    return root;
  }

  /** Pictures are found while the text is read, which is before its links are asked for. */
  relationshipsOf(part: string): Relationships {
    return this.#relationships.get(part) ?? noRelationships;
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    return this.#pictures.read(part);
  }

  pictureTypeOf(part: string): string {
    return this.#pictures.typeOf(part);
  }

  get showsRevisions(): boolean {
    return this.#settings.showsRevisions;
  }

  get hasRevisions(): boolean {
    return this.#document.hasRevisions;
  }
}

/** Each with its last letter. One without text leaves its headers to the next. */
function readSections(
  { header }: StoredDocument,
  references: readonly (readonly XmlElement[])[],
): readonly (readonly [letter: number, markup: XmlElement])[] {
  const stored = new PlaceList(header.list(storedList.sections), SECTION_BYTES);
  let left: readonly XmlElement[] = [];
  return Array.from({ length: stored.length }, (_, index) => {
    const at = stored.entry(index).long(2);
    const modifiers = header.main.part(at + 2, header.main.word(at));
    // With the places 0, 0 and 2, the first section is empty: its references wait in `left` and
    // then stand before those of the second. They pile up over several empty sections and are
    // dropped after one with text.
    const own = [...left, ...(references[index] ?? [])];
    left = stored.place(index + 1) > stored.place(index) ? [] : own;
    const markup = element("w:sectPr", {}, [...own, ...readSection(modifiers.bytes)]);
    // The place where the next section begins, less one. For the places 0 and 2 that is letter 1.
    return [stored.place(index + 1) - 1, markup];
  });
}
