// Where everything on a line stands: its baseline, its pieces from left to right, and
// its bullet. All measuring ends here, so that painting may use the canvas as it likes.

import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { hasRtlItems } from "@orvane/core/text/bidi/item-order";
import { resolveTabAdvances } from "@orvane/core/text/body/tab-stops";
import type { BodyLine } from "./body-lines.ts";
import type { ResolvedBullet } from "./bullet.ts";
import { justifyLine, noGaps, type SegmentGaps } from "./justification.ts";
import { SINGLE_LINE_HEIGHT, USUAL_ASCENT } from "./line-box.ts";
import type { LineHeights } from "./line-heights.ts";
import { DEFAULT_TAB_SIZE, showsSpaces, type TextSegment } from "./paragraph-lines.ts";
import type { TextRuler } from "./text-ruler.ts";
import { orderFromLeft, shownTextsOf } from "./visual-order.ts";

export interface PlacedLine {
  readonly top: number;
  readonly height: number;
  readonly pieces: readonly PlacedPiece[];
  /** The places of tabs among the pieces when they are read. */
  readonly tabs: ReadonlySet<number>;
  /** The place of the paragraph in its body. */
  readonly paragraphIndex: number;
  readonly bullet?: PlacedBullet | undefined;
  /** Its paragraph ends with it, or goes on where the author wants a new line. */
  readonly isClosed: boolean;
  /** A space that nobody sees stands between this line and the next. */
  readonly endsAtSpace?: boolean | undefined;
  /** The room over which gradients and pictures in the letters run. */
  readonly spreadBox?: Rect | undefined;
}

interface Placed {
  readonly x: number;
  readonly baseline: number;
  readonly width: number;
  readonly isRtl: boolean;
}

type TabSegment = Extract<TextSegment, { readonly kind: "tab" }>;
type WrittenSegment = Extract<TextSegment, { readonly kind: "text" }>;

export type PlacedPiece = Exclude<TextSegment, TabSegment> &
  Placed & {
    /** Its place among the line's pieces when they are read. */
    readonly readingIndex: number;
    /** The gaps within the piece, which its width includes. */
    readonly gaps: SegmentGaps;
    /** What lines under and through the text cover, where that is not all of it. */
    readonly ruled?: { readonly x: number; readonly width: number };
    /** The text with what its letters need to join those next to it. */
    readonly shown: string;
  };
export type PlacedText = Extract<PlacedPiece, { readonly kind: "text" }>;

export interface PlacedBullet extends Placed {
  readonly look: ResolvedBullet;
}

export interface PlacementRules {
  readonly ruler: TextRuler;
  readonly scale: number;
  readonly columnLeft: number;
  readonly columnWidth: number;
  readonly isAnchoredAtTop: boolean;
  /** Lines keep to their boxes, however high their letters are. */
  readonly paintedLineBox: boolean;
}

/** What the text of a line leaves of its room. */
export function freeRoom({ line, width }: BodyLine): number {
  return width - widthOf(line.segments) + line.hangingWidth;
}

function widthOf(segments: readonly TextSegment[]): number {
  return segments.reduce((sum, segment) => sum + segment.width + leadingOf(segment), 0);
}

export function placeLine(line: BodyLine, top: number, rules: PlacementRules): PlacedLine {
  const { ruler, columnLeft } = rules;
  const { paragraph, width: room, metrics, textOffsets } = line;
  const isRtl = paragraph.rtl ?? false;
  const stated = withoutLooseTabs(line);
  const hasTabs = stated.some(({ kind }) => kind === "tab");
  const segments = hasTabs ? resolveTabs(line, rules) : stated;
  const isBidi = isRtl || hasRtlItems(segments);
  const { hangingWidth, endsWithBreak } = line.line;
  const free = room - widthOf(segments) + hangingWidth;
  const [first] = segments;
  const ownSide = first?.kind === "equation" ? first.equation.alignment : undefined;
  const alignment = ownSide ?? paragraph.alignment;
  const gaps =
    isBidi || hasTabs
      ? undefined
      : justifyLine(segments, alignment, free, line.isLastLine, endsWithBreak);
  const texts = isBidi ? [] : shownTextsOf(segments);
  const ordered = isBidi
    ? orderFromLeft(segments, isRtl, ruler)
    : segments.map((segment, readingIndex) => ({
        segment,
        shown: texts[readingIndex]!,
        isRtl,
        readingIndex,
        leading: leadingOf(segment),
      }));

  const inkAscent = metrics ? 0 : tallestInk(segments, ruler);
  const baseline = top + (metrics?.ascent ?? baselineOffset(line, inkAscent, rules));
  const shift = free * freeShareBefore(alignment, isRtl, hasTabs);
  const pieces: PlacedPiece[] = [];
  const tabs = new Set<number>();
  const start = columnLeft + line.left + shift;
  let pen = start - (isRtl ? hangingWidth : 0);
  for (const [index, placed] of ordered.entries()) {
    const { segment, shown, isRtl: isPieceRtl, readingIndex, leading } = placed;
    const own = gaps?.[index] ?? noGaps;
    const advance = segment.width + own.total;
    pen += leading;
    if (segment.kind === "tab") tabs.add(readingIndex);
    const seen = segment.kind === "tab" ? blankOf(segment) : segment;
    if (seen) {
      const { style } = seen;
      const raised = ((style.baseline ?? 0) / 100_000) * style.sizePx;
      pieces.push({
        ...seen,
        shown,
        x: pen,
        baseline: baseline + (textOffsets?.get(style) ?? 0) - raised,
        width: advance,
        gaps: own,
        isRtl: isPieceRtl,
        readingIndex,
      });
    }
    pen += advance;
  }
  const isWrapped = !line.isLastLine && !endsWithBreak;
  if (isWrapped && hangingWidth > 0) {
    const [left, right] = isRtl ? [start, pen] : [start, pen - hangingWidth];
    for (const [index, piece] of pieces.entries()) {
      const x = Math.max(left, piece.x);
      const end = Math.min(right, piece.x + piece.width);
      pieces[index] = { ...piece, ruled: { x, width: Math.max(0, end - x) } };
    }
  }
  const bullet = line.bullet && placeBullet();
  const hasSpreadFill = pieces.some(({ style }) => style.spreadFill);
  return {
    top,
    height: line.lineHeight,
    pieces,
    tabs,
    paragraphIndex: line.paragraphIndex,
    bullet,
    isClosed: line.isLastLine || endsWithBreak,
    endsAtSpace: line.line.endsAtSpace,
    spreadBox: hasSpreadFill ? spreadBox() : undefined,
  };

  /** The bullet stands beside its text, wherever that is aligned to. */
  function placeBullet(): PlacedBullet {
    const { look, width: own, edge } = line.bullet!;
    const x = columnLeft + edge + (isRtl ? shift - free - own : shift);
    const offset = textOffsets?.values().next().value ?? 0;
    return { look, x, baseline: baseline + offset, width: own, isRtl };
  }

  function spreadBox(): Rect | undefined {
    const seen = pieces.filter((piece) => piece.kind === "equation" || piece.text.trim() !== "");
    if (seen.length === 0) return undefined;
    const filled = bullet ? [...seen, bullet] : seen;
    const left = filled.reduce((least, { x }) => Math.min(least, x), Number.POSITIVE_INFINITY);
    const right = filled.reduce((most, { x, width }) => Math.max(most, x + width), left);
    const height = line.naturalLineHeight;
    const natural = {
      ...line,
      lineHeight: height,
      baselineLineHeight: height / SINGLE_LINE_HEIGHT,
    };
    const ascent = metrics?.naturalAscent ?? baselineOffset(natural, inkAscent, rules);
    return { x: left, y: baseline - ascent, w: right - left, h: height };
  }
}

/** The box holds the lines the other way about: the first one stands at its bottom. */
export function placeFromBelow(lines: readonly PlacedLine[], { y, h }: Rect): PlacedLine[] {
  return lines.map((line) => {
    const down = 2 * (y - line.top) + h - line.height;
    const { bullet, spreadBox, pieces } = line;
    const moved = <Part extends Placed>(part: Part) => ({
      ...part,
      baseline: part.baseline + down,
    });
    return {
      ...line,
      top: line.top + down,
      pieces: pieces.map(moved),
      bullet: bullet && moved(bullet),
      spreadBox: spreadBox && { ...spreadBox, y: spreadBox.y + down },
    };
  });
}

function leadingOf(segment: TextSegment): number {
  return segment.kind === "text" ? segment.leading : 0;
}

/** The part of the free room that lies on the left; overlong lines stick out alike. */
function freeShareBefore(
  alignment: BodyLine["paragraph"]["alignment"] = "l",
  isRtl: boolean,
  hasTabs: boolean,
): number {
  if (!hasTabs) {
    if (alignment === "l") return 0;
    if (alignment === "ctr") return 0.5;
    if (alignment === "r") return 1;
  }
  return isRtl ? 1 : 0;
}

/** Of a tab, only what runs along it is seen. */
function blankOf({ style, width }: TabSegment): WrittenSegment | undefined {
  return showsSpaces(style) ? { kind: "text", text: "", leading: 0, style, width } : undefined;
}

/** Tabs that lead to nothing don't hold a line that is centred, or ends at the right. */
function withoutLooseTabs({ line, paragraph }: BodyLine): readonly TextSegment[] {
  const { segments } = line;
  if (paragraph.alignment !== "ctr" && paragraph.alignment !== "r") return segments;
  return segments.slice(0, segments.findLastIndex(({ kind }) => kind !== "tab") + 1);
}

/** Stops beyond the column's edge pull their text back into it. */
function resolveTabs(
  { line, paragraph, start }: BodyLine,
  { ruler, scale, columnWidth }: PlacementRules,
): TextSegment[] {
  const { tabStops = [], defTabSz = DEFAULT_TAB_SIZE } = paragraph;
  const { segments } = line;
  const font = segments.find(({ kind }) => kind === "tab")!.style.font;
  const widths = resolveTabAdvances(
    segments.map((segment) => ({
      isTab: segment.kind === "tab",
      width: segment.width + leadingOf(segment),
    })),
    tabStops.map(({ pos, algn }) => ({ pos: pos * scale, algn })),
    start,
    columnWidth,
    defTabSz === 0 ? 0 : ruler.width(" ", font),
    defTabSz * scale,
  );
  return segments.map((segment, index) =>
    segment.kind === "tab" ? { ...segment, width: widths[index]! } : segment,
  );
}

function tallestInk(segments: readonly TextSegment[], ruler: TextRuler): number {
  let tallest = 0;
  for (const segment of segments) {
    if (segment.kind === "tab") continue;
    const ascent =
      segment.kind === "equation"
        ? segment.equation.ascent
        : ruler.measure(segment.text || "M", segment.style.font).actualBoundingBoxAscent;
    tallest = Math.max(tallest, ascent);
  }
  return tallest;
}

/** Called for lines whose faces have no metrics. */
function baselineOffset(
  {
    lineHeight,
    baselineLineHeight,
    fontBox,
    paragraph,
  }: Pick<BodyLine, keyof LineHeights | "paragraph">,
  inkAscent: number,
  { isAnchoredAtTop, paintedLineBox }: PlacementRules,
): number {
  if (!fontBox) {
    const usual = USUAL_ASCENT * lineHeight;
    return paintedLineBox ? usual : Math.max(usual, inkAscent);
  }
  const { ascent, descent } = fontBox;
  const height = ascent + descent;
  const isSpaced = isAnchoredAtTop && paragraph.spaceLine?.type === "pct";
  const room = isSpaced ? baselineLineHeight - height : Math.max(0, lineHeight - height);
  return Math.max(inkAscent, ascent + room / 2);
}
