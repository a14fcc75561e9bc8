// The axes of a chart. Those of the first pair are members of the chart itself, with a prefix
// that names the axis; those of the second pair are records.

import type { VerticalMode } from "../drawingml/drawing-records.ts";
import type { BoxStyle, ChartLine, ManualLayout, RichRun, TextStyle } from "./look-model.ts";

/** The first value axis. */
export interface ValAxisFields {
  readonly valMin?: number;
  readonly valMax?: number;
  readonly valAxisMajorUnit?: number;
  readonly valAxisMinorUnit?: number;
  /** The axis is logarithmic and counts in powers of this number. */
  readonly valAxisLogBase?: number;
  readonly valAxisReversed?: boolean;
  /** The value at which the category axis stands. */
  readonly valAxisCrosses?: "autoZero" | "min" | "max";
  /** That value as a number. It wins over `valAxisCrosses`. */
  readonly valAxisCrossesAt?: number;
  /** Where the value axis stands: beside the first category, or in its middle. */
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
  readonly valAxisLineDash?: string;
  readonly valAxisTickLabelPos?: TickLabelPos;
  readonly valAxisLabelRotation?: TextTurn;
  readonly valAxisFontSizeHpt?: number;
  readonly valAxisFontFace?: string;
  readonly valAxisFontBold?: boolean;
  readonly valAxisFontItalic?: boolean;
  readonly valAxisFontColor?: string;
  readonly valAxisFormatCode?: string;
  /** The labels count in this unit: with 1000, the value 5000 reads 5. */
  readonly valAxisDisplayUnits?: number;
  readonly valAxisTitle?: string;
  readonly valAxisTitleTextStyle?: TextStyle;
  /** Only of titles that do not look alike throughout. */
  readonly valAxisTitleRichRuns?: readonly RichRun[];
  readonly valAxisTitleRotation?: number;
  readonly valAxisTitleVerticalMode?: VerticalMode;
  readonly valAxisTitleManualLayout?: ManualLayout;
  readonly valAxisTitleStyle?: BoxStyle;
}

/** The first category axis. */
export interface CatAxisFields {
  readonly catAxisHidden?: boolean;
  readonly catAxisLineHidden?: boolean;
  readonly catAxisLineColor?: string;
  readonly catAxisLineWidthEmu?: number;
  readonly catAxisLineDash?: string;
  readonly catAxisReversed?: boolean;
  /** There for axes alone on which dates stand where they belong in time. */
  readonly catAxisDate?: DateAxis;
  /** The bounds and units of the x axis in scatter and bubble charts, where x is a number. */
  readonly catAxisScale?: {
    readonly min?: number;
    readonly max?: number;
    readonly majorUnit?: number;
    readonly minorUnit?: number;
    readonly logBase?: number;
  };
  /** Where on this axis the value axis stands: at its start or, in scatter charts, at zero. */
  readonly catAxisCrosses?: "min" | "max";
  /**
   * Where the value axis stands instead, as the number of a category, a date or, in scatter
   * charts, a value.
   */
  readonly catAxisCrossesAt?: number;
  readonly catAxisMajorTickMark?: TickMark;
  readonly catAxisMinorTickMark?: TickMark;
  readonly catAxisMajorGridlines?: boolean;
  readonly catAxisMajorGridlineStyle?: ChartLine;
  readonly catAxisMinorGridlines?: boolean;
  readonly catAxisMinorGridlineStyle?: ChartLine;
  readonly catAxisTickLabelPos?: TickLabelPos;
  readonly catAxisLabelRotation?: TextTurn;
  /**
   * There is one tick mark for so many categories. `catAxisTickLabelSkip` tells the same of
   * the names.
   */
  readonly catAxisTickMarkSkip?: number;
  readonly catAxisTickLabelSkip?: number;
  /** The distance of the names from the axis, in per cent of the usual one. */
  readonly catAxisLabelOffsetPercent?: number;
  /** Grouped categories show their innermost names alone. */
  readonly catAxisNoMultiLevelLabels?: boolean;
  readonly catAxisFontSizeHpt?: number;
  readonly catAxisFontFace?: string;
  readonly catAxisFontBold?: boolean;
  readonly catAxisFontItalic?: boolean;
  readonly catAxisFontColor?: string;
  readonly catAxisFormatCode?: string;
  readonly catAxisTitle?: string;
  readonly catAxisTitleTextStyle?: TextStyle;
  /** Only of titles that do not look alike throughout. */
  readonly catAxisTitleRichRuns?: readonly RichRun[];
  readonly catAxisTitleRotation?: number;
  readonly catAxisTitleVerticalMode?: VerticalMode;
  readonly catAxisTitleManualLayout?: ManualLayout;
  readonly catAxisTitleStyle?: BoxStyle;
}

export type TimeUnit = "days" | "months" | "years";

export interface DateAxis {
  /** What the axis counts in: all dates within one unit stand at the same place. */
  readonly baseTimeUnit?: TimeUnit;
  /** The first and the last date; those of the points where they are absent. */
  readonly min?: number;
  readonly max?: number;
  readonly majorUnit?: number;
  readonly majorTimeUnit?: TimeUnit;
  readonly minorUnit?: number;
  readonly minorTimeUnit?: TimeUnit;
}

/** Letters stand below each other; in the last two, only those of East Asian texts do. */
export type UprightMode = Exclude<VerticalMode, "horz" | "vert" | "vert270">;

/** Degrees clockwise from −90 to 90, or a way to run from top to bottom. */
export type TextTurn = number | UprightMode;

export type TickMark = "none" | "in" | "out" | "cross";

export type TickLabelPos = "nextTo" | "high" | "low" | "none";

/** What all axes have. */
export interface AxisCommon {
  readonly hidden?: boolean;
  readonly lineHidden?: boolean;
  readonly lineColor?: string;
  readonly lineWidthEmu?: number;
  readonly lineDash?: string;
  readonly majorTickMark?: TickMark;
  readonly minorTickMark?: TickMark;
  readonly majorGridlines?: boolean;
  readonly majorGridlineStyle?: ChartLine;
  readonly minorGridlines?: boolean;
  readonly minorGridlineStyle?: ChartLine;
  readonly tickLabelPos?: TickLabelPos;
  /** How the labels are turned. When absent, it depends on the room. */
  readonly labelRotation?: TextTurn;
  readonly formatCode?: string;
  /** The labels count in this unit: with 1000, the value 5000 reads 5. */
  readonly displayUnits?: number;
  readonly orientation?: "minMax" | "maxMin";
  readonly fontSizeHpt?: number;
  readonly fontFace?: string;
  readonly fontBold?: boolean;
  readonly fontItalic?: boolean;
  readonly fontColor?: string;
  readonly title?: string;
  /** Only of titles that do not look alike throughout. */
  readonly titleRichRuns?: readonly RichRun[];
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
  /** The value of the second value axis at which this axis stands. It wins over `crosses`. */
  readonly crossesAt?: number;
  readonly crosses?: "min" | "max";
  readonly labelOffsetPercent?: number;
  readonly tickLabelSkip?: number;
  readonly tickMarkSkip?: number;
  readonly dateAxis?: DateAxis;
  /** There for x axes alone, on which points stand by number. */
  readonly scale?: CatAxisFields["catAxisScale"];
}
