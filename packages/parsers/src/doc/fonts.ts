// The fonts that a document names, with what it knows about them for machines that lack them.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { setting } from "./word-markup.ts";

export interface StoredFont {
  readonly name: string;
  /** A `w:font`. */
  readonly markup: XmlElement;
}

export function fontTable(fonts: readonly StoredFont[]): XmlElement {
  const known = fonts.map(({ markup }) => markup);
  return element("w:fonts", {}, known);
}

const pitches = ["default", "fixed", "variable"];
const families = ["auto", "roman", "swiss", "modern", "script", "decorative"];
const NAME_AT = 39;

/**
 * Records begin at byte 4, each behind a byte with its length. The step reads that byte again, so
 * even an empty record moves on by one, and a count that is too high stops at the end of the data.
 */
export function readFonts(stored: StreamBytes): readonly StoredFont[] {
  const count = stored.word(0);
  const fonts: StoredFont[] = [];
  for (let at = 4; fonts.length < count && at < stored.length; at += 1 + stored.byte(at)) {
    fonts.push(readFont(stored.part(at + 1, stored.byte(at))));
  }
  return fonts;
}

function readFont(font: StreamBytes): StoredFont {
  const names = font.text(NAME_AT, (font.length - NAME_AT) >> 1);
  // Both names share one run of letters, each ended by a zero; byte 4 counts letters, not bytes,
  // to the second.
  const [name = ""] = names.split("\0", 1);
  // Another name for the same font, as some machines know it.
  const other = font.byte(4) > 0 ? names.slice(font.byte(4)).split("\0", 1)[0] : undefined;
  // The low two bits choose the pitch and bits 4 to 6 the family: 0x22 gives variable and swiss.
  // Families 6 and 7 have no entry and become auto.
  const facts = font.byte(0);
  const markup = element("w:font", { "w:name": name }, [
    ...(other ? [setting("altName", other)] : []),
    setting("charset", font.byte(3).toString(16).padStart(2, "0").toUpperCase()),
    setting("family", families[(facts >> 4) & 7] ?? "auto"),
    setting("pitch", pitches[facts & 3] ?? "default"),
  ]);
  return { name, markup };
}
