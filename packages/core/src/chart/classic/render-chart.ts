// Paints one chart: its area, then whatever its kind asks for, then the text boxes
// over everything. Charts that cannot be shown say so in their place.

import type { Context2d } from "../../canvas/context-2d.ts";
import { colorToCss } from "../../drawingml/colours.ts";
import { compoundLines } from "../../drawingml/compound-lines.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";
import { fillBrush } from "../../drawingml/fill-brush.ts";
import { englishWords } from "../../painted-words.ts";
import type { ChartModel, ChartType } from "../chart-model.ts";
import { paintCartesianPlot } from "./cartesian/plot.ts";
import { paintChartNotice, paintOverBudgetNotice } from "./chart-notice.ts";
import type { ChartPainting } from "./chart-painting.ts";
import { chartPaintRoute, isCartesian } from "./chart-route.ts";
import { emuToUnits } from "./chart-units.ts";
import { chartElementCount, ELEMENT_BUDGET } from "./element-count.ts";
import { paintEmptyChart, paintTitleAlone } from "./empty-chart.ts";
import { paintSunburstChart } from "./hierarchical/sunburst.ts";
import { paintTreemapChart } from "./hierarchical/treemap.ts";
import { type ChartImageFillLookup, withFillLookup } from "./pictures/fill-lookup.ts";
import { paintDoughnutChart } from "./radial/doughnut.ts";
import { paintOfPieChart } from "./radial/of-pie.ts";
import { paintPieChart } from "./radial/pie.ts";
import { paintRadarChart } from "./radial/radar.ts";
import { fillArea } from "./styles/area-fill.ts";
import { dashPattern, lineCaps } from "./styles/line-style.ts";
import { paintWithEffects, styleEffects } from "./styles/shape-effects.ts";
import { paintChartTextBoxes } from "./texts/text-boxes.ts";
import { applyPlotVisibleOnly } from "./visible-only.ts";

/** A renderer of the embedding page; false when it leaves the chart to others. */
export interface CustomChartRenderer {
  /**
   * The call is made inside the chart's own save and restore. A true answer ends the search for a
   * painter, so a renderer that answers false should have drawn nothing, or the next painter draws
   * over it.
   */
  render(
    context: Context2d,
    chart: ChartModel,
    rect: Rect,
    scale: number,
    rotation: number,
  ): boolean;
}

type ClassicPainter = (painting: ChartPainting) => void;

/**
 * Looked up only for charts that isCartesian turns down. A chart type with no entry here ends in
 * the unsupported-chart notice, so a new kind needs its line in this table.
 */
const otherPainters: ReadonlyMap<ChartType, ClassicPainter> = new Map<ChartType, ClassicPainter>([
  ["scatter", paintCartesianPlot],
  ["bubble", paintCartesianPlot],
  ["stock", paintCartesianPlot],
  ["histogram", paintCartesianPlot],
  ["pareto", paintCartesianPlot],
  ["waterfall", paintCartesianPlot],
  ["funnel", paintCartesianPlot],
  ["boxWhisker", paintCartesianPlot],
  ["regionMap", paintCartesianPlot],
  ["sunburst", paintSunburstChart],
  ["treemap", paintTreemapChart],
  ["pie", paintPieChart],
  ["ofPie", paintOfPieChart],
  ["doughnut", paintDoughnutChart],
  ["radar", paintRadarChart],
]);

/** `scale` is canvas units to a point, `rotation` that of the host in degrees. */
export function renderChart(
  context: Context2d,
  chart: ChartModel,
  rect: Rect,
  scale: number,
  rotation = 0,
  threeD?: CustomChartRenderer,
  regionMap?: CustomChartRenderer,
  fillLookup?: ChartImageFillLookup,
  chartEx?: CustomChartRenderer,
  regionalFormat?: string,
): void {
  // Paired with the restore in the finally block, so the caller's context state comes back even
  // when a painter throws.
  context.save();
  try {
    withFillLookup(fillLookup, () => {
      // The format goes onto a shallow copy, which leaves the caller's chart as it was.
      const model = regionalFormat ? { ...chart, regionalFormat } : chart;
      // The count is taken before hidden data is dropped, so cells that would not be drawn use up
      // the budget too. This return leaves only the callback; the finally block still runs.
      if (chartElementCount(model) > ELEMENT_BUDGET) {
        paintRefusedChart({ context, chart: model, rect, scale, rotation });
        return;
      }
      const painting = { context, chart: applyPlotVisibleOnly(model), rect, scale, rotation };
      // The order matters: the first of these that paints the chart keeps the later ones from
      // being asked.
      paintChartModel(painting, [threeD, regionMap, chartEx]);
    });
  } finally {
    context.restore();
  }
}

/** Its frame and its title tell which chart it is. */
function paintRefusedChart(painting: ChartPainting): void {
  const { context, chart, rect } = painting;
  paintChartArea(painting);
  paintTitleAlone(painting);
  paintOverBudgetNotice(context, chart, rect);
}

type CustomRenderers = readonly (CustomChartRenderer | undefined)[];

function paintChartModel(painting: ChartPainting, renderers: CustomRenderers): void {
  const { context, chart, rect, scale } = painting;
  const { words = englishWords } = chart;
  // The effects wrap the area alone, not the plot or the texts that come after it.
  const effects = styleEffects(chart.chartAreaStyle, chart.chartStyleRoles?.chartArea);
  paintWithEffects(context, effects, scale, () => paintChartArea(painting));
  if (hasNoData(chart)) {
    paintEmptyChart(painting);
    // A chart that was written without any series stays empty on purpose and gets no notice.
    if (!chart.authoredWithoutSeries) paintChartNotice(context, rect, words.noData, 12);
  } else if (!paintByRoute(painting, renderers)) {
    paintChartNotice(context, rect, words.unsupportedChart, 11);
  }
  // Reached on every path above, so text boxes also lie over an empty chart or a notice.
  paintChartTextBoxes(context, chart, rect, scale);
}

function hasNoData(chart: ChartModel): boolean {
  // Files may name cells that nobody has looked up.
  const isBlank =
    isCartesian(chart) &&
    chart.categories.length === 0 &&
    chart.series.every(({ values }) => values.length === 0);
  // Charts with one of these four fields carry their data outside the series list, so an empty
  // list does not make them empty.
  return (
    (chart.series.length === 0 || isBlank) &&
    !chart.chartexBox &&
    !chart.chartexSunburst &&
    !chart.chartexTreemap &&
    !chart.chartexRegionMap
  );
}

function paintByRoute(painting: ChartPainting, renderers: CustomRenderers): boolean {
  const { context, chart, rect, scale, rotation } = painting;
  if (chartPaintRoute(chart) === "legacy") {
    // Stops at the first renderer that returns true. Absent renderers give undefined, which counts
    // as not painted, and when all decline the classic painters below take over.
    const isPainted = renderers.some((renderer) =>
      renderer?.render(context, chart, rect, scale, rotation),
    );
    if (isPainted) return true;
  }
  const painter = isCartesian(chart) ? paintCartesianPlot : otherPainters.get(chart.chartType);
  painter?.(painting);
  // Tells whether a painter was found, not whether it drew anything; false brings up the notice in
  // paintChartModel.
  return painter !== undefined;
}

function paintChartArea(painting: ChartPainting): void {
  const { context, chart, rect, scale, rotation } = painting;
  const { x, y, w, h } = rect;
  // Begins a fresh path each time, with the area grown on all sides, or shrunk where `grown` is
  // negative. The corner radius changes by the same amount, which keeps the border's stripes
  // parallel round the corners; it stops at 0 because roundRect throws on a negative radius.
  const traceArea = (grown = 0) => {
    const area = [x - grown, y - grown, w + 2 * grown, h + 2 * grown] as const;
    context.beginPath();
    if (chart.roundedCorners) context.roundRect(...area, Math.max(0, 10 * scale + grown));
    else context.rect(...area);
  };
  const { chartFill, chartBorderLineFill, chartBorderColor, chartBorderWidthEmu } = chart;
  if (chartFill) fillArea(painting, chartFill, rect, () => traceArea());

  // A line fill wins over the plain colour. With neither there is no brush, and the area stays
  // without a border.
  const brush = chartBorderLineFill
    ? fillBrush(chartBorderLineFill, context, { rect, rotation, patternScale: scale })
    : chartBorderColor && colorToCss(chartBorderColor);
  if (!brush) return;
  context.save();
  context.strokeStyle = brush;
  // A given width is at least 0.5 before scaling, so at scale 2 the thinnest is 1 canvas unit. A
  // missing or zero width gives 1 canvas unit whatever the scale.
  const width = chartBorderWidthEmu ? Math.max(0.5, emuToUnits(chartBorderWidthEmu, 1)) * scale : 1;
  const { chartBorderDash: dash, chartBorderCustomDash: customDash, chartBorderCap: cap } = chart;
  context.setLineDash(dashPattern({ dash, customDash, cap }, width));
  context.lineCap = lineCaps[cap ?? "flat"];
  context.lineJoin = chart.chartBorderJoin ?? "miter";
  for (const [start, share] of compoundLines[chart.chartBorderCompound ?? "sng"]) {
    context.lineWidth = share * width;
    // Moves each stripe to its place across the border, counted from the outer side. With a width
    // of 6, a stripe with start 0 and share 1/3 is 2 wide and its middle lies 2 outside the rect,
    // so its outer side is at 3, half the width. A single stripe over the full width stays centred
    // on the edge.
    traceArea((0.5 - start - share / 2) * width);
    context.stroke();
  }
  context.restore();
}
