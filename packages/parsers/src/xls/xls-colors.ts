// Colours go by their number in a palette: the first eight are fixed, the next 56 the
// workbook's own. Larger ones leave the choice to the viewer.

import { standardColor } from "../xlsx/cell-colors.ts";
import type { RecordReader } from "./xls-records.ts";

const FIRST_OWN = 8;

export type Palette = readonly string[];

export function readPalette(reader: RecordReader): Palette {
  const colors: string[] = [];
  for (let left = reader.u16(); left > 0 && !reader.isAtEnd; left--) {
    colors.push(rgbHex(reader.u32()));
  }
  return colors;
}

/** Red is the lowest byte. */
export function rgbHex(value: number): string {
  const swapped = ((value & 0xff) << 16) | (value & 0xff00) | ((value >> 16) & 0xff);
  return swapped.toString(16).padStart(6, "0").toUpperCase();
}

/** Null for a colour that the file leaves to the viewer. */
export function paletteColor(palette: Palette, index: number): string | null {
  return palette[index - FIRST_OWN] ?? standardColor(index);
}
