// The axes of the older charts. Primary and secondary ones are read alike.

import type {
  AxisCommon,
  AxisScale,
  CategoryAxis,
  DateAxis,
  ValueAxis,
} from "@orvane/core/chart/axis-model";
import type { ChartLine } from "@orvane/core/chart/look-model";
import { child, type XmlElement } from "../xml/xml-element.ts";
import { axisTexts, readAxisTitle, readDisplayUnit } from "./axis-title.ts";
import { chartLine, plainLine, readOutline } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { readTextStyle, textProperties } from "./chart-text.ts";
import { choiceValue, isSwitchedOn, numberValue } from "./chart-values.ts";
import { readFormatCode } from "./number-formats.ts";
import { readLabelRotation } from "./titles.ts";

/**
 * In EMU, of which a point has 12700, so this is 0.75 points.
 */
const THIN_LINE = 9525;
const tickMarks = ["none", "in", "out", "cross"] as const;
const timeUnits = ["days", "months", "years"] as const;

/** Reads the line of an axis, of a gridline, or between bars. */
export function readThinLine(owner: XmlElement, { context, colors }: ChartScope): ChartLine {
  const automatic = plainLine(colors.lines, THIN_LINE);
  return chartLine(readOutline(child(owner, "c:spPr"), context, automatic));
}

/** The lines across the plot at the ticks of an axis. `read` gives them their looks. */
export function readGridlines(
  major: XmlElement | undefined,
  minor: XmlElement | undefined,
  read: (gridlines: XmlElement, role: "gridlineMajor" | "gridlineMinor") => ChartLine,
): AxisCommon {
  // The element's presence alone turns gridlines on, even if it is empty. Looks are read only for
  // those that are there; the others have an undefined style.
  return {
    majorGridlines: major !== undefined,
    majorGridlineStyle: major && read(major, "gridlineMajor"),
    minorGridlines: minor !== undefined,
    minorGridlineStyle: minor && read(minor, "gridlineMinor"),
  };
}

/** `dataFormat` is what the labels follow when the axis has no format of its own. */
function readAxis(axis: XmlElement, dataFormat: string | undefined, scope: ChartScope): AxisCommon {
  const line = readThinLine(axis, scope);
  const frame = child(axis, "c:txPr");
  const look = readTextStyle(textProperties(frame), scope.text, scope.context);
  const title = readAxisTitle(axis, scope);
  // The line's fields are laid flat beside the others. Major tick marks fall back to "out", while
  // minor ones stay undefined, so readers can tell that nothing was chosen. A format code of the
  // axis goes before that of the data; an empty one ends as undefined and doesn't give way to the
  // data's.
  return {
    crossesAt: numberValue(axis, "c:crossesAt"),
    crosses: choiceValue(axis, "c:crosses", ["min", "max"]),
    hidden: isSwitchedOn(axis, "c:delete"),
    lineHidden: line.hidden,
    lineColor: line.color,
    lineWidthEmu: line.widthEmu,
    lineDash: line.dash,
    majorTickMark: choiceValue(axis, "c:majorTickMark", tickMarks) ?? "out",
    minorTickMark: choiceValue(axis, "c:minorTickMark", tickMarks),
    ...readGridlines(
      child(axis, "c:majorGridlines"),
      child(axis, "c:minorGridlines"),
      (gridlines) => readThinLine(gridlines, scope),
    ),
    tickLabelPos: choiceValue(axis, "c:tickLblPos", ["nextTo", "high", "low", "none"]),
    labelRotation: readLabelRotation(child(frame, "a:bodyPr")),
    formatCode: (readFormatCode(axis) ?? dataFormat) || undefined,
    orientation: choiceValue(child(axis, "c:scaling"), "c:orientation", ["minMax", "maxMin"]),
    ...axisTexts(look, title),
  };
}

/**
 * Limits sit in c:scaling, but the units sit on the axis itself, so both are looked at.
 */
function readScale(axis: XmlElement): AxisScale {
  const scaling = child(axis, "c:scaling");
  const [min, max] = [numberValue(scaling, "c:min"), numberValue(scaling, "c:max")];
  // Some programs write 0 for both where neither was set.
  const hasRoom = min === undefined || max === undefined || min < max;
  // Limits are dropped together: 0 and 0, or 10 and 5, leave neither key in the result, while a
  // lone minimum of 5 stays. The units and the base of the logarithm are kept either way.
  return {
    ...(hasRoom && { min, max }),
    majorUnit: numberValue(axis, "c:majorUnit"),
    minorUnit: numberValue(axis, "c:minorUnit"),
    logBase: numberValue(scaling, "c:logBase"),
  };
}

export function readValueAxis(
  axis: XmlElement,
  dataFormat: string | undefined,
  scope: ChartScope,
): ValueAxis {
  // The scale lies flat among the axis's own fields here, whereas a category axis holds it under
  // `scale`.
  return {
    ...readAxis(axis, dataFormat, scope),
    ...readScale(axis),
    displayUnits: readDisplayUnit(axis)?.value,
    crossBetween: choiceValue(axis, "c:crossBetween", ["between", "midCat"]),
  };
}

/**
 * The caller decides by `isDate` whether the axis counts as one of dates; the element's name isn't
 * asked for that. The name matters only for c:valAx, which can stand here too, since both axes of
 * a scatter chart are value axes. Then its limits and units are added under `scale`.
 */
export function readCategoryAxis(
  axis: XmlElement,
  isDate: boolean,
  dataFormat: string | undefined,
  scope: ChartScope,
): CategoryAxis {
  return {
    ...readAxis(axis, dataFormat, scope),
    noMultiLevelLabels: isSwitchedOn(axis, "c:noMultiLvlLbl"),
    labelOffsetPercent: numberValue(axis, "c:lblOffset"),
    tickLabelSkip: numberValue(axis, "c:tickLblSkip"),
    tickMarkSkip: numberValue(axis, "c:tickMarkSkip"),
    ...(isDate && { dateAxis: readDateAxis(axis) }),
    ...(axis.name === "c:valAx" && { scale: readScale(axis) }),
  };
}

function readDateAxis(axis: XmlElement): DateAxis {
  // Going through readScale applies the same rule to dates: limits of 0 and 0 come out as
  // undefined.
  const { min, max } = readScale(axis);
  // Each step is a number with its own unit of time: a major unit of 3 with "months" means a step
  // of three months. The base unit stands apart from both.
  return {
    min,
    max,
    baseTimeUnit: choiceValue(axis, "c:baseTimeUnit", timeUnits),
    majorUnit: numberValue(axis, "c:majorUnit"),
    majorTimeUnit: choiceValue(axis, "c:majorTimeUnit", timeUnits),
    minorUnit: numberValue(axis, "c:minorUnit"),
    minorTimeUnit: choiceValue(axis, "c:minorTimeUnit", timeUnits),
  };
}
