// The values of a font file that lines of text rest on, read from its head, hhea,
// OS/2 and cmap tables. Fonts come from documents and from the network: whatever
// does not fit its table gives nothing.

export interface SfntTable {
  readonly offset: number;
  readonly length: number;
}

export type SfntTables = ReadonlyMap<string, SfntTable>;

/** Inclusive code points. */
export type UnicodeRange = readonly [first: number, last: number];

/** Font units; descents as the tables have them, so hhea and typographic ones are negative. */
export interface SfntMetrics<Variation = undefined> {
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
  readonly variation?: Variation;
}

export interface SfntReaderOptions<Variation> {
  /** Reads what the face varies; `keyOf` gives the key of a tag in the table map. */
  readonly variations?: (
    view: DataView,
    tables: SfntTables,
    keyOf: (tag: string) => string,
  ) => Variation;
}

/** Code pages 932, 936, 949, 950 and 1361. */
const farEastCodePages = 0x3e0000;

export function readSfntMetrics<Variation = undefined>(
  bytes: Uint8Array,
  { variations }: SfntReaderOptions<Variation> = {},
): SfntMetrics<Variation> | undefined {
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
      ...(variations && { variation: variations(view, tables, (tag) => tag) }),
    };
  } catch (error) {
    // A table that ends too early; anything else is a fault of the reader.
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

/** The table directory; of a collection, that of its first face. */
export function readSfntTables(view: DataView): SfntTables | undefined {
  const isCollection = readTag(view, 0) === "ttcf";
  const start = isCollection ? view.getUint32(12) : 0;
  const version = view.getUint32(start);
  if (version !== 0x00010000 && !["OTTO", "true"].includes(readTag(view, start))) return undefined;
  const tables = new Map<string, SfntTable>();
  const count = view.getUint16(start + 4);
  for (let index = 0; index < count; index++) {
    const record = start + 12 + index * 16;
    const table = { offset: view.getUint32(record + 8), length: view.getUint32(record + 12) };
    if (table.offset + table.length <= view.byteLength) tables.set(readTag(view, record), table);
  }
  return tables;
}

function readTag(view: DataView, offset: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(offset + index)));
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
        farEastCodePage: (view.getUint32(offset + 78) & farEastCodePages) !== 0,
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

/** No more than a face has glyphs. */
const mostGroups = 0x10000;

/** What the fullest Unicode character map of the face covers. */
function readUnicodeRanges(view: DataView, cmap: SfntTable): UnicodeRange[] {
  const formats = new Map<number, number>();
  const count = view.getUint16(cmap.offset + 2);
  for (let index = 0; index < count; index++) {
    const record = cmap.offset + 4 + index * 8;
    const platform = view.getUint16(record);
    const encoding = view.getUint16(record + 2);
    if (platform !== 0 && !(platform === 3 && [0, 1, 10].includes(encoding))) continue;
    const subtable = cmap.offset + view.getUint32(record + 4);
    formats.set(view.getUint16(subtable), subtable);
  }
  const grouped = formats.get(12) ?? formats.get(13);
  if (grouped !== undefined) return readGroups(view, grouped);
  const segmented = formats.get(4);
  return segmented === undefined ? [] : readSegments(view, segmented);
}

function readGroups(view: DataView, subtable: number): UnicodeRange[] {
  const ranges: UnicodeRange[] = [];
  const count = Math.min(view.getUint32(subtable + 12), mostGroups);
  for (let index = 0; index < count; index++) {
    const group = subtable + 16 + index * 12;
    const first = view.getUint32(group);
    const last = view.getUint32(group + 4);
    if (!isBehind(ranges, first)) continue;
    // Glyph 0 stands for a missing character.
    const isMissing = view.getUint32(group + 8) === 0;
    addRange(ranges, isMissing ? first + 1 : first, Math.min(last, 0x10ffff));
  }
  return ranges;
}

function readSegments(view: DataView, subtable: number): UnicodeRange[] {
  const ranges: UnicodeRange[] = [];
  const size = view.getUint16(subtable + 6);
  let walked = -1;
  for (let at = 0; at < size; at += 2) {
    const last = view.getUint16(subtable + 14 + at);
    const first = view.getUint16(subtable + 16 + size + at);
    const delta = view.getUint16(subtable + 16 + 2 * size + at);
    // Segments that overlap, or end before they begin, would let others be walked again.
    if (first <= walked || last < first) continue;
    walked = last;
    const rangeOffsetAt = subtable + 16 + 3 * size + at;
    const rangeOffset = view.getUint16(rangeOffsetAt);
    for (let code = first; code <= last && code < 0xffff; code++) {
      const glyph =
        rangeOffset === 0
          ? code + delta
          : view.getUint16(rangeOffsetAt + rangeOffset + 2 * (code - first));
      if ((glyph & 0xffff) !== 0) addRange(ranges, code, code);
    }
  }
  return ranges;
}

function isBehind(ranges: readonly UnicodeRange[], first: number): boolean {
  const last = ranges.at(-1)?.[1];
  return last === undefined || first > last;
}

function addRange(ranges: UnicodeRange[], first: number, last: number): void {
  if (last < first) return;
  const previous = ranges.at(-1);
  if (previous && first <= previous[1] + 1) {
    ranges[ranges.length - 1] = [previous[0], Math.max(previous[1], last)];
  } else {
    ranges.push([first, last]);
  }
}
