// One pass over the paragraphs of a text body: their lines, and the frame and the room
// that each of them takes. Lengths are pixels, from the left edge of the column.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { SlideParagraph, TextBody } from "@orvane/core/models/slide";
import type { AutonumberCounters } from "@orvane/core/numerals/autonumber-count";
import { type ResolvedBullet, resolveBullet } from "./bullet.ts";
import { type LineHeightRules, type LineHeights, measureLineHeights } from "./line-heights.ts";
import type { ParagraphLayouts } from "./paragraph-layouts.ts";
import type { ParagraphLine } from "./paragraph-lines.ts";
import { paragraphLook, type TextSetting } from "./text-setting.ts";

export interface BodyLine extends LineHeights {
  readonly line: ParagraphLine;
  readonly paragraph: SlideParagraph;
  /** The place of the paragraph in its body. */
  readonly paragraphIndex: number;
  readonly isLastLine: boolean;
  /** Where the text may stand. */
  readonly left: number;
  readonly width: number;
  /** The distance from the side where lines begin, which tab stops count from. */
  readonly start: number;
  /** Only the first line of a paragraph with a bullet has it. */
  readonly bullet?: FramedBullet | undefined;
  /** The free room above the line. */
  readonly topGapPx: number;
  /** The distance from the line's top to where the next one begins, gaps aside. */
  readonly linePx: number;
}

interface FramedBullet {
  readonly look: ResolvedBullet;
  readonly width: number;
  /** Its left edge; in text from right to left its right one. */
  readonly edge: number;
}

export interface BodyLayout {
  readonly body: TextBody;
  readonly columnWidth: number;
  readonly wraps: boolean;
  /** CSS. */
  readonly color: string;
  readonly setting: Omit<TextSetting, "fontScale">;
  readonly layouts: ParagraphLayouts;
  readonly sizeOnly: boolean;
  /** Lines take the heights that were painted before; bullets do not raise them. */
  readonly paintedLineBox: boolean;
}

export interface LayoutPass {
  readonly fontScale: number;
  /** Autofit shrinks the space between lines and paragraphs by so much. */
  readonly lineSpacingFactor?: number | undefined;
  readonly usesMetrics: boolean;
}

export interface BodyLines {
  readonly lines: readonly BodyLine[];
  readonly requiredHeight: number;
}

/** Nothing where the metrics of a face are wanted and not known. */
export function buildTextBodyLines(layout: BodyLayout, pass: LayoutPass): BodyLines | undefined {
  const { body, setting: common } = layout;
  const { fontScale, lineSpacingFactor } = pass;
  const setting: TextSetting = { ...common, fontScale };
  const pxPerPt = EMU_PER_POINT * setting.scale;
  const stored = body.autoFit === "norm" ? (body.lnSpcReduction ?? 0) : 0;
  const rules: LineHeightRules = {
    body,
    ruler: setting.ruler,
    pxPerPt,
    reduction: lineSpacingFactor === undefined ? stored : 1 - lineSpacingFactor,
    usesMetrics: pass.usesMetrics,
    sizeOnly: layout.sizeOnly,
    ignoresBullets: layout.paintedLineBox,
  };
  const hundredthPx = (pxPerPt / 100) * (lineSpacingFactor ?? fontScale);
  const counters: AutonumberCounters = new Map();
  const lines: BodyLine[] = [];
  let total = 0;
  let requiredHeight = 0;
  for (const [index, paragraph] of body.paragraphs.entries()) {
    const look = paragraphLook(paragraph, layout.color, setting);
    const bullet = resolveBullet(paragraph, look.color, setting, counters);
    const frame = frameParagraph(paragraph, bullet, layout);
    const laidOut = layout.layouts.linesOf(
      paragraph,
      look,
      {
        maxWidth: layout.wraps ? frame.width : Number.POSITIVE_INFINITY,
        firstLineIndent: frame.firstLineOffset,
        start: frame.start,
      },
      setting,
    );
    const hasSpaceBefore = index > 0 || body.spcFirstLastPara;
    const hasSpaceAfter = index < body.paragraphs.length - 1 || body.spcFirstLastPara;
    for (const [lineIndex, line] of laidOut.entries()) {
      const isFirstLine = lineIndex === 0;
      const isLastLine = lineIndex === laidOut.length - 1;
      const ownBullet = isFirstLine ? bullet : undefined;
      const heights = measureLineHeights(line, paragraph, look.sizePx, ownBullet, rules);
      if (!heights) return undefined;

      const gap = (percent: number | undefined, hundredths = 0) =>
        percent === undefined
          ? hundredths * hundredthPx
          : (heights.naturalLineHeight * percent) / 100_000;
      const { spaceBeforePct, spaceBefore, spaceAfterPct, spaceAfter } = paragraph;
      const topGapPx = isFirstLine && hasSpaceBefore ? gap(spaceBeforePct, spaceBefore) : 0;
      const bottomGap = isLastLine && hasSpaceAfter ? gap(spaceAfterPct, spaceAfter) : 0;
      const linePx = heights.lineHeight + bottomGap;
      const offset = isFirstLine ? frame.firstLineOffset : 0;
      lines.push({
        ...heights,
        line,
        paragraph,
        paragraphIndex: index,
        isLastLine,
        left: frame.left + (paragraph.rtl ? 0 : offset),
        width: frame.width - offset,
        start: frame.start + offset,
        bullet: isFirstLine ? frame.bullet : undefined,
        topGapPx,
        linePx,
      });
      const { fontBox } = heights;
      const reach = fontBox ? fontBox.ascent + fontBox.descent - heights.lineHeight : 0;
      total += topGapPx + linePx;
      requiredHeight = Math.max(requiredHeight, total + Math.max(0, reach));
    }
  }
  return { lines, requiredHeight };
}

interface ParagraphFrame {
  readonly left: number;
  readonly width: number;
  /** The margin on the side where lines begin. */
  readonly start: number;
  /** How much further in, or out, the first line begins. */
  readonly firstLineOffset: number;
  readonly bullet: FramedBullet | undefined;
}

/** Text from right to left has its margin, its indent and its bullet on the right. */
function frameParagraph(
  { marL = 0, marR = 0, indent = 0, rtl }: SlideParagraph,
  look: ResolvedBullet | undefined,
  { columnWidth, setting }: BodyLayout,
): ParagraphFrame {
  const { scale, ruler } = setting;
  const start = marL * scale;
  const end = marR * scale;
  const offset = indent * scale;
  const frame = { left: rtl ? end : start, width: columnWidth - start - end, start };
  if (!look) return { ...frame, firstLineOffset: offset, bullet: undefined };
  const width =
    look.kind === "label" ? ruler.width(look.text, look.font) : Math.max(look.sizePx, look.widthPx);
  const edge = rtl ? columnWidth - start - offset : start + offset;
  // Text makes way for a bullet that is wider than the room before it.
  return { ...frame, firstLineOffset: Math.max(0, offset + width), bullet: { look, width, edge } };
}

/** The height of the text itself: the last line ends where its letters do. */
export function contentHeight({ lines, requiredHeight }: BodyLines): number {
  const last = lines.at(-1);
  if (!last?.metrics) return requiredHeight;
  const { ascent, naturalDescent } = last.metrics;
  return requiredHeight - (last.lineHeight - ascent) + naturalDescent;
}
