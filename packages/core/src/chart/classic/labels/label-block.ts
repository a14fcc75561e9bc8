// The text of a data label as lines, with the key of its series in front if it shows
// one. It is measured before it has a place, since its size decides the place.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { radians } from "../../../radians.ts";
import { beginsRtl } from "../../../text/bidi/parts-from-left.ts";
import type { ChartModel } from "../../chart-model.ts";
import { turnedSize } from "../axes/turned-text.ts";
import { statedFont } from "../chart-fonts.ts";
import type { ChartPainting, ChartSurface } from "../chart-painting.ts";
import { fontSizeToUnits } from "../chart-units.ts";
import { paintSwatch, type Swatch, swatchWidth } from "../legend/swatch.ts";
import { paintShapeBox } from "../styles/shape-box.ts";
import { wrapLabel } from "../texts/label-lines.ts";
import { layoutRichLines, paintRichLine, type RichLine } from "../texts/rich-lines.ts";
import {
  paintStackedText,
  runsOfLines,
  type StackedText,
  stackText,
} from "../texts/stacked-text.ts";
import type { PointLabel } from "./point-label.ts";

/**
 * What `measureLabel` finds out and `paintLabel` needs. Callers choose a place by `width` and
 * `height`; the painting itself goes by `own`.
 */
export interface LabelBlock {
  readonly label: PointLabel;
  readonly lines: readonly RichLine[];
  /** In place of lines, where the label runs from top to bottom. */
  readonly stacked?: StackedText | undefined;
  readonly key: Swatch | undefined;
  /**
   * Includes the gap between key and text; 0 without a key.
   */
  readonly keyWidth: number;
  /** The size of key and text together, before they are turned. */
  readonly own: { readonly w: number; readonly h: number };
  /** The room that they take. */
  readonly width: number;
  readonly height: number;
}

/**
 * What a label falls back on where it states nothing itself.
 */
export interface LabelStyle {
  /** Where the label says none; canvas units. */
  readonly fontSize: number;
  readonly color: string;
  /** Painted when the label shows its key. */
  readonly key?: Swatch | undefined;
}

/**
 * Times the font size of a line. Measuring and painting both use it, and must agree for the text
 * to stay centred.
 */
const LINE_SPACING = 1.15;
const KEY_GAP = 4;
/** A label from top to bottom takes at most this share of the chart's height. */
const LARGEST_STACK_SHARE = 0.5;

/**
 * Lays the text out within `maxWidth`, adds the key, and works out the room that the result takes
 * once turned. The width limits the label before it is turned.
 */
export function measureLabel(
  { context, chart, rect, scale }: ChartPainting,
  label: PointLabel,
  style: LabelStyle,
  maxWidth: number,
): LabelBlock {
  const size =
    label.fontSizeHpt === undefined ? style.fontSize : fontSizeToUnits(label.fontSizeHpt, scale);
  const color = label.fontColor ? colorToCss(label.fontColor) : style.color;
  const key = label.showLegendKey ? style.key : undefined;
  // The gap is there only if text follows the key.
  const keyWidth = key ? swatchWidth(key, size) + (label.text ? KEY_GAP : 0) : 0;
  const { rotation: turn = 0 } = label;
  // A number is an angle in degrees; a string names a way of stacking the text.
  const isStacked = typeof turn === "string";
  // Stacked text is limited by the chart's height instead, so its lines are not wrapped to a
  // width. For others the key takes its part of the width first, but at least 1 is left.
  const textWidth = isStacked ? Number.POSITIVE_INFINITY : Math.max(1, maxWidth - keyWidth);
  const lines = label.richRuns?.length
    ? layoutRichLines(chart, label.richRuns, textWidth, scale, {
        size,
        role: "minor",
        face: label.fontFace,
        bold: label.fontBold,
        color,
      })
    : plainLines(context, chart, label, { size, color }, textWidth);
  if (isStacked) {
    const stacked = stackText(runsOfLines(lines), turn, rect.h * LARGEST_STACK_SHARE);
    const own = { w: keyWidth + stacked.w, h: Math.max(stacked.h, key ? size : 0) };
    // The lines are left empty, or `paintUpright` would paint the text a second time.
    return { label, lines: [], stacked, key, keyWidth, own, width: own.w, height: own.h };
  }
  const height = lines.reduce((sum, line) => sum + line.size * LINE_SPACING, 0);
  // The 0 stands in where there are no lines, since the maximum of nothing is minus infinity. A
  // key makes the label at least as high as its font size.
  const own = {
    w: keyWidth + Math.max(0, ...lines.map(({ width }) => width)),
    h: Math.max(height, key ? size : 0),
  };
  const turned = turnedSize(own.w, own.h, turn);
  return { label, lines, key, keyWidth, own, width: turned.w, height: turned.h };
}

function plainLines(
  context: Context2d,
  chart: ChartModel,
  { text: wholeText, source, ...stated }: PointLabel,
  { size, color }: { readonly size: number; readonly color: string },
  maxWidth: number,
): RichLine[] {
  const font = statedFont(chart, size, stated);
  // Must be set before wrapping and measuring, as both go by the font of the context.
  context.font = font;
  // Decided for the whole text, so that a wrapped line does not change direction because of its
  // own first word.
  const isRtl = beginsRtl(wholeText);
  return wrapLabel(context, source, maxWidth).map((text) => {
    const { width } = context.measureText(text);
    return { size, width, isRtl, pieces: [{ text, font, color, raised: 0 }] };
  });
}

/** Centred in the box, which may be larger. */
export function paintLabel(surface: ChartSurface, block: LabelBlock, box: Rect): void {
  const { rotation: turn } = block.label;
  // No angle, an angle of 0 and stacked text all need no turning here.
  if (!turn || typeof turn === "string") {
    paintUpright(surface, block, box);
    return;
  }
  const { context, rotation } = surface;
  const { w, h } = block.own;
  context.save();
  // Moves the origin to the middle of the box before turning, so that the label turns about its
  // own middle. The box painted then has the size from before the turn, centred on the origin.
  context.translate(box.x + box.w / 2, box.y + box.h / 2);
  context.rotate(radians(turn));
  // The surface has to know the whole angle, which `paintUpright` hands on to `paintShapeBox`.
  const turned = { ...surface, rotation: rotation + turn };
  paintUpright(turned, block, { x: -w / 2, y: -h / 2, w, h });
  context.restore();
}

function paintUpright(
  { context, scale, rotation }: ChartSurface,
  { label, lines, stacked, key, keyWidth, own: { w: width, h: height } }: LabelBlock,
  box: Rect,
): void {
  // Comes first, so that key and text lie on top of it. It fills the whole box, while the content
  // is centred inside.
  paintShapeBox(context, label.labelBox, box, scale, rotation);
  const left = box.x + (box.w - width) / 2;
  const middle = box.y + box.h / 2;
  if (key) {
    // Takes the gap off again, which leaves the width of the swatch as measured.
    const size = keyWidth - (label.text ? KEY_GAP : 0);
    paintSwatch(context, key, left, middle, size, scale);
  }
  if (stacked) paintStackedText(context, stacked, left + keyWidth, middle - stacked.h / 2);
  let top = middle - height / 2;
  for (const line of lines) {
    // Each line is centred in the room beside the key. With a width of 100, a key of 20 and a line
    // of 60, it begins 30 from the left.
    const x = left + keyWidth + (width - keyWidth - line.width) / 2;
    paintRichLine(context, line, x, top);
    top += line.size * LINE_SPACING;
  }
}
