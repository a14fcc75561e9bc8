// One series of a chart: its points, and what is drawn of them.

import type { Fill } from "../drawingml/drawing-records.ts";
import type { ShapeEffects } from "../drawingml/effect-records.ts";
import type { TextTurn } from "./axis-model.ts";
import type { BoxStyle, ChartexStyle, ChartLine, ManualLayout, RichRun } from "./look-model.ts";

/**
 * The shape of bars in three-dimensional charts. Names that end in "ToMax" taper to a point
 * at the end of the axis, so that a short bar is cut off below its point; the others end in
 * a point where the bar ends.
 */
export type BarShape = "box" | "cylinder" | "cone" | "coneToMax" | "pyramid" | "pyramidToMax";

/** What a series has, or a single point of its own. */
interface PointLook {
  readonly color?: string;
  readonly fill?: Fill;
  readonly lineColor?: string;
  readonly lineHidden?: boolean;
  readonly lineWidthEmu?: number;
  /** Shadows and glows of what stands for the values. */
  readonly effects?: ShapeEffects;
  readonly markerSymbol?: MarkerSymbol;
  readonly markerSize?: number;
  readonly markerFill?: Fill;
  readonly markerLine?: ChartLine;
  readonly chartexStyle?: ChartexStyle;
}

export interface ChartSeries extends PointLook {
  readonly name?: string;
  /** The value of each point; null where the point has none. */
  readonly values: readonly (number | null)[];
  /** What the series is drawn as; bars when absent. */
  readonly seriesType?: "line" | "area" | "scatter" | "bar";
  readonly useSecondaryAxis?: boolean;

  /** The series' own categories, or the x values of scatter and bubble charts. */
  readonly categories?: readonly string[];
  /** The categories are numbers or dates, which a format code turns into text. */
  readonly categoriesNumeric?: boolean;
  /** The levels of grouped categories around `categories`, from the inside out. */
  readonly categoryOuterLevels?: readonly (readonly string[])[];
  /** Tells for each point whether its cell is hidden in the sheet. */
  readonly sourceHidden?: readonly boolean[];
  readonly bubbleSizes?: readonly number[];

  /** Bars with the same number stand side by side or on top of each other. */
  readonly barGroupIndex?: number;
  /** Where the bars lead: "bar" to the side, "col" upwards. */
  readonly barGroupDirection?: "bar" | "col";
  readonly barGroupGrouping?: "clustered" | "stacked" | "percentStacked";
  readonly barGroupOverlap?: number;
  readonly barGroupGapWidth?: number;
  /** The shape of the series' bars in three-dimensional charts. */
  readonly barShape?: BarShape;

  /**
   * How a picture fills a bar: stretched to its length, as often as it fits, or once for
   * every `pictureStackUnit` of the value.
   */
  readonly pictureMode?: "stretch" | "stack" | "stackScale";
  readonly pictureStackUnit?: number;
  readonly invertIfNegative?: boolean;
  /** What bars below zero are filled with then, if not with white. */
  readonly invertedFill?: Fill;
  /**
   * A colour for each point. One more behind them is that of the slice which stands for
   * several points.
   */
  readonly dataPointColors?: readonly (string | null)[];
  /** What the file says of single points. It wins over what the series says. */
  readonly dataPointOverrides?: readonly PointOverride[];

  /** What the labels of all points show. */
  readonly seriesDataLabels?: DataLabels;
  /** What the file says of single labels. It wins over `seriesDataLabels`. */
  readonly dataLabelOverrides?: readonly DataLabelOverride[];

  readonly catFormatCode?: string;
  /** A format code for each category, where they differ; `catFormatCode` serves the rest. */
  readonly catFormatCodes?: readonly string[];
  /** A format that looks different in each language: 14 is the date, 22 the date with the time. */
  readonly catFormatBuiltinId?: number;
  readonly valFormatCode?: string;

  readonly smooth?: boolean;
  readonly showMarker?: boolean;

  readonly errBars?: readonly ErrorBars[];
  readonly trendLines?: readonly TrendLine[];

  /**
   * The values at which bars begin that don't stand on their axis. They are found while
   * painting; no file holds them.
   */
  readonly starts?: readonly number[];
  /**
   * The boxes that each stand for many values. They are found while painting; no file holds
   * them.
   */
  readonly spreads?: readonly (ValueSpread | undefined)[];
}

/** How the values behind one box with whiskers spread. */
export interface ValueSpread {
  /**
   * The lower whisker's end. `high` is the upper one's, and the box reaches from one
   * quartile to the other.
   */
  readonly low: number;
  readonly lowerQuartile: number;
  readonly median: number;
  readonly upperQuartile: number;
  readonly high: number;
  readonly mean: number | undefined;
  /** Values that get a marker of their own. */
  readonly points: readonly number[];
}

export interface ErrorBars {
  /** How far the bars reach above each point. `minus` tells the same for below. */
  readonly plus: readonly (number | null)[];
  readonly minus: readonly (number | null)[];
  /** Bars of a whole series stand around its mean, which is so far from each point. */
  readonly offsets?: readonly (number | null)[];
  readonly direction?: "x" | "y";
  readonly noEndCap?: boolean;
  readonly line?: ChartLine;
}

export interface TrendLine {
  readonly type: "linear" | "exp" | "log" | "movingAvg" | "poly" | "power";
  /** The highest power of x in a polynomial. */
  readonly order?: number;
  /** How many points a moving average takes together. */
  readonly period?: number;
  /**
   * How far the line goes on beyond the last point, in units of the category axis.
   * `backward` tells the same for before the first.
   */
  readonly forward?: number;
  readonly backward?: number;
  /** The value that the curve must have where x is 0. */
  readonly intercept?: number;
  readonly name?: string;
  readonly displayEquation?: boolean;
  readonly displayRSquared?: boolean;
  /** How the numbers of the equation are written. */
  readonly formatCode?: string;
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

/** What one point has that its series has not. It wins member by member. */
export interface PointOverride extends PointLook {
  /** The point's place in the series. */
  readonly idx: number;
  /** How far a slice is pulled out, in per cent of the radius. */
  readonly explosion?: number;
}

export interface DataLabels {
  readonly showVal?: boolean;
  readonly showCatName?: boolean;
  readonly showSerName?: boolean;
  readonly showPercent?: boolean;
  readonly showBubbleSize?: boolean;
  readonly showLegendKey?: boolean;
  readonly formatCode?: string;
  /** The format code for shares, where it differs from that for values. */
  readonly percentFormatCode?: string;
  readonly separator?: string;
  /** The author's own text, shown in place of everything else. */
  readonly text?: string;
  /** The same text in pieces that look different. */
  readonly richRuns?: readonly RichRun[];
  readonly position?: LabelPosition;
  readonly fontColor?: string;
  readonly fontSizeHpt?: number;
  readonly fontBold?: boolean;
  readonly fontFace?: string;
  /** How the text and its box are turned. */
  readonly rotation?: TextTurn;
  readonly manualLayout?: ManualLayout;
  readonly labelBox?: BoxStyle;
  /** Lines lead from labels that stand far away to their points. */
  readonly showLeaderLines?: boolean;
}

export interface DataLabelOverride extends DataLabels {
  /** The labelled point's place in the series. */
  readonly idx: number;
  readonly deleted?: boolean;
}

export type LabelPosition =
  "bestFit" | "outEnd" | "inEnd" | "inBase" | "ctr" | "l" | "r" | "t" | "b";
