// Stacked vertical text: characters follow one another from top to bottom, and every
// line becomes a column. Columns go from left to right, or from right to left.

import {
  anchorTop,
  isJustifiedLine,
  paragraphSpacing,
  spacedLineMetrics,
  type TextAlignment,
  type TextRect,
  type TextSpacing,
} from "./body-geometry.ts";
import { layoutTextLines } from "./line-layout.ts";
import type { TextBodyRun } from "./pieces.ts";
import type { LineSegment } from "./segment-measure.ts";

/**
 * One paragraph as the caller gives it. Margins, indent and prefix are lengths down the column,
 * while lineSpacing, spaceBefore and spaceAfter act across the columns.
 */
export interface StackedParagraph<Style, Payload> {
  readonly runs: readonly TextBodyRun<Style, Payload>[];
  /**
   * Works down the column: "ctr" puts the text in the middle, "r" at the bottom, and "dist" and
   * "thaiDist" spread the glyphs.
   */
  readonly alignment?: TextAlignment | undefined;
  /** So much is kept free at the top and the bottom of each column. */
  readonly marginStart?: number | undefined;
  readonly marginEnd?: number | undefined;
  readonly firstLineIndent?: number | undefined;
  /** A bullet or number before the first column's text. */
  readonly firstLinePrefix?: { readonly advance: number; readonly thickness: number } | undefined;
  readonly lineSpacing?: TextSpacing | undefined;
  readonly spaceBefore?: TextSpacing | undefined;
  readonly spaceAfter?: TextSpacing | undefined;
  /** A column without glyphs is this thick. */
  readonly emptyThickness: number;
  readonly eastAsianLineBreak?: boolean | undefined;
}

/** What the layout reads of the caller's glyphs; the rest comes back untouched. */
export interface StackedGlyph {
  /** The room that the glyph takes down the column. */
  readonly advance: number;
  /** The room that the glyph takes across the column. */
  readonly thickness: number;
  readonly space: boolean;
}

export interface StackedTextOptions<Style, Payload, Glyph extends StackedGlyph> {
  /** "wordArtVertRtl" puts the first column on the right. */
  readonly direction: string;
  /** Inside the insets. */
  readonly rect: TextRect;
  readonly anchor?: string | undefined;
  /** Centres the block by its longest column. */
  readonly anchorCtr?: boolean | undefined;
  readonly wrap: boolean;
  /** The spacing before the first paragraph and after the last one counts. */
  readonly spcFirstLastPara?: boolean | undefined;
  readonly lnSpcReduction?: number | undefined;
  readonly pxPerPt: number;
  /**
   * Asked while lines are broken and again when glyphs are placed, so the same text and style must
   * give the same advances each time.
   */
  readonly glyphs: (text: string, style: Style) => readonly Glyph[];
  readonly sameStyle?: ((left: Style, right: Style) => boolean) | undefined;
  readonly objectGlyph?:
    | ((segment: Extract<LineSegment<Style, Payload>, { type: "object" }>) => Glyph)
    | undefined;
}

export type PlacedGlyph<Glyph> = Glyph & {
  /** The column's centre line. */
  readonly axisX: number;
  readonly cellTop: number;
  /**
   * Index into StackedLayout.columns, counted on through all paragraphs.
   */
  readonly column: number;
};

export interface PlacedColumn {
  readonly axisX: number;
  readonly thickness: number;
  readonly paragraph: number;
  readonly prefixTop?: number;
}

export interface StackedLayout<Glyph> {
  readonly glyphs: PlacedGlyph<Glyph>[];
  readonly columns: PlacedColumn[];
  /** Across all columns and the gaps between them. */
  readonly blockWidth: number;
}

interface Column<Glyph> {
  readonly glyphs: readonly Glyph[];
  readonly thickness: number;
  readonly ascent: number;
  /**
   * Not readonly, because placeTextBodyLines may raise it for the very last column once all are
   * laid out. In both directions the ascent lies right of the centre line and the descent left of
   * it.
   */
  descent: number;
  readonly isFirst: boolean;
  readonly isLast: boolean;
  readonly endsWithBreak: boolean;
}

interface ColumnBlock<Glyph> {
  readonly columns: readonly Column<Glyph>[];
  readonly gapBefore: number;
  readonly gapAfter: number;
}

/**
 * Lays out the paragraphs first, since the width of the whole block has to be known before the
 * anchor can place a column. Then it walks the columns in the same order and gives each glyph its
 * place. With no paragraphs the lists are empty and blockWidth is 0.
 */
export function placeTextBodyLines<Style, Payload, Glyph extends StackedGlyph>(
  paragraphs: readonly StackedParagraph<Style, Payload>[],
  options: StackedTextOptions<Style, Payload, Glyph>,
): StackedLayout<Glyph> {
  const blocks = paragraphs.map((paragraph, index) => {
    const columns = layoutColumns(paragraph, options);
    return { columns, ...paragraphGaps(paragraph, index, paragraphs.length, columns, options) };
  });
  const lastColumn = blocks.at(-1)?.columns.at(-1);
  // Whatever the line spacing made of it, the last column keeps at least half its thickness here:
  // with a thickness of 20, a descent of 4 becomes 10. This has to come before offsetColumns,
  // which adds the descents up.
  if (lastColumn) lastColumn.descent = Math.max(lastColumn.descent, lastColumn.thickness / 2);

  const isRtl = options.direction === "wordArtVertRtl";
  const { offsets, blockWidth } = offsetColumns(blocks, isRtl);
  const { rect, anchor } = options;
  // anchorTop works on a height, so the rect's width is passed as one. The shift counts from the
  // left side, or from the right one when the first column stands there.
  const shift = anchorTop(anchor, { top: 0, height: rect.width }, blockWidth);
  const extent = columnExtent(paragraphs, blocks, options);

  const glyphs: PlacedGlyph<Glyph>[] = [];
  const columns: PlacedColumn[] = [];
  blocks.forEach((block, paragraph) => {
    for (const column of block.columns) {
      // offsets is one flat list over all paragraphs, and columns holds just those already placed,
      // so its length is the index of this column. The push has to stay behind the glyphs, which
      // read the same length.
      const offset = shift + offsets[columns.length]!;
      const axisX = isRtl ? rect.left + rect.width - offset : rect.left + offset;
      const prefix = column.isFirst ? paragraphs[paragraph]!.firstLinePrefix : undefined;
      const { start, gaps } = alignColumn(column, paragraphs[paragraph]!, extent);
      let cellTop = start;
      column.glyphs.forEach((glyph, index) => {
        glyphs.push({ ...glyph, axisX, cellTop, column: columns.length });
        cellTop += glyph.advance + gaps(glyph, index);
      });
      const placed = { axisX, thickness: column.thickness, paragraph };
      // start already has the prefix's advance in it, so the prefix ends where the first glyph
      // begins, however the column is aligned.
      columns.push(prefix ? { ...placed, prefixTop: start - prefix.advance } : placed);
    }
  });
  return { glyphs, columns, blockWidth };
}

function layoutColumns<Style, Payload, Glyph extends StackedGlyph>(
  paragraph: StackedParagraph<Style, Payload>,
  options: StackedTextOptions<Style, Payload, Glyph>,
): Column<Glyph>[] {
  const { marginStart = 0, marginEnd = 0, firstLineIndent = 0, firstLinePrefix } = paragraph;
  // Lines are broken as if they were horizontal, with the length down the column as their width.
  // The prefix's advance is added to the indent so that the first column leaves room for it.
  const lines = layoutTextLines(paragraph.runs, {
    maxWidth: options.wrap
      ? Math.max(0, options.rect.height - marginStart - marginEnd)
      : Number.POSITIVE_INFINITY,
    firstLineIndent: firstLineIndent + (firstLinePrefix?.advance ?? 0),
    measureText: (text, style) => sumAdvances(options.glyphs(text, style)),
    sameStyle: options.sameStyle,
    eastAsianLineBreak: paragraph.eastAsianLineBreak,
  });
  return lines.map((line, index) => {
    const glyphs = line.segments.flatMap((segment) => segmentGlyphs(segment, options));
    const isFirst = index === 0;
    const own =
      glyphs.length > 0
        ? glyphs.reduce((largest, glyph) => Math.max(largest, glyph.thickness), 0)
        : paragraph.emptyThickness;
    const thickness = isFirst ? Math.max(own, firstLinePrefix?.thickness ?? 0) : own;
    return {
      glyphs,
      thickness,
      ...spacedLineMetrics(
        { ascent: thickness / 2, descent: thickness / 2 },
        paragraph.lineSpacing,
        options.pxPerPt,
        options.lnSpcReduction,
      ),
      isFirst,
      isLast: index === lines.length - 1,
      endsWithBreak: line.endsWithBreak ?? false,
    };
  });
}

function segmentGlyphs<Style, Payload, Glyph extends StackedGlyph>(
  segment: LineSegment<Style, Payload>,
  { glyphs, objectGlyph }: StackedTextOptions<Style, Payload, Glyph>,
): readonly Glyph[] {
  if (segment.type === "text") return glyphs(segment.text, segment.style);
  // A tab takes no room in stacked text, so a column of tabs alone counts as empty and gets
  // emptyThickness.
  if (segment.type === "tab") return [];
  if (!objectGlyph) throw new Error("Stacked inline objects require a host object adapter");
  const glyph = objectGlyph(segment);
  // An object without any size is dropped, as it would otherwise keep its column from counting as
  // empty.
  return glyph.advance === 0 && glyph.thickness === 0 ? [] : [glyph];
}

function sumAdvances(glyphs: readonly StackedGlyph[]): number {
  return glyphs.reduce((sum, { advance }) => sum + advance, 0);
}

/**
 * Relies on at least one column: the first one's thickness goes into the space before, the last
 * one's into the space after.
 */
function paragraphGaps<Style, Payload, Glyph extends StackedGlyph>(
  { spaceBefore, spaceAfter }: StackedParagraph<Style, Payload>,
  index: number,
  count: number,
  columns: readonly Column<Glyph>[],
  { spcFirstLastPara, pxPerPt }: StackedTextOptions<Style, Payload, Glyph>,
): Pick<ColumnBlock<Glyph>, "gapBefore" | "gapAfter"> {
  const hasBefore = index > 0 || spcFirstLastPara;
  const hasAfter = index < count - 1 || spcFirstLastPara;
  return {
    gapBefore: hasBefore ? paragraphSpacing(spaceBefore, columns[0]!.thickness, pxPerPt) : 0,
    gapAfter: hasAfter ? paragraphSpacing(spaceAfter, columns.at(-1)!.thickness, pxPerPt) : 0,
  };
}

/** The centre lines of the columns, from the side on which the first one stands. */
function offsetColumns<Glyph>(
  blocks: readonly ColumnBlock<Glyph>[],
  isRtl: boolean,
): { offsets: number[]; blockWidth: number } {
  const offsets: number[] = [];
  let total = 0;
  for (const { columns, gapBefore, gapAfter } of blocks) {
    // A paragraph from left to right has the space after it on its left.
    total += isRtl ? gapBefore : gapAfter;
    for (const { ascent, descent } of columns) {
      // From left to right, a total of 5, a descent of 8 and an ascent of 12 give the offset 13
      // and the next total 25. From right to left the offset is 17.
      offsets.push(total + (isRtl ? ascent : descent));
      total += ascent + descent;
    }
    total += isRtl ? gapAfter : gapBefore;
  }
  return { offsets, blockWidth: total };
}

interface ColumnExtent {
  readonly top: number;
  readonly length: number;
}

function columnExtent<Style, Payload, Glyph extends StackedGlyph>(
  paragraphs: readonly StackedParagraph<Style, Payload>[],
  blocks: readonly ColumnBlock<Glyph>[],
  { rect, anchorCtr }: StackedTextOptions<Style, Payload, Glyph>,
): ColumnExtent {
  // Without anchorCtr the columns are aligned within the rect's full height, and with it within
  // the longest column, which is centred: a height of 100 and a longest column of 40 put the top
  // 30 below the rect's.
  if (!anchorCtr) return { top: rect.top, length: rect.height };
  let length = 0;
  blocks.forEach(({ columns }, index) => {
    const prefix = paragraphs[index]!.firstLinePrefix?.advance ?? 0;
    for (const { glyphs, isFirst } of columns) {
      const own = sumAdvances(glyphs.slice(0, contentLength(glyphs)));
      length = Math.max(length, own + (isFirst ? prefix : 0));
    }
  });
  return { top: rect.top + (rect.height - length) / 2, length };
}

/** The number of glyphs without the spaces at the end. */
function contentLength(glyphs: readonly StackedGlyph[]): number {
  // For no glyphs, or spaces alone, findLastIndex gives -1 and the count is 0.
  return glyphs.findLastIndex(({ space }) => !space) + 1;
}

/** Where the column's first glyph begins, and what follows each glyph beside its advance. */
function alignColumn<Style, Payload, Glyph extends StackedGlyph>(
  { glyphs, isFirst, isLast, endsWithBreak }: Column<Glyph>,
  paragraph: StackedParagraph<Style, Payload>,
  extent: ColumnExtent,
): { start: number; gaps: (glyph: Glyph, index: number) => number } {
  const { alignment, marginStart = 0, marginEnd = 0, firstLineIndent = 0 } = paragraph;
  const indent = firstLineIndent + (paragraph.firstLinePrefix?.advance ?? 0);
  const startOffset = marginStart + (isFirst ? indent : 0);
  const start = extent.top + startOffset;
  const count = contentLength(glyphs);
  const content = glyphs.slice(0, count);
  // Negative when the text is longer than its room. Widened gaps then stay at 0, while "ctr" lets
  // the text stick out at both ends and "r" at the top.
  const free = extent.length - startOffset - marginEnd - sumAdvances(content);
  const none = () => 0;

  if (alignment === "dist" || alignment === "thaiDist") {
    // A single glyph has no gap to widen, and the division below would be by zero, so it is
    // centred.
    if (count <= 1) return { start: start + free / 2, gaps: none };
    // 40 free among 5 glyphs makes 4 gaps of 10; spaces at the end get none.
    const gap = Math.max(0, free) / (count - 1);
    return { start, gaps: (_, index) => (index < count - 1 ? gap : 0) };
  }
  const spaces = content.filter(({ space }) => space).length;
  // Without a space inside the text there is nothing to widen and the gap would be divided by
  // zero, so such a column goes on to the plain alignments below.
  if (spaces > 0 && isJustifiedLine(alignment, isLast, endsWithBreak)) {
    const gap = Math.max(0, free) / spaces;
    return { start, gaps: ({ space }, index) => (space && index < count ? gap : 0) };
  }
  if (alignment === "ctr") return { start: start + free / 2, gaps: none };
  return { start: alignment === "r" ? start + free : start, gaps: none };
}
