// The data labels of everything that stands on axes: bars, lines, areas and points.

import { parseColor } from "../../../drawingml/colours.ts";
import { centreOf } from "../../../drawingml/rect-bounds.ts";
import type { LabelPosition } from "../../series-model.ts";
import type { BarBody } from "../bars/visible-bodies.ts";
import type { PlotSpace } from "../cartesian/plot-space.ts";
import { isBlank } from "../cartesian/point-runs.ts";
import type { PlottedSeries } from "../cartesian/stacking.ts";
import { categoryText } from "../category-text.ts";
import { clamp } from "../chart-units.ts";
import { seriesSwatch } from "../legend/swatch.ts";
import { labelOverride } from "../point-overrides.ts";
import { figuresOf } from "../statistics/value-spread.ts";
import { pointFill } from "../styles/series-colors.ts";
import { measureLabel, paintLabel } from "./label-block.ts";
import { type LabelAnchor, paintLeaderLine, placeLabel } from "./label-painter.ts";
import { findLabelRoom } from "./label-room.ts";
import { resolvePointLabel } from "./point-label.ts";

/**
 * The point that a label is placed from and the side it goes to. A background does more than set
 * the text colour: it also keeps the label from being moved to free room.
 */
export interface LabelPlace extends Pick<LabelAnchor, "x" | "y" | "position" | "markerRadius"> {
  /** What the label lies on, if it hides the plot. */
  readonly background?: string | undefined;
}

/**
 * Hex digits alone, as the number sign is added where the text colour is built.
 */
const darkText = "404040";
const lightText = "FFFFFF";

/**
 * `placeOf` answers for the position that the label asks for, or for none. A box has several
 * values, each with a label of its own.
 */
export function paintXyDataLabels(
  space: PlotSpace,
  plotted: PlottedSeries,
  displayUnits: number | undefined,
  placeOf: (
    index: number,
    position: LabelPosition | undefined,
    value: number | undefined,
  ) => LabelPlace | undefined,
): void {
  const { context, chart, plot, rect, scale, labelBoxes } = space;
  const { series, shares, color } = plotted;
  // Without either of these every point would resolve to no label, as nothing is visible by
  // default.
  if (!series.seriesDataLabels && !series.dataLabelOverrides) return;
  // A plot 250 high at scale 1 gives 10, one 300 high would give 12 and is held at 11.
  const fontSize = clamp(plot.h / 25, 9 * scale, 11 * scale);
  // As high as the plot but as wide as the whole chart.
  const besidePlot = { x: rect.x, y: plot.y, w: rect.w, h: plot.h };
  const key = seriesSwatch(chart, series, color);
  // One entry for each label, so an index comes back several times where a point has a spread.
  // Blank points and those hidden in the source are dropped first.
  const labelled = [...plotted.ends.keys()]
    .filter((index) => !isBlank(plotted, index) && !series.sourceHidden?.[index])
    .flatMap((index) => {
      const spread = series.spreads?.[index];
      const values = spread ? figuresOf(spread) : [series.values[index] ?? undefined];
      return values.map((value) => ({ index, value }));
    });
  for (const { index, value } of labelled) {
    const category = categoryText(chart, series, index);
    const share = shares?.[index];
    const label = resolvePointLabel(
      chart,
      series,
      index,
      category,
      value,
      { visible: false },
      share,
      displayUnits,
    );
    // The label is resolved first because its position decides the place. The value tells apart
    // the several labels of one index.
    const place = label && placeOf(index, label.position, value);
    if (!label || !place) continue;
    const textColor = `#${place.background ? readableOn(place.background) : darkText}`;
    const block = measureLabel(space, label, { fontSize, color: textColor, key }, rect.w / 3);
    // Only what stands beside its point may reach over the names of an axis.
    const isBeside = plotted.isHorizontal || place.position === "l" || place.position === "r";
    const bounds = isBeside ? besidePlot : plot;
    const wanted = placeLabel(block, { ...place, bounds, chart: rect });
    // These labels stay where they were wanted: moved ones, those on a fill, whose text colour
    // suits only that fill, and those of a series with spreads. The others may give way to the
    // boxes in labelBoxes.
    const hasOwnPlace =
      label.manualLayout !== undefined ||
      place.background !== undefined ||
      series.spreads !== undefined;
    const box = hasOwnPlace ? wanted : findLabelRoom(wanted, labelBoxes, rect);
    // A label that merely gave way to others gets no line, even if the series shows leader lines.
    // The line is painted before the label, which then lies over its end.
    if (label.showLeaderLines && labelOverride(series.dataLabelOverrides, index)?.manualLayout) {
      paintLeaderLine(context, place, box, scale);
    }
    paintLabel(space, block, box);
  }
}

function readableOn(color: string): string {
  const { r, g, b } = parseColor(color);
  // Weighted brightness, from 0 to 255. Pure red comes to about 76 and takes light text, yellow to
  // about 226 and takes dark text.
  return 0.299 * r + 0.587 * g + 0.114 * b < 150 ? lightText : darkText;
}

/** The label stands beyond the end of its bar, or inside it: at its end, its foot or its middle. */
export function barLabelPlace(
  { bar, look, index, box, isBackward }: BarBody,
  wanted: LabelPosition | undefined,
): LabelPlace {
  // Bars that are not clustered get their label in the middle unless another position is asked
  // for.
  const position = wanted ?? (bar.grouping === "clustered" ? "outEnd" : "ctr");
  const [forward, backward] = bar.isHorizontal ? (["r", "l"] as const) : (["t", "b"] as const);
  // A backward bar swaps the two sides, so that "out" is the bottom of an upright bar and the left
  // of a horizontal one.
  const [out, back] = isBackward ? [backward, forward] : [forward, backward];
  const middle = centreOf(box);
  // The middle of one side of the box. With x 10, y 20, w 30 and h 100, the top gives (25, 20) and
  // the bottom (25, 120).
  const edge = (side: LabelPosition) => ({
    x: side === "r" ? box.x + box.w : side === "l" ? box.x : middle.x,
    y: side === "t" ? box.y : side === "b" ? box.y + box.h : middle.y,
  });
  const fill = pointFill(look, index, bar.color);
  // Other kinds of fill have no single colour to read against, so their labels keep the dark text.
  const background = fill.fillType === "solid" ? fill.color : undefined;
  if (position === "outEnd") return { ...edge(out), position: out };
  // Starts from the same edge as "outEnd" but goes the opposite way, into the bar: for an upright
  // bar, down from its top.
  if (position === "inEnd") return { ...edge(out), position: back, background };
  if (position === "inBase") return { ...edge(back), position: out, background };
  // Positions that are not handled above, such as "l" or "t", end up in the middle too.
  return { ...middle, position: "ctr", background };
}
