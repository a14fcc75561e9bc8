// One series of a chart: its points, and what is drawn of them.

import type { Fill } from "../drawingml/drawing-records.ts";
import type { BoxStyle, ChartexStyle, ChartLine, ManualLayout, RichRun } from "./look-model.ts";

/** What ends in a point does so where its bar ends, or else at the end of the axis. */
export type BarShape = "box" | "cylinder" | "cone" | "coneToMax" | "pyramid" | "pyramidToMax";

export interface ChartSeries {
  readonly name?: string;
  readonly values: readonly (number | null)[];
  /** Anything but the first three is a bar. */
  readonly seriesType?: "line" | "area" | "scatter" | "bar";
  readonly useSecondaryAxis?: boolean;

  /** The x values of scatter and bubble series. */
  readonly categories?: readonly string[];
  readonly categoriesNumeric?: boolean;
  readonly categoryOuterLevels?: readonly (readonly string[])[];
  readonly sourceHidden?: readonly boolean[];
  readonly bubbleSizes?: readonly number[];

  readonly barGroupIndex?: number;
  readonly barGroupDirection?: "bar" | "col";
  readonly barGroupGrouping?: "clustered" | "stacked" | "percentStacked";
  readonly barGroupOverlap?: number;
  readonly barGroupGapWidth?: number;
  /** Of bars in three-dimensional charts. */
  readonly barShape?: BarShape;

  readonly color?: string;
  readonly fill?: Fill;
  readonly pictureMode?: "stretch" | "stack" | "stackScale";
  readonly pictureStackUnit?: number;
  readonly invertIfNegative?: boolean;
  readonly dataPointColors?: readonly (string | null)[];
  readonly dataPointOverrides?: readonly PointOverride[];

  readonly seriesDataLabels?: DataLabels;
  readonly dataLabelOverrides?: readonly DataLabelOverride[];

  readonly catFormatCode?: string;
  readonly catFormatCodes?: readonly string[];
  /** 14 is the built-in date, 22 the built-in date and time. */
  readonly catFormatBuiltinId?: number;
  readonly valFormatCode?: string;

  readonly smooth?: boolean;
  readonly showMarker?: boolean;
  readonly markerSymbol?: MarkerSymbol;
  readonly markerSize?: number;
  readonly markerFill?: Fill;
  readonly markerLine?: ChartLine;
  readonly lineColor?: string;
  readonly lineHidden?: boolean;
  readonly lineWidthEmu?: number;

  readonly errBars?: readonly ErrorBars[];
  readonly trendLines?: readonly TrendLine[];

  readonly chartexStyle?: ChartexStyle;

  /** Found while painting: where bars begin that don't stand on their axis. */
  readonly starts?: readonly number[];
  /** Found while painting: the boxes that stand for many values each. */
  readonly spreads?: readonly (ValueSpread | undefined)[];
}

export interface ValueSpread {
  /** The ends of the whiskers, and of the box and its line between them. */
  readonly low: number;
  readonly lowerQuartile: number;
  readonly median: number;
  readonly upperQuartile: number;
  readonly high: number;
  readonly mean: number | undefined;
  /** Values that have a marker of their own. */
  readonly points: readonly number[];
}

export interface ErrorBars {
  readonly plus: readonly (number | null)[];
  readonly minus: readonly (number | null)[];
  readonly direction?: "x" | "y";
  readonly noEndCap?: boolean;
  readonly line?: ChartLine;
}

export interface TrendLine {
  readonly type: "linear" | "exp" | "log" | "movingAvg" | "poly" | "power";
  readonly order?: number;
  readonly period?: number;
  readonly forward?: number;
  readonly backward?: number;
  readonly intercept?: number;
  readonly name?: string;
  readonly displayEquation?: boolean;
  readonly displayRSquared?: boolean;
  readonly line?: ChartLine;
}

export type MarkerSymbol =
  | "none"
  | "auto"
  | "circle"
  | "dash"
  | "diamond"
  | "dot"
  | "picture"
  | "plus"
  | "square"
  | "star"
  | "triangle"
  | "x";

/** Wins over the series member by member. */
export interface PointOverride {
  readonly idx: number;
  readonly color?: string;
  readonly fill?: Fill;
  readonly lineColor?: string;
  readonly lineHidden?: boolean;
  readonly lineWidthEmu?: number;
  readonly markerSymbol?: MarkerSymbol;
  readonly markerSize?: number;
  readonly markerFill?: Fill;
  readonly markerLine?: ChartLine;
  /** Per cent of the radius by which a slice is pulled out. */
  readonly explosion?: number;
  readonly chartexStyle?: ChartexStyle;
}

export interface DataLabels {
  readonly showVal?: boolean;
  readonly showCatName?: boolean;
  readonly showSerName?: boolean;
  readonly showPercent?: boolean;
  readonly showBubbleSize?: boolean;
  readonly showLegendKey?: boolean;
  readonly formatCode?: string;
  readonly percentFormatCode?: string;
  readonly separator?: string;
  /** Stands for the whole label. */
  readonly text?: string;
  readonly richRuns?: readonly RichRun[];
  readonly position?: LabelPosition;
  readonly fontColor?: string;
  readonly fontSizeHpt?: number;
  readonly fontBold?: boolean;
  readonly fontFace?: string;
  readonly manualLayout?: ManualLayout;
  readonly labelBox?: BoxStyle;
  readonly showLeaderLines?: boolean;
}

export interface DataLabelOverride extends DataLabels {
  readonly idx: number;
  readonly deleted?: boolean;
}

export type LabelPosition =
  "bestFit" | "outEnd" | "inEnd" | "inBase" | "ctr" | "l" | "r" | "t" | "b";
