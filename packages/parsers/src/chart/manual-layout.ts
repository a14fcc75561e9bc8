// Where an author moved a part of a chart to.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { descendant, type XmlElement } from "../xml/xml-element.ts";
import { choiceValue, numberValue } from "./chart-values.ts";

/** Reads the `c:layout` of an element; nothing when the part stands where it would by itself. */
export function readManualLayout(
  owner: XmlElement | undefined,
): ChartModel["plotAreaManualLayout"] {
  const layout = descendant(owner, "c:layout", "c:manualLayout");
  if (!layout) return undefined;
  const mode = (name: string) => choiceValue(layout, name, ["edge", "factor"]);
  return {
    layoutTarget: choiceValue(layout, "c:layoutTarget", ["inner", "outer"]),
    x: numberValue(layout, "c:x"),
    y: numberValue(layout, "c:y"),
    w: numberValue(layout, "c:w"),
    h: numberValue(layout, "c:h"),
    xMode: mode("c:xMode"),
    yMode: mode("c:yMode"),
    wMode: mode("c:wMode"),
    hMode: mode("c:hMode"),
  };
}
