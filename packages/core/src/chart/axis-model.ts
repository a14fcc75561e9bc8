// The axes of a chart. Those of the first pair are members of the chart itself, with a prefix
// that names the axis; those of the second pair are records.

import type { BoxStyle, ChartLine, ManualLayout, TextStyle } from "./look-model.ts";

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
  readonly valAxisLabelRotation?: number;
  readonly valAxisFontSizeHpt?: number;
  readonly valAxisFontFace?: string;
  readonly valAxisFontBold?: boolean;
  readonly valAxisFontItalic?: boolean;
  readonly valAxisFontColor?: string;
  readonly valAxisFormatCode?: string;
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
  /** Where on this axis the value axis stands: at its start or, in scatter charts, at zero. */
  readonly catAxisCrosses?: "min" | "max";
  /** The number of a category, a date or, in scatter charts, a value. */
  readonly catAxisCrossesAt?: number;
  readonly catAxisMajorTickMark?: TickMark;
  readonly catAxisMinorTickMark?: TickMark;
  readonly catAxisMajorGridlines?: boolean;
  readonly catAxisMajorGridlineStyle?: ChartLine;
  readonly catAxisTickLabelPos?: TickLabelPos;
  readonly catAxisLabelRotation?: number;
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
  /** Clockwise in degrees, from −90 to 90; absent where it depends on the room. */
  readonly labelRotation?: number;
  readonly formatCode?: string;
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
