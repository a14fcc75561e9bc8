// The axes around a plot with their labels and titles. The category axis stands where
// its value axis has the value that it crosses at, usually zero.

import { centreOf } from "../../../drawingml/rect-bounds.ts";
import { paintAxisTitleText } from "../axes/axis-title.ts";
import { paintCategoryAxisLine } from "../axes/category-axis.ts";
import { paintCategoryLabels, paintSideLabels } from "../axes/category-labels.ts";
import { levelsHeight, paintCategoryLevels } from "../axes/category-levels.ts";
import { labelGap } from "../axes/label-gap.ts";
import { axisTextColor, paintValueAxis, valueLabelGap } from "../axes/value-axis.ts";
import {
  type AxisPlace,
  labelOverflow,
  type PlaceAcross,
  secondaryValueAxisPlace,
} from "./axis-places.ts";
import type { CartesianData } from "./cartesian-data.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import { EDGE_MARGIN } from "./layout-trial.ts";
import type { TitleInset } from "./plot-insets.ts";
import type { PlotSpace } from "./plot-space.ts";
import { secondaryCrossing } from "./secondary-bands.ts";
import { sideLabelGap, valueLabelBand } from "./sideways-layout.ts";

/**
 * Turns the places of the value axes from fractions into canvas positions and paints the primary
 * axis first. The secondary one, if there is one, has its line and labels together on one side of
 * the plot.
 */
export function paintValueAxes(
  { context, plot, scale }: PlotSpace,
  data: CartesianData,
  { insets, values, secondaryValues, valueAxisPlace }: CartesianLayout,
): void {
  const { roles } = data;
  // Under lying bars the value axis runs from left to right, so its place is a height: `at` 1 in a
  // plot at y 20 that is 300 high gives 320.
  const edgeAt = ({ at, outward }: PlaceAcross) =>
    roles.isHorizontal
      ? { at: plot.y + at * plot.h, outward: { dx: 0, dy: outward } }
      : { at: plot.x + at * plot.w, outward: { dx: outward, dy: 0 } };
  const paint = (labels: typeof values, { line, labels: beside }: AxisPlace, color?: string) => {
    const isBeside = !roles.isHorizontal;
    // Comparing with `values` by identity tells the secondary axis from the primary one, so both
    // must not be the same object.
    const gap = valueLabelGap(labels, isBeside && labels !== values, scale, !isBeside);
    const edges = { line: edgeAt(line), labels: edgeAt(beside) };
    paintValueAxis(context, labels, edges, plot, gap, scale, color);
  };
  paint(values, valueAxisPlace);
  if (!secondaryValues) return;
  const otherSide = secondaryValueAxisPlace(data, valueAxisPlace, insets.isMirrored);
  // The secondary axis borrows the font colour of the primary one, not its own.
  const color = values.axis.fontColor ?? axisTextColor;
  paint(secondaryValues, { line: otherSide, labels: otherSide }, color);
}

/** What stands around a plot reaches from here to there. */
interface Reach {
  /**
   * Both are canvas y positions, not distances, so a smaller `above` reaches further up.
   */
  readonly above: number;
  readonly below: number;
}

/** Returns how far the labels reach out of the plot. */
export function paintCategoryAxes(
  space: PlotSpace,
  data: CartesianData,
  layout: CartesianLayout,
): Reach {
  const { context, plot, scale } = space;
  const { categories, categoryLabels: labels, values, outerLevels } = layout;
  const { axis } = data.categories;
  const { line, labels: beside } = layout.categoryAxisPlace;
  const place = { plot, labelSkip: labels.skip };
  const bottom = plot.y + plot.h;
  const isBefore = beside.outward < 0;
  if (data.roles.isHorizontal) {
    const position = plot.x + line.at * plot.w;
    const outward = { dx: line.outward, dy: 0 };
    paintCategoryAxisLine(context, axis, categories, { ...place, position, outward }, scale);
    // Labels may stand away from the line, so their edge is worked out from their own place, then
    // moved outwards by the gap.
    const edge = plot.x + beside.at * plot.w + beside.outward * sideLabelGap(labels, scale);
    paintSideLabels(context, labels, plot, edge, scale, !isBefore);
    if (outerLevels.length > 0) {
      const strip = {
        // Levels are measured from the left edge of the plot, past the labels: with the plot at
        // 100, the edge at 94 and labels 30 deep, they start 36 away.
        placeOf: (fraction: number) => ({ x: plot.x, y: plot.y + fraction * plot.h }),
        outward: { dx: -1, dy: 0 },
        distance: plot.x - edge + labels.height,
      };
      paintCategoryLevels(context, axis, outerLevels, categories, labels, strip, scale);
    }
    // Here the value labels stand above or below the plot. Only the part that sticks out below
    // counts: labels at 0.5 in a plot 200 high have 100 of room inside, so a band of 20 adds
    // nothing.
    const { after } = labelOverflow(
      layout.valueAxisPlace.labels,
      valueLabelBand(values, scale),
      plot.h,
    );
    return { above: plot.y, below: bottom + after + EDGE_MARGIN * scale };
  }
  const position = plot.y + line.at * plot.h;
  const outward = { dx: 0, dy: line.outward };
  paintCategoryAxisLine(context, axis, categories, { ...place, position, outward }, scale);
  // Without labels nothing reaches out of the plot, and the outer levels are left out too.
  if (labels.shown.length === 0) return { above: plot.y, below: bottom };
  const gap = labelGap(axis, labels.fontPx, scale);
  const edge = plot.y + beside.at * plot.h + beside.outward * gap;
  paintCategoryLabels(context, labels, plot, edge, isBefore, scale);
  // Labels over a line inside the plot may not reach its top, so the plot itself is the least that
  // is reported. This way out also comes before the outer levels.
  if (isBefore) return { above: Math.min(plot.y, edge - labels.height), below: bottom };
  const end = edge + labels.height;
  if (outerLevels.length > 0) {
    const strip = {
      placeOf: (fraction: number) => ({ x: plot.x + fraction * plot.w, y: bottom }),
      outward: { dx: 0, dy: 1 },
      distance: end - bottom,
    };
    paintCategoryLevels(context, axis, outerLevels, categories, labels, strip, scale);
  }
  // When the axis crosses inside the plot its labels can end above the bottom, hence the maximum.
  return { above: plot.y, below: Math.max(bottom, end + levelsHeight(outerLevels, labels, scale)) };
}

/** Outside of the plot it stands beyond all that is there already. */
export function paintSecondaryCategoryAxis(
  space: PlotSpace,
  data: CartesianData,
  { secondaryCategories: layout, values, secondaryValues, insets }: CartesianLayout,
  { above, below }: Reach,
): void {
  const named = data.secondaryCategories;
  if (!named || !layout?.bands) return;
  const { context, chart, plot, scale } = space;
  const { axisSide, labelSide, gap } = layout.bands;
  // The crossing is measured on the secondary value axis if there is one, otherwise on the primary
  // one.
  const { values: across } = secondaryValues ?? values;
  const fraction = across.frac(secondaryCrossing(chart, across));
  const inside = plot.y + (1 - fraction) * plot.h;
  // The line and its labels pick their sides separately: the line may cross inside the plot while
  // the labels stand below it. `above` and `below` come from `paintCategoryAxes`, which therefore
  // has to run first.
  const position = { top: above, bottom: below, inside }[axisSide];
  const isAbove = labelSide === "top";
  const outward = { dx: 0, dy: isAbove ? -1 : 1 };
  const place = { plot, position, outward, labelSkip: layout.labels.skip };
  paintCategoryAxisLine(context, named.axis, layout.scale, place, scale);
  const start = { top: above, bottom: below, inside }[labelSide];
  const edge = start + outward.dy * gap;
  paintCategoryLabels(context, layout.labels, plot, edge, isAbove, scale);
  const title = insets.secondaryCategoryTitle;
  if (!title) return;
  // The title is placed by its middle: labels 20 high from an edge at 300, then 2 at scale 1, then
  // half a reach of 16, give 310 + 20 when the labels are below.
  const y = edge + outward.dy * (layout.labels.height + 2 * scale + title.reach / 2);
  paintAxisTitleText(space, title, plot.x + plot.w / 2, y);
}

/**
 * Titles are placed from the outer edges of the chart inwards, past the legend, and not from the
 * axes. They are centred on the plot, though, so the plot must have its final size.
 */
export function paintAxisTitles(
  space: PlotSpace,
  layout: Pick<CartesianLayout, "insets" | "secondaryValues" | "lyingBarTitles">,
): void {
  const { plot, rect, scale } = space;
  const { bottomTitle, sideTitle, secondarySideTitle, legendBands, isMirrored } = layout.insets;
  const { legLeftW, legRightW, legBottomH } = legendBands;
  const middle = centreOf(plot);
  const paint = ({ title }: TitleInset, x: number, y: number) => {
    if (title) paintAxisTitleText(space, title, x, y);
  };
  const paintBelow = (title: TitleInset) =>
    paint(title, middle.x, rect.y + rect.h - legBottomH - title.band / 2);
  const paintBeside = (title: TitleInset, isLeft: boolean) => {
    const inward = title.band / 2 + 2;
    const x = isLeft ? rect.x + legLeftW + inward : rect.x + rect.w - legRightW - inward;
    paint(title, x, middle.y);
  };
  paintBeside(sideTitle, !isMirrored);
  if (layout.lyingBarTitles) {
    const { above, below, labelsAbove } = layout.lyingBarTitles;
    // This one is measured from the plot upwards instead, beyond the labels that stand between
    // them.
    paint(above, middle.x, plot.y - labelsAbove - EDGE_MARGIN * scale - above.band / 2);
    paintBelow(below);
    // The side title is painted by now; with lying bar titles, the usual bottom title and the
    // secondary side title are skipped.
    return;
  }
  paintBelow(bottomTitle);
  // Takes the side opposite to the primary title, so mirroring swaps the two.
  if (layout.secondaryValues) paintBeside(secondarySideTitle, isMirrored);
}
