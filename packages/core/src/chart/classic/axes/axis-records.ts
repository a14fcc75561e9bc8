// Charts keep their primary axes in members of their own and their secondary ones in
// records. Here both are records, so that one painter serves them.

import type { SecondaryCatAxis, SecondaryValAxis } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";

/**
 * The secondary record serves as the common shape, so painters need not know which of the two axes
 * they were given.
 */
export type ValueAxis = SecondaryValAxis;
export type CategoryAxis = SecondaryCatAxis;

/**
 * Gathers the chart's flat `valAxis…` members into a new record on each call. Members that the
 * chart leaves out stay undefined, so defaults remain the painter's choice. Two are settled here:
 * an axis not marked as reversed runs `minMax`, and a hidden axis also hides its line, so
 * `lineHidden` can be read by itself.
 */
export function primaryValueAxis(chart: ChartModel): ValueAxis {
  // May be missing, in which case the five font members below are all undefined. That differs from
  // false: `measureAxisTitle` sets a title bold unless `titleFontBold` is exactly false, and takes
  // its automatic size when none is given.
  const titleStyle = chart.valAxisTitleTextStyle;
  return {
    min: chart.valMin,
    max: chart.valMax,
    majorUnit: chart.valAxisMajorUnit,
    minorUnit: chart.valAxisMinorUnit,
    logBase: chart.valAxisLogBase,
    orientation: chart.valAxisReversed ? "maxMin" : "minMax",
    hidden: chart.valAxisHidden,
    lineHidden: chart.valAxisLineHidden || chart.valAxisHidden,
    lineColor: chart.valAxisLineColor,
    lineWidthEmu: chart.valAxisLineWidthEmu,
    lineDash: chart.valAxisLineDash,
    majorTickMark: chart.valAxisMajorTickMark,
    minorTickMark: chart.valAxisMinorTickMark,
    majorGridlines: chart.valAxisMajorGridlines,
    majorGridlineStyle: chart.valAxisMajorGridlineStyle,
    minorGridlines: chart.valAxisMinorGridlines,
    minorGridlineStyle: chart.valAxisMinorGridlineStyle,
    tickLabelPos: chart.valAxisTickLabelPos,
    labelRotation: chart.valAxisLabelRotation,
    formatCode: chart.valAxisFormatCode,
    displayUnits: chart.valAxisDisplayUnits,
    fontSizeHpt: chart.valAxisFontSizeHpt,
    fontFace: chart.valAxisFontFace,
    fontBold: chart.valAxisFontBold,
    fontItalic: chart.valAxisFontItalic,
    fontColor: chart.valAxisFontColor,
    title: chart.valAxisTitle,
    titleRichRuns: chart.valAxisTitleRichRuns,
    titleFontSizeHpt: titleStyle?.fontSizeHpt,
    titleFontColor: titleStyle?.color,
    titleFontBold: titleStyle?.bold,
    titleFontItalic: titleStyle?.italic,
    titleFontFace: titleStyle?.fontFace,
    titleRotation: chart.valAxisTitleRotation,
    titleVerticalMode: chart.valAxisTitleVerticalMode,
    titleManualLayout: chart.valAxisTitleManualLayout,
    titleStyle: chart.valAxisTitleStyle,
  };
}

/**
 * The counterpart for categories, with the same rules for orientation and hidden lines. A data
 * table drops `dateAxis`, whatever `catAxisDate` says. The skips must be passed on undefined when
 * the chart has none: label layout then picks its own step, whereas a 1 filled in here would count
 * as a demand for every label. Likewise `paintCategoryAxisLine` lets ticks follow the labels only
 * while `tickMarkSkip` is undefined.
 */
export function primaryCategoryAxis(chart: ChartModel): CategoryAxis {
  // As for the value axis, a missing style leaves the title's font to the painter's defaults.
  const titleStyle = chart.catAxisTitleTextStyle;
  return {
    orientation: chart.catAxisReversed ? "maxMin" : "minMax",
    // The columns of a data table, below which the points stand, are all as wide.
    dateAxis: chart.dataTable ? undefined : chart.catAxisDate,
    scale: chart.catAxisScale,
    hidden: chart.catAxisHidden,
    lineHidden: chart.catAxisLineHidden || chart.catAxisHidden,
    lineColor: chart.catAxisLineColor,
    lineWidthEmu: chart.catAxisLineWidthEmu,
    lineDash: chart.catAxisLineDash,
    majorTickMark: chart.catAxisMajorTickMark,
    minorTickMark: chart.catAxisMinorTickMark,
    tickLabelPos: chart.catAxisTickLabelPos,
    labelRotation: chart.catAxisLabelRotation,
    tickLabelSkip: chart.catAxisTickLabelSkip,
    tickMarkSkip: chart.catAxisTickMarkSkip,
    labelOffsetPercent: chart.catAxisLabelOffsetPercent,
    majorGridlines: chart.catAxisMajorGridlines,
    majorGridlineStyle: chart.catAxisMajorGridlineStyle,
    minorGridlines: chart.catAxisMinorGridlines,
    minorGridlineStyle: chart.catAxisMinorGridlineStyle,
    formatCode: chart.catAxisFormatCode,
    fontSizeHpt: chart.catAxisFontSizeHpt,
    fontFace: chart.catAxisFontFace,
    fontBold: chart.catAxisFontBold,
    fontItalic: chart.catAxisFontItalic,
    fontColor: chart.catAxisFontColor,
    title: chart.catAxisTitle,
    titleRichRuns: chart.catAxisTitleRichRuns,
    titleFontSizeHpt: titleStyle?.fontSizeHpt,
    titleFontColor: titleStyle?.color,
    titleFontBold: titleStyle?.bold,
    titleFontItalic: titleStyle?.italic,
    titleFontFace: titleStyle?.fontFace,
    titleRotation: chart.catAxisTitleRotation,
    titleVerticalMode: chart.catAxisTitleVerticalMode,
    titleManualLayout: chart.catAxisTitleManualLayout,
    titleStyle: chart.catAxisTitleStyle,
  };
}
