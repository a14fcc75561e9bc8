// The record of a chart has secondary axes as records of their own, and spreads the primary
// ones over members that begin with "valAxis" and "catAxis".

import type {
  AxisCommon,
  CatAxisFields,
  SecondaryCatAxis,
  SecondaryValAxis,
  ValAxisFields,
} from "@orvane/core/chart/axis-model";
import type { TextStyle } from "@orvane/core/chart/look-model";

/**
 * Collects the look of the title from the flat members of an axis. Both functions below call it
 * only for an axis with a title, so that an untitled axis gets no empty text style.
 */
function titleLook(axis: AxisCommon): TextStyle {
  return {
    fontSizeHpt: axis.titleFontSizeHpt,
    color: axis.titleFontColor,
    bold: axis.titleFontBold,
    italic: axis.titleFontItalic,
    fontFace: axis.titleFontFace,
  };
}

/**
 * Copies a value axis under the names of the primary one. Members that the axis lacks are still
 * written, as undefined, so spreading the result over a record replaces what stood there under
 * these names. The title is different: its members are left out as a group when there is none. An
 * empty title is still a title, because the test is against undefined.
 */
export function valueAxisMembers(axis: SecondaryValAxis): ValAxisFields {
  // Only "maxMin" makes the axis reversed; a missing orientation gives false, not undefined.
  return {
    valMin: axis.min,
    valMax: axis.max,
    valAxisMajorUnit: axis.majorUnit,
    valAxisMinorUnit: axis.minorUnit,
    valAxisLogBase: axis.logBase,
    valAxisReversed: axis.orientation === "maxMin",
    valAxisMajorTickMark: axis.majorTickMark,
    valAxisMinorTickMark: axis.minorTickMark,
    valAxisMajorGridlines: axis.majorGridlines,
    valAxisMajorGridlineStyle: axis.majorGridlineStyle,
    valAxisMinorGridlines: axis.minorGridlines,
    valAxisMinorGridlineStyle: axis.minorGridlineStyle,
    valAxisHidden: axis.hidden,
    valAxisLineHidden: axis.lineHidden,
    valAxisLineColor: axis.lineColor,
    valAxisLineWidthEmu: axis.lineWidthEmu,
    valAxisLineDash: axis.lineDash,
    valAxisTickLabelPos: axis.tickLabelPos,
    valAxisLabelRotation: axis.labelRotation,
    valAxisFontSizeHpt: axis.fontSizeHpt,
    valAxisFontFace: axis.fontFace,
    valAxisFontBold: axis.fontBold,
    valAxisFontItalic: axis.fontItalic,
    valAxisFontColor: axis.fontColor,
    valAxisFormatCode: axis.formatCode,
    valAxisDisplayUnits: axis.displayUnits,
    ...(axis.title !== undefined && {
      valAxisTitle: axis.title,
      valAxisTitleRichRuns: axis.titleRichRuns,
      valAxisTitleTextStyle: titleLook(axis),
      valAxisTitleRotation: axis.titleRotation,
      valAxisTitleVerticalMode: axis.titleVerticalMode,
      valAxisTitleManualLayout: axis.titleManualLayout,
      valAxisTitleStyle: axis.titleStyle,
    }),
  };
}

/**
 * The counterpart for category axes, with the same rules for titles and reversal. The scale is
 * left out when the axis has none, while the dates go in as they are, even when undefined. A
 * member that is new to both kinds of axes has to be added here and in valueAxisMembers, since
 * nothing is copied by itself.
 */
export function categoryAxisMembers(axis: SecondaryCatAxis): CatAxisFields {
  return {
    catAxisHidden: axis.hidden,
    catAxisLineHidden: axis.lineHidden,
    catAxisLineColor: axis.lineColor,
    catAxisLineWidthEmu: axis.lineWidthEmu,
    catAxisLineDash: axis.lineDash,
    catAxisReversed: axis.orientation === "maxMin",
    catAxisDate: axis.dateAxis,
    ...(axis.scale && { catAxisScale: axis.scale }),
    catAxisMajorTickMark: axis.majorTickMark,
    catAxisMinorTickMark: axis.minorTickMark,
    catAxisMajorGridlines: axis.majorGridlines,
    catAxisMajorGridlineStyle: axis.majorGridlineStyle,
    catAxisMinorGridlines: axis.minorGridlines,
    catAxisMinorGridlineStyle: axis.minorGridlineStyle,
    catAxisTickLabelPos: axis.tickLabelPos,
    catAxisLabelRotation: axis.labelRotation,
    catAxisTickMarkSkip: axis.tickMarkSkip,
    catAxisTickLabelSkip: axis.tickLabelSkip,
    catAxisLabelOffsetPercent: axis.labelOffsetPercent,
    catAxisFontSizeHpt: axis.fontSizeHpt,
    catAxisFontFace: axis.fontFace,
    catAxisFontBold: axis.fontBold,
    catAxisFontItalic: axis.fontItalic,
    catAxisFontColor: axis.fontColor,
    catAxisFormatCode: axis.formatCode,
    ...(axis.title !== undefined && {
      catAxisTitle: axis.title,
      catAxisTitleRichRuns: axis.titleRichRuns,
      catAxisTitleTextStyle: titleLook(axis),
      catAxisTitleRotation: axis.titleRotation,
      catAxisTitleVerticalMode: axis.titleVerticalMode,
      catAxisTitleManualLayout: axis.titleManualLayout,
      catAxisTitleStyle: axis.titleStyle,
    }),
  };
}
