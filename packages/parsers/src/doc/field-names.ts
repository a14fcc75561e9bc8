// Programs write the names of fields in the language of their user. What kind a field is
// stands beside the text, as a number.

import { type FileHeader, PlaceList, storedList } from "./file-header.ts";

/** Those that are shown otherwise than by their stored result. */
const usualNames: ReadonlyMap<number, string> = new Map([
  [3, "REF"],
  [8, "INDEX"],
  [10, "STYLEREF"],
  [13, "TOC"],
  [26, "NUMPAGES"],
  [31, "DATE"],
  [32, "TIME"],
  [33, "PAGE"],
  [37, "PAGEREF"],
  [49, "EQ"],
  [50, "GOTOBUTTON"],
  [51, "MACROBUTTON"],
  [57, "SYMBOL"],
  [66, "SECTIONPAGES"],
  [72, "NOTEREF"],
  [88, "HYPERLINK"],
]);

const tables = [
  ["main", storedList.fields],
  ["headers", storedList.headerFields],
  ["footnotes", storedList.footnoteFields],
  ["comments", storedList.commentFields],
  ["endnotes", storedList.endnoteFields],
  ["boxes", storedList.boxFields],
  ["headerBoxes", storedList.headerBoxFields],
] as const;

const FIELD_BEGIN = 0x13;
const FIELD_END = 0x15;
const MARK_BITS = 0x1f;
const IS_LOCKED = 0x10;

export interface FieldFacts {
  /** By the letters that fields begin with. */
  readonly names: ReadonlyMap<number, string>;
  /** The last letters of those whose results stay as they are. */
  readonly lockedEnds: ReadonlySet<number>;
}

export function readFieldFacts(header: FileHeader): FieldFacts {
  const names = new Map<number, string>();
  const lockedEnds = new Set<number>();
  for (const [story, list] of tables) {
    const { start } = header.range(story);
    const stored = new PlaceList(header.list(list), 2);
    for (let index = 0; index < stored.length; index++) {
      const mark = stored.entry(index);
      const letter = start + stored.place(index);
      const kind = mark.byte(0) & MARK_BITS;
      const name = usualNames.get(mark.byte(1));
      if (kind === FIELD_BEGIN && name !== undefined) names.set(letter, name);
      if (kind === FIELD_END && mark.byte(1) & IS_LOCKED) lockedEnds.add(letter);
    }
  }
  return { names, lockedEnds };
}
