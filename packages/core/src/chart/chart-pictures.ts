// The pictures that charts are filled with, as the painters of pages and slides see
// them: they list the fills of a chart, decode each at the size at which it shows, and
// hand the chart renderer a lookup that finds them.

import type { Duotone, ImageFill, Rect } from "../drawingml/drawing-records.ts";
import type { PictureEffect } from "../drawingml/effect-records.ts";
import type { ChartModel } from "./chart-model.ts";
import type { ChartFillOccurrence, ChartImageFillLookup } from "./classic/pictures/fill-lookup.ts";
import type { CustomChartRenderer } from "./classic/render-chart.ts";

export interface ChartFillUsage {
  readonly fill: ImageFill;
  /** Decoded as large as the picture is, not as it shows. */
  readonly preserveNaturalSize: boolean;
  readonly hasSourceCrop: boolean;
}

export interface ChartPictureSize {
  readonly widthPt: number;
  readonly heightPt: number;
  readonly targetWidthPx?: number;
  readonly targetHeightPx?: number;
}

/** How the slide element that holds a chart lies on its slide. */
export interface ChartHost {
  readonly rotation: number;
  readonly flipH: boolean;
  readonly flipV: boolean;
}

/** Null for pictures that could not be made ready. */
export type ChartPictureStore = ReadonlyMap<string, ReturnType<ChartImageFillLookup> | null>;

export interface ChartPictureFunctions {
  collectChartImageFillUsages(chart: ChartModel): readonly ChartFillUsage[];
  collectChartImageFillUsagesForCharts(
    charts: readonly ChartModel[],
    isWanted: (usage: ChartFillUsage, chartIndex: number) => boolean,
  ): readonly ChartFillUsage[];
  /** Undefined when the usage cannot be sized in a chart of that size. */
  chartImageFillUsageSize(
    usage: ChartFillUsage,
    chart: Required<ChartPictureSize>,
  ): ChartPictureSize | undefined;
  /** True for fills that are made ready for each size at which they show. */
  chartImageFillNeedsRenderedSize(fill: ImageFill): boolean;
  /** Paints nothing that is seen. The lookup comes last but one, unlike with `renderChart`. */
  collectChartFillRenderedSizes(
    chart: ChartModel,
    rect: Rect,
    scale: number,
    rotation?: number,
    threeD?: CustomChartRenderer,
    regionMap?: CustomChartRenderer,
    chartEx?: CustomChartRenderer,
    fillLookup?: ChartImageFillLookup,
    regionalFormat?: string,
  ): readonly { readonly fill: ImageFill; readonly occurrence: ChartFillOccurrence }[];
  assertChartFillRenderedSizeCount(count: number): void;
  /** How to recolour or filter the decoded picture. */
  chartImageFillPixelTransform(
    fill: ImageFill,
    host?: ChartHost,
    occurrence?: ChartFillOccurrence,
  ): Duotone | ChartPictureRecipe | undefined;
  chartImageFillKey(fill: ImageFill): string;
  chartImageFillHostKey(fill: ImageFill, host?: ChartHost): string;
  /** The key in the store. */
  chartFillRenderedSizeKey(
    fill: ImageFill,
    host?: ChartHost,
    occurrence?: ChartFillOccurrence,
  ): string;
  /** A strict lookup fails for a size that was not made ready. */
  chartImageFillStoreLookup(
    store: ChartPictureStore,
    host?: ChartHost,
    isStrict?: boolean,
  ): ChartImageFillLookup;
}

export interface ChartPictureRecipe {
  readonly effects: readonly PictureEffect[];
  readonly duotone?: Duotone;
  readonly emuPerPixelX: number;
  readonly emuPerPixelY: number;
  readonly hostRotation?: number;
  readonly hostFlipH?: boolean;
  readonly hostFlipV?: boolean;
}
