// The axes of a chart: a first pair, and a second one that some series go by.

import type { VerticalMode } from "../drawingml/drawing-records.ts";
import type { BoxStyle, ChartLine, ManualLayout, RichRun } from "./look-model.ts";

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

/** The title of a chart, or of one of its axes. */
export interface TitleModel {
  /** Plain text, which may hold line breaks. */
  readonly title?: string;
  /** The text in pieces that look different. They are painted in place of `title`. */
  readonly titleRichRuns?: readonly RichRun[];
  readonly titleStyle?: BoxStyle;
  readonly titleFontSizeHpt?: number;
  readonly titleFontFace?: string;
  /** Absent counts as true. */
  readonly titleFontBold?: boolean;
  readonly titleFontItalic?: boolean;
  readonly titleFontColor?: string;
  readonly titleManualLayout?: ManualLayout;
}

/** What all axes have. */
export interface AxisCommon extends TitleModel {
  /**
   * Where it stands on the other axis: at a value, a date or the number of a category, or else at
   * an end. By themselves, categories stand at zero, and values at the start, or in scatter
   * charts at zero, too.
   */
  readonly crossesAt?: number;
  readonly crosses?: "min" | "max";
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
  readonly titleRotation?: number;
  readonly titleVerticalMode?: VerticalMode;
}

/** Of axes on which things stand by number. */
export interface AxisScale {
  readonly min?: number;
  readonly max?: number;
  readonly majorUnit?: number;
  readonly minorUnit?: number;
  /** The axis is logarithmic and counts in powers of this number. */
  readonly logBase?: number;
}

export interface ValueAxis extends AxisCommon, AxisScale {
  /** It stands beside the first category, or in its middle. */
  readonly crossBetween?: "between" | "midCat";
}

export interface CategoryAxis extends AxisCommon {
  /** Grouped categories show their innermost names alone. */
  readonly noMultiLevelLabels?: boolean;
  /** The distance of the names from the axis, in per cent of the usual one. */
  readonly labelOffsetPercent?: number;
  /** There is one name for so many categories. `tickMarkSkip` tells the same of the tick marks. */
  readonly tickLabelSkip?: number;
  readonly tickMarkSkip?: number;
  /** There for axes alone on which dates stand where they belong in time. */
  readonly dateAxis?: DateAxis;
  /** There for the x axes of scatter and bubble charts alone. */
  readonly scale?: AxisScale;
}
