// Three-dimensional bars, lines and areas. Their values, stacks and scales are those of the
// flat charts; what differs is where they are painted.

import type { Rect } from "../../drawingml/drawing-records.ts";
import { boundsOf } from "../../drawingml/rect-bounds.ts";
import { radians } from "../../radians.ts";
import type { ChartModel } from "../chart-model.ts";
import { visibleBarBodies } from "../classic/bars/visible-bodies.ts";
import { paintAxisTitles } from "../classic/cartesian/axes-painter.ts";
import { primaryCrossing } from "../classic/cartesian/axis-places.ts";
import { type CartesianData, cartesianData } from "../classic/cartesian/cartesian-data.ts";
import { shrinkPlot } from "../classic/cartesian/layout-trial.ts";
import { type PlotInsets, plotInsets } from "../classic/cartesian/plot-insets.ts";
import type { PlotSpace } from "../classic/cartesian/plot-space.ts";
import { seriesGroups } from "../classic/cartesian/series-roles.ts";
import type { PlottedSeries } from "../classic/cartesian/stacking.ts";
import { computeChartFrame } from "../classic/chart-frame.ts";
import type { ChartPainting } from "../classic/chart-painting.ts";
import { barLabelPlace, type LabelPlace, paintXyDataLabels } from "../classic/labels/xy-labels.ts";
import { measureDataTable, paintDataTable } from "../classic/legend/data-table.ts";
import { seriesNames } from "../classic/legend/legend-entries.ts";
import { paintLegend } from "../classic/legend/legend-painter.ts";
import { measureTitleBand, paintChartTitle } from "../classic/texts/chart-title.ts";
import { layoutPlotRoom, type PlotRoom, paintRoom, paintRoomLabels } from "./plot-room.ts";
import { paintRibbon, paintSolidArea, paintSolidBars } from "./solid-series.ts";

/** This share of a series' depth stays free before and behind it. */
const DEPTH_MARGIN = 0.3;
/** Roughly what labels and depth leave of the plot's width to its front. */
const FRONT_SHARE = 0.8;

/**
 * What paintInRoom hands to its callback once the walls are painted. The space works in fractions
 * of the box front with y downwards, so its points need room.view.project, with y turned round,
 * before they are on the canvas.
 */
export interface SolidFrame {
  readonly data: CartesianData;
  readonly room: PlotRoom;
  readonly space: PlotSpace;
}

/** False for charts that have nothing to stand on. */
export function paintSolidPlot(painting: ChartPainting): boolean {
  const { context, chart, rect, scale } = painting;
  const data = cartesianData(chart);
  if (!data || data.categories.source.texts.length === 0) return false;
  // With standard grouping each series gets a layer of its own and a name along the depth;
  // otherwise the series of one group share a layer.
  const isDeep = chart.plotGroups?.[0]?.grouping === "standard";
  // The series are passed in the order of data.series, so that names and layers match by index.
  const names = isDeep
    ? seriesNames({ ...chart, series: data.series.map(({ series }) => series) })
    : [];
  const insets = plotInsets(context, data, rect, scale);
  paintInRoom(painting, data, insets, names, (frame) => {
    const layers = isDeep ? data.series.map((one) => [one]) : seriesGroups(data.series);
    paintLayers(frame, layers, rect);
  });
  // Also true where paintInRoom found no space for the plot and stopped after the title.
  return true;
}

/** Title, legend, titles of axes and the walls with their labels, around what is painted. */
export function paintInRoom(
  painting: ChartPainting,
  data: CartesianData,
  insets: PlotInsets,
  depthNames: readonly string[],
  paintContent: (frame: SolidFrame) => void,
): void {
  const { context, rect, scale, rotation } = painting;
  const { chart } = data;
  const { legLeftW, legRightW, legTopH, legBottomH } = insets.legendBands;
  const titleBand = measureTitleBand(chart, rect, scale);
  const margin = 4 * scale;
  const { height = 0, leftWidth = 0 } = insets.dataTable ?? {};
  // On the left, the axis title and the first column of the data table share one band as wide as
  // the wider of them; at the bottom their heights add up.
  const frame = computeChartFrame(chart, rect.x, rect.y, rect.w, rect.h, scale, {
    titleBand,
    legendReserve: insets.legend,
    pad: {
      t: titleBand.bandH + legTopH + margin,
      r: legRightW + margin,
      b: legBottomH + insets.bottomTitle.band + height + margin,
      l: legLeftW + Math.max(insets.sideTitle.band, leftWidth) + margin,
    },
    honorPlotAreaManualLayout: true,
    manualOuterInsets: { t: 0, r: 0, b: height, l: leftWidth },
  });
  // The table's height depends on its columns, which are needed before the box exists. A plot 500
  // wide with 5 categories is taken to have columns of 80.
  const columnWidth = (FRONT_SHARE * frame.plotRect.pw) / chart.categories.length;
  const table = measureDataTable(context, chart, insets.dataTable, columnWidth, scale);
  // The frame already holds back the height first assumed for the table, so only the difference is
  // taken off: 40 reserved and 52 measured shrink the plot by 12.
  const plot = shrinkPlot({ data }, frame, table ? table.totalHeight - height : 0);
  paintChartTitle(context, chart, rect, { px0: rect.x, pw: rect.w }, titleBand);
  if (!(plot.w > 0 && plot.h > 0)) return;
  // The table's columns can stand in for category labels only under an upright chart whose front
  // is seen nearly straight on.
  const isNamedByTable = table && !data.roles.isHorizontal && isSeenFromFront(chart);
  const isBoxFixed =
    frame.plotAreaManualLayoutApplied &&
    chart.plotAreaManualLayout?.layoutTarget === "inner" &&
    (isNamedByTable || !table);
  const shown = isNamedByTable ? withoutNames(data) : data;
  const room = layoutPlotRoom(context, shown, plot, rect.h, scale, depthNames, isBoxFixed);
  const { categories, values } = room;
  // The plot is the unit square instead of a canvas rectangle, which lets the code of the flat
  // charts compute bars and points as fractions of the box.
  const space: PlotSpace = {
    ...painting,
    chart,
    categories,
    plot: { x: 0, y: 0, w: 1, h: 1 },
    values: values.values,
    base: primaryCrossing(chart, values.values, data.values.isPercent),
    labelBoxes: [],
    // Flat charts count y downwards: a value a quarter of the way up gets 0.75 here, and the
    // painters turn it back with 1 - y.
    pointAt: (x, value) => ({ x: categories.fractionOf(x), y: 1 - values.values.frac(value) }),
  };
  paintRoom(context, data, room, scale);
  paintContent({ data, room, space });
  paintRoomLabels(context, data, room, rect.x + rect.w - legRightW, scale);
  if (table) {
    // The table hangs from the projected lower front edge, so that its columns line up with the
    // categories above; otherwise it takes the width of the whole plot.
    const front = boundsOf([0, 1].map((x) => room.view.project(x, 0, 0)));
    const { x, y, w: width, h } = isNamedByTable ? front : plot;
    const place = { x, y: y + h, width, namesX: rect.x + legLeftW };
    paintDataTable(context, chart, table, place, scale);
  }
  paintLegend(context, chart, insets.legend, rect, plot, titleBand.bandH + 2, scale, rotation);
  // Titles are placed on the canvas itself, so the unit square is replaced by the real plot.
  paintAxisTitles(
    { ...space, plot },
    { insets, secondaryValues: undefined, lyingBarTitles: undefined },
  );
}

/**
 * The limit lies between 45 degrees, with a cosine of 0.707, and 46, with 0.695. With right-angled
 * axes the front is a rectangle at any turn.
 */
function isSeenFromFront({ view3D: { rightAngleAxes, rotY = 0 } = {} }: ChartModel): boolean {
  return rightAngleAxes || Math.cos(radians(rotY)) > 0.7;
}

/**
 * Returns a copy for the layout alone; the painters still get the unchanged data.
 */
function withoutNames({ categories, ...data }: CartesianData): CartesianData {
  const axis = { ...categories.axis, tickLabelPos: "none" } as const;
  return { ...data, categories: { ...categories, axis } };
}

function paintLayers(
  { room: { view }, space, data }: SolidFrame,
  layers: readonly (readonly PlottedSeries[])[],
  rect: Rect,
): void {
  // Data labels wait until the last layer is painted, or nearer layers would cover them.
  const labels: (() => void)[] = [];
  // Pairs each layer with its index before the order is reversed, so that the depth still follows
  // from the original position.
  const order = [...layers.entries()];
  // The first series stands in front.
  if (view.isFrontNearer) order.reverse();
  for (const [at, layer] of order) {
    // Two layers take 0.15 to 0.35 and 0.65 to 0.85, with the free margins between them.
    const depth = [
      (at + DEPTH_MARGIN) / layers.length,
      (at + 1 - DEPTH_MARGIN) / layers.length,
    ] as const;
    const { project } = view;
    // Labels belong on the face towards the viewer, which is the far end of the depth when the box
    // is seen from behind.
    const near = view.isFrontNearer ? depth[0] : depth[1];
    const bars = layer.filter(({ kind }) => kind === "bar");
    const bodies = visibleBarBodies(space, bars);
    paintSolidBars(space, view, bodies.flat(), depth);
    for (const series of layer) {
      if (series.kind === "area") paintSolidArea(space, view, series, depth);
      if (series.kind === "line") paintRibbon(space, view, series, depth);
      // For a line or an area indexOf gives -1, the lookup gives undefined and the map stays
      // empty, so placeOf goes on to the point of the series.
      const own = new Map(bodies[bars.indexOf(series)]?.map((body) => [body.index, body]));
      const placeOf = (index: number, position: LabelPlace["position"] | undefined) => {
        const body = own.get(index);
        if (body) {
          const { x, y, w, h } = body.box;
          // Two opposite corners of the bar's near face are projected. A body with y 0.25 and h
          // 0.75 runs from a height of 0.75 down to 0, giving a canvas box with its top at start.
          const start = project(x, 1 - y, near);
          const end = project(x + w, 1 - y - h, near);
          const box = { x: start.x, y: start.y, w: end.x - start.x, h: end.y - start.y };
          return barLabelPlace({ ...body, box }, position);
        }
        // A bar without a visible body gets no label.
        if (series.kind === "bar") return undefined;
        const { x, y } = space.pointAt(space.categories.xOf(index), series.ends[index]!);
        return { ...project(x, 1 - y, near), position: position ?? "t" };
      };
      const { displayUnits } = data.values.axis;
      // placeOf returns places on the canvas, so the unit square gives way to the chart's
      // rectangle here.
      labels.push(() => paintXyDataLabels({ ...space, plot: rect }, series, displayUnits, placeOf));
    }
  }
  for (const paintLabels of labels) paintLabels();
}
