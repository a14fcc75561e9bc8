// Colours go by their number in a palette: the first eight are fixed, the next 56 the
// workbook's own. Larger ones leave the choice to the viewer.

import { hexColor } from "../office-art/art-colors.ts";
import { type CellColors, standardColor } from "../xlsx/cell-colors.ts";
import { element } from "../xml/build-element.ts";
import type { RecordReader } from "./xls-records.ts";

const FIRST_OWN = 8;

export type Palette = readonly string[];

export function readPalette(reader: RecordReader): Palette {
  const colors: string[] = [];
  for (let left = reader.u16(); left > 0 && !reader.isAtEnd; left--) {
    colors.push(hexColor(reader.u32()));
  }
  return colors;
}

/** Null for a colour that the file leaves to the viewer. */
export function paletteColor(palette: Palette, index: number): string | null {
  return palette[index - FIRST_OWN] ?? standardColor(index);
}

export const colorKind = { palette: 1, rgb: 2, theme: 3 } as const;
/** How much lighter or darker, as a whole number. */
const FULL_TINT = 32_767;

/**
 * Reads a colour as newer programs store it. It is undefined for one that the palette knows
 * as well.
 */
export function storedColor(reader: RecordReader, colors: CellColors): string | undefined {
  const kind = reader.u16();
  const tint = ((reader.u16() << 16) >> 16) / FULL_TINT;
  const value = reader.u32();
  if (kind !== colorKind.rgb && kind !== colorKind.theme) return undefined;
  const named = kind === colorKind.rgb ? { rgb: hexColor(value) } : { theme: value };
  return colors.read(element("x:color", { ...named, tint })) ?? undefined;
}
