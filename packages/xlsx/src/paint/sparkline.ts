// A small chart that fills its cell: a line, columns, or blocks for gains and losses.

import { type Context2d, clipToRect } from "@orvane/core/canvas/context-2d";
import type { SparklineMark } from "@orvane/core/models/workbook";
import type { CellArea } from "../sheet/cell-areas.ts";
import { PIXELS_PER_POINT } from "../sheet/cell-lines.ts";
import type { Sparkline } from "../sheet/sparklines.ts";

const INSET = 3;
const MARK_RADIUS = 1.8;
/** A column fills this share of its place. */
const COLUMN_SHARE = 0.75;

export function paintSparkline(context: Context2d, cell: CellArea, sparkline: Sparkline): void {
  const area = {
    x: cell.x + INSET,
    y: cell.y + INSET,
    width: cell.width - 2 * INSET,
    height: cell.height - 2 * INSET,
  };
  // The inset takes 6 pixels from each direction, so a cell just 6 pixels wide or high has no room
  // left for a chart.
  if (area.width <= 0 || area.height <= 0) return;
  context.save();
  // An axis of its own may end before the numbers do.
  clipToRect(context, cell.x, cell.y, cell.width, cell.height);
  if (sparkline.group.kind === "line") paintLine(context, area, sparkline);
  else paintColumns(context, area, sparkline);
  context.restore();
}

function paintLine(
  context: Context2d,
  area: CellArea,
  { group, values, least, most }: Sparkline,
): void {
  // Points stand on both edges, so 5 values in 100 pixels are 25 apart. A lone value would divide
  // by zero; it stands where the line begins.
  const step = area.width / Math.max(1, values.length - 1);
  const xOf = (at: number) =>
    group.isFromRight ? area.x + area.width - at * step : area.x + at * step;
  // Numbers that are all the same run through the middle.
  const yOf = (value: number) =>
    area.y + area.height * (most > least ? 1 - (value - least) / (most - least) : 0.5);
  if (least < 0 && most > 0) paintAxis(context, area, yOf(0), group.axisColor);
  context.strokeStyle = `#${group.color}`;
  context.lineWidth = group.weight * PIXELS_PER_POINT;
  context.lineJoin = "round";
  context.beginPath();
  let isOpen = false;
  for (const [at, stored] of values.entries()) {
    const value = stored ?? (group.emptyCells === "zero" ? 0 : undefined);
    if (value === undefined) {
      // Spanned cells leave the line as it was, so the next value is joined across them; other
      // gaps end it, and the next value starts anew.
      isOpen &&= group.emptyCells === "span";
      continue;
    }
    if (isOpen) context.lineTo(xOf(at), yOf(value));
    else context.moveTo(xOf(at), yOf(value));
    isOpen = true;
  }
  context.stroke();
  const colorOf = markColors({ group, values, least, most });
  // Marks lie on top of the stroke. They go by the stored values, so an empty cell that the line
  // takes as zero gets none.
  for (const [at, value] of values.entries()) {
    const color = value === undefined ? undefined : colorOf(at);
    if (color === undefined || value === undefined) continue;
    context.fillStyle = `#${color}`;
    context.beginPath();
    context.arc(xOf(at), yOf(value), MARK_RADIUS, 0, 2 * Math.PI);
    context.fill();
  }
}

function paintColumns(context: Context2d, area: CellArea, sparkline: Sparkline): void {
  const { group, values, least, most } = sparkline;
  const isWinLoss = group.kind === "winLoss";
  // Columns stand on zero, so the scale is widened to hold it: values from 2 to 8 are drawn from 0
  // to 8.
  const [bottom, top] = isWinLoss ? [-1, 1] : [Math.min(0, least), Math.max(0, most)];
  const step = area.width / values.length;
  const yOf = (value: number) =>
    area.y + area.height * (top > bottom ? 1 - (value - bottom) / (top - bottom) : 1);
  const colorOf = markColors(sparkline);
  for (const [at, value] of values.entries()) {
    // Zeros are skipped like empty cells, or the least height below would show them as one pixel.
    if (!value) continue;
    const place = group.isFromRight ? values.length - 1 - at : at;
    // Gains and losses keep only their sign, so 0.1 and 900 are equally high. Other values stop at
    // the ends of the scale.
    const end = yOf(isWinLoss ? Math.sign(value) : Math.min(top, Math.max(bottom, value)));
    context.fillStyle = `#${colorOf(at) ?? group.color}`;
    // With 10 values in 100 pixels, a place is 10 wide and its column 7.5, starting 1.25 in. Since
    // y grows downwards, the smaller y is the top edge: that of zero for a negative value.
    context.fillRect(
      area.x + (place + (1 - COLUMN_SHARE) / 2) * step,
      Math.min(end, yOf(0)),
      step * COLUMN_SHARE,
      Math.max(1, Math.abs(yOf(0) - end)),
    );
  }
  if (isWinLoss || (bottom < 0 && top > 0)) paintAxis(context, area, yOf(0), group.axisColor);
}

function paintAxis(context: Context2d, area: CellArea, y: number, color: string | undefined): void {
  if (!color) return;
  context.fillStyle = `#${color}`;
  context.fillRect(area.x, y - 0.5, area.width, 1);
}

/** The ones that stand out most come first. */
function markColors({ group, values }: Sparkline): (at: number) => string | undefined {
  const { marks } = group;
  // The extremes come from the numbers themselves, as least and most may be the limits of an axis.
  const numbers = values.filter((value) => value !== undefined);
  const [lowest, highest] = [Math.min(...numbers), Math.max(...numbers)];
  const first = values.findIndex((value) => value !== undefined);
  const last = values.findLastIndex((value) => value !== undefined);
  // The order of the keys decides, since the first test that holds wins: a highest value that also
  // comes first takes the colour of high.
  const holds: Readonly<Record<SparklineMark, (value: number, at: number) => boolean>> = {
    high: (value) => value === highest,
    low: (value) => value === lowest,
    first: (_value, at) => at === first,
    last: (_value, at) => at === last,
    negative: (value) => value < 0,
    markers: () => group.kind === "line",
  };
  // Marks without a colour drop out, so a later one can still apply to the same value.
  const shown = Object.entries(holds).flatMap(([name, test]) => {
    const color = marks[name as SparklineMark];
    return color ? [{ color, test }] : [];
  });
  return (at) => {
    const value = values[at];
    return value === undefined ? undefined : shown.find(({ test }) => test(value, at))?.color;
  };
}
