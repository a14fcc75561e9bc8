// The axes of the newer charts. What an axis does not name, it does not show.

import type { AxisCommon } from "@orvane/core/chart/axis-model";
import type { ChartModel } from "@orvane/core/chart/chart-model";
import { oneOf } from "../drawing/measures.ts";
import {
  attribute,
  booleanAttribute,
  child,
  descendant,
  type XmlElement,
} from "../xml/xml-element.ts";
import { readGridlines } from "./axes.ts";
import { axisTexts, axisTitle, builtinUnits } from "./axis-title.ts";
import type { ChartScope } from "./chart-scope.ts";
import { readNumber } from "./chart-values.ts";
import type { ExtendedLook } from "./extended-look.ts";
import { readExtendedCode } from "./number-formats.ts";
import { readLabelRotation } from "./titles.ts";

/** The second value axis is that of the shares in a pareto chart. */
export function readExtendedAxes(
  plotArea: XmlElement | undefined,
  dataFormat: string | undefined,
  look: ExtendedLook,
  scope: ChartScope,
): Partial<ChartModel> {
  // Axes are told apart by the scaling they hold, not by their place or id. Among those with value
  // scaling the first is the primary one and the second that of the shares; further ones are
  // ignored.
  const axes = plotArea?.children.filter(({ name }) => name === "cx:axis") ?? [];
  const categories = axes.find((axis) => child(axis, "cx:catScaling"));
  const [values, shares] = axes.filter((axis) => child(axis, "cx:valScaling"));
  // The file stores a fraction and the record a percentage, so 0.5 becomes 50. A gap that is no
  // number, such as "auto", leaves the member out.
  const gap = readNumber(attribute(child(categories, "cx:catScaling"), "gapWidth"));
  return {
    ...(gap !== undefined && { barGapWidth: gap * 100 }),
    ...(categories && { catAxis: readAxis(categories, "categoryAxis", undefined, look, scope) }),
    ...(values && {
      valAxis: { ...readAxis(values, "valueAxis", dataFormat, look, scope), ...readScale(values) },
    }),
    ...(shares && {
      secondaryValAxis: {
        ...readAxis(shares, "valueAxis", "0%", look, scope),
        ...readScale(shares),
      },
    }),
  };
}

/**
 * Reads what both kinds of axis have in common; bounds and steps are added by the caller for value
 * axes. The role tells the look which defaults to use where the axis itself says nothing.
 */
function readAxis(
  axis: XmlElement,
  role: string,
  dataFormat: string | undefined,
  look: ExtendedLook,
  scope: ChartScope,
): AxisCommon {
  const line = look.line(axis, role);
  const text = look.text(axis, role);
  // No element is passed, so the look of the title rests on its role alone.
  const titleLook = look.text(undefined, "axisTitle");
  const units = child(axis, "cx:units");
  // Undefined for an axis without units or with one that the table does not hold. The same entry
  // serves the title and the display units, so the two agree.
  const unit = builtinUnits.get(attribute(units, "unit"));
  const title = axisTitle(
    child(axis, "cx:title"),
    child(units, "cx:unitsLabel"),
    unit,
    titleLook,
    scope,
  );
  const ticks = (name: string) =>
    oneOf(attribute(child(axis, name), "type"), ["in", "out", "cross"]);
  // An axis is visible unless it says that it is hidden. The format of the data steps in only
  // where the axis yields no code at all; an empty code leaves the member undefined.
  return {
    hidden: booleanAttribute(axis, "hidden") ?? false,
    lineHidden: line.hidden,
    lineColor: line.color,
    lineWidthEmu: line.widthEmu,
    majorTickMark: ticks("cx:majorTickMarks"),
    minorTickMark: ticks("cx:minorTickMarks"),
    ...readGridlines(child(axis, "cx:majorGridlines"), child(axis, "cx:minorGridlines"), look.line),
    // Boxes and steps may go below zero, and would hide names beside the axis.
    tickLabelPos: child(axis, "cx:tickLabels") ? "low" : "none",
    labelRotation: readLabelRotation(descendant(axis, "cx:txPr", "a:bodyPr")),
    formatCode: (readExtendedCode(child(axis, "cx:numFmt")) ?? dataFormat) || undefined,
    displayUnits: unit?.value,
    ...axisTexts(text, title),
  };
}

/** Bounds and units may be "auto". */
function readScale(axis: XmlElement) {
  // Since "auto" is no number, it reads as undefined, the same as a missing attribute, and so does
  // not fix the bound or unit.
  const value = (name: string) => readNumber(attribute(child(axis, "cx:valScaling"), name));
  return {
    min: value("min"),
    max: value("max"),
    majorUnit: value("majorUnit"),
    minorUnit: value("minorUnit"),
  };
}
