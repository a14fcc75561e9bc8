// The labels along the bottom of a plot, or up its left side where bars lie. When they
// are too wide for their places they wrap, then lean, then stand upright; of dates and
// numbers some are left out instead, since their neighbours tell what they are.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { radians } from "../../../radians.ts";
import type { CategoryAxis, UprightMode } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import { statedFont } from "../chart-fonts.ts";
import { clamp, fontSizeToUnits } from "../chart-units.ts";
import type { AxisLabel, CategoryScale } from "../scales/category-scale.ts";
import {
  fitLabel,
  MOST_LETTERS,
  wholeWords,
  wrapLabel,
  wrapLabelWithin,
  writeLines,
} from "../texts/label-lines.ts";
import { paintStackedText, type StackedText, stackText } from "../texts/stacked-text.ts";
import { turnedSize, writeTurned } from "./turned-text.ts";
import { axisTextColor } from "./value-axis.ts";

/**
 * What both layouts return and both painters take. Positions are kept as shares of the plot's
 * length, so painting needs the plot's rectangle again, and the same `scale` as the layout, since
 * line height is worked out anew from `fontPx`.
 */
export interface CategoryLabels {
  readonly font: string;
  readonly fontPx: number;
  readonly color: string;
  /** Every how many places there is one. */
  readonly skip: number;
  readonly shown: readonly ShownLabel[];
  /** Clockwise in degrees; 0 for labels that lie flat. */
  readonly angle: number;
  /** The room that the labels take across the axis, be it below the plot or beside it. */
  readonly height: number;
  /** How far the outermost labels reach beyond the plot. */
  readonly overhang: { readonly left: number; readonly right: number };
}

/**
 * `fraction` is where the label belongs along the plot, 0 at its start and 1 at its end.
 */
interface ShownLabel extends Pick<AxisLabel, "fraction"> {
  /**
   * Several for a flat label that wraps, one for a turned label, none for a stacked one.
   */
  readonly lines: readonly string[];
  /** Only of a label that runs from top to bottom. */
  readonly stacked?: StackedText;
}

/**
 * Also the base of what `layoutSideLabels` returns, which thereby has no overhang. `skip` is 1
 * because it counts steps, and a step of 0 would go nowhere.
 */
export const noCategoryLabels: CategoryLabels = {
  font: "",
  fontPx: 0,
  color: "",
  skip: 1,
  shown: [],
  angle: 0,
  height: 0,
  overhang: { left: 0, right: 0 },
};

/**
 * A flat label that needs more lines than this makes all of them lean.
 */
const MOST_LINES = 4;
/** Neighbouring labels stay this many points apart. */
const SPACING = 4;
/** Leaning and standing labels take at most this share of the chart's height. */
const LARGEST_SHARE = 0.3;
/** Upright letters need more. A label that is longer goes on in another column. */
const LARGEST_STACK_SHARE = 0.6;

/**
 * Without a stated size the font follows the band: half of it, held between 8 and 11 at scale 1. A
 * band of 18 gives 9, one of 40 gives 11. A stated size ignores the band.
 */
export function categoryFont(
  chart: ChartModel,
  axis: CategoryAxis,
  band: number,
  scale: number,
): { readonly font: string; readonly fontPx: number } {
  const fontPx =
    axis.fontSizeHpt === undefined
      ? clamp(band * 0.5, 8 * scale, 11 * scale)
      : fontSizeToUnits(axis.fontSizeHpt, scale);
  return { font: statedFont(chart, fontPx, axis), fontPx };
}

/**
 * Layout and painting both take the line height from here. If they differed, labels would not fill
 * the room reserved for them.
 */
export function labelLineHeight(fontPx: number, scale: number): number {
  return fontPx + 2 * scale;
}

/** Every n-th of the labels that there is room for at all. */
function labelsAt(scale: CategoryScale, skip: number): AxisLabel[] {
  const labels: AxisLabel[] = [];
  // `skip` must be at least 1 or the loop would not end. Ten categories with a skip of 3 give the
  // labels 0, 3, 6 and 9.
  for (let index = 0; index < scale.count; index += skip) {
    const { fraction, text } = scale.label(index);
    // Cut before anything is measured, so that a huge text costs no more than a long one.
    labels.push({ fraction, text: { ...text, text: text.text.slice(0, MOST_LETTERS) } });
  }
  return labels;
}

/** Lays out the names of an axis below a plot of this width. */
export function layoutCategoryLabels(
  context: Context2d,
  chart: ChartModel,
  axis: CategoryAxis,
  categories: CategoryScale,
  width: number,
  chartHeight: number,
  scale: number,
): CategoryLabels {
  const isShown = !axis.hidden && axis.tickLabelPos !== "none";
  // Past this point there is at least one label and a band above zero, which the divisions and the
  // `Math.max` over labels rely on.
  if (!isShown || categories.count === 0 || width <= 0) return noCategoryLabels;
  const band = width / categories.count;
  const { font, fontPx } = categoryFont(chart, axis, band, scale);
  const color = colorToCss(axis.fontColor ?? axisTextColor);
  const lineHeight = labelLineHeight(fontPx, scale);
  // 0 stands for an axis that states no skip. Below, `wanted < 1` is what permits leaving out more
  // labels.
  const wanted = Math.floor(axis.tickLabelSkip ?? 0);
  // Even upright labels need a line height each. With bands of 5 and lines of 12, every third
  // label is the most that fits, even if the axis asks for every second.
  const fewest = Math.max(1, wanted, Math.ceil(lineHeight / band));
  const labels = labelsAt(categories, fewest);
  const lettering = { font, fontPx, color, skip: fewest };
  // Has to precede `widthOf`, which measures in whatever font the context has.
  context.font = font;

  const widthOf = (text: string) => context.measureText(text).width;
  const widest = Math.max(...labels.map(({ text }) => widthOf(text.text)));
  const authored = axis.labelRotation;
  // A string names a way of stacking upright letters, a number is an angle in degrees.
  if (typeof authored === "string") {
    const most = chartHeight * LARGEST_STACK_SHARE;
    const stack = (own: readonly AxisLabel[]) => stackLabels(own, authored, { font, color }, most);
    const all = stack(labels);
    const needed = Math.max(...all.map(({ stacked }) => stacked.w));
    const skip = wanted < 1 ? Math.max(fewest, Math.ceil(needed / band)) : fewest;
    // Stacked a second time only if the columns proved too wide for their places.
    const shown = skip === fewest ? all : stack(labelsAt(categories, skip));
    const height = Math.max(...shown.map(({ stacked }) => stacked.h));
    const overhang = overhangOf(shown, width, ({ stacked }) => stacked.w);
    return { ...lettering, skip, shown, angle: 0, height, overhang };
  }
  // Neither 0 nor undefined gets in here, so the sine below is not that of a zero angle.
  if (authored) {
    const across = Math.abs(Math.sin(radians(authored)));
    // Turned lines clear each other either by their slant or by lying end to end, whichever takes
    // less. Lines of 12 need about 17 at 45 degrees. At 5 degrees the slant would ask for about
    // 138, so a shorter text width decides.
    const needed = Math.min(widest + SPACING * scale, lineHeight / across);
    const skip = wanted < 1 ? Math.max(fewest, Math.ceil(needed / band)) : fewest;
    // The length whose upright part is the allowed share of the chart: for a height of 200 at 45
    // degrees, 60 / 0.71, or about 85.
    const longest = Math.min(widest, (chartHeight * LARGEST_SHARE) / across);
    const kept = labelsAt(categories, skip);
    const leaning = layLeaning(context, kept, authored, longest, width, lineHeight);
    return { ...lettering, skip, ...leaning };
  }
  // Labels are left out until the widest one measured fits beside its neighbour. Wrapping gets
  // that full width and not the band, so narrow bands do not break the labels up.
  if (categories.isContinuous && wanted < 1) {
    const needed = widest + SPACING * scale;
    const skip = Math.max(fewest, Math.ceil(needed / band));
    const kept = labelsAt(categories, skip);
    return { ...lettering, skip, ...layFlat(context, kept, needed, width, lineHeight) };
  }
  // Held at 1 or more, as narrow bands could otherwise leave a wrapping width of zero or less.
  const room = Math.max(1, band * fewest - SPACING * scale);
  // Not by spreading: there may be more words than a call takes arguments.
  const widestWord = labels
    .flatMap(({ text }) => wholeWords(text.text))
    .reduce((widest, word) => Math.max(widest, widthOf(word)), 0);
  // An angle of 0 that the axis states rules out leaning for a word that is too wide, so labels
  // are left out instead. With bands of 20, a word of 50 and a spacing of 4, every third remains,
  // with room for 56. The result exceeds `fewest` without a check, because the word did not fit at
  // that step.
  if (authored === 0 && widestWord > room) {
    const skip = wanted < 1 ? Math.ceil((widestWord + SPACING * scale) / band) : fewest;
    const kept = labelsAt(categories, skip);
    const flat = layFlat(context, kept, band * skip - SPACING * scale, width, lineHeight);
    return { ...lettering, skip, ...flat };
  }
  if (widestWord <= room) {
    const flat = layFlat(context, labels, room, width, lineHeight);
    if (flat.height <= MOST_LINES * lineHeight) return { ...lettering, ...flat };
  }
  // Lines leaning at 45 degrees lie closer than their places by a factor of √2, so lines of 12
  // need places about 17 apart. Narrower places get upright text, for which `fewest` has already
  // secured one line height.
  const angle = band * fewest >= lineHeight * Math.SQRT2 ? -45 : -90;
  // The sine of these negative angles is negative, hence the minus sign.
  const longest = Math.min(widest, (chartHeight * LARGEST_SHARE) / -Math.sin(radians(angle)));
  return { ...lettering, ...layLeaning(context, labels, angle, longest, width, lineHeight) };
}

/**
 * The part that depends on the arrangement. Callers spread it over the font, colour and skip they
 * already have.
 */
type LabelShape = Pick<CategoryLabels, "shown" | "angle" | "height" | "overhang">;

/**
 * Needs at least one label: the one with the most lines sets the height for all.
 */
function layFlat(
  context: Context2d,
  labels: readonly AxisLabel[],
  room: number,
  width: number,
  lineHeight: number,
): LabelShape {
  const shown = labels.map(({ fraction, text }) => ({
    fraction,
    lines: wrapLabel(context, text, room),
  }));
  const height = Math.max(...shown.map(({ lines }) => lines.length)) * lineHeight;
  const widthOf = ({ lines }: ShownLabel) =>
    Math.max(...lines.map((line) => context.measureText(line).width));
  return { shown, angle: 0, height, overhang: overhangOf(shown, width, widthOf) };
}

function stackLabels(
  labels: readonly AxisLabel[],
  mode: UprightMode,
  look: Pick<CategoryLabels, "font" | "color">,
  longest: number,
) {
  return labels.map(({ fraction, text: { text } }) => {
    // `lines` stays empty because the painters look for `stacked` first and then go on to the next
    // label.
    return { fraction, lines: [], stacked: stackText([{ text, ...look }], mode, longest) };
  });
}

function layLeaning(
  context: Context2d,
  labels: readonly AxisLabel[],
  angle: number,
  longest: number,
  width: number,
  lineHeight: number,
): LabelShape {
  const shown = labels.map(({ fraction, text }) => ({
    fraction,
    lines: [fitLabel(context, text.text.replaceAll(/\s+/g, " "), longest)],
  }));
  const along = Math.cos(radians(angle));
  // Text at a negative angle ends at its place and reaches left, at a positive one it starts there
  // and reaches right. A text of 80 at -45 degrees, a tenth into a plot of 300, reaches about 57 -
  // 30 = 27 beyond the left edge.
  const isBefore = angle < 0;
  // The second may be so much longer than the first that it reaches farther.
  const reaches = shown.map(
    ({ fraction, lines: [line = ""] }) =>
      context.measureText(line).width * along - (isBefore ? fraction : 1 - fraction) * width,
  );
  const reach = Math.max(0, ...reaches);
  const overhang = isBefore ? { left: reach, right: 0 } : { left: 0, right: reach };
  // Reckoned from the permitted length, not from the texts as fitted.
  return { shown, angle, height: turnedSize(longest, lineHeight, angle).h, overhang };
}

function overhangOf<Label extends ShownLabel>(
  shown: readonly Label[],
  width: number,
  widthOf: (label: Label) => number,
) {
  let [left, right] = [0, 0];
  // Both ends are tested against both edges, so the order in which labels run does not matter. A
  // single label is merely tested twice. One of 80 at a tenth of 300 sticks out by 40 - 30 = 10 on
  // the left.
  for (const label of [...shown.slice(0, 1), ...shown.slice(-1)]) {
    const half = widthOf(label) / 2;
    left = Math.max(left, half - label.fraction * width);
    right = Math.max(right, half - (1 - label.fraction) * width);
  }
  return { left, right };
}

/** Lays out the names beside a plot whose bars lie on their side: one stands below another. */
export function layoutSideLabels(
  context: Context2d,
  chart: ChartModel,
  axis: CategoryAxis,
  categories: CategoryScale,
  height: number,
  mostWidth: number,
  scale: number,
): CategoryLabels {
  if (axis.hidden || axis.tickLabelPos === "none" || categories.count === 0) {
    return noCategoryLabels;
  }
  const band = height / categories.count;
  const { font, fontPx } = categoryFont(chart, axis, band, scale);
  const lineHeight = labelLineHeight(fontPx, scale);
  const wanted = Math.floor(axis.tickLabelSkip ?? 0);
  const color = colorToCss(axis.fontColor ?? axisTextColor);
  // Beside the plot an unstated angle means the same as 0, unlike below it, where only an unstated
  // one lets labels lean.
  const angle = axis.labelRotation ?? 0;
  context.font = font;
  const fewest = Math.max(1, wanted, Math.ceil(lineHeight / band));
  if (typeof angle === "string") {
    const most = height * LARGEST_STACK_SHARE;
    const stack = (step: number) =>
      stackLabels(labelsAt(categories, step), angle, { font, color }, most);
    const all = stack(fewest);
    const tallest = Math.max(...all.map(({ stacked }) => stacked.h)) + SPACING * scale;
    const skip = wanted < 1 ? Math.max(fewest, Math.ceil(tallest / band)) : fewest;
    const shown = besidePlot(skip === fewest ? all : stack(skip), height);
    // `height` means room across the axis, which here is a width. `besidePlot` keeps at least the
    // first label, so there is something to measure.
    const widest = Math.max(...shown.map(({ stacked }) => stacked.w));
    return { ...noCategoryLabels, font, fontPx, color, skip, shown, height: widest };
  }
  // Flat labels need no more than the line height that `fewest` already provides.
  const needed = angle
    ? turnedSpacing(context, labelsAt(categories, fewest), lineHeight, angle)
    : 0;
  const skip = wanted < 1 ? Math.max(fewest, Math.ceil(needed / band)) : fewest;
  // A flat label may use the places of those left out: with bands of 30 and lines of 12 it gets
  // two lines, with a skip of 2 it gets five.
  const linesFitting = angle ? 1 : Math.max(1, Math.floor((band * skip) / lineHeight));
  const shown = labelsAt(categories, skip).map(({ fraction, text }) => ({
    fraction,
    lines: wrapLabelWithin(context, text, Math.max(1, mostWidth), linesFitting),
  }));
  // Measured after wrapping, so the column is only as wide as the finished lines.
  const widths = shown.flatMap(({ lines }) => lines.map((line) => context.measureText(line).width));
  return {
    ...noCategoryLabels,
    font,
    fontPx,
    color,
    skip,
    shown,
    angle,
    height: turnedSize(Math.max(0, ...widths), angle ? lineHeight : 0, angle).w,
  };
}

/** The outermost labels move to where the plot still is, and so may take the place of others. */
function besidePlot<Label extends { readonly fraction: number; readonly stacked: StackedText }>(
  labels: readonly Label[],
  height: number,
): Label[] {
  const kept: Label[] = [];
  for (const label of labels) {
    const share = label.stacked.h / height;
    // The centre stays half a label from either end: a label as tall as 0.3 of the plot moves from
    // 0.1 to 0.15.
    const fraction = clamp(label.fraction, share / 2, 1 - share / 2);
    const last = kept.at(-1);
    const distance = last ? Math.abs(fraction - last.fraction) : 1;
    // Half of each height, so shares of 0.3 and 0.2 need centres 0.25 apart. The comparison is
    // with the last label kept, where it was moved to, so the earlier of two that collide wins.
    const needed = last ? (share + last.stacked.h / height) / 2 : 0;
    if (distance >= needed) kept.push({ ...label, fraction });
  }
  return kept;
}

/** How far turned labels must stand below each other. */
function turnedSpacing(
  context: Context2d,
  labels: readonly AxisLabel[],
  lineHeight: number,
  angle: number,
): number {
  const widest = Math.max(...labels.map(({ text }) => context.measureText(text.text).width));
  // Lines clear each other by their slant or by their whole turned height, whichever is less. Near
  // 90 degrees the cosine approaches 0 and the turned height decides.
  return Math.min(
    turnedSize(widest, lineHeight, angle).h,
    lineHeight / Math.abs(Math.cos(radians(angle))),
  );
}

/** Hanging from `top`, or standing on it when they are above the axis. */
export function paintCategoryLabels(
  context: Context2d,
  { font, fontPx, color, shown, angle }: CategoryLabels,
  { x, w }: Pick<Rect, "x" | "w">,
  top: number,
  isAbove: boolean,
  scale: number,
): void {
  const lineHeight = labelLineHeight(fontPx, scale);
  context.save();
  context.font = font;
  context.fillStyle = color;
  context.textBaseline = "middle";
  context.textAlign = "center";
  const outward = { dx: 0, dy: isAbove ? -1 : 1 };
  for (const { fraction, lines, stacked } of shown) {
    const middle = x + fraction * w;
    if (stacked) {
      // Above the axis the stack is raised by its own height, so that stacks of different heights
      // all end at `top`.
      paintStackedText(context, stacked, middle - stacked.w / 2, isAbove ? top - stacked.h : top);
      continue;
    }
    if (angle === 0) {
      // Above the axis two lines of 12 start 24 higher, so the last one ends at `top`. The half
      // line added below is due to the `middle` baseline.
      const first = isAbove ? top - lines.length * lineHeight : top;
      writeLines(context, lines, middle, first + lineHeight / 2, lineHeight);
      continue;
    }
    writeTurned(context, lines[0] ?? "", middle, top, outward, lineHeight, angle);
  }
  context.restore();
}

/** Left of `edge`, or right of it when the plot is on their left. */
export function paintSideLabels(
  context: Context2d,
  { font, fontPx, color, shown, angle }: CategoryLabels,
  { y, h }: Pick<Rect, "y" | "h">,
  edge: number,
  scale: number,
  isRight = false,
): void {
  const lineHeight = labelLineHeight(fontPx, scale);
  context.save();
  context.font = font;
  context.fillStyle = color;
  context.textBaseline = "middle";
  // Flat lines are aligned towards the plot, so ragged ends face away from it.
  context.textAlign = isRight ? "left" : "right";
  const outward = { dx: isRight ? 1 : -1, dy: 0 };
  for (const { fraction, lines, stacked } of shown) {
    const middle = y + fraction * h;
    if (stacked) {
      const left = isRight ? edge : edge - stacked.w;
      paintStackedText(context, stacked, left, middle - stacked.h / 2);
      continue;
    }
    if (angle) {
      writeTurned(context, lines[0] ?? "", edge, middle, outward, lineHeight, angle);
      continue;
    }
    // Centres the block on its place: of three lines of 12, the first is written 12 above the
    // middle.
    writeLines(context, lines, edge, middle - ((lines.length - 1) * lineHeight) / 2, lineHeight);
  }
  context.restore();
}
