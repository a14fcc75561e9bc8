// Borders of paragraphs, tables and pages. They are filled in whole device pixels, so that
// equal lines look equal, and lines of a border turn into those of the border that they meet.

import { type Affine, identity, scaling, transformPoint } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import { colorToCss } from "@orvane/core/drawingml/colours";
import { type BorderLine, borderWidthByStyle } from "../text/placement/border-lines.ts";
import type { PointPt } from "../text/rects.ts";

/** Lengths are device pixels. `from` lies above or to the left of `to`. */
interface PlacedBorder {
  readonly border: BorderLine;
  readonly isFlat: boolean;
  readonly from: number;
  readonly to: number;
  readonly across: number;
  readonly rails: readonly Rail[];
}

/** The borders that end in one point, by where they lie from it. */
interface Crossing {
  left?: PlacedBorder;
  right?: PlacedBorder;
  above?: PlacedBorder;
  below?: PlacedBorder;
}

export function paintBorders(context: Context2d, all: readonly BorderLine[]): void {
  for (const border of all) if (isDiagonal(border)) strokeDiagonal(context, border);
  const borders = all.filter((border) => !isDiagonal(border));
  const toDevice = currentTransform(context) ?? identity;
  const { a, b, c, d } = toDevice;
  const pixelsPerPt = Math.hypot(a, b);
  const isUpright = b === 0 && c === 0 && a > 0 && d > 0;
  // Turned borders keep their own grid, which the context turns.
  const toGrid = isUpright ? toDevice : scaling(pixelsPerPt, pixelsPerPt);
  const placed = borders.map((border) => placeBorder(border, toGrid, pixelsPerPt));
  const crossings = crossingsOf(placed);
  context.save();
  if (isUpright) context.setTransform(1, 0, 0, 1, 0, 0);
  else context.scale(1 / pixelsPerPt, 1 / pixelsPerPt);
  for (const one of placed) {
    const { color, wave, style } = one.border;
    context.strokeStyle = context.fillStyle = colorToCss(color);
    if (wave) strokeWave(context, one, pixelsPerPt);
    else if (style === "dashed" || style === "dotted") strokeDashes(context, one);
    else fillRails(context, one, crossings);
  }
  context.restore();
}

/** The line runs through a table cell, from corner to corner. */
function isDiagonal({ from, to }: BorderLine): boolean {
  return Math.abs(from.xPt - to.xPt) > 1 && Math.abs(from.yPt - to.yPt) > 1;
}

function strokeDiagonal(context: Context2d, { from, to, color, widthPt }: BorderLine): void {
  context.save();
  context.strokeStyle = colorToCss(color);
  context.lineWidth = widthPt;
  context.beginPath();
  context.moveTo(from.xPt, from.yPt);
  context.lineTo(to.xPt, to.yPt);
  context.stroke();
  context.restore();
}

function placeBorder(border: BorderLine, toGrid: Affine, pixelsPerPt: number): PlacedBorder {
  const place = ({ xPt, yPt }: PointPt) => transformPoint(toGrid, { x: xPt, y: yPt });
  const [one, other] = [place(border.from), place(border.to)];
  const isFlat = Math.abs(one.y - other.y) <= Math.abs(one.x - other.x);
  const [from, to] = isFlat ? [one.x, other.x] : [one.y, other.y];
  const across = isFlat ? one.y : one.x;
  return {
    border,
    isFlat,
    from: Math.min(from, to),
    to: Math.max(from, to),
    across,
    rails: borderRails(border, across, pixelsPerPt),
  };
}

function crossingsOf(borders: readonly PlacedBorder[]): ReadonlyMap<string, Crossing> {
  const crossings = new Map<string, Crossing>();
  for (const border of borders) {
    const { isFlat, from, to } = border;
    for (const [at, side] of [
      [from, isFlat ? "right" : "below"],
      [to, isFlat ? "left" : "above"],
    ] as const) {
      const key = crossingKey(border, at);
      const crossing = crossings.get(key) ?? {};
      crossing[side] = border;
      crossings.set(key, crossing);
    }
  }
  return crossings;
}

function crossingKey({ isFlat, across }: PlacedBorder, at: number): string {
  const [x, y] = isFlat ? [at, across] : [across, at];
  // Ends that should meet may differ in their last digits.
  return `${Math.round(x + 1e-4)} ${Math.round(y + 1e-4)}`;
}

function fillRails(
  context: Context2d,
  border: PlacedBorder,
  crossings: ReadonlyMap<string, Crossing>,
): void {
  const { isFlat, from, to, rails } = border;
  const [start, end] = [from, to].map((at) => crossings.get(crossingKey(border, at)) ?? {});
  for (const [index, { low, high }] of rails.entries()) {
    const first = railEnd(border, index, start ?? {}, false) ?? Math.round(from);
    const last = railEnd(border, index, end ?? {}, true) ?? Math.round(to);
    if (last <= first) continue;
    if (isFlat) context.fillRect(first, low, last - first, high - low);
    else context.fillRect(low, first, high - low, last - first);
  }
}

/**
 * At a corner a rail turns into the rail of the other border that lies as far out. Where a
 * border comes from the rail's side, it stops at that border's nearest rail; where none
 * does, and its own border goes on, it goes on too. Middle rails meet in the middle.
 */
function railEnd(
  { border, isFlat, rails }: PlacedBorder,
  index: number,
  { left, right, above, below }: Crossing,
  isEnd: boolean,
): number | undefined {
  const [before, after] = isFlat ? [above, below] : [left, right];
  const other = before ?? after;
  if (!other) return undefined;
  const next = isFlat ? (isEnd ? right : left) : isEnd ? below : above;
  const isPassed = before !== undefined && after !== undefined;
  const middle = (rails.length - 1) / 2;
  const beside = index < middle ? before : index > middle ? after : isPassed && after;
  if (next && !beside) return undefined;
  const isCorner = !next && !isPassed && border.edge !== "between";
  const count = other.rails.length;
  let depth = 0;
  if (isCorner && count !== rails.length) depth = count - 1;
  else if (isCorner) depth = before ? index : count - 1 - index;
  else if (isPassed && rails.length > 1 && index === middle) depth = (count - 1) >> 1;
  const rail = (beside || other).rails[isEnd ? depth : count - 1 - depth];
  return isEnd ? rail?.high : rail?.low;
}

const dashes = new Map([
  ["dotted", [1, 1]],
  ["dashSmallGap", [3, 1]],
  ["dotDash", [4, 2, 1, 2]],
  ["dashDotStroked", [4, 2, 1, 2]],
  ["dotDotDash", [4, 2, 1, 2, 1, 2]],
]);

function strokeDashes(context: Context2d, { border, isFlat, from, to, rails }: PlacedBorder): void {
  const { low, high } = rails[0]!;
  const width = high - low;
  context.lineWidth = width;
  context.lineCap = "butt";
  context.setLineDash((dashes.get(border.authoredStyle) ?? [4, 2]).map((part) => part * width));
  const middle = low + width / 2;
  context.beginPath();
  context.moveTo(isFlat ? from : middle, isFlat ? middle : from);
  context.lineTo(isFlat ? to : middle, isFlat ? middle : to);
  context.stroke();
  context.setLineDash([]);
}

const WAVE_LINE_PT = 0.375;

function strokeWave(
  context: Context2d,
  { border, isFlat, from, to, across }: PlacedBorder,
  pixelsPerPt: number,
): void {
  const rows = border.authoredStyle === "doubleWave" ? 2 : 1;
  const band = borderWidthByStyle(border.authoredStyle, border.widthPt) * pixelsPerPt;
  const pitch = band / rows;
  context.lineWidth = Math.max(1, WAVE_LINE_PT * pixelsPerPt);
  context.lineJoin = "bevel";
  const height = Math.max(0, pitch - context.lineWidth) / 2;
  context.beginPath();
  for (let row = 0; row < rows; row++) {
    const middle = across - band / 2 + pitch * (row + 0.5);
    for (let step = 0, at = from; at < to; step++) {
      at = Math.min(to, from + step * pitch);
      const aside = middle + (step % 2 === 0 ? -height : height);
      const [x, y] = isFlat ? [at, aside] : [aside, at];
      if (step === 0) context.moveTo(x, y);
      else context.lineTo(x, y);
    }
  }
  context.stroke();
}

/**
 * Borders of several lines, in whole device pixels: every line and every gap is as wide on one side
 * of a box as on the other, and none vanishes on small pages. Across the border: downwards or to
 * the right.
 */
interface Rail {
  readonly low: number;
  readonly high: number;
}

interface Profile {
  /**
   * Where each rail begins and ends, from the top or from the left, in parts of the whole
   * width.
   */
  readonly rails: readonly number[];
  readonly gap: number;
}

const profiles = new Map<string, Profile>([
  ["double", { rails: [1, 1], gap: 1 }],
  ["triple", { rails: [1, 1, 1], gap: 1 }],
  ["thinThickSmallGap", { rails: [1, 2], gap: 1 }],
  ["thinThickMediumGap", { rails: [1, 2], gap: 2 }],
  ["thinThickLargeGap", { rails: [1, 2], gap: 3 }],
  ["thickThinSmallGap", { rails: [2, 1], gap: 1 }],
  ["thickThinMediumGap", { rails: [2, 1], gap: 2 }],
  ["thickThinLargeGap", { rails: [2, 1], gap: 3 }],
  ["thinThickThinSmallGap", { rails: [1, 2, 1], gap: 1 }],
  ["thinThickThinMediumGap", { rails: [1, 2, 1], gap: 2 }],
  ["thinThickThinLargeGap", { rails: [1, 2, 1], gap: 3 }],
]);
const plain: Profile = { rails: [1], gap: 0 };

/** `middle` is the border's place in device pixels. */
function borderRails(
  { authoredStyle, widthPt }: Pick<BorderLine, "authoredStyle" | "widthPt">,
  middle: number,
  pixelsPerPt: number,
): readonly Rail[] {
  const { rails, gap } = profiles.get(authoredStyle) ?? plain;
  const parts = rails.reduce((sum, part) => sum + part, gap * (rails.length - 1));
  const unit = (borderWidthByStyle(authoredStyle, widthPt) * pixelsPerPt) / parts;
  const pixels = (part: number) => Math.max(1, Math.round(unit * part));
  const gapWidth = rails.length > 1 ? pixels(gap) : 0;
  const span = rails.reduce((sum, part) => sum + pixels(part), gapWidth * (rails.length - 1));
  let low = Math.round(middle - span / 2);
  return rails.map((part) => {
    const rail = { low, high: low + pixels(part) };
    low = rail.high + gapWidth;
    return rail;
  });
}
