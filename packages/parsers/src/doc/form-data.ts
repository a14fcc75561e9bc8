// Form fields keep their values beside the text: whether a box is ticked, and which entry of
// a list is chosen.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readStringTable } from "./string-table.ts";
import { setting } from "./word-markup.ts";

const TICK_BOX = 1;
const CHOICE = 2;
/** Nobody has touched the field yet. */
const UNTOUCHED = 25;

/** A `w:ffData`; nothing for fields that show their result. */
export function readFormData(data: StreamBytes, place: number): XmlElement | undefined {
  const stored = data.part(place, data.long(place));
  const form = stored.part(stored.word(4), stored.length);
  if (form.long(0) !== 0xffffffff) return undefined;
  const flags = form.word(4);
  const kind = flags & 3;
  if (kind !== TICK_BOX && kind !== CHOICE) return undefined;
  const texts = new TextReader(form, 10);
  texts.read();
  const usual = form.word(texts.at);
  texts.at += 2;
  const stated = (flags >> 2) & 0x1f;
  const value = stated === UNTOUCHED ? usual : stated;
  if (kind === TICK_BOX) {
    return element("w:ffData", {}, [element("w:checkBox", {}, [setting("checked", value !== 0)])]);
  }
  // The format, a help, a hint and two macros come between.
  for (let skipped = 0; skipped < 5; skipped++) texts.read();
  const entries = readStringTable(form.part(texts.at, form.length));
  return element("w:ffData", {}, [
    element("w:ddList", {}, [
      setting("result", value),
      ...entries.map(({ text }) => setting("listEntry", text)),
    ]),
  ]);
}

/** Texts with their length before them and a zero behind. */
class TextReader {
  readonly #stored: StreamBytes;
  at: number;

  constructor(stored: StreamBytes, at: number) {
    this.#stored = stored;
    this.at = at;
  }

  read(): void {
    this.at += 2 + (this.#stored.word(this.at) + 1) * 2;
  }
}
