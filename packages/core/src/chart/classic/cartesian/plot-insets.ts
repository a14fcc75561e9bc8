// What stands around the plot whatever its size: legend, titles of the axes, the data
// table. Measured once for all trials of the layout.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { AxisCommon } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import {
  type AxisTitle,
  type AxisTitleOrientation,
  axisTitleBand,
  measureAxisTitle,
} from "../axes/axis-title.ts";
import { isExtendedChart } from "../chart-route.ts";
import { type DataTableRoom, dataTableRoom } from "../legend/data-table.ts";
import {
  type LegendBands,
  type LegendLayout,
  legendBands,
  measureLegend,
} from "../legend/legend-layout.ts";
import { measureTitleBand } from "../texts/chart-title.ts";
import type { CartesianData } from "./cartesian-data.ts";

/** A title and the band that it takes. */
export interface TitleInset {
  readonly title: AxisTitle | undefined;
  readonly band: number;
}

export interface PlotInsets {
  readonly legend: LegendLayout | undefined;
  readonly legendBands: LegendBands;
  /** Above the plot where bars lie on their side and their value axis is there. */
  readonly bottomTitle: TitleInset;
  /** The title of the primary axis that stands beside the plot. */
  readonly sideTitle: TitleInset;
  /** Across from the bottom title where bars lie on their side. */
  readonly secondarySideTitle: TitleInset;
  readonly secondaryCategoryTitle: AxisTitle | undefined;
  readonly dataTable: DataTableRoom | undefined;
  /** The primary value axis is on the right, the secondary one on the left. */
  readonly isMirrored: boolean;
}

/** The lines over columns of the newer kinds have no entries. */
function legendModel(chart: ChartModel): ChartModel {
  if (!isExtendedChart(chart)) return chart;
  return {
    ...chart,
    series: chart.series.filter(({ seriesType = "bar" }) => seriesType === "bar"),
  };
}

export function plotInsets(
  context: Context2d,
  { chart, roles, values, categories, secondaryValues, secondaryCategories }: CartesianData,
  { x, y, w, h }: Rect,
  scale: number,
  legend = measureLegend(context, legendModel(chart), w, h, scale),
): PlotInsets {
  const bands = legendBands(legend, chart.legendOverlay);
  const { bandH } = measureTitleBand(chart, { w, h }, scale);
  const margin = 4 * scale;
  const room = {
    x: x + bands.legLeftW + margin,
    y: y + bandH + bands.legTopH,
    w: Math.max(1, w - bands.legLeftW - bands.legRightW - 2 * margin),
    h: Math.max(1, h - bandH - bands.legTopH - bands.legBottomH),
  };
  const isMirrored = !roles.isHorizontal && chart.chartexPrimaryAxisRight === true;
  const inset = (
    axis: AxisCommon | undefined,
    orientation: AxisTitleOrientation,
    free: Rect,
  ): TitleInset => {
    const title = axis && measureAxisTitle(context, chart, axis, orientation, free, scale);
    return { title, band: axisTitleBand(title, orientation === "horizontal" ? h : w) };
  };
  const [below, beside] = roles.isHorizontal
    ? [values.axis, categories.axis]
    : [categories.axis, values.axis];
  const secondaryCategoryAxis = secondaryCategories?.axis;
  const bottomTitle = inset(below, "horizontal", room);
  const besideRoom = { ...room, h: Math.max(1, room.h - bottomTitle.band) };
  const secondarySide = isMirrored ? "left" : "right";
  return {
    legend,
    legendBands: bands,
    bottomTitle,
    sideTitle: inset(beside, isMirrored ? "right" : "left", besideRoom),
    secondarySideTitle: roles.isHorizontal
      ? inset(secondaryValues?.axis, "horizontal", room)
      : inset(secondaryValues?.axis, secondarySide, besideRoom),
    secondaryCategoryTitle: secondaryCategoryAxis?.hidden
      ? undefined
      : inset(secondaryCategoryAxis, "horizontal", room).title,
    dataTable: dataTableRoom(context, chart, { w, h }, besideRoom.h, scale),
    isMirrored,
  };
}
