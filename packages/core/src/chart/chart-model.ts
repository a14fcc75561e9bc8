// One chart as the parsers deliver it. An absent member is one that the document does not set.
// Members ending in `Emu` are EMU, in `Hpt` hundredths of a point; percent axes count 1 as 100 %.
//
// Lists that run along the points may be shorter than the categories: what is missing is blank.

import type { Fill, Line } from "../drawingml/drawing-records.ts";
import type { CjkLanguage } from "../fonts/cjk-language.ts";
import type { PaintedWords } from "../painted-words.ts";
import type { AxisCommon, CategoryAxis, TextTurn, TitleModel, ValueAxis } from "./axis-model.ts";
import type {
  BoxStyle,
  ChartexStyle,
  ChartLine,
  ChartTextBox,
  ManualLayout,
  ShapeStyle,
  TextStyle,
} from "./look-model.ts";
import type { ChartSeries } from "./series-model.ts";

/**
 * The kind of a chart. Parts of the names: "stacked" puts the series on top of each other,
 * "Pct" shows shares of the whole, and "H" lays the bars on their side.
 */
export type ChartType =
  | "clusteredColumn"
  | "stackedBar"
  | "stackedBarPct"
  | "clusteredBarH"
  | "stackedBarH"
  | "stackedBarHPct"
  | "line"
  | "stackedLine"
  | "stackedLinePct"
  | "area"
  | "stackedArea"
  | "stackedAreaPct"
  | "pie"
  | "doughnut"
  | "ofPie"
  | "radar"
  | "scatter"
  | "bubble"
  | "stock"
  | "surface"
  | "histogram"
  | "pareto"
  | "waterfall"
  | "funnel"
  | "boxWhisker"
  | "sunburst"
  | "treemap"
  | "regionMap";

export interface ChartModel extends TitleModel {
  readonly chartType: ChartType;
  /**
   * The language in which numbers and dates are written. Readers of files leave it out:
   * whoever has the chart painted sets it.
   */
  readonly regionalFormat?: string;
  /** The titles, or lines of them, that the file leaves to the program that shows it. */
  readonly automaticTexts?: readonly string[];
  /** What the chart says of itself, set in the same way. */
  readonly words?: PaintedWords;
  /**
   * Each point has a colour of its own, if the chart has only one series. Absent counts as
   * true.
   */
  readonly varyColors?: boolean;
  readonly radarStyle?: "standard" | "marker" | "filled";
  /** A surface is painted as its grid alone. */
  readonly isWireframe?: boolean;
  readonly roundedCorners?: boolean;
  /**
   * The file itself holds no series, so the chart is painted empty, without a word about
   * missing data.
   */
  readonly authoredWithoutSeries?: boolean;
  /** Points whose cells are hidden in the sheet are left out. */
  readonly plotVisibleOnly?: boolean;
  /**
   * What stands where a point has no value: a gap in the line, a point at zero, or a line
   * that spans from one neighbour to the other.
   */
  readonly dispBlanksAs?: "gap" | "zero" | "span";
  /** Days are counted from 1904 instead of 1900. */
  readonly date1904?: boolean;
  /** A pie whose small slices are shown again in a second plot beside it. */
  readonly ofPie?: {
    /** The points that go to the second plot where `splitType` is "cust". */
    readonly customSplitIndices?: readonly number[];
    readonly splitType?: "auto" | "cust" | "percent" | "pos" | "val";
    /**
     * What `splitType` counts: the number of last points that go to the second plot, or the
     * value or the percentage below which a point goes there.
     */
    readonly splitPos?: number;
    /** The second plot's size in per cent of the first one's; 75 when absent. */
    readonly secondPieSize?: number;
    readonly ofPieType?: "pie" | "bar";
    readonly gapWidth?: number;
  };
  /** The font of the theme for titles, where the chart names none. */
  readonly themeMajorFontLatin?: string;
  /** The font of the theme for all other texts. */
  readonly themeMinorFontLatin?: string;
  /** The country in whose forms Chinese characters are written. */
  readonly cjkLanguage?: CjkLanguage | undefined;
  /** The width of a ring chart's hole, in per cent of the outer diameter. */
  readonly holeSize?: number;
  /** Where the first slice begins, in degrees clockwise from the top. */
  readonly firstSliceAngle?: number;
  /** The size of bubbles, in per cent of what they have by themselves. */
  readonly bubbleScale?: number;
  readonly showNegativeBubbles?: boolean;
  /** What grows with a bubble's value: its area, or its width. */
  readonly sizeRepresents?: "area" | "w";
  /** The texts along the category axis, as the file stores them. */
  readonly categories: readonly string[];
  /** The categories are numbers or dates, which a format code turns into text. */
  readonly categoriesNumeric?: boolean;
  /**
   * Categories in groups, such as months in years: the texts of each level, the innermost
   * first.
   */
  readonly categoryLevels?: readonly (readonly string[])[];
  /** Tells for each category whether its cell is hidden in the sheet. */
  readonly categorySourceHidden?: readonly boolean[];
  /** The points of a waterfall that stand on the axis, since they are totals and no steps. */
  readonly subtotalIndices?: readonly number[];
  readonly series: readonly ChartSeries[];
  /** What the file says once for several series at a time, such as how they are stacked. */
  readonly plotGroups?: readonly PlotGroup[];
  /** How far neighbouring bars cover each other, in per cent of their width. */
  readonly barOverlap?: number;
  /** The space between the bars of two categories, in per cent of a bar's width. */
  readonly barGapWidth?: number;
  /** Lines that lead from the bars of one category to those of the next. */
  readonly barGroupDecorations?: readonly {
    readonly barGroupIndex?: number;
    readonly seriesLines?: ChartLine;
  }[];
  /** Absent for a title that lies flat. */
  readonly titleRotation?: TextTurn;
  readonly showLegend?: boolean;
  /** "tr" is the corner at the top right. */
  readonly legendPos?: "r" | "l" | "t" | "b" | "tr";
  /** The legend lies on the plot, which makes no room for it. */
  readonly legendOverlay?: boolean;
  /** What the file says of single entries; `idx` is an entry's place in the legend. */
  readonly legendEntries?: readonly {
    readonly idx: number;
    readonly deleted?: boolean;
    readonly textOverride?: TextStyle;
  }[];
  readonly legendManualLayout?: ManualLayout;
  readonly legendTextStyle?: TextStyle;
  readonly legendStyle?: BoxStyle;

  /** A table of all values below the plot. */
  readonly dataTable?: Pick<
    AxisCommon,
    "fontSizeHpt" | "fontFace" | "fontBold" | "fontItalic" | "fontColor"
  > & {
    readonly showKeys?: boolean;
    readonly showHorzBorder?: boolean;
    readonly showVertBorder?: boolean;
    readonly showOutline?: boolean;
  };
  readonly chartFill?: Fill;
  readonly chartBorderLineFill?: Fill;
  readonly chartBorderColor?: string;
  readonly chartBorderWidthEmu?: number;
  readonly chartBorderDash?: string;
  readonly chartBorderCustomDash?: readonly number[];
  readonly chartBorderCap?: "rnd" | "sq" | "flat";
  readonly chartBorderJoin?: "round" | "bevel" | "miter";
  readonly chartBorderCompound?: Line["cmpd"];
  /** Shadows and glows around the whole chart. */
  readonly chartAreaStyle?: ShapeStyle;
  readonly plotAreaStyle?: BoxStyle;
  readonly plotAreaManualLayout?: ManualLayout & { readonly layoutTarget?: "inner" | "outer" };
  /**
   * Shadows and glows that the chart's style gives to its parts, where they have none of
   * their own.
   */
  readonly chartStyleRoles?: {
    readonly chartArea?: ShapeStyle;
    readonly title?: ShapeStyle;
    readonly axisTitle?: ShapeStyle;
    readonly dataPointLine?: ShapeStyle;
  };
  readonly chartTextBoxes?: readonly ChartTextBox[];
  /** The first pair of axes. Files without axes say nothing about them. */
  readonly valAxis?: ValueAxis;
  readonly catAxis?: CategoryAxis;
  readonly secondaryValAxis?: ValueAxis;
  readonly secondaryCatAxis?: CategoryAxis;

  /**
   * A three-dimensional chart is seen from here: the angles are degrees, the height is per
   * cent of the width, and the depth is per cent of what it has by itself.
   */
  readonly view3D?: {
    readonly rotX?: number;
    readonly rotY?: number;
    readonly perspective?: number;
    readonly rightAngleAxes?: boolean;
    readonly heightPercent?: number;
    readonly depthPercent?: number;
  };
  /** The data of a chart of boxes and whiskers. */
  readonly chartexBox?: {
    readonly categories: readonly string[];
    readonly series: readonly {
      readonly name?: string;
      readonly valuesByCategory: readonly (readonly number[])[];
      readonly color?: string;
      /** Both halves of the values hold the median when the quartiles are looked for. */
      readonly isMedianShared?: boolean;
      readonly hidesMean?: boolean;
      readonly hidesOutliers?: boolean;
      readonly showsMeanLine?: boolean;
      readonly showsInnerPoints?: boolean;
    }[];
  };
  readonly chartexWaterfall?: {
    /** The colours of steps up, steps down and totals. */
    readonly colors: readonly [string, string, string];
    readonly hidesConnectors?: boolean;
  };
  readonly chartexSunburst?: HierarchyData;
  readonly chartexTreemap?: HierarchyData & {
    readonly parentLabelLayout?: "overlapping" | "banner" | "none";
  };
  readonly chartexRegionMap?: {
    readonly rows: readonly { readonly region: string; readonly value: number | null }[];
  };
  /** How the values of a histogram are gathered into bins. */
  readonly chartexHistogramBinning?: {
    readonly binSize?: number;
    readonly binCount?: number;
    /** All values below this one share the first bin. */
    readonly underflow?: number;
    /** All values above this one share the last bin. */
    readonly overflow?: number;
    /** The side on which a bin holds its own edge. */
    readonly intervalClosed?: "r" | "l";
  };
  /** The series of columns whose shares the line of a pareto chart adds up. */
  readonly chartexParetoOwnerIndex?: number;
  /** The value axis stands on the right, away from the start of the categories. */
  readonly chartexPrimaryAxisRight?: boolean;
  /** The border that the chart's style gives to columns and slices. */
  readonly chartexDataPointStyle?: ChartexStyle;
  /** The line that the chart's style gives to series of lines. */
  readonly chartexDataPointLineStyle?: ChartexStyle;
}

/**
 * Series that the file keeps together, as a range of the chart's list. All groups together
 * hold every series, in order.
 */
export interface PlotGroup {
  readonly seriesStart: number;
  readonly seriesCount: number;
  readonly kind:
    | "bar"
    | "line"
    | "area"
    | "scatter"
    | "bubble"
    | "pie"
    | "radar"
    | "stock"
    | "surface";
  readonly grouping?: "clustered" | "stacked" | "percentStacked" | "standard";
  readonly valueAxis?: "primary" | "secondary";
  readonly categoryAxis?: "primary" | "secondary";
  /** A line at each category, from the highest to the lowest point of the group's lines. */
  readonly highLowLines?: ChartLine;
  /** A line at each category, from its highest point to the category axis. */
  readonly dropLines?: ChartLine;
  /** Bars that stand at each category between the group's first and its last line. */
  readonly upDownBars?: {
    readonly gapWidth?: number;
    readonly up?: BoxStyle;
    readonly down?: BoxStyle;
  };
}

/** What a treemap or a sunburst shows. */
interface HierarchyData {
  readonly rows: readonly HierarchyRow[];
  /** The colours of the branches at the root, in the order in which the rows name them. */
  readonly branchColors?: readonly string[];
}

/** One leaf of a treemap or a sunburst. */
export interface HierarchyRow {
  /** The labels from the root to the leaf. */
  readonly path: readonly string[];
  readonly value: number | null;
}
