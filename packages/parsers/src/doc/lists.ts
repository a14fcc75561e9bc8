// The lists of a document, as the markup of a numbering part. A list takes its levels from a
// definition; paragraphs name it by its place among the lists.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import type { FileHeader } from "./file-header.ts";
import { storedList } from "./file-header.ts";
import type { OlderLists } from "./older-lists.ts";
import { readParagraph } from "./paragraph-markup.ts";
import { type NameLists, readRun } from "./run-markup.ts";
import { numberFormat, setting } from "./word-markup.ts";

const DEFINITION_BYTES = 28;
const LIST_BYTES = 16;
const LEVEL_BYTES = 28;
const LEVEL_COUNT = 9;
/**
 * In place of a style's number, this says that the level belongs to no style, and no pStyle is
 * written.
 */
const NO_STYLE = 0xfff;

/** A `w:numbering`. Lists of the older kind are those that the text has shown. */
export function readLists(header: FileHeader, names: NameLists, older: OlderLists): XmlElement {
  // Goes from a definition's stored number to its index in the markup. readDefinitions fills it
  // and readListOverrides looks lists up in it, so the definitions must be read first.
  const ids = new Map<number, number>();
  const definitions = readDefinitions(header.listAndBeyond(storedList.lists), ids, names);
  const lists = readListOverrides(header.list(storedList.listOverrides), ids, names);
  return element("w:numbering", {}, [...definitions, ...lists, ...older.markup(names)]);
}

/** All definitions come first, and their levels behind them. */
function readDefinitions(
  stored: StreamBytes,
  ids: Map<number, number>,
  names: NameLists,
): XmlElement[] {
  // A stated count beyond what the stream could hold is cut down to the definitions that fit.
  const count = Math.min(stored.word(0), Math.floor(stored.length / DEFINITION_BYTES));
  // Levels have no fixed size, so this one position runs on through all definitions and they must
  // be read in order. With two definitions, the first level starts at 2 + 2 * 28 = 58.
  let at = 2 + count * DEFINITION_BYTES;
  return Array.from({ length: count }, (_, index) => {
    const definition = stored.part(2 + index * DEFINITION_BYTES, DEFINITION_BYTES);
    ids.set(definition.long(0), index);
    const isSimple = (definition.byte(26) & 1) !== 0;
    const levels: XmlElement[] = [];
    for (let level = 0; level < (isSimple ? 1 : LEVEL_COUNT) && at < stored.length; level++) {
      // The nine style numbers are words at bytes 8 to 24 of the definition, one for each level.
      const [markup, end] = readLevel(stored, at, level, names, definition.word(8 + level * 2));
      levels.push(markup);
      at = end;
    }
    return element("w:abstractNum", { "w:abstractNumId": index }, levels);
  });
}

const suffixes = ["tab", "space", "nothing"];
const alignments = ["left", "center", "right"];

/**
 * A level is 28 fixed bytes, then paragraph properties, run properties, a count of letters and the
 * letters, two bytes each. The returned end is where the next level or override begins. At 100,
 * with 6 paragraph bytes, 4 run bytes and 3 letters, the runs start at 134, the count at 138, and
 * the end is 146.
 */
function readLevel(
  stored: StreamBytes,
  at: number,
  index: number,
  names: NameLists,
  style = NO_STYLE,
): [level: XmlElement, end: number] {
  // The size of the run properties is stated first, though they lie behind those of the paragraph.
  const [runBytes, paragraphBytes] = [stored.byte(at + 24), stored.byte(at + 25)];
  const paragraphAt = at + LEVEL_BYTES;
  const runAt = paragraphAt + paragraphBytes;
  const textAt = runAt + runBytes;
  const letters = stored.word(textAt);
  const format = numberFormat(stored.byte(at + 4));
  // The low two bits are the alignment, where 3 falls back to left; 4 asks for legal numbering,
  // and 8 makes byte 26 count as the restart level.
  const flags = stored.byte(at + 5);
  const text = stored.text(textAt + 2, letters);
  const paragraph = readParagraph(stored.part(paragraphAt, paragraphBytes).bytes);
  const run = readRun(stored.part(runAt, runBytes).bytes, names, () => false);
  const level = element("w:lvl", { "w:ilvl": index }, [
    setting("start", stored.signedLong(at)),
    setting("numFmt", format),
    ...(flags & 8 ? [setting("lvlRestart", stored.byte(at + 26))] : []),
    ...(style === NO_STYLE ? [] : [setting("pStyle", style)]),
    ...(flags & 4 ? [setting("isLgl")] : []),
    setting("suff", suffixes[stored.byte(at + 15)] ?? "tab"),
    setting("lvlText", format === "bullet" ? text : withReferences(text)),
    setting("lvlJc", alignments[flags & 3] ?? "left"),
    element("w:pPr", {}, paragraph.properties),
    run.look,
  ]);
  return [level, textAt + 2 + letters * 2];
}

/** The numbers of levels stand among the letters as signs that no text has. */
function withReferences(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: levels are counted from 0
  return text.replace(/[\0-\x08]/g, (sign) => `%${sign.charCodeAt(0) + 1}`);
}

function readListOverrides(
  stored: StreamBytes,
  ids: ReadonlyMap<number, number>,
  names: NameLists,
): XmlElement[] {
  const count = Math.min(stored.long(0), Math.floor(stored.length / LIST_BYTES));
  // Overrides lie behind all the lists, in the same order, and this position is carried from list
  // to list.
  let at = 4 + count * LIST_BYTES;
  return Array.from({ length: count }, (_, index) => {
    const list = stored.part(4 + index * LIST_BYTES, LIST_BYTES);
    const overrides: XmlElement[] = [];
    // Four bytes stand before the overrides of each list, and are passed over even when it has
    // none.
    at += 4;
    for (let left = list.byte(12); left > 0 && at < stored.length; left--) {
      // The low four bits name the level, 0x10 gives it a new start, and 0x20 says that a whole
      // level follows. So 0x31 does both for level 1.
      const flags = stored.byte(at + 4);
      const level = flags & 0xf;
      const parts = flags & 0x10 ? [setting("startOverride", stored.signedLong(at))] : [];
      at += 8;
      if (flags & 0x20) {
        const [markup, end] = readLevel(stored, at, level, names);
        parts.push(markup);
        // The next override begins only behind the embedded level, whose length is known once it
        // has been read.
        at = end;
      }
      overrides.push(element("w:lvlOverride", { "w:ilvl": level }, parts));
    }
    // Numbers start at 1, since a paragraph's numId of 0 means that it is in no list.
    return element("w:num", { "w:numId": index + 1 }, [
      setting("abstractNumId", ids.get(list.long(0))),
      ...overrides,
    ]);
  });
}
