// The fonts that an enhanced metafile creates, and the characters that it draws. Which text
// stands in which font is left open: nearly all files have one font for all of their text.

import type { FontNeed } from "../../fonts/stand-in-fonts.ts";
import { emfRecords } from "./records.ts";
import { readText } from "./text.ts";

const createFont = 82;
const drawText = 84;
const mostUnits = 65_536;

export function emfFontNeeds(bytes: Uint8Array): FontNeed[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const families = new Set<string>();
  const characters = new Set<string>();
  for (const { type, start, end } of emfRecords(bytes, new Set())) {
    if (type === createFont && end - start >= 104) {
      const [face = ""] = readText(view, start + 40, 32).split("\0");
      families.add(face);
    }
    if (type === drawText && end - start >= 56) {
      const count = view.getUint32(start + 44, true);
      const offset = view.getUint32(start + 48, true);
      if (count > mostUnits || start + offset + count * 2 > end) continue;
      for (const character of readText(view, start + offset, count)) characters.add(character);
    }
  }
  return characters.size > 0 ? [{ families: [...families], text: [...characters].join("") }] : [];
}
