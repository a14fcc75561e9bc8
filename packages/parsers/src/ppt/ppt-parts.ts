// A .ppt as the readers of markup see it: the parts that a newer file would have, made of
// what the older one stores. Each part is made when it is asked for.

import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { MadeElements } from "../compound/made-elements.ts";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { fillMarkup } from "../office-art/art-markup.ts";
import { type LinkedPicture, readPicture, readPictureList } from "../office-art/art-pictures.ts";
import { type ArtRecord, artRecords, artType, findArtRecord } from "../office-art/art-records.ts";
import { type ArtShape, readArtShapes } from "../office-art/art-shapes.ts";
import { PictureParts } from "../office-art/picture-parts.ts";
import { type OfficeParts, type Relationship, Relationships } from "../package/office-package.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type AddedBullet, readAddedBullets } from "./added-bullets.ts";
import { colorMap, schemeColor, schemeReader, themeMarkup } from "./color-scheme.ts";
import { authorsMarkup, commentsMarkup } from "./comment-markup.ts";
import { EMU_PER_UNIT, levelsMarkup } from "./format-markup.ts";
import { linkAddress } from "./link-address.ts";
import { PptFile } from "./ppt-file.ts";
import { PptRecord, pptType, taggedData } from "./ppt-records.ts";
import { placeholderType, type ShapeSources, slideShapeMarkup } from "./shape-markup.ts";
import { readSounds } from "./sounds.ts";
import { type FontFile, readFontFiles, readFonts } from "./stored-fonts.ts";
import { FormatReader } from "./text-formats.ts";
import { readTextLevels, type TextLevels, textKind } from "./text-levels.ts";
import { type StoredText, storedTexts, type TextFields } from "./text-markup.ts";

/**
 * The part that `relationshipsOf` names for the empty path, where a reader of the package starts.
 */
const mainPart = "presentation";

interface Listed {
  /** Slides name their masters and notes by this number. */
  readonly id: number;
  /**
   * The sheet itself, found through the number in its entry of the list.
   */
  readonly record: PptRecord;
  /**
   * Outline texts of the sheet, which are stored in the deck's list and not with the shapes.
   */
  readonly texts: readonly StoredText[];
  /**
   * Keyed by the kind of text.
   */
  readonly bullets: ReadonlyMap<number, readonly (AddedBullet | undefined)[]>;
}

/**
 * The instance numbers by which the document's three lists of sheets are told apart.
 */
const lists = { slides: 0, masters: 1, notes: 2 } as const;

/**
 * The links are known as soon as the part is registered, while the markup waits for `make`. So a
 * deck can be opened without building all its slides.
 */
interface Part {
  readonly links: readonly Relationship[];
  make(): XmlElement;
}

/**
 * The constructor reads what the whole deck shares, then registers a part for the deck, the
 * authors, and each slide with its layout, master, theme and notes. `readXml` makes a part's
 * markup on request, `relationshipsOf` resolves the ids in it, and `read` gives the bytes of
 * fonts, sounds and pictures.
 */
export class PptParts implements OfficeParts {
  readonly usage = noResourceUsage;
  readonly partNames = [];
  readonly #file: PptFile;
  readonly #pictures = new PictureParts();
  /**
   * In the order of the deck's store, from zero, though shapes count from one. Entries that cannot
   * be read stay as gaps, or later numbers would lead to the wrong picture.
   */
  readonly #linkedPictures: readonly (LinkedPicture | undefined)[];
  /** What programs from 2000 on have added to the deck as a whole. */
  readonly #newerFacts: PptRecord | undefined;
  readonly #bulletPictures: readonly (LinkedPicture | undefined)[];
  readonly #fonts: readonly (string | undefined)[];
  readonly #fontFiles: readonly FontFile[];
  readonly #links: ReadonlyMap<number, string>;
  /** By their parts. */
  readonly #sounds: ReadonlyMap<string, Uint8Array>;
  readonly #masters: ReadonlyMap<number, Listed>;
  readonly #slides: readonly Listed[];
  /** The place of each slide in the deck, by the number that links name. */
  readonly #slideIndexes: ReadonlyMap<number, number>;
  /**
   * The levels of the deck, on which those of each master are built.
   */
  readonly #defaultLevels: TextLevels;
  readonly #parts = new Map<string, Part>();
  /** Pictures that are stored with the shapes of a part. */
  readonly #ownPictures = new Map<string, ReadonlyMap<string, Relationship>>();
  /** What any sheet may link to. */
  readonly #commonLinks: Relationships;
  /**
   * One count for all parts, so many modest slides can reach the limit together.
   */
  readonly #made: MadeElements;

  /**
   * The order matters. Pictures, fonts, levels and newer facts must be there before the sheets are
   * listed and the slides added, and comments must be registered before `#addSlide` looks for
   * them.
   */
  constructor(bytes: Uint8Array, limitScale: number) {
    this.#made = new MadeElements(limitScale, "PowerPoint Document");
    this.#file = new PptFile(bytes);
    const { document, pictures } = this.#file;
    const store = findArtRecord(document.find(pptType.drawingGroup)?.data, artType.drawingGroup);
    // Collects the links to pictures made from here on, which includes those of bullets. They
    // become common links, as any sheet may show them.
    const linked = this.#pictures.beginPart();
    this.#linkedPictures = readPictureList(store, pictures).map(
      (picture, index) => picture && this.#pictures.link(String(index + 1), picture),
    );
    this.#newerFacts = taggedData(document.inside(pptType.documentLists), "___PPT9");
    this.#bulletPictures = this.#readBulletPictures();
    const environment = document.inside(pptType.environment);
    const fontList = environment?.inside(pptType.fontList);
    this.#fonts = readFonts(fontList);
    this.#fontFiles = readFontFiles(fontList, this.#fonts);
    this.#defaultLevels = readTextLevels(environment);
    this.#links = readLinks(document.inside(pptType.linkList));
    this.#sounds = new Map(
      Array.from(readSounds(document), ([object, file]) => [soundPart(object), file]),
    );
    // Masters are found by the number that slides state, while slides keep the order of the deck.
    this.#masters = new Map(this.#listed(lists.masters).map((master) => [master.id, master]));
    this.#slides = this.#listed(lists.slides);
    this.#slideIndexes = new Map(this.#slides.map(({ id }, index) => [id, index]));
    // Only the record matters for notes; their texts in the list are not used.
    const notes = new Map(this.#listed(lists.notes).map((listed) => [listed.id, listed.record]));
    // Given to each part besides its own links. Hyperlinks are named `link/` and their number,
    // just as `#linkMarkup` writes them.
    this.#commonLinks = new Relationships([
      ...linked.values(),
      ...Array.from(this.#links, ([id, external]) => ({
        id: `link/${id}`,
        kind: "hyperlink",
        external,
      })),
      ...this.#slides.map((_, index) => link("slide", slidePart(index))),
      ...Array.from(this.#sounds.keys(), (part) => link("audio", part)),
    ]);
    this.#parts.set(mainPart, {
      links: [
        link("commentAuthors", "authors"),
        ...this.#fontFiles.map(({ part }) => link("font", part)),
      ],
      make: () => this.#presentationMarkup(),
    });
    // Comments are made at once, unlike other parts, as the list of authors needs those of all
    // slides. Their part then only hands out the finished list.
    const comments = this.#slides.flatMap(({ id, record }) => {
      const list = commentsMarkup(record);
      if (list) this.#parts.set(commentsPart(id), { links: [], make: () => list });
      return list ?? [];
    });
    this.#parts.set("authors", { links: [], make: () => authorsMarkup(comments) });
    // Comes last, since a slide links to its comments only if that part is already there.
    for (const [index, slide] of this.#slides.entries()) this.#addSlide(slide, index, notes);
  }

  #readBulletPictures(): readonly (LinkedPicture | undefined)[] {
    // The instance of a record is the number that bullets use, so the array may have holes.
    const pictures: (LinkedPicture | undefined)[] = [];
    const stored = this.#newerFacts?.inside(pptType.bulletPictures);
    for (const { instance, data } of stored?.all(pptType.bulletPicture) ?? []) {
      // The picture's record starts after two bytes of facts and is the only one that counts.
      const [record] = artRecords(data.subarray(BULLET_PICTURE_FACTS));
      const picture = record && readPicture(record);
      if (picture) pictures[instance] = this.#pictures.link(`bullet-${instance}`, picture);
    }
    return pictures;
  }

  beginOperation(): void {}

  /**
   * Makes the part anew on each call and adds to the shared count each time. Pictures found inside
   * shapes are known only after this, so relationships have to be asked for after the markup to
   * include them.
   */
  readXml(part: string): XmlElement {
    const found = this.#parts.get(part);
    if (!found) throw new Error(`The presentation has no part ${part}`);
    // Slides behind a limit that others have reached fail at once.
    this.#made.add(1);
    // From here on new picture links count as this part's own, so this must come before `make`.
    const linked = this.#pictures.beginPart();
    const made = found.make();
    if (linked.size > 0) this.#ownPictures.set(part, linked);
    return made;
  }

  /**
   * The part's own links and the pictures stored in it, backed by the common links. The empty path
   * stands for the package as a whole.
   */
  relationshipsOf(part: string): Relationships {
    if (part === "") return new Relationships([link("officeDocument", mainPart)]);
    const own = this.#ownPictures.get(part)?.values() ?? [];
    return new Relationships([...(this.#parts.get(part)?.links ?? []), ...own], this.#commonLinks);
  }

  /**
   * Fonts and sounds are handed out as copies, so a caller cannot change the stored bytes. Any
   * other name is taken for a picture.
   */
  read(part: string): Uint8Array<ArrayBuffer> {
    const font = this.#fontFiles.find((file) => file.part === part)?.data;
    const file = font ?? this.#sounds.get(part);
    return file ? new Uint8Array(file) : this.#pictures.read(part);
  }

  pictureTypeOf(part: string): string {
    return this.#pictures.typeOf(part);
  }

  /** Each entry is followed by the texts that its sheet keeps there. */
  #listed(list: number): readonly Listed[] {
    const entries: { facts: StreamBytes; records: ArtRecord[] }[] = [];
    const { document } = this.#file;
    for (const record of document.inside(pptType.slideList, list)?.children ?? []) {
      // The list is flat: a listed slide opens an entry, and records up to the next one belong to
      // it. Slide, text, text, slide gives two entries, the first with two records. Records before
      // the first slide are dropped.
      if (record.type === pptType.listedSlide) {
        entries.push({ facts: new StreamBytes(record.data), records: [] });
      } else entries.at(-1)?.records.push(record);
    }
    const added = readOutlineBullets(this.#newerFacts);
    return entries.flatMap(({ facts, records }) => {
      // An entry has two numbers: the first finds the record in the file, and the one at byte 12
      // is what other sheets, links and bullets use.
      const record = this.#file.read(facts.long(0));
      const id = facts.long(12);
      const bullets = added.get(id) ?? new Map();
      // An entry whose record is not found is dropped, so later slides move up by one and links by
      // place count without it.
      return record ? [{ id, record, texts: storedTexts(records), bullets }] : [];
    });
  }

  #presentationMarkup(): XmlElement {
    const facts = this.#file.document.find(pptType.documentFacts);
    // Slide width and height are at bytes 0 and 4, the number of the first slide at byte 32.
    const bytes = new StreamBytes(facts?.data ?? noBytes);
    const emu = (units: number) => Math.round(units * EMU_PER_UNIT);
    const slides = this.#slides.map(({ id }, index) =>
      element("p:sldId", { id, "r:id": slidePart(index) }),
    );
    const environment = this.#file.document.inside(pptType.environment);
    const usual = environment?.find(pptType.usualLanguage);
    const language = usual && new FormatReader(new StreamBytes(usual.data)).language();
    // The deck states its usual language once; newer markup has it in the letters of each level.
    const levels = this.#defaultLevels(textKind.other).map((level) => ({
      ...level,
      letters: { ...level.letters, language },
    }));
    return element("p:presentation", { firstSlideNum: bytes.word(32) }, [
      element("p:sldIdLst", {}, slides),
      element("p:sldSz", { cx: emu(bytes.long(0)), cy: emu(bytes.long(4)) }),
      element(
        "p:embeddedFontLst",
        {},
        this.#fontFiles.map(({ family, face, part }) =>
          element("p:embeddedFont", {}, [
            element("p:font", { typeface: family }),
            element(face, { "r:id": part }),
          ]),
        ),
      ),
      levelsMarkup("p:defaultTextStyle", levels, {
        fonts: this.#fonts,
        schemeColor,
        schemeHex: schemeReader(undefined),
        bulletPictures: this.#bulletPictures,
      }),
    ]);
  }

  /**
   * Registers the parts of one slide. Nothing is built here but the text levels; the markup of
   * each part waits in a closure that keeps the sheets and colours found now.
   */
  #addSlide(slide: Listed, index: number, notes: ReadonlyMap<number, PptRecord>): void {
    const facts = sheetFacts(slide.record);
    const stated = this.#masters.get(facts.master);
    // Slides with a title of their own stand on a master that itself stands on another.
    const isTitleMaster = stated?.record.record.type === pptType.slide;
    // The stated master may be one for titles, stored as a slide. The main master, with the text
    // styles, is then one step further.
    const main = isTitleMaster ? this.#masters.get(sheetFacts(stated.record).master) : stated;
    // Colours come from the stated master if the slide follows it, and otherwise, or if that
    // master is not found, from the slide.
    const schemeOwner = facts.followsScheme ? (stated ?? slide) : slide;
    const scheme = schemeReader(schemeOwner.record);
    // Slides share layout, master and theme as long as they share the colours. On master 7, slides
    // 256 and 257 that follow its scheme both get `7/`, while 258 with its own colours gets
    // `7/258`.
    const key = `${facts.master}/${facts.followsScheme ? "" : slide.id}`;
    const [layout, master, theme] = [`layout/${key}`, `master/${key}`, `theme/${key}`];
    const levelsOf = readTextLevels(main?.record, this.#defaultLevels);
    const noFields: TextFields = { date: undefined, footer: undefined };
    const sourcesOf = (sheet: Listed, fields = noFields) =>
      this.#sourcesOf(sheet, { schemeHex: scheme, levelsOf, fields });

    // The three parts are registered together, so finding the master means that an earlier slide
    // with the same key has brought all of them.
    if (!this.#parts.has(master)) {
      // A title master becomes the layout between slide and main master. Without one the layout
      // has no content and only passes the main master on.
      const sheets = isTitleMaster ? [stated, main] : [undefined, main];
      const [titleSheet, mainSheet] = sheets;
      this.#parts.set(layout, {
        links: [link("slideMaster", master)],
        // Tells whether the shapes of the main master show through the title master.
        make: () =>
          element(
            "p:sldLayout",
            { showMasterSp: titleSheet ? showsMaster(titleSheet) : undefined },
            [titleSheet ? contentMarkup(titleSheet.record, sourcesOf(titleSheet)) : undefined],
          ),
      });
      this.#parts.set(master, {
        links: [link("theme", theme)],
        // Content, colour map and text styles come from the main master, even for a slide that
        // states a title master.
        make: () =>
          element("p:sldMaster", {}, [
            mainSheet && contentMarkup(mainSheet.record, sourcesOf(mainSheet)),
            colorMap,
            mainSheet &&
              element(
                "p:txStyles",
                {},
                textStyles.map(([name, kind]) =>
                  levelsMarkup(name, levelsOf(kind), sourcesOf(mainSheet)),
                ),
              ),
          ]),
      });
      this.#parts.set(theme, { links: [], make: () => themeMarkup(scheme) });
    }

    const notesRecord = notes.get(facts.notes);
    const notesPart = `notes/${slide.id}`;
    if (notesRecord) {
      // The slide's entry with the notes' record in place of its own. The texts are emptied, as
      // those in the list belong to the slide.
      const stored = { ...slide, record: notesRecord, texts: [] };
      this.#parts.set(notesPart, {
        links: [],
        make: () => element("p:notes", {}, [contentMarkup(notesRecord, sourcesOf(stored))]),
      });
    }
    this.#parts.set(slidePart(index), {
      links: [
        link("slideLayout", layout),
        ...(notesRecord ? [link("notesSlide", notesPart)] : []),
        ...(this.#parts.has(commentsPart(slide.id))
          ? [link("comments", commentsPart(slide.id))]
          : []),
      ],
      // The footers are worked out only now. They are the master's shapes of the kinds that the
      // slide shows, with the slide's own date and footer text, less those that remain empty.
      make: () => {
        const { fields, types } = this.#readFooters(slide.record);
        const sheet = stated ?? main;
        const footers =
          sheet && facts.showsMaster
            ? shapesOf(sheet.record)
                .filter((shape) => types.has(placeholderType(shape) ?? ""))
                .map((shape) => slideShapeMarkup(shape, sourcesOf(sheet, fields)))
                .filter((place) => place && hasText(place))
            : [];
        // Both attributes are written only where they differ from the usual state, which is a
        // visible slide with its master's shapes.
        return element(
          "p:sld",
          {
            show: isHidden(slide.record) ? false : undefined,
            showMasterSp: facts.showsMaster ? undefined : false,
          },
          [contentMarkup(slide.record, sourcesOf(slide), footers, facts.followsBackground)],
        );
      },
    });
  }

  #sourcesOf(
    { texts, bullets }: Listed,
    known: Pick<ShapeSources, "schemeHex" | "levelsOf" | "fields">,
  ): ShapeSources {
    return {
      ...known,
      schemeColor,
      outline: texts,
      outlineBullets: bullets,
      fonts: this.#fonts,
      made: this.#made,
      addedBullets: [],
      bulletPictures: this.#bulletPictures,
      // Numbers of pictures start at one, so zero finds nothing.
      pictureAt: (index) => this.#linkedPictures[index - 1],
      // The place of the bytes in memory serves as a name, so different stored pictures of a sheet
      // do not share one.
      linkOwnPicture: (stored) => {
        const [record] = artRecords(stored);
        const picture = record && readPicture(record);
        return picture && this.#pictures.link(`own-${stored.byteOffset}`, picture);
      },
      linkRecolored: (picture, colors) => this.#pictures.linkRecolored(picture, colors),
      linkOf: (action) => this.#linkMarkup(action),
      // Gives a part only for sounds that the deck really holds, so that no link leads nowhere.
      soundOf: (object) => (this.#sounds.has(soundPart(object)) ? soundPart(object) : undefined),
    };
  }

  /**
   * Tries three readings in turn: a step such as the next slide, a slide of this deck, and an
   * address outside. An action with none of them gives no link.
   */
  #linkMarkup(action: ArtRecord): XmlElement | undefined {
    const facts = new PptRecord(action).find(pptType.actionFacts);
    if (!facts) return undefined;
    const bytes = new StreamBytes(facts.data);
    const id = bytes.long(4);
    const target = this.#links.get(id);
    // Other programs write a step as an address.
    const [, step] = /^#action\?jump=(\w+)$/.exec(target ?? "") ?? [];
    // Kind 3 at byte 8 means a step, whose number is at byte 10: 1 is the next slide. For other
    // kinds the step may come from the address.
    const jump = bytes.byte(8) === 3 ? jumps[bytes.byte(10)] : step;
    if (jump) return element("a:hlinkClick", { action: `ppaction://hlinkshowjump?jump=${jump}` });
    if (target === undefined) return undefined;
    // A slide goes by its number, its place and its title, or by its place alone.
    const [, slideId, place] = /^#?(?:(\d+),\d+,|Slide (\d+)$)/.exec(target) ?? [];
    // "257,2,Agenda" looks up slide number 257, and "Slide 2" gives index 1. For a web address
    // neither part matches, the index is not a number, and no slide is found.
    const index = this.#slideIndexes.get(Number(slideId)) ?? Number(place) - 1;
    const slide = this.#slides[index] && slidePart(index);
    // With a slide the id is that of its part. Otherwise it is the name under which the common
    // links hold the address.
    return element("a:hlinkClick", {
      "r:id": slide ?? `link/${id}`,
      action: slide && "ppaction://hlinksldjump",
    });
  }

  /** What a slide shows of its master's places for date, number and footer. */
  #readFooters(slide: PptRecord) {
    const { document } = this.#file;
    const deckFacts = new StreamBytes(document.find(pptType.documentFacts)?.data ?? noBytes);
    // Both must hold: the deck leaves title slides without footers, and this slide has the title
    // layout.
    const isLeftOut = deckFacts.byte(TITLES_LACK_FOOTERS_AT) !== 0 && sheetFacts(slide).isTitle;
    const common = isLeftOut ? undefined : document.inside(pptType.footers, SLIDE_FOOTERS);
    // The slide's own footers replace those of the deck as a whole; the two are not mixed.
    const stored = slide.inside(pptType.footers) ?? common;
    const facts = stored?.find(pptType.footerFacts);
    // Without facts no flag is set, so no footer shows.
    const flags = facts ? new StreamBytes(facts.data).word(2) : 0;
    const types = new Set<string>();
    if (flags & 0x1) types.add("dt");
    if (flags & 0x8) types.add("sldNum");
    if (flags & 0x20) types.add("ftr");
    // The bit 0x4 marks a fixed date, which is text 0. When it is clear the date is that of the
    // moment the slide is made, written in the manner of the machine's locale.
    const isToday = (flags & 0x4) === 0;
    const date = isToday ? new Date().toLocaleDateString() : (stored?.text(0) ?? "");
    return { types, fields: { date, footer: stored?.text(2) } };
  }
}

const SLIDE_FOOTERS = 3;
const TITLES_LACK_FOOTERS_AT = 37;
const noBytes = new Uint8Array();
/** Two bytes that tell how the picture was stored before. */
const BULLET_PICTURE_FACTS = 2;
const commentsPart = (slide: number) => `comments/${slide}`;
const soundPart = (object: number) => `sound/${object}`;
/**
 * Counts from one, as people do: index 0 is `slide/1`.
 */
const slidePart = (index: number) => `slide/${index + 1}`;
const link = (kind: string, part: string): Relationship => ({ id: part, kind, part });
/**
 * The position is the stored number of the step. Numbers 0 and 5 have none here, and those links
 * go on to be read as addresses.
 */
const jumps = [
  undefined,
  "nextslide",
  "previousslide",
  "firstslide",
  "lastslide",
  undefined,
  "endshow",
];
const textStyles = [
  ["p:titleStyle", textKind.title],
  ["p:bodyStyle", textKind.body],
  ["p:otherStyle", textKind.other],
] as const;

/** Footers that nobody wrote are not shown, or their ground would lie there as a bar. */
function hasText({ name, text, children }: XmlElement): boolean {
  // Looks at text elements at any depth; one that is not empty is enough.
  return name === "a:t" ? text !== "" : children.some(hasText);
}

/** Addresses, or places in the deck, by their numbers. */
function readLinks(list: PptRecord | undefined): ReadonlyMap<number, string> {
  const links = new Map<number, string>();
  for (const stored of list?.all(pptType.link) ?? []) {
    const record = new PptRecord(stored);
    const facts = record.find(pptType.linkFacts);
    // The texts are told apart by their instance, and 2 is not among those used.
    const [name, target, place] = [0, 1, 3].map((text) => record.text(text));
    const address = linkAddress({ name, target, place });
    // A link needs both a number and an address. If a number comes twice, the later link wins.
    if (facts && address) links.set(new StreamBytes(facts.data).long(0), address);
  }
  return links;
}

/** Finds the bullets by the slide that has them and the kind of their text. */
function readOutlineBullets(newer: PptRecord | undefined) {
  const found = new Map<number, Map<number, readonly (AddedBullet | undefined)[]>>();
  let place: { readonly slide: number; readonly kind: number } | undefined;
  // A header names the slide and the kind of text for the bullets after it. Bullets before any
  // header have no place and are skipped.
  for (const record of newer?.inside(pptType.outlineBullets)?.children ?? []) {
    if (record.type === pptType.outlineBulletsHeader) {
      const bytes = new StreamBytes(record.data);
      place = { slide: bytes.long(0), kind: bytes.long(4) };
    } else if (record.type === pptType.addedBullets && place) {
      const kinds = found.get(place.slide) ?? new Map();
      // `set` returns the inner map, so a first bullet stores a new map and later ones store the
      // same map again.
      found.set(place.slide, kinds.set(place.kind, readAddedBullets(record) ?? []));
    }
  }
  return found;
}

/**
 * Serves slides and title masters alike. The three flags in the word at byte 20 tell what a sheet
 * takes from its master: shapes, colours and background.
 */
function sheetFacts(sheet: PptRecord) {
  const facts = sheet.find(pptType.slideFacts);
  const bytes = new StreamBytes(facts?.data ?? noBytes);
  const flags = bytes.word(20);
  return {
    /** Its layout is the first of all, which has a title and a line below it. */
    isTitle: bytes.long(0) === 0,
    master: bytes.long(12),
    notes: bytes.long(16),
    showsMaster: (flags & 0x1) !== 0,
    followsScheme: (flags & 0x2) !== 0,
    followsBackground: (flags & 0x4) !== 0,
  };
}

/**
 * False is written only for a sheet that hides the shapes of its master; undefined leaves the
 * usual state.
 */
const showsMaster = ({ record }: Listed) => (sheetFacts(record).showsMaster ? undefined : false);

function isHidden(slide: PptRecord): boolean {
  const facts = slide.find(pptType.showFacts);
  // A slide without these facts counts as shown; the bit 0x4 of the word at byte 10 hides it.
  return facts !== undefined && (new StreamBytes(facts.data).word(10) & 0x4) !== 0;
}

function shapesOf(sheet: PptRecord): readonly ArtShape[] {
  const drawing = findArtRecord(sheet.find(pptType.drawing)?.data, artType.drawing);
  return drawing ? readArtShapes(drawing) : [];
}

/**
 * `below` comes first in the tree, so the master's footers lie under the shapes of the slide.
 */
function contentMarkup(
  sheet: PptRecord,
  sources: ShapeSources,
  below: readonly (XmlElement | undefined)[] = [],
  followsBackground = false,
): XmlElement {
  const shapes = shapesOf(sheet);
  // A sheet that follows its master writes no background and so inherits it. The shape that holds
  // the background is left out of the tree in either case, or it would cover the slide as an
  // ordinary shape.
  const ground = followsBackground ? undefined : shapes.find(({ isBackground }) => isBackground);
  const fill = ground && fillMarkup(ground, sources);
  return element("p:cSld", {}, [
    fill && element("p:bg", {}, [element("p:bgPr", {}, fill)]),
    element("p:spTree", {}, [
      ...below,
      ...shapes
        .filter(({ isBackground }) => !isBackground)
        .map((shape) => slideShapeMarkup(shape, sources)),
    ]),
  ]);
}
