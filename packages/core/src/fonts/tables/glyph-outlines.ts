// The outlines of TrueType fonts. A glyph may be put together from others, and these from
// others still: a thousand bytes can describe more than the page could ever follow.

export interface GlyphOutlines {
  readonly glyf: DataView;
  /** Where the outline of each glyph begins, and where the last one ends. */
  readonly starts: Uint32Array;
}

/** Sound fonts need one or two, and the page counts this many in a few milliseconds. */
const MOST_PARTS = 1_000_000;
const DEEPEST_PARTS = 16;

/** Glyphs that lie outside the table, or over each other, are a range error. */
export function readGlyphOutlines(tables: ReadonlyMap<string, Uint8Array>): GlyphOutlines {
  const viewOf = (tag: string) => {
    const { buffer, byteOffset, byteLength } = tables.get(tag) ?? new Uint8Array();
    return new DataView(buffer, byteOffset, byteLength);
  };
  const [head, maxp, loca, glyf] = [viewOf("head"), viewOf("maxp"), viewOf("loca"), viewOf("glyf")];
  const isLong = head.getUint16(50) === 1;
  const starts = Uint32Array.from({ length: maxp.getUint16(4) + 1 }, (_, glyph) =>
    isLong ? loca.getUint32(glyph * 4) : loca.getUint16(glyph * 2) * 2,
  );
  if (starts.some((start, glyph) => start > (starts[glyph + 1] ?? glyf.byteLength))) {
    throw new RangeError("Glyphs overlap");
  }
  return { glyf, starts };
}

export function* partsOfGlyph({ glyf, starts }: GlyphOutlines, glyph: number): Generator<number> {
  const [start = 0, end = 0] = starts.subarray(glyph);
  if (end - start < 10 || glyf.getInt16(start) >= 0) return;
  let flags = 0x20;
  for (let at = start + 10; at < end && (flags & 0x20) !== 0; ) {
    flags = glyf.getUint16(at);
    yield glyf.getUint16(at + 2);
    // Its place, then a scale for all, for each direction, or a matrix.
    at += flags & 1 ? 8 : 6;
    at += flags & 0x8 ? 2 : flags & 0x40 ? 4 : flags & 0x80 ? 8 : 0;
  }
}

/** Whether the page can follow all glyphs to their last parts. */
export function areGlyphsShort(outlines: GlyphOutlines): boolean {
  const count = outlines.starts.length - 1;
  const sizes = new Float64Array(count);
  const depths = new Uint8Array(count);
  const measure = (glyph: number, depth: number): boolean => {
    if (sizes[glyph] !== 0) return true;
    if (depth > DEEPEST_PARTS) return false;
    let size = 1;
    let deepest = 0;
    for (const part of partsOfGlyph(outlines, glyph)) {
      if (part >= count || !measure(part, depth + 1)) return false;
      size += sizes[part]!;
      deepest = Math.max(deepest, depths[part]! + 1);
    }
    sizes[glyph] = size;
    depths[glyph] = deepest;
    return deepest <= DEEPEST_PARTS && size <= MOST_PARTS;
  };
  let all = 0;
  for (let glyph = 0; glyph < count; glyph++) {
    if (!measure(glyph, 0)) return false;
    all += sizes[glyph]!;
  }
  return all <= MOST_PARTS;
}
