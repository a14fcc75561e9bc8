// One chart as the parsers deliver it, flat: the prefixes `catAxis`, `valAxis` and
// `title` name what a member belongs to. An absent member is one that the document
// does not set. Members ending in `Emu` are EMU, in `Hpt` hundredths of a point;
// percent axes count 1 as 100 %.
//
// Beside a format code `<prefix>Code` may stand `__<prefix>Locales`, a language for
// each of its sections, and `<prefix>Divisors`; copies must keep them. Lists that run
// along the points may be shorter than the categories: what is missing is blank.

import type { Fill, Line } from "../drawingml/drawing-records.ts";
import type { ShapeEffects } from "../drawingml/effect-records.ts";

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
  /** How the room for category labels is found; parsers leave it out. */
  readonly cartesianAutoLayoutProfile?: string;
  /** Absent counts as true. */
  readonly varyColors?: boolean;
  readonly scatterStyle?: "line" | "lineMarker" | "marker" | "smooth" | "smoothMarker" | "none";
  readonly radarStyle?: "standard" | "marker" | "filled";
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
  readonly showDataLabels?: boolean;
  readonly dataLabelPosition?: LabelPosition;
  readonly dataLabelFontSizeHpt?: number;
  readonly dataLabelFontColor?: string;
  readonly dataLabelFontBold?: boolean;
  readonly dataLabelFontFace?: string;
  readonly dataLabelFormatCode?: string;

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
  readonly chartFillHidden?: boolean;
  readonly chartBg?: string;
  readonly chartBorderLineFill?: Fill;
  readonly chartBorderColor?: string;
  readonly chartBorderHidden?: boolean;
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
    readonly edgeFormatCode?: string;
  };
  readonly chartexParetoSortDescending?: boolean;
  readonly chartexParetoOwnerIndex?: number;
  readonly chartexParetoFlatEndpoint?: boolean;
  readonly chartexShowUnpairedPercentageAxis?: boolean;
  readonly chartexSuppressGeometry?: boolean;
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
  readonly labelColor?: string;
  readonly fill?: Fill;
  readonly pictureMode?: "stretch" | "stack" | "stackScale";
  readonly pictureStackUnit?: number;
  readonly invertIfNegative?: boolean;
  readonly dataPointColors?: readonly (string | null)[];
  readonly dataLabelColors?: readonly (string | null)[];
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
  readonly markerLineWidthEmu?: number;
  readonly lineColor?: string;
  readonly lineHidden?: boolean;
  readonly lineWidthEmu?: number;

  readonly errBars?: readonly ErrorBars[];
  readonly trendLines?: readonly TrendLine[];

  readonly chartexStyle?: ChartexStyle;
  readonly chartexFormatIdx?: number;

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
  readonly markerLineWidthEmu?: number;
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
  readonly __formatLocales?: readonly string[];
  readonly percentFormatCode?: string;
  readonly __percentFormatLocales?: readonly string[];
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

export interface ValAxisFields {
  readonly valMin?: number;
  readonly valMax?: number;
  readonly valAxisMajorUnit?: number;
  readonly valAxisMinorUnit?: number;
  readonly valAxisLogBase?: number;
  readonly valAxisReversed?: boolean;
  /** Where on this axis the category axis stands. */
  readonly valAxisCrosses?: "autoZero" | "min" | "max";
  readonly valAxisCrossesAt?: number;
  readonly valAxisCrossBetween?: "between" | "midCat";
  readonly valAxisMajorTickMark?: TickMark;
  readonly valAxisMinorTickMark?: TickMark;
  readonly valAxisMajorGridlines?: boolean;
  readonly valAxisMajorGridlineStyle?: ChartLine;
  readonly valAxisMinorGridlines?: boolean;
  readonly valAxisMinorGridlineStyle?: ChartLine;
  readonly valAxisHidden?: boolean;
  readonly valAxisLineHidden?: boolean;
  readonly valAxisLineColor?: string;
  readonly valAxisLineWidthEmu?: number;
  readonly valAxisTickLabelPos?: TickLabelPos;
  readonly valAxisFontSizeHpt?: number;
  readonly valAxisFontFace?: string;
  readonly valAxisFontBold?: boolean;
  readonly valAxisFontItalic?: boolean;
  readonly valAxisFontColor?: string;
  readonly valAxisFormatCode?: string;
  readonly __valAxisFormatLocales?: readonly string[];
  /** The value of one unit. */
  readonly valAxisDisplayUnits?: number;
  readonly valAxisTitle?: string;
  readonly valAxisTitleTextStyle?: TextStyle;
  readonly valAxisTitleRotation?: number;
  readonly valAxisTitleVerticalMode?: VerticalMode;
}
export interface CatAxisFields {
  readonly catAxisHidden?: boolean;
  readonly catAxisLineHidden?: boolean;
  readonly catAxisLineColor?: string;
  readonly catAxisLineWidthEmu?: number;
  readonly catAxisReversed?: boolean;
  /** There for date axes alone. */
  readonly catAxisDate?: DateAxis;
  /** Of scatter and bubble charts, whose x axis counts. */
  readonly catAxisScale?: {
    readonly min?: number;
    readonly max?: number;
    readonly majorUnit?: number;
    readonly minorUnit?: number;
    readonly logBase?: number;
  };
  readonly catAxisMajorTickMark?: TickMark;
  readonly catAxisMinorTickMark?: TickMark;
  readonly catAxisMajorGridlines?: boolean;
  readonly catAxisMajorGridlineStyle?: ChartLine;
  readonly catAxisTickLabelPos?: TickLabelPos;
  readonly catAxisTickMarkSkip?: number;
  readonly catAxisTickLabelSkip?: number;
  readonly catAxisLabelOffsetPercent?: number;
  readonly catAxisNoMultiLevelLabels?: boolean;
  readonly catAxisFontSizeHpt?: number;
  readonly catAxisFontFace?: string;
  readonly catAxisFontBold?: boolean;
  readonly catAxisFontItalic?: boolean;
  readonly catAxisFontColor?: string;
  readonly catAxisFormatCode?: string;
  readonly __catAxisFormatLocales?: readonly string[];
  readonly catAxisTitle?: string;
  readonly catAxisTitleTextStyle?: TextStyle;
  readonly catAxisTitleRotation?: number;
  readonly catAxisTitleVerticalMode?: VerticalMode;
}
export type TimeUnit = "days" | "months" | "years";
export interface DateAxis {
  readonly baseTimeUnit?: TimeUnit;
  readonly majorUnit?: number;
  readonly majorTimeUnit?: TimeUnit;
  readonly minorUnit?: number;
  readonly minorTimeUnit?: TimeUnit;
}
export type VerticalMode =
  "horz" | "vert" | "vert270" | "wordArtVert" | "wordArtVertRtl" | "eaVert" | "mongolianVert";
export type TickMark = "none" | "in" | "out" | "cross";
export type TickLabelPos = "nextTo" | "high" | "low" | "none";

export interface AxisCommon {
  readonly hidden?: boolean;
  readonly lineHidden?: boolean;
  readonly lineColor?: string;
  readonly lineWidthEmu?: number;
  readonly lineDash?: string;
  readonly majorTickMark?: TickMark;
  readonly minorTickMark?: TickMark;
  readonly tickLabelPos?: TickLabelPos;
  readonly formatCode?: string;
  readonly __formatLocales?: readonly string[];
  readonly displayUnits?: number;
  readonly orientation?: "minMax" | "maxMin";
  readonly fontSizeHpt?: number;
  readonly fontFace?: string;
  readonly fontBold?: boolean;
  readonly fontItalic?: boolean;
  readonly fontColor?: string;
  readonly title?: string;
  readonly titleFontSizeHpt?: number;
  readonly titleFontColor?: string;
  readonly titleFontBold?: boolean;
  readonly titleFontItalic?: boolean;
  readonly titleFontFace?: string;
  readonly titleRotation?: number;
  readonly titleVerticalMode?: VerticalMode;
  readonly titleManualLayout?: ManualLayout;
  readonly titleStyle?: BoxStyle;
}
export interface SecondaryValAxis extends AxisCommon {
  readonly logBase?: number;
  readonly min?: number;
  readonly max?: number;
  readonly majorUnit?: number;
  readonly minorUnit?: number;
}
export interface SecondaryCatAxis extends AxisCommon {
  readonly crossesAt?: number;
  readonly crosses?: "min" | "max";
  readonly labelOffsetPercent?: number;
  readonly tickLabelSkip?: number;
  readonly tickMarkSkip?: number;
  readonly dateAxis?: DateAxis;
  readonly majorGridlines?: boolean;
  readonly minorGridlines?: boolean;
}

/** Fractions of the chart's box; a missing mode is "factor". */
export interface ManualLayout {
  readonly x?: number;
  readonly y?: number;
  readonly w?: number;
  readonly h?: number;
  readonly xMode?: "edge" | "factor";
  readonly yMode?: "edge" | "factor";
  readonly wMode?: "edge" | "factor";
  readonly hMode?: "edge" | "factor";
}
export interface ChartLine {
  readonly color?: string;
  readonly fill?: Fill;
  readonly hidden?: boolean;
  readonly widthEmu?: number;
  readonly dash?: string;
  readonly customDash?: readonly number[];
  readonly cap?: "rnd" | "sq" | "flat";
  readonly join?: "round" | "bevel" | "miter";
}
export interface BoxStyle {
  readonly style?: ShapeStyle;
  readonly effectFallbackStyle?: ShapeStyle;
  readonly effectStyleIndex?: number;
  readonly effectFallbackIndex?: number;
  readonly fillHidden?: boolean;
  readonly fillPaint?: Fill;
  readonly fill?: string;
  readonly borderHidden?: boolean;
  readonly borderFill?: Fill;
  readonly borderColor?: string;
  readonly borderWidthEmu?: number;
  readonly borderDash?: string;
  readonly borderCustomDash?: readonly number[];
  readonly borderCap?: "rnd" | "sq" | "flat";
  readonly borderJoin?: "round" | "bevel" | "miter";
}
export interface ShapeStyle {
  /** By style index. */
  readonly effects?: readonly (ShapeEffects | null)[];
}
/** Lines and fills by colour index. */
export interface ChartexStyle {
  readonly lineWidthEmu?: number;
  readonly lineDash?: string;
  readonly lineCustomDash?: readonly number[];
  readonly lineCap?: "rnd" | "sq" | "flat";
  readonly lineJoin?: "round" | "bevel" | "miter";
  readonly linePaints?: readonly (Fill | null)[];
  readonly lineColors?: readonly (string | null)[];
  readonly lineColorIndex?: number;
  readonly linePaintAuthored?: boolean;
  readonly lineHidden?: boolean;
  readonly lineNoStyle?: boolean;
  readonly fillPaints?: readonly (Fill | null)[];
  readonly fillColors?: readonly (string | null)[];
}
export interface RichRun {
  readonly text: string;
  readonly fontSizeHpt?: number;
  readonly fontFace?: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly color?: string;
}
export type TextStyle = Omit<RichRun, "text">;
/** Place and size are fractions of the chart's box, insets EMU. */
export interface ChartTextBox {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly lIns?: number;
  readonly rIns?: number;
  readonly tIns?: number;
  readonly bIns?: number;
  readonly wrap?: "none" | "square";
  readonly verticalAnchor?: "t" | "ctr" | "b";
  readonly paragraphs: readonly {
    readonly align?: "l" | "ctr" | "r";
    readonly runs: readonly Omit<RichRun, "italic">[];
  }[];
}
