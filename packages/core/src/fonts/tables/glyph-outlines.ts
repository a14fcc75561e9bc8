// The outlines of TrueType fonts. A glyph may be put together from others, and these from
// others still: a thousand bytes can describe more than the page could ever follow.

export interface GlyphOutlines {
  readonly glyf: DataView;
  /** Where the outline of each glyph begins, and where the last one ends. */
  readonly starts: Uint32Array;
}

/** Sound fonts need one or two, and the page counts this many in a few milliseconds. */
const MOST_PARTS = 1_000_000;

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

/**
 * Whether the page can follow all glyphs to their last parts. Browsers refuse too many points by
 * themselves, but not too many parts without any: thirty glyphs of two parts each, around an
 * empty one, keep them busy for a minute.
 */
export function areGlyphsShort(outlines: GlyphOutlines): boolean {
  const sizes = new Float64Array(outlines.starts.length - 1);
  // A glyph that is a part of itself overflows the stack, which is a range error.
  const sizeOf = (glyph: number): number => {
    if (sizes[glyph] !== 0) return sizes[glyph] ?? Number.POSITIVE_INFINITY;
    let size = 1;
    for (const part of partsOfGlyph(outlines, glyph)) size += sizeOf(part);
    sizes[glyph] = size;
    return size;
  };
  let all = 0;
  for (const glyph of sizes.keys()) all += sizeOf(glyph);
  return all <= MOST_PARTS;
}
