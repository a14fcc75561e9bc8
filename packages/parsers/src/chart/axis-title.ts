// The title of an axis. Where an axis counts in thousands or millions it says so beside its
// numbers; here that becomes a line of the title.

import type { AxisCommon } from "@orvane/core/chart/axis-model";
import type { TextStyle } from "@orvane/core/chart/look-model";
import { child, descendant, type XmlElement } from "../xml/xml-element.ts";
import type { ChartScope } from "./chart-scope.ts";
import { numberValue, textValue } from "./chart-values.ts";
import { type ChartTitle, readTitle } from "./titles.ts";

/**
 * Turns an axis element into one title record, with the display unit as its last line when the
 * axis carries a label for it. The unit, the label and the look are gathered first, then
 * `axisTitle` merges what is there. Either part may be absent, and only when both are does the
 * axis get no title.
 */
interface DisplayUnit {
  readonly value: number;
  readonly name: string;
}

/**
 * The key type admits undefined so that a lookup for an axis without a built-in unit compiles and
 * simply finds nothing.
 */
export const builtinUnits: ReadonlyMap<string | undefined, DisplayUnit> = new Map([
  ["hundreds", { value: 100, name: "Hundreds" }],
  ["thousands", { value: 1e3, name: "Thousands" }],
  ["tenThousands", { value: 1e4, name: "x 10000" }],
  ["hundredThousands", { value: 1e5, name: "x 100000" }],
  ["millions", { value: 1e6, name: "Millions" }],
  ["tenMillions", { value: 1e7, name: "x 10000000" }],
  ["hundredMillions", { value: 1e8, name: "x 100000000" }],
  ["billions", { value: 1e9, name: "Billions" }],
  ["trillions", { value: 1e12, name: "Trillions" }],
]);

/**
 * A custom unit above zero wins: 2500 gives the name "x 2500". Zero, a negative number or no
 * custom unit at all falls through to the built-in names.
 */
export function readDisplayUnit(axis: XmlElement): DisplayUnit | undefined {
  const units = child(axis, "c:dispUnits");
  const value = numberValue(units, "c:custUnit");
  // Nothing can be counted in units of nothing.
  return value !== undefined && value > 0
    ? { value, name: `x ${value}` }
    : builtinUnits.get(textValue(units, "c:builtInUnit"));
}

export function readAxisTitle(axis: XmlElement, scope: ChartScope): ChartTitle | undefined {
  const unitLabel = descendant(axis, "c:dispUnits", "c:dispUnitsLbl");
  // Bold is only the starting point for title and unit label alike.
  const look = { ...scope.text, bold: true };
  return axisTitle(child(axis, "c:title"), unitLabel, readDisplayUnit(axis), look, scope);
}

export function axisTitle(
  element: XmlElement | undefined,
  unitLabel: XmlElement | undefined,
  displayUnit: DisplayUnit | undefined,
  look: TextStyle,
  scope: ChartScope,
): ChartTitle | undefined {
  const title = element && readTitle(element, scope.automaticText("Axis Title"), look, scope);
  // A unit without a label element adds no line, so its factor alone never shows in the title.
  const unit =
    unitLabel && readTitle(unitLabel, scope.automaticText(displayUnit?.name ?? ""), look, scope);
  const shown = title ?? unit;
  if (!shown) return undefined;
  if (!title || !unit) return shown;
  // A title without runs becomes a single run, so the unit's can follow in a style of its own.
  const { runs = [{ ...title.style, text: title.text }] } = title;
  // Everything but text and runs stays the title's. "Sales" and "Thousands" give
  // "Sales\nThousands"; the line feed goes into the unit's run too, which keeps the joined runs
  // equal to the text.
  return {
    ...title,
    text: `${title.text}\n${unit.text}`,
    runs: [...runs, { ...unit.style, text: `\n${unit.text}` }],
  };
}

/** The texts of an axis: its labels, which look alike, and its title. */
export function axisTexts(labels: TextStyle, title: ChartTitle | undefined): AxisCommon {
  return {
    fontSizeHpt: labels.fontSizeHpt,
    fontFace: labels.fontFace,
    fontBold: labels.bold,
    fontItalic: labels.italic,
    fontColor: labels.color,
    title: title?.text,
    titleRichRuns: title?.runs,
    titleFontSizeHpt: title?.style.fontSizeHpt,
    titleFontColor: title?.style.color,
    titleFontBold: title?.style.bold,
    titleFontItalic: title?.style.italic,
    titleFontFace: title?.style.fontFace,
    titleRotation: title?.rotation,
    titleVerticalMode: title?.verticalMode,
    titleManualLayout: title?.layout,
    titleStyle: title?.box,
  };
}
