// The legend and the table of a chart's numbers.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { readBoxStyle } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { readTextStyle, textProperties } from "./chart-text.ts";
import { isSwitchedOn, numberValue, textValue } from "./chart-values.ts";
import { readManualLayout } from "./manual-layout.ts";

/**
 * Gives an empty object where the chart has no legend, so showLegend is left out instead of being
 * false.
 */
export function readLegend(chart: XmlElement | undefined, scope: ChartScope): Partial<ChartModel> {
  const legend = child(chart, "c:legend");
  if (!legend) return {};
  const { context } = scope;
  // Must be read before the entries, which take this look as the base for texts of their own.
  const look = readTextStyle(textProperties(child(legend, "c:txPr")), scope.text, context);
  // An entry without an index counts as the first. A look of its own is set only where the entry
  // has text properties.
  const entries = childrenOf(legend, "c:legendEntry").map((entry) => {
    const own = textProperties(child(entry, "c:txPr"));
    return {
      idx: numberValue(entry, "c:idx") ?? 0,
      ...(isSwitchedOn(entry, "c:delete") && { deleted: true }),
      ...(own && { textOverride: readTextStyle(own, look, context) }),
    };
  });
  return {
    showLegend: true,
    legendPos: readLegendSide(textValue(legend, "c:legendPos")),
    legendOverlay: isSwitchedOn(legend, "c:overlay"),
    ...(entries.length > 0 && { legendEntries: entries }),
    legendManualLayout: readManualLayout(legend),
    legendTextStyle: look,
    legendStyle: readBoxStyle(child(legend, "c:spPr"), context),
  };
}

/**
 * An absent or unknown side becomes "r": "tr" stays "tr", while undefined gives "r".
 */
export function readLegendSide(side: string | undefined): ChartModel["legendPos"] {
  return side === "l" || side === "t" || side === "b" || side === "tr" ? side : "r";
}

/**
 * Gives undefined without a table. Its switches go through the isOn of the scope, not through
 * isSwitchedOn as in the legend, so a switch that is left out may count differently here.
 */
export function readDataTable(
  plotArea: XmlElement | undefined,
  { context, isOn, text }: ChartScope,
): ChartModel["dataTable"] {
  const table = child(plotArea, "c:dTable");
  if (!table) return undefined;
  const look = readTextStyle(textProperties(child(table, "c:txPr")), text, context);
  return {
    fontSizeHpt: look.fontSizeHpt,
    fontFace: look.fontFace,
    fontBold: look.bold,
    fontItalic: look.italic,
    fontColor: look.color,
    showKeys: isOn(table, "c:showKeys"),
    showHorzBorder: isOn(table, "c:showHorzBorder"),
    showVertBorder: isOn(table, "c:showVertBorder"),
    showOutline: isOn(table, "c:showOutline"),
  };
}
