// The height and the baseline of one line of a text body. Where the metrics of all its
// faces are known they decide; else the size of the text does, and the baseline is
// looked for when the line is painted.

import type { SlideParagraph, TextBody } from "@orvane/core/models/slide";
import {
  type LineBox,
  spacedLineExtent,
  spacedLineMetrics,
} from "@orvane/core/text/body/body-geometry";
import type { ResolvedBullet } from "./bullet.ts";
import {
  excelLineBox,
  fontAlignLineBox,
  fontAlignOffset,
  largest,
  SINGLE_LINE_HEIGHT,
  type SizedFace,
  shareHeight,
  USUAL_ASCENT,
  type VerticalAlignment,
} from "./line-box.ts";
import type { ParagraphLine, TextSegment } from "./paragraph-lines.ts";
import type { TextRuler } from "./text-ruler.ts";
import type { TextStyle } from "./text-style.ts";

export interface LineHeights {
  /** The distance from this line's top to its bottom. */
  readonly lineHeight: number;
  /** The height before line spacing is applied. */
  readonly naturalLineHeight: number;
  readonly baselineLineHeight: number;
  /** The metrics of the faces, where they are known. */
  readonly metrics?:
    | {
        readonly ascent: number;
        /** These two hold before line spacing is applied. */
        readonly naturalAscent: number;
        readonly naturalDescent: number;
      }
    | undefined;
  /** The tallest font, where it does not fit into the line. */
  readonly fontBox?: LineBox | undefined;
  /** How far below the baseline text stands that is not aligned by it. */
  readonly textOffsets?: ReadonlyMap<TextStyle, number> | undefined;
}

export interface LineHeightRules {
  readonly body: TextBody;
  readonly ruler: TextRuler;
  readonly pxPerPt: number;
  /** The part of the line spacing that autofit takes away. */
  readonly reduction: number;
  readonly usesMetrics: boolean;
  /** Lines count with the size of their text alone. */
  readonly sizeOnly: boolean;
  /** Bullets do not raise lines. */
  readonly ignoresBullets: boolean;
}

/** Nothing where the metrics of a face are wanted and not known. */
export function measureLineHeights(
  line: ParagraphLine,
  { spaceLine, fontAlgn }: SlideParagraph,
  defaultSizePx: number,
  bullet: ResolvedBullet | undefined,
  rules: LineHeightRules,
): LineHeights | undefined {
  const { body, ruler, pxPerPt, reduction, usesMetrics } = rules;
  const { segments } = line;
  const faces = usesMetrics ? lineFaces(line) : [];
  const textSize = segments.length > 0 ? largest(segments, segmentSize) : defaultSizePx;
  const sizePx = Math.max(textSize, bullet ? bulletHeight(bullet, rules) : 0);
  if (!faces || (usesMetrics && sizePx > textSize)) return undefined;

  const natural = SINGLE_LINE_HEIGHT * sizePx;
  const isSizeOnly = rules.sizeOnly && body.autoFit !== "sp" && !spaceLine;
  const height = isSizeOnly ? sizePx : spacedLineExtent(natural, spaceLine, pxPerPt);
  const plain: LineHeights = {
    lineHeight: spaceLine?.type === "pts" ? height : height * (1 - reduction),
    naturalLineHeight: natural,
    baselineLineHeight: spaceLine?.type === "pct" ? (sizePx * spaceLine.val) / 100_000 : height,
  };
  const tall = usesMetrics || isSizeOnly ? undefined : equationLineBox(segments);
  if (tall) {
    const spaced = spacedLineMetrics(tall, spaceLine, pxPerPt, reduction);
    return {
      ...plain,
      lineHeight: spaced.ascent + spaced.descent,
      naturalLineHeight: tall.ascent + tall.descent,
      metrics: {
        ascent: spaced.ascent,
        naturalAscent: tall.ascent,
        naturalDescent: tall.descent,
      },
    };
  }
  if (!usesMetrics || isSizeOnly) {
    const fontBox = body.autoFit === "sp" ? tallestFont(segments, ruler) : undefined;
    const isTooTall = fontBox && fontBox.ascent + fontBox.descent > natural;
    return isTooTall ? { ...plain, fontBox } : plain;
  }

  const isExcel = body.compatLnSpc === false;
  const step = ALIGNMENT_STEP_PT * pxPerPt;
  const alignment = faces.length > 0 ? verticalAlignment(fontAlgn) : undefined;
  const offsets = alignment && alignSegments(segments, alignment, isExcel, step);
  const box = alignment
    ? fontAlignLineBox(alignment, faces, isExcel, step)
    : isExcel
      ? excelLineBox(faces)
      : shareHeight(faces, natural);
  if (!box || (alignment && !offsets)) return undefined;
  const spacing =
    spaceLine?.type === "pts" ? { ...spaceLine, val: Math.floor(spaceLine.val + 0.5) } : spaceLine;
  const spaced = spacedLineMetrics(box, spacing, pxPerPt, reduction);
  return {
    ...plain,
    lineHeight: spaced.ascent + spaced.descent,
    naturalLineHeight: isExcel ? box.ascent + box.descent : natural,
    metrics: {
      ascent: spaced.ascent,
      naturalAscent: box.ascent,
      naturalDescent: box.descent,
    },
    textOffsets: offsets,
  };
}

/** An equation may reach further down than any text. */
function equationLineBox(segments: readonly TextSegment[]): LineBox | undefined {
  if (!segments.some(({ kind }) => kind === "equation")) return undefined;
  const text = SINGLE_LINE_HEIGHT * largest(segments, ({ style }) => style.sizePx);
  const boxes = segments.flatMap((segment) =>
    segment.kind === "equation" ? segment.equation : [],
  );
  return {
    ascent: Math.max(
      text * USUAL_ASCENT,
      largest(boxes, ({ ascent }) => ascent),
    ),
    descent: Math.max(
      text * (1 - USUAL_ASCENT),
      largest(boxes, ({ descent }) => descent),
    ),
  };
}

function segmentSize(segment: TextSegment): number {
  const { sizePx } = segment.style;
  if (segment.kind !== "equation") return sizePx;
  const { ascent, descent } = segment.equation;
  return Math.max(sizePx, (ascent + descent) / SINGLE_LINE_HEIGHT);
}

function bulletHeight(bullet: ResolvedBullet, { ruler, ignoresBullets }: LineHeightRules): number {
  if (bullet.kind === "picture") return bullet.sizePx;
  if (ignoresBullets) return 0;
  const ink = ruler.measure("M", bullet.font);
  return ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent;
}

/** Nothing when one of them has no metrics. */
function lineFaces({ segments, markMetrics }: ParagraphLine): SizedFace[] | undefined {
  const faces: SizedFace[] = [];
  for (const { kind, style } of segments) {
    if (kind === "tab") continue;
    const { sizePx, lineMetric, lineMetricLatin } = style;
    if (!lineMetric || !lineMetricLatin) return undefined;
    faces.push({ metrics: lineMetric, sizePx });
    if (lineMetricLatin !== lineMetric) faces.push({ metrics: lineMetricLatin, sizePx });
  }
  const lastSize = segments.at(-1)?.style.sizePx ?? 0;
  return faces.concat(markMetrics.map((metrics) => ({ metrics, sizePx: lastSize })));
}

function tallestFont(segments: readonly TextSegment[], ruler: TextRuler): LineBox | undefined {
  let tallest: LineBox | undefined;
  for (const segment of segments) {
    if (segment.kind === "equation") continue;
    const text = segment.kind === "text" ? segment.text : "";
    const measured = ruler.measure(text || "M", segment.style.font);
    const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = measured;
    if (!tallest || ascent + descent > tallest.ascent + tallest.descent) {
      tallest = { ascent, descent };
    }
  }
  return tallest;
}

const ALIGNMENT_STEP_PT = 0.72;

/** The other values align text by its baseline, as all text is. */
function verticalAlignment(value: SlideParagraph["fontAlgn"]): VerticalAlignment | undefined {
  return value === "t" || value === "ctr" || value === "b" ? value : undefined;
}

function alignSegments(
  segments: readonly TextSegment[],
  alignment: VerticalAlignment,
  isExcel: boolean,
  step: number,
): Map<TextStyle, number> | undefined {
  const offsets = new Map<TextStyle, number>();
  for (const segment of segments) {
    if (segment.kind !== "text" || segment.text === "") continue;
    const { lineMetric: metrics, sizePx } = segment.style;
    const offset = metrics && fontAlignOffset(alignment, { metrics, sizePx }, isExcel, step);
    if (offset === undefined) return undefined;
    offsets.set(segment.style, offset);
  }
  return offsets;
}
