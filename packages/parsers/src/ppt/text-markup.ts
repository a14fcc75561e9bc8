// The text of a shape as paragraphs and runs. It is stored apart from its formats, which
// tell of so many letters each; fields and links go by the places of their letters.

import type { MadeElements } from "../compound/made-elements.ts";
import { StreamBytes } from "../compound/stream-bytes.ts";
import type { ArtRecord } from "../office-art/art-records.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import type { AddedBullet } from "./added-bullets.ts";
import { type FormatSources, lettersMarkup, paragraphMarkup } from "./format-markup.ts";
import { pptType } from "./ppt-records.ts";
import { FormatReader, type LetterFormat, type ParagraphFormat } from "./text-formats.ts";
import { MOST_LEVELS, type TextLevel, textKind } from "./text-levels.ts";

/** What stands in place of a letter, such as the number of the slide. */
export interface TextFields {
  readonly date: string | undefined;
  readonly footer: string | undefined;
}

export interface TextSources extends FormatSources {
  readonly levelsOf: (kind: number) => readonly TextLevel[];
  /** What letters refer to by number. */
  readonly addedBullets: readonly (AddedBullet | undefined)[];
  readonly fields: TextFields;
  readonly made: MadeElements;
  /** An `a:hlinkClick` for an action, and nothing for one that is no link. */
  readonly linkOf: (action: ArtRecord) => XmlElement | undefined;
}

export interface StoredText {
  readonly kind: number;
  readonly letters: string;
  readonly records: readonly ArtRecord[];
}

/** The texts that lie side by side in these records. */
export function storedTexts(records: readonly ArtRecord[]): StoredText[] {
  const texts: { kind: number; letters: string; records: ArtRecord[] }[] = [];
  for (const record of records) {
    if (record.type === pptType.textHeader) {
      texts.push({ kind: new StreamBytes(record.data).long(0), letters: "", records: [] });
      continue;
    }
    const text = texts.at(-1);
    if (!text) continue;
    text.records.push(record);
    if (record.type === pptType.letters) text.letters = utf16.decode(record.data);
    // Each byte is the lower half of a letter.
    if (record.type === pptType.narrowLetters)
      text.letters = utf16.decode(Uint16Array.from(record.data));
  }
  return texts;
}

const utf16 = new TextDecoder("utf-16le");

interface Run<Format> {
  readonly end: number;
  readonly format: Format;
}

interface ParagraphRun extends ParagraphFormat {
  readonly level: number;
}

interface TextRuns {
  readonly paragraphs: readonly Run<ParagraphRun>[];
  readonly letters: readonly Run<LetterFormat>[];
  readonly languages: readonly Run<string | undefined>[];
}

function readRuns({ records, letters }: StoredText): TextRuns {
  // The end of the text counts as a letter.
  const length = letters.length + 1;
  const readAll = <Format>(reader: FormatReader, read: () => Format): Run<Format>[] => {
    const runs: Run<Format>[] = [];
    for (let end = 0; end < length && !reader.isAtEnd; ) {
      end += Math.max(1, reader.long());
      runs.push({ end, format: read() });
    }
    return runs;
  };
  const readerOf = (wanted: number) => {
    const data = records.find(({ type }) => type === wanted)?.data;
    return new FormatReader(new StreamBytes(data ?? new Uint8Array()));
  };
  const [formats, languages] = [readerOf(pptType.textRuns), readerOf(pptType.languages)];
  return {
    paragraphs: readAll(formats, () => {
      const level = Math.min(formats.word(), MOST_LEVELS - 1);
      return { level, ...formats.paragraph() };
    }),
    letters: readAll(formats, () => formats.letters()),
    // Words that are spelled wrong have runs of their own, in the language of their neighbours.
    languages: readAll(languages, () => languages.language()).filter(
      ({ format }, index, all) => format !== all[index + 1]?.format || index + 1 === all.length,
    ),
  };
}

/** Margins of the levels that the text itself has moved. */
function readRuler({ records }: StoredText): readonly ParagraphFormat[] {
  const stored = records.find(({ type }) => type === pptType.ruler);
  if (!stored) return [];
  const reader = new FormatReader(new StreamBytes(stored.data));
  const mask = reader.long();
  const has = (bit: number) => (mask & (1 << bit)) !== 0;
  if (has(1)) reader.word();
  const common = {
    ...(has(0) && { defaultTab: reader.signedWord() }),
    ...(has(2) && { tabs: reader.tabs() }),
  };
  return Array.from({ length: MOST_LEVELS }, (_, level) => ({
    ...common,
    ...(has(3 + level) && { left: reader.signedWord() }),
    ...(has(8 + level) && { first: reader.signedWord() }),
  }));
}

interface Replacement {
  readonly field?: string;
  readonly text: string;
}

/** What newer markup calls a field, or the text that the deck gives for it. */
function readFields({ records }: StoredText, fields: TextFields): ReadonlyMap<number, Replacement> {
  const found = new Map<number, Replacement>();
  for (const { type, data } of records) {
    const place = new StreamBytes(data).long(0);
    if (type === pptType.slideNumber) found.set(place, { field: "slidenum", text: "‹#›" });
    if (type === pptType.footer) found.set(place, { text: fields.footer ?? "" });
    if (type === pptType.date || type === pptType.anyDate) {
      const { date } = fields;
      found.set(place, date === undefined ? { field: "datetime", text: "" } : { text: date });
    }
  }
  return found;
}

interface TextLink {
  readonly start: number;
  readonly end: number;
  readonly link: XmlElement;
}

function readLinks({ records }: StoredText, linkOf: TextSources["linkOf"]): readonly TextLink[] {
  return records.flatMap(({ type, data }, index): TextLink[] => {
    const action = records[index - 1];
    if (type !== pptType.textLink || action?.type !== pptType.linkedAction) return [];
    const link = linkOf(action);
    const bytes = new StreamBytes(data);
    return link ? [{ start: bytes.long(0), end: bytes.long(4), link }] : [];
  });
}

const ELEMENTS_OF_PARAGRAPH = 5;
const ELEMENTS_OF_BREAK = 2;
/** Long texts count as well: many shapes can show the same one. */
const LETTERS_OF_ELEMENT = 64;

/** The `a:p` elements of a text. */
export function paragraphsMarkup(text: StoredText, sources: TextSources): XmlElement[] {
  const lines = text.letters.split("\r");
  const breaks = text.letters.split("\v").length - 1;
  sources.made.add(lines.length * ELEMENTS_OF_PARAGRAPH + breaks * ELEMENTS_OF_BREAK);
  sources.made.add(text.letters.length / LETTERS_OF_ELEMENT);
  const runs = readRuns(text);
  const ruler = readRuler(text);
  const fields = readFields(text, sources.fields);
  const links = readLinks(text, sources.linkOf);
  const levels = sources.levelsOf(text.kind);
  // Wherever the look changes, a run ends.
  const cuts = new Set<number>([
    ...runs.letters.map(({ end }) => end),
    ...runs.languages.map(({ end }) => end),
    ...links.flatMap(({ start, end }) => [start, end]),
    ...Array.from(fields.keys()).flatMap((place) => [place, place + 1]),
  ]);
  const ends = [...cuts].sort((one, other) => one - other);
  const formatAt = walker(runs.letters);
  const languageAt = walker(runs.languages);
  const lettersAt = (place: number) => ({ ...formatAt(place), language: languageAt(place) });
  const paragraphAt = walker(runs.paragraphs);
  const linkAt = walker(links.map(({ end, ...format }) => ({ end, format })));
  let nextEnd = 0;
  let start = 0;
  return lines.map((letters) => {
    const end = start + letters.length;
    const content: XmlElement[] = [];
    const { level = 0, ...own }: Partial<ParagraphRun> = paragraphAt(start) ?? {};
    const below = levels[level] ?? { paragraph: {}, letters: {} };
    const levelLetters = below.letters;
    const added = sources.addedBullets[formatAt(start)?.addedBullet ?? 0];
    for (let at = start; at < end; ) {
      while ((ends[nextEnd] ?? Number.POSITIVE_INFINITY) <= at) nextEnd += 1;
      const runEnd = Math.min(end, ends[nextEnd] ?? end);
      const found = linkAt(at);
      const look = lettersMarkup(
        "a:rPr",
        lettersAt(at),
        levelLetters,
        sources,
        found && found.start <= at ? [found.link] : [],
      );
      const run = runMarkup(text.letters.slice(at, runEnd), look, fields.get(at));
      sources.made.add(run.length);
      // Not by spreading: a run may have more lines than a call takes arguments.
      for (const part of run) content.push(part);
      at = runEnd;
    }
    const last = lettersMarkup("a:endParaRPr", lettersAt(end), levelLetters, sources);
    start = end + 1;
    const paragraph = paragraphMarkup("a:pPr", { ...ruler[level], ...own }, below, sources, {
      level,
      added,
    });
    return element("a:p", {}, [paragraph, ...content, last]);
  });
}

/** Places are asked for in ascending order. */
function walker<Format>(runs: readonly Run<Format>[]): (place: number) => Format | undefined {
  let index = 0;
  return (place) => {
    while ((runs[index]?.end ?? Number.POSITIVE_INFINITY) <= place) index += 1;
    return runs[index]?.format;
  };
}

function runMarkup(
  letters: string,
  look: XmlElement,
  replacement: Replacement | undefined,
): XmlElement[] {
  if (replacement?.field) {
    const { field: type, text } = replacement;
    return [element("a:fld", { type }, [look, element("a:t", {}, text)])];
  }
  return (replacement?.text ?? letters)
    .split("\v")
    .flatMap((line, index) => [
      ...(index > 0 ? [element("a:br", {}, [look])] : []),
      ...(line === "" ? [] : [element("a:r", {}, [look, element("a:t", {}, line)])]),
    ]);
}

/**
 * Placeholders have the levels of their master, from which other kinds of text differ. Boxes
 * have those of the deck, whatever their text is.
 */
export function needsOwnLevels(kind: number, isPlaceholder: boolean): boolean {
  const isVaried = kind >= textKind.centeredBody || kind === textKind.notes;
  return isVaried || (!isPlaceholder && kind !== textKind.other);
}
