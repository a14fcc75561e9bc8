// The ground that a chart stands on. Charts on slides and pages let what lies below show
// through; those of worksheets are white with a border, unless they say otherwise.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { readFill } from "../drawing/fills.ts";
import { child } from "../xml/xml-element.ts";
import { chartLine, plainLine, readOutline, readShapeStyle } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";

export function readChartArea(scope: ChartScope): Partial<ChartModel> {
  const { root, context, colors, isInWorkbook, isOn } = scope;
  const properties = child(root, "c:spPr") ?? child(root, "cx:spPr");
  const automaticFill = isInWorkbook
    ? ({ fillType: "solid", color: colors.ground } as const)
    : undefined;
  const fill = readFill(properties, context) ?? automaticFill;
  const automaticLine = isInWorkbook ? plainLine(colors.lines, 9525) : undefined;
  const border = readOutline(properties, context, automaticLine);
  const line = border && chartLine(border);
  return {
    roundedCorners: root.name === "c:chartSpace" && isOn(root, "c:roundedCorners"),
    ...(fill && fill.fillType !== "none" && { chartFill: fill }),
    ...(line && {
      chartBorderLineFill: line.fill,
      chartBorderColor: line.color,
      chartBorderWidthEmu: line.widthEmu,
      chartBorderDash: line.dash,
      chartBorderCustomDash: line.customDash,
      chartBorderCap: line.cap,
      chartBorderJoin: line.join,
      chartBorderCompound: border.cmpd,
    }),
    chartAreaStyle: readShapeStyle(properties, context),
  };
}
