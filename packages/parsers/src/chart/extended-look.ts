// The newer charts say little about how they look; a style part beside them says the rest,
// part by part: "title", "valueAxis", "gridlineMajor" …

import type { ChartModel } from "@orvane/core/chart/chart-model";
import type { ChartexStyle, ChartLine, TextStyle } from "@orvane/core/chart/look-model";
import { opaqueHex, readColor } from "../drawing/colours.ts";
import { child, type XmlElement } from "../xml/xml-element.ts";
import { chartLine, plainLine, readOutline, readShapeStyle, seriesLine } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { readTextStyle, textProperties } from "./chart-text.ts";

export interface ExtendedLook {
  /** The look of the texts in an element that has a `cx:txPr` and a role in the style. */
  readonly text: (owner: XmlElement | undefined, role: string) => TextStyle;
  readonly line: (owner: XmlElement | undefined, role: string) => ChartLine;
  /** What the chart's style says of its parts. The painter takes it where the parts say nothing. */
  readonly roles: StyleRoles;
}

type StyleRoles = Pick<
  ChartModel,
  "chartStyleRoles" | "chartexDataPointStyle" | "chartexDataPointLineStyle"
>;

export const AUTOMATIC_LINE_WIDTH = 28_575;
const black = { r: 0, g: 0, b: 0, alpha: 1 };

export function extendedLook({
  file,
  relationships,
  context,
  text,
  colors,
}: ChartScope): ExtendedLook {
  const part = relationships.firstPart("chartStyle");
  const style = part === undefined ? undefined : file.readXml(part);
  const shapeOf = (role: string) => child(child(style, `cs:${role}`), "cs:spPr");
  const effectsOf = (role: string) => readShapeStyle(shapeOf(role), context);
  const outlineOf = (role: string): ChartexStyle | undefined => {
    const styled = readOutline(shapeOf(role), { ...context, placeholder: black });
    if (!styled) return undefined;
    const { lineColor, lineWidthEmu, chartexStyle } = seriesLine(styled);
    const geometry = { ...chartexStyle, lineWidthEmu };
    // A line in the colour of its series names none itself.
    const isColored = readOutline(shapeOf(role), context) !== undefined;
    if (!isColored) return { ...geometry, linePaints: undefined };
    return lineColor === undefined ? geometry : { ...geometry, lineColors: [lineColor] };
  };
  return {
    roles: {
      chartStyleRoles: {
        chartArea: effectsOf("chartArea"),
        title: effectsOf("title"),
        axisTitle: effectsOf("axisTitle"),
        dataPointLine: effectsOf("dataPointLine"),
      },
      chartexDataPointStyle: outlineOf("dataPoint"),
      chartexDataPointLineStyle: outlineOf("dataPointLine") ?? {
        lineWidthEmu: AUTOMATIC_LINE_WIDTH,
      },
    },
    text: (owner, role) => {
      const styled = child(style, `cs:${role}`);
      const color = readColor(child(styled, "cs:fontRef"), context);
      const base = color ? { ...text, color: opaqueHex(color) } : text;
      const look = readTextStyle(child(styled, "cs:defRPr"), base, context);
      return readTextStyle(textProperties(child(owner, "cx:txPr")), look, context);
    },
    line: (owner, role) => {
      const styled = child(child(child(style, `cs:${role}`), "cs:spPr"), "a:ln");
      const automatic = styled ?? plainLine(colors.lines, 9525);
      return chartLine(readOutline(child(owner, "cx:spPr"), context, automatic));
    },
  };
}
