// Breaks a paragraph into lines of styled segments. Besides what is seen, a line knows
// the marks at its end, since those count for its height.

import type { SlideParagraph } from "@orvane/core/models/slide";
import { layoutTextLines, type TextBodyLine } from "@orvane/core/text/body/line-layout";
import { hasJoinedLetters } from "@orvane/core/text/joined-letters";
import type { SlideFaceMetrics } from "../fonts/slide-face-metrics.ts";
import { buildRunLayoutInput, isQuoteAtIdeograph, type RunLayoutInput } from "./run-layout.ts";
import { hasOwnLook, markStyle } from "./run-style.ts";
import type { EquationBox } from "./slide-equations.ts";
import type { TextRuler } from "./text-ruler.ts";
import type { ParagraphLook, TextSetting } from "./text-setting.ts";
import { sameTextStyle, type TextStyle } from "./text-style.ts";

export type TextSegment =
  | {
      readonly kind: "text";
      readonly text: string;
      readonly style: TextStyle;
      /** The width without `leading`. */
      readonly width: number;
      /** Letter spacing towards the text before it. */
      readonly leading: number;
    }
  | { readonly kind: "tab"; readonly style: TextStyle; readonly width: number }
  | {
      readonly kind: "equation";
      readonly style: TextStyle;
      readonly width: number;
      readonly equation: EquationBox;
    };

export interface ParagraphLine {
  /** An empty line has texts without characters, for its height. */
  readonly segments: readonly TextSegment[];
  /** The width of the spaces at the end, which stand outside of what is aligned. */
  readonly hangingWidth: number;
  /** The metrics of the marks that end the line, which take the size of the text before them. */
  readonly markMetrics: readonly SlideFaceMetrics[];
  readonly endsWithBreak: boolean;
  /** A space that nobody sees stands between this line and the next. */
  readonly endsAtSpace?: boolean | undefined;
}

export interface LineFrame {
  /** Not finite: lines end at breaks only. */
  readonly maxWidth: number;
  readonly firstLineIndent: number;
  /** Where the lines begin, for tab stops. */
  readonly start: number;
}

/** EMU. */
export const DEFAULT_TAB_SIZE = 914_400;

export function layoutParagraphLines(
  paragraph: SlideParagraph,
  look: ParagraphLook,
  { maxWidth, firstLineIndent, start }: LineFrame,
  setting: TextSetting,
): ParagraphLine[] {
  const { ruler, scale, paint } = setting;
  const { tabStops, defTabSz = DEFAULT_TAB_SIZE, eaLnBrk } = paragraph;
  const input = buildRunLayoutInput(paragraph, look, setting, true);
  const lines = layoutTextLines(input.items, {
    maxWidth,
    firstLineIndent,
    measureText: (text, { font, letterSpacingPx }) => ruler.width(text, font, letterSpacingPx),
    sameStyle: sameTextStyle,
    boundaryAdvance: leadingSpacing,
    tabStops: tabStops?.map(({ pos, algn }) => ({ pos: pos * scale, algn })),
    defaultTabSize: defTabSz * scale,
    zeroAdvanceForUnstoppedTab: defTabSz === 0,
    loneTabAtLeftStop: paint.loneTabAtLeftStop,
    tabStartPen: (lineIndex) => start + (lineIndex === 0 ? firstLineIndent : 0),
    nonMonotoneMeasure: input.items.some(
      ({ style }) => style?.letterSpacingPx !== undefined && style.letterSpacingPx < 0,
    ),
    eastAsianLineBreak: eaLnBrk,
    showsSpaces,
    kinsokuAcrossRuns: (left, right, before, after) =>
      isJapanese(left) && isJapanese(right) && isQuoteAtIdeograph(before, after),
  });

  const { endRunProperties } = paragraph;
  const endMark = endRunProperties && markStyle(endRunProperties, paragraph, look, setting);
  const emptyEnd = endRunProperties && hasOwnLook(endRunProperties) ? endMark : undefined;
  return lines.map((line, index): ParagraphLine => {
    const isLast = index === lines.length - 1;
    const endsWithBreak = line.endsWithBreak ?? false;
    if (line.segments.length === 0) {
      const segments = emptyLineStyles(line, isLast ? emptyEnd : undefined, input).map(emptyText);
      return { segments, hangingWidth: 0, markMetrics: [], endsWithBreak };
    }
    const breakMark = input.breakMarks.get(line.endBreakRun ?? -1);
    const markMetrics = [breakMark?.lineMetric, isLast ? endMark?.lineMetric : undefined];
    const segments = toSegments(line);
    const goesOnWithTab = !endsWithBreak && lines[index + 1]?.segments[0]?.type === "tab";
    return {
      segments,
      hangingWidth: measureHangingSpaces(segments, ruler, isLast || endsWithBreak),
      markMetrics: markMetrics.filter((metric) => metric !== undefined),
      endsWithBreak,
      endsAtSpace: line.endsAtSpace || goesOnWithTab,
    };
  });
}

/** Files cut words into runs that look alike: their letters are spaced as those of one. */
function leadingSpacing(before: TextStyle, { sourceRunId, letterSpacingPx = 0 }: TextStyle) {
  const isSpacedAlike = (before.letterSpacingPx ?? 0) === letterSpacingPx;
  return isSpacedAlike || before.sourceRunId === sourceRunId ? letterSpacingPx : 0;
}

function isJapanese({ lang }: TextStyle): boolean {
  return /^ja(?:[-_]|$)/.test(lang ?? "");
}

type LaidOutLine = TextBodyLine<TextStyle, EquationBox>;

function toSegments({ segments }: LaidOutLine): TextSegment[] {
  return segments.map((segment, index): TextSegment => {
    const { style, width } = segment;
    if (segment.type === "tab") return { kind: "tab", style, width };
    if (segment.type === "object") {
      return { kind: "equation", style, width, equation: segment.payload };
    }
    const before = segments[index - 1];
    const { text } = segment;
    if (before?.type !== "text") return { kind: "text", text, style, width, leading: 0 };
    const spacing = leadingSpacing(before.style, style);
    // Letters that are written in one stroke aren't moved apart, as little as within a run.
    const leading = hasJoinedLetters(before.text + text) ? 0 : spacing;
    return { kind: "text", text, style, width: width - spacing, leading };
  });
}

/** Forms have such spaces for what is to be filled in. */
export function showsSpaces({
  underline,
  underlineStyle,
  strikethrough,
  highlight,
}: TextStyle): boolean {
  return Boolean((underline && underlineStyle !== "words") || strikethrough || highlight);
}

/** Spaces that can be seen count as text, unless the line is broken at them. */
function measureHangingSpaces(
  segments: readonly TextSegment[],
  ruler: TextRuler,
  isClosed: boolean,
): number {
  let width = 0;
  for (const segment of segments.toReversed()) {
    if (segment.kind !== "text" || !segment.text.endsWith(" ")) break;
    if (isClosed && showsSpaces(segment.style)) break;
    const { font, letterSpacingPx } = segment.style;
    const text = segment.text.replace(/ +$/, "");
    if (text !== "") return width + segment.width - ruler.width(text, font, letterSpacingPx);
    width += segment.width + segment.leading;
  }
  return width;
}

/** The styles whose height an empty line has. */
function emptyLineStyles(
  { lineFeedRun, endBreakRun }: LaidOutLine,
  end: TextStyle | undefined,
  { items }: RunLayoutInput,
): TextStyle[] {
  const begunBy = lineFeedRun === undefined ? undefined : items[lineFeedRun];
  const endedBy = endBreakRun === undefined ? undefined : items[endBreakRun];
  const own = end ?? (begunBy?.type === "text" ? begunBy.style : undefined);
  return [own, endedBy?.style].filter((style) => style !== undefined);
}

function emptyText(style: TextStyle): TextSegment {
  return { kind: "text", text: "", style, width: 0, leading: 0 };
}
