// The values of a font file that lines of text rest on, read from its head, hhea,
// OS/2 and cmap tables. Fonts come from documents and from the network: whatever
// does not fit its table gives nothing.

import { readCharacterMap } from "./character-map.ts";
import { readSfntTables, type SfntTable } from "./sfnt-tables.ts";

/** Inclusive code points. */
export type UnicodeRange = readonly [first: number, last: number];

/** Font units; descents as the tables have them, so hhea and typographic ones are negative. */
export interface SfntMetrics {
  readonly unitsPerEm: number;
  readonly hheaAscent: number;
  readonly hheaDescent: number;
  readonly hheaLineGap: number;
  readonly averageCharWidth?: number;
  readonly winAscent?: number;
  readonly winDescent?: number;
  readonly typoAscent?: number;
  readonly typoDescent?: number;
  readonly typoLineGap?: number;
  readonly useTypoMetrics: boolean;
  /** Absent when the face declares no code pages at all. */
  readonly farEastCodePage?: boolean;
  readonly hasEastAsianCmap: boolean;
  readonly unicodeRanges: readonly UnicodeRange[];
}

/** Code pages 932, 936, 949, 950 and 1361. */
const FAR_EAST_CODE_PAGES = 0x3e0000;

export function readSfntMetrics(bytes: Uint8Array): SfntMetrics | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    const tables = readSfntTables(view);
    const head = tables?.get("head");
    const hhea = tables?.get("hhea");
    if (!tables || !head || !hhea) return undefined;
    const unitsPerEm = view.getUint16(head.offset + 18);
    if (unitsPerEm === 0) return undefined;
    const cmap = tables.get("cmap");
    const unicodeRanges = cmap ? readUnicodeRanges(view, cmap) : [];
    return {
      unitsPerEm,
      hheaAscent: view.getInt16(hhea.offset + 4),
      hheaDescent: view.getInt16(hhea.offset + 6),
      hheaLineGap: view.getInt16(hhea.offset + 8),
      useTypoMetrics: false,
      ...readOs2(view, tables.get("OS/2")),
      hasEastAsianCmap: eastAsianSamples.some((code) => isWithin(unicodeRanges, code)),
      unicodeRanges,
    };
  } catch (error) {
    // A table that ends too early; anything else is a fault of the reader.
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

function readOs2(view: DataView, table: SfntTable | undefined): Partial<SfntMetrics> {
  if (!table || table.length < 78) return {};
  const { offset, length } = table;
  const version = view.getUint16(offset);
  return {
    averageCharWidth: view.getInt16(offset + 2),
    typoAscent: view.getInt16(offset + 68),
    typoDescent: view.getInt16(offset + 70),
    typoLineGap: view.getInt16(offset + 72),
    winAscent: view.getUint16(offset + 74),
    winDescent: view.getUint16(offset + 76),
    useTypoMetrics: version >= 4 && (view.getUint16(offset + 62) & 0x80) !== 0,
    ...(version >= 1 &&
      length >= 86 && {
        farEastCodePage: (view.getUint32(offset + 78) & FAR_EAST_CODE_PAGES) !== 0,
      }),
  };
}

/** Hiragana, an ideograph and a Hangul syllable: one of them is in every such face. */
const eastAsianSamples = [0x3042, 0x4e00, 0xac00];

/** The ranges stand in their order. */
export function isWithin(ranges: readonly UnicodeRange[], code: number): boolean {
  let [from, to] = [0, ranges.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    const [first, last] = ranges[middle]!;
    if (code < first) to = middle;
    else if (code > last) from = middle + 1;
    else return true;
  }
  return false;
}

/** What the fullest Unicode character map of the face covers. */
function readUnicodeRanges(view: DataView, cmap: SfntTable): UnicodeRange[] {
  const ranges: [number, number][] = [];
  for (const { first, last } of readCharacterMap(view, cmap).groups) {
    const previous = ranges.at(-1);
    if (previous && first === previous[1] + 1) previous[1] = last;
    else ranges.push([first, last]);
  }
  return ranges;
}
