// The newer charts say little about how they look; a style part beside them says the rest,
// part by part: "title", "valueAxis", "gridlineMajor" …

import type { ChartLine, TextStyle } from "@orvane/core/chart/chart-model";
import { opaqueHex, readColor } from "../drawing/colours.ts";
import { child, type XmlElement } from "../xml/xml-element.ts";
import { chartLine, plainLine, readOutline } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { readTextStyle, textProperties } from "./chart-text.ts";

export interface ExtendedLook {
  /** Of what has a `cx:txPr` and a role in the style. */
  readonly text: (owner: XmlElement | undefined, role: string) => TextStyle;
  readonly line: (owner: XmlElement | undefined, role: string) => ChartLine;
}

export function extendedLook({
  file,
  relationships,
  context,
  text,
  colors,
}: ChartScope): ExtendedLook {
  const part = relationships.firstPart("chartStyle");
  const style = part === undefined ? undefined : file.readXml(part);
  return {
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
