// The fonts that a deck lists: texts name them by their place in the list. Some have their
// files with them.

import { StreamBytes } from "../compound/stream-bytes.ts";
import { type PptRecord, pptType } from "./ppt-records.ts";

export function readFonts(list: PptRecord | undefined): (string | undefined)[] {
  const fonts: (string | undefined)[] = [];
  for (const { instance, data } of list?.all(pptType.font) ?? []) {
    const name = new StreamBytes(data).text(0, 32).replace(/\0.*$/s, "");
    if (name) fonts[instance] = name;
  }
  return fonts;
}

export interface FontFile {
  readonly part: string;
  readonly family: string;
  readonly face: string;
  readonly data: Uint8Array;
}

const HEAVY = 600;

/** The files of a font follow it. Their headers, the same as in newer decks, tell the face. */
export function readFontFiles(
  list: PptRecord | undefined,
  fonts: readonly (string | undefined)[],
): FontFile[] {
  let family: string | undefined;
  return (list?.children ?? []).flatMap(({ type, instance, data }, index): FontFile[] => {
    if (type === pptType.font) family = fonts[instance];
    if (type !== pptType.fontFile || family === undefined) return [];
    const bytes = new StreamBytes(data);
    const [isItalic, isBold] = [bytes.byte(27) !== 0, bytes.long(28) >= HEAVY];
    const face = isBold
      ? isItalic
        ? "p:boldItalic"
        : "p:bold"
      : isItalic
        ? "p:italic"
        : "p:regular";
    return [{ part: `font/${index}`, family, face, data }];
  });
}
