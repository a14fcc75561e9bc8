// What only some kinds of charts have: the hole of a doughnut, the scale of bubbles, the
// second pie, the view of three-dimensional charts.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import type { ChartScope } from "./chart-scope.ts";
import { choiceValue, isSwitchedOn, numberValue, readNumber, textValue } from "./chart-values.ts";
import type { SeriesGroup } from "./plot-groups.ts";

/**
 * Settings of other kinds are left out of the record rather than set to undefined, so spreading
 * the result elsewhere does not overwrite anything with them. A pie with a second plot is told by
 * its element name, and can have the pie settings as well.
 */
export function readKindSettings(
  { element, kind, isThreeDimensional }: SeriesGroup,
  chart: XmlElement | undefined,
  { isOn }: ChartScope,
): Partial<ChartModel> {
  return {
    ...(isThreeDimensional && { view3D: readView(child(chart, "c:view3D"), isOn) }),
    ...(kind === "pie" && {
      firstSliceAngle: numberValue(element, "c:firstSliceAng"),
      holeSize: numberValue(element, "c:holeSize"),
    }),
    ...(element.name === "c:ofPieChart" && { ofPie: readOfPie(element) }),
    // Each series says for itself whether it has a line, markers or bends.
    ...(kind === "radar" && {
      radarStyle: textValue(element, "c:radarStyle") === "filled" ? "filled" : "marker",
    }),
    ...(kind === "surface" && { isWireframe: isSwitchedOn(element, "c:wireframe") }),
    ...(kind === "bubble" && {
      bubbleScale: numberValue(element, "c:bubbleScale"),
      showNegativeBubbles: isOn(element, "c:showNegBubbles"),
      sizeRepresents: choiceValue(element, "c:sizeRepresents", ["area", "w"]),
    }),
  };
}

function readView(
  view: XmlElement | undefined,
  isOn: ChartScope["isOn"],
): NonNullable<ChartModel["view3D"]> {
  // Three-dimensional charts get this record even without a `c:view3D`; its numbers are then
  // undefined. `isOn` is handed in because it belongs to the chart's scope.
  return {
    rotX: numberValue(view, "c:rotX"),
    rotY: numberValue(view, "c:rotY"),
    perspective: numberValue(view, "c:perspective"),
    rightAngleAxes: isOn(view, "c:rAngAx"),
    heightPercent: numberValue(view, "c:hPercent"),
    depthPercent: numberValue(view, "c:depthPercent"),
  };
}

function readOfPie(element: XmlElement): NonNullable<ChartModel["ofPie"]> {
  // A `val` that is no number drops its point, while 0 stays, being a valid index for the first
  // slice.
  const custom = childrenOf(child(element, "c:custSplit"), "c:secondPiePt").flatMap(
    (point) => readNumber(point.attributes.get("val")) ?? [],
  );
  // Any type but "bar" is read as "pie". The list of chosen points is left out when empty, so its
  // presence means that at least one was named.
  return {
    ofPieType: textValue(element, "c:ofPieType") === "bar" ? "bar" : "pie",
    splitType: choiceValue(element, "c:splitType", ["auto", "cust", "percent", "pos", "val"]),
    splitPos: numberValue(element, "c:splitPos"),
    secondPieSize: numberValue(element, "c:secondPieSize"),
    gapWidth: numberValue(element, "c:gapWidth"),
    ...(custom.length > 0 && { customSplitIndices: custom }),
  };
}
