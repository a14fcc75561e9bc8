// What joins the lines of a group at each category, as in stock charts.

import type { PlotGroup } from "@orvane/core/chart/chart-model";
import type { BoxStyle, ChartLine } from "@orvane/core/chart/look-model";
import { readFill } from "../drawing/fills.ts";
import { child, type XmlElement } from "../xml/xml-element.ts";
import { chartLine, plainLine, readBoxStyle, readOutline } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { numberValue } from "./chart-values.ts";

/**
 * An element that is present but empty still draws something: its look then comes from the
 * automatic line and the colours of the scope.
 */
export function readLineDecorations(
  group: XmlElement,
  scope: ChartScope,
): Pick<PlotGroup, "highLowLines" | "dropLines" | "upDownBars"> {
  const { context, colors } = scope;
  // 9525 EMU are three quarters of a point, as 12700 make one point.
  const automaticLine = plainLine(colors.text, 9525);
  const line = (name: string): ChartLine | undefined => {
    const element = child(group, name);
    return element && chartLine(readOutline(child(element, "c:spPr"), context, automaticLine));
  };
  const bars = child(group, "c:upDownBars");
  // Works without the named element too: the fill is then the given colour. The fill comes after
  // the spread, so that it replaces one from readBoxStyle.
  const box = (name: string, color: string): BoxStyle => {
    const properties = child(child(bars, name), "c:spPr");
    const fillPaint = readFill(properties, context) ?? { fillType: "solid", color };
    return { ...readBoxStyle(properties, context, automaticLine), fillPaint };
  };
  // Up bars default to the ground colour and down bars to the text colour, which keeps the two
  // apart.
  return {
    highLowLines: line("c:hiLowLines"),
    dropLines: line("c:dropLines"),
    ...(bars && {
      upDownBars: {
        gapWidth: numberValue(bars, "c:gapWidth"),
        up: box("c:upBars", colors.ground),
        down: box("c:downBars", colors.text),
      },
    }),
  };
}
