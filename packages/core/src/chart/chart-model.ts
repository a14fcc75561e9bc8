// One chart as the parsers deliver it, flat: the prefixes `catAxis`, `valAxis` and
// `title` name what a member belongs to. An absent member is one that the document
// does not set. Members ending in `Emu` are EMU, in `Hpt` hundredths of a point;
// percent axes count 1 as 100 %.
//
// Lists that run along the points may be shorter than the categories: what is missing is blank.

import type { Fill, Line } from "../drawingml/drawing-records.ts";
import type { CjkLanguage } from "../fonts/cjk-language.ts";
import type {
  CatAxisFields,
  SecondaryCatAxis,
  SecondaryValAxis,
  ValAxisFields,
} from "./axis-model.ts";
import type {
  BoxStyle,
  ChartexStyle,
  ChartLine,
  ChartTextBox,
  ManualLayout,
  RichRun,
  ShapeStyle,
  TextStyle,
} from "./look-model.ts";
import type { ChartSeries } from "./series-model.ts";

/** Those that begin with "stacked" are stacked; "H" lies on its side, "Pct" shows shares. */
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

export interface ChartModel extends ValAxisFields, CatAxisFields {
  readonly chartType: ChartType;
  /** The language of numbers and dates; set by whoever has the chart painted. */
  readonly regionalFormat?: string;
  /** Absent counts as true. */
  readonly varyColors?: boolean;
  readonly radarStyle?: "standard" | "marker" | "filled";
  /** Of surfaces: only their grid is painted. */
  readonly isWireframe?: boolean;
  readonly roundedCorners?: boolean;
  readonly authoredWithoutSeries?: boolean;
  readonly plotVisibleOnly?: boolean;
  readonly dispBlanksAs?: "gap" | "zero" | "span";
  readonly date1904?: boolean;
  readonly ofPie?: {
    readonly customSplitIndices?: readonly number[];
    readonly splitType?: "auto" | "cust" | "percent" | "pos" | "val";
    readonly splitPos?: number;
    /** Per cent of the first, 75 when absent. */
    readonly secondPieSize?: number;
    readonly ofPieType?: "pie" | "bar";
    readonly gapWidth?: number;
  };
  readonly themeMajorFontLatin?: string;
  readonly themeMinorFontLatin?: string;
  /** The country in whose forms Chinese characters are written. */
  readonly cjkLanguage?: CjkLanguage | undefined;
  /** Per cent of the outer diameter. */
  readonly holeSize?: number;
  /** Degrees, clockwise from the top. */
  readonly firstSliceAngle?: number;
  readonly bubbleScale?: number;
  readonly showNegativeBubbles?: boolean;
  readonly sizeRepresents?: "area" | "w";
  readonly categories: readonly string[];
  readonly categoriesNumeric?: boolean;
  /** Innermost first. */
  readonly categoryLevels?: readonly (readonly string[])[];
  readonly categorySourceHidden?: readonly boolean[];
  readonly subtotalIndices?: readonly number[];
  readonly series: readonly ChartSeries[];
  readonly plotGroups?: readonly PlotGroup[];
  readonly barOverlap?: number;
  readonly barGapWidth?: number;
  readonly barGroupDecorations?: readonly {
    readonly barGroupIndex?: number;
    readonly seriesLines?: ChartLine;
  }[];
  /** May hold line breaks. */
  readonly title?: string;
  /** Painted in place of the plain title. */
  readonly titleRichRuns?: readonly RichRun[];
  readonly titleStyle?: BoxStyle;
  readonly titleFontSizeHpt?: number;
  readonly titleFontFace?: string;
  /** Absent counts as true. */
  readonly titleFontBold?: boolean;
  readonly titleFontItalic?: boolean;
  readonly titleFontColor?: string;
  readonly titleManualLayout?: ManualLayout;
  readonly showLegend?: boolean;
  readonly legendPos?: "r" | "l" | "t" | "b";
  readonly legendOverlay?: boolean;
  readonly legendEntries?: readonly {
    readonly idx: number;
    readonly deleted?: boolean;
    readonly textOverride?: TextStyle;
  }[];
  readonly legendManualLayout?: ManualLayout;
  readonly legendTextStyle?: TextStyle;
  readonly legendStyle?: BoxStyle;

  readonly dataTable?: {
    readonly fontSizeHpt?: number;
    readonly fontFace?: string;
    readonly fontBold?: boolean;
    readonly fontItalic?: boolean;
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
  readonly chartAreaStyle?: ShapeStyle;
  readonly plotAreaStyle?: BoxStyle;
  readonly plotAreaManualLayout?: ManualLayout & { readonly layoutTarget?: "inner" | "outer" };
  readonly chartStyleRoles?: {
    readonly chartArea?: ShapeStyle;
    readonly title?: ShapeStyle;
    readonly axisTitle?: ShapeStyle;
    readonly dataPointLine?: ShapeStyle;
  };
  readonly chartTextBoxes?: readonly ChartTextBox[];
  readonly secondaryValAxis?: SecondaryValAxis;
  readonly secondaryCatAxis?: SecondaryCatAxis;

  readonly view3D?: {
    readonly rotX?: number;
    readonly rotY?: number;
    readonly perspective?: number;
    readonly rightAngleAxes?: boolean;
    readonly heightPercent?: number;
    readonly depthPercent?: number;
  };
  readonly chartexBox?: {
    readonly categories: readonly string[];
    readonly series: readonly {
      readonly name?: string;
      readonly valuesByCategory: readonly (readonly number[])[];
      readonly color?: string;
      /** Whether the median counts to both halves of which the quartiles are medians. */
      readonly isMedianShared?: boolean;
      readonly hidesMean?: boolean;
      readonly hidesOutliers?: boolean;
      readonly showsMeanLine?: boolean;
      readonly showsInnerPoints?: boolean;
    }[];
  };
  readonly chartexWaterfall?: {
    /** Of steps up, steps down and totals. */
    readonly colors: readonly [string, string, string];
    readonly hidesConnectors?: boolean;
  };
  readonly chartexSunburst?: { readonly rows: readonly HierarchyRow[] };
  readonly chartexTreemap?: {
    readonly rows: readonly HierarchyRow[];
    readonly parentLabelLayout?: "overlapping" | "banner" | "none";
  };
  readonly chartexRegionMap?: {
    readonly rows: readonly { readonly region: string; readonly value: number | null }[];
  };
  readonly chartexHistogramBinning?: {
    readonly binSize?: number;
    readonly binCount?: number;
    readonly underflow?: number;
    readonly overflow?: number;
    readonly intervalClosed?: "r" | "l";
  };
  readonly chartexParetoOwnerIndex?: number;
  readonly chartexPrimaryAxisRight?: boolean;
  readonly chartexDataPointStyle?: ChartexStyle;
  readonly chartexDataPointLineStyle?: ChartexStyle;
}

/** A range of the series. Together the groups hold every series, in order. */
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
  /** Of groups of lines: from the highest to the lowest point of each category. */
  readonly highLowLines?: ChartLine;
  /** From the highest point of each category to its axis. */
  readonly dropLines?: ChartLine;
  /** Between the points of the first and the last line. */
  readonly upDownBars?: {
    readonly gapWidth?: number;
    readonly up?: BoxStyle;
    readonly down?: BoxStyle;
  };
}

export interface HierarchyRow {
  /** Labels from the root to the leaf. */
  readonly path: readonly string[];
  readonly value: number | null;
}
