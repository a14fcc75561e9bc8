// Lists as the first editions knew them: every paragraph keeps the look of its own label,
// and the next one with an equal label counts on. Each such row becomes a list.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import type { NameLists } from "./run-markup.ts";
import { numberFormat, setting } from "./word-markup.ts";

/** Paragraphs that are labelled so name this list, and it leads nowhere. */
export const OLDER_LIST_MARK = 2047;
/** This lies above all ids that a file can state. */
const FIRST_ID = 4096;
const LETTERS_AT = 20;
const MOST_LETTERS = 32;

export class OlderLists {
  readonly #lists: StreamBytes[] = [];

  /** A `w:numPr`; `before` is the label of the paragraph before. */
  next(label: StreamBytes, before: StreamBytes | undefined): XmlElement {
    if (!before || !isSame(label, before)) this.#lists.push(label);
    const id = FIRST_ID + this.#lists.length - 1;
    return element("w:numPr", {}, [setting("ilvl", 0), setting("numId", id)]);
  }

  /** The content of a `w:numbering`. */
  markup(names: NameLists): readonly XmlElement[] {
    const ids = this.#lists.map((_label, index) => FIRST_ID + index);
    return [
      ...this.#lists.map((label, index) =>
        element("w:abstractNum", { "w:abstractNumId": ids[index] }, [levelMarkup(label, names)]),
      ),
      ...ids.map((id) => element("w:num", { "w:numId": id }, [setting("abstractNumId", id)])),
    ];
  }
}

function isSame(one: StreamBytes, other: StreamBytes): boolean {
  return one.length === other.length && one.bytes.every((byte, at) => byte === other.bytes[at]);
}

const alignments = ["left", "center", "right"];
const BULLET = 0x17;
const NO_NUMBER = 0xff;

function levelMarkup(label: StreamBytes, names: NameLists): XmlElement {
  const [kind, before, after] = [label.byte(0), label.byte(1), label.byte(2)];
  const text = label.text(LETTERS_AT, Math.min(MOST_LETTERS, before + after));
  const hasNumber = kind !== BULLET && kind !== NO_NUMBER;
  const [flags, looks] = [label.byte(3), label.byte(4)];
  const font = names.font(label.word(6));
  const size = label.word(8);
  const look = [
    ...(font === undefined ? [] : [element("w:rFonts", { "w:ascii": font, "w:hAnsi": font })]),
    ...(size === 0 ? [] : [setting("sz", size)]),
    ...(flags & 0x10 ? [setting("b", (looks & 8) !== 0)] : []),
    ...(flags & 0x20 ? [setting("i", (looks & 0x10) !== 0)] : []),
  ];
  return element("w:lvl", { "w:ilvl": 0 }, [
    setting("start", label.word(10)),
    setting("numFmt", hasNumber ? numberFormat(kind) : "bullet"),
    setting("lvlText", hasNumber ? `${text.slice(0, before)}%1${text.slice(before)}` : text),
    setting("lvlJc", alignments[flags & 3] ?? "left"),
    element("w:rPr", {}, look),
  ]);
}
