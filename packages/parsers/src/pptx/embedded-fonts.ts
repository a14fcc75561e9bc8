// Fonts that a deck brings along. Each is wrapped in a header for web pages of old, may be
// scrambled by one fixed byte, and may be packed in a way that nothing else uses.

import type { DeckBootstrap } from "@orvane/core/models/slide";
import { unpackFont } from "../packed-font/unpack-font.ts";
import { attribute, child, childrenOf } from "../xml/xml-element.ts";
import type { DeckFile } from "./deck-file.ts";

type EmbeddedFont = NonNullable<DeckBootstrap["embeddedFonts"]>[number];

const faces = [
  ["p:regular", 400, "normal"],
  ["p:bold", 700, "normal"],
  ["p:italic", 400, "italic"],
  ["p:boldItalic", 700, "italic"],
] as const;

export function listEmbeddedFonts(deck: DeckFile): EmbeddedFont[] | undefined {
  const fonts = childrenOf(child(deck.presentation, "p:embeddedFontLst"), "p:embeddedFont").flatMap(
    (font) => {
      const family = attribute(child(font, "p:font"), "typeface");
      return faces.flatMap(([name, weight, style]): EmbeddedFont[] => {
        const id = deck.relationships.partOf(attribute(child(font, name), "r:id"));
        return family && id !== undefined ? [{ family, weight, style, id }] : [];
      });
    },
  );
  return fonts.length > 0 ? fonts : undefined;
}

const SCRAMBLED = 0x10000000;
const COMPRESSED = 0x4;
const SCRAMBLE_KEY = 0x50;

/** The plain font inside the stored file. */
export function readEmbeddedFont(stored: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const view = new DataView(stored.buffer, stored.byteOffset, stored.length);
  const isWrapped = stored.length > 36 && view.getUint16(34, true) === 0x504c;
  if (!isWrapped) return stored;
  const size = view.getUint32(4, true);
  const flags = view.getUint32(12, true);
  if (size > stored.length) throw new Error("The font is damaged");
  const scrambled = stored.slice(stored.length - size);
  const font = (flags & SCRAMBLED) === 0 ? scrambled : scrambled.map((byte) => byte ^ SCRAMBLE_KEY);
  return (flags & COMPRESSED) === 0 ? font : unpackFont(font);
}
