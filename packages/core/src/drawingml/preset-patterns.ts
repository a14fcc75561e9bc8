// The preset patterns: eight rows of eight dots, from the top, the highest bit on the
// left. A few also have dots halfway between foreground and background.

import { once } from "../once.ts";

/**
 * One pattern as two bitmaps of eight bytes, one byte a row. Readonly keeps the arrays from being
 * swapped, not the bytes inside them from being written.
 */
export interface PresetPattern {
  readonly foreground: Uint8Array;
  /**
   * Dots that get the colour halfway between. Where the table gives any, none of them is also a
   * foreground dot: the first row of dnDiag has 80 and 41, which share no bit.
   */
  readonly blend: Uint8Array;
}

/**
 * Stands in for the third column where a row leaves it out, so that a reader finds eight blend
 * rows for every pattern.
 */
const empty = "00 00 00 00 00 00 00 00";

/**
 * Each bitmap has to hold eight groups of two hex digits with single spaces between them, because
 * the parser below neither counts nor checks them.
 */
const rows: readonly (readonly [preset: string, foreground: string, blend?: string])[] = [
  ["pct5", "80 00 00 00 08 00 00 00"],
  ["pct10", "80 00 08 00 80 00 08 00"],
  ["pct20", "88 00 22 00 88 00 22 00"],
  ["pct25", "88 22 88 22 88 22 88 22"],
  ["pct30", "AA 44 AA 11 AA 44 AA 11"],
  ["pct40", "AA 55 AA 51 AA 55 AA 15"],
  ["pct50", "AA 55 AA 55 AA 55 AA 55"],
  ["pct60", "EE 55 BB 55 EE 55 BB 55"],
  ["pct70", "77 DD 77 DD 77 DD 77 DD"],
  ["pct75", "77 FF DD FF 77 FF DD FF"],
  ["pct80", "EF FF FE FF EF FF FE FF"],
  ["pct90", "FF FF FF F7 FF FF FF 7F"],
  ["horz", "FF 00 00 00 00 00 00 00"],
  ["vert", "80 80 80 80 80 80 80 80"],
  ["ltHorz", "FF 00 00 00 FF 00 00 00"],
  ["ltVert", "88 88 88 88 88 88 88 88"],
  ["dkHorz", "FF FF 00 00 FF FF 00 00"],
  ["dkVert", "CC CC CC CC CC CC CC CC"],
  ["narHorz", "FF 00 FF 00 FF 00 FF 00"],
  ["narVert", "55 55 55 55 55 55 55 55"],
  ["dashHorz", "F0 00 00 00 0F 00 00 00"],
  ["dashVert", "80 80 80 80 08 08 08 08"],
  ["cross", "FF 80 80 80 80 80 80 80"],
  ["dnDiag", "80 40 20 10 08 04 02 01", "41 A0 50 28 14 0A 05 82"],
  ["upDiag", "01 02 04 08 10 20 40 80", "82 05 0A 14 28 50 A0 41"],
  ["ltDnDiag", "88 44 22 11 88 44 22 11"],
  ["ltUpDiag", "11 22 44 88 11 22 44 88"],
  ["dkDnDiag", "CC 66 33 99 CC 66 33 99"],
  ["dkUpDiag", "33 66 CC 99 33 66 CC 99"],
  ["wdDnDiag", "C1 E0 70 38 1C 0E 07 83"],
  ["wdUpDiag", "83 07 0E 1C 38 70 E0 C1"],
  ["dashDnDiag", "00 00 88 44 22 11 00 00"],
  ["dashUpDiag", "00 00 11 22 44 88 00 00"],
  ["diagCross", "81 42 24 18 18 24 42 81", "42 A5 5A 24 24 5A A5 42"],
  ["smCheck", "99 66 66 99 99 66 66 99"],
  ["lgCheck", "F0 F0 F0 F0 0F 0F 0F 0F"],
  ["smGrid", "FF 88 88 88 FF 88 88 88"],
  ["lgGrid", "FF 80 80 80 80 80 80 80"],
  ["dotGrid", "AA 00 80 00 80 00 80 00"],
  ["smConfetti", "80 08 40 02 10 01 20 04"],
  ["lgConfetti", "B1 30 03 1B D8 C0 0C 8D"],
  ["horzBrick", "FF 80 80 80 FF 08 08 08"],
  ["diagBrick", "01 02 04 08 18 24 42 81"],
  ["solidDmnd", "10 38 7C FE 7C 38 10 00"],
  ["openDmnd", "82 44 28 10 28 44 82 01"],
  ["dotDmnd", "80 00 22 00 08 00 22 00"],
  ["plaid", "AA 55 AA 55 F0 F0 F0 F0"],
  ["sphere", "77 89 8F 8F 77 98 F8 F8"],
  ["weave", "88 54 22 45 88 14 22 51"],
  ["divot", "00 10 08 10 00 80 01 80"],
  ["shingle", "03 84 48 30 0C 02 01 01"],
  ["wave", "00 18 25 C0 00 18 25 C0"],
  ["trellis", "FF 66 FF 99 FF 66 FF 99"],
  ["zigZag", "81 42 24 18 81 42 24 18"],
];

/**
 * Splits at the spaces and reads each group as base 16, so "F0" becomes 240. Two digits reach 255
 * at most, which just fits a byte.
 */
function bitmap(text: string): Uint8Array {
  return Uint8Array.from(text.split(" "), (row) => Number.parseInt(row, 16));
}

/**
 * Keyed by the preset's name in its exact spelling; a name that is not in the table gives
 * undefined. Were a name listed twice, the later row would win.
 */
export const presetPatterns = once(
  (): ReadonlyMap<string, PresetPattern> =>
    new Map(
      rows.map(([preset, foreground, blend = empty]) => [
        preset,
        { foreground: bitmap(foreground), blend: bitmap(blend) },
      ]),
    ),
);
