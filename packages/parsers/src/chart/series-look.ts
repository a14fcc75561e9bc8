// How series and single points look. Lines, scatter and radar charts are drawn with a line
// and markers, everything else with a fill and perhaps a border.

import type { ChartSeries, MarkerSymbol, PointOverride } from "@orvane/core/chart/series-model";
import { child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import {
  chartLine,
  plainLine,
  readAreaLook,
  readOutline,
  readPartFill,
  readShapeStyle,
  seriesLine,
} from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { asIndex, choiceValue, numberValue, textValue } from "./chart-values.ts";
import type { SeriesGroup } from "./plot-groups.ts";

export interface SeriesPlace {
  readonly scope: ChartScope;
  readonly group: SeriesGroup;
  /** Decides which automatic colour and marker the series takes. */
  readonly index: number;
  /** The automatic one, six digits. */
  readonly color: string;
}

const AUTOMATIC_LINE_WIDTH = 28_575;
const AUTOMATIC_MARKER_SIZE = 7;

const automaticSymbols: readonly MarkerSymbol[] = [
  "diamond",
  "square",
  "triangle",
  "x",
  "star",
  "circle",
  "plus",
  "dot",
  "dash",
];
const symbols: readonly MarkerSymbol[] = [...automaticSymbols, "none", "picture"];

export function isLineGroup({ kind, element, isThreeDimensional }: SeriesGroup): boolean {
  if (kind === "radar") return textValue(element, "c:radarStyle") !== "filled";
  // Lines with a depth are bands, which have a fill.
  return (kind === "line" && !isThreeDimensional) || kind === "scatter" || kind === "stock";
}

export function readSeriesLook(series: XmlElement, place: SeriesPlace): Partial<ChartSeries> {
  const { group, scope, index, color } = place;
  if (!isLineGroup(group)) return readAreaLook(series, scope.context);
  const line = readLineLook(series, place);
  const marker = readMarker(child(series, "c:marker"), place);
  const hasMarkers = hasAutomaticMarkers(group, scope);
  const isShown = marker.markerSymbol !== "none" && (marker.markerSymbol || hasMarkers);
  return {
    color: line.lineColor ?? color,
    ...line,
    ...(isShown
      ? {
          markerSymbol: automaticSymbols[index % automaticSymbols.length],
          markerSize: AUTOMATIC_MARKER_SIZE,
          ...marker,
        }
      : { showMarker: false }),
  };
}

/** Tells whether series have markers that say nothing about them. */
function hasAutomaticMarkers({ kind, element }: SeriesGroup, { isOn }: ChartScope): boolean {
  if (kind === "line") return isOn(element, "c:marker");
  return kind === "scatter" || textValue(element, "c:radarStyle") === "marker";
}

/** The points of stock charts are joined by other means than lines. */
function readLineLook(owner: XmlElement, { scope, group, color }: SeriesPlace) {
  const automatic = group.kind === "stock" ? undefined : plainLine(color, AUTOMATIC_LINE_WIDTH);
  const properties = child(owner, "c:spPr");
  return {
    ...seriesLine(readOutline(properties, scope.context, automatic)),
    ...readShapeStyle(properties, scope.context),
  };
}

type Marker = Pick<PointOverride, "markerSymbol" | "markerSize" | "markerFill" | "markerLine">;

/**
 * Reads what the markup itself says of a marker. Members that it leaves out are absent, so
 * that the automatic ones or those of the series show through.
 */
function readMarker(marker: XmlElement | undefined, { scope }: SeriesPlace): Marker {
  const properties = child(marker, "c:spPr");
  const symbol = choiceValue(marker, "c:symbol", symbols);
  const size = numberValue(marker, "c:size");
  const fill = readPartFill(properties, scope.context);
  const hasOutline = child(properties, "a:ln") !== undefined;
  return {
    ...(symbol && { markerSymbol: symbol }),
    ...(size && { markerSize: size }),
    ...(fill && { markerFill: fill }),
    ...(hasOutline && { markerLine: chartLine(readOutline(properties, scope.context)) }),
  };
}

/** What an author changed about single points, and of slices how far they are pulled out. */
export function readPointLooks(
  series: XmlElement,
  pointCount: number,
  place: SeriesPlace,
): PointOverride[] {
  const looks = new Map<number, PointOverride>();
  const explosion = numberValue(series, "c:explosion");
  if (explosion) for (let idx = 0; idx < pointCount; idx++) looks.set(idx, { idx, explosion });
  for (const point of childrenOf(series, "c:dPt")) {
    const idx = asIndex(numberValue(point, "c:idx"));
    if (idx === undefined || idx >= pointCount) continue;
    const look = () =>
      isLineGroup(place.group)
        ? readLineLook(point, place)
        : readAreaLook(point, place.scope.context);
    looks.set(idx, {
      ...looks.get(idx),
      idx,
      ...(child(point, "c:spPr") && look()),
      ...readMarker(child(point, "c:marker"), place),
      explosion: numberValue(point, "c:explosion") ?? explosion,
    });
  }
  return [...looks.values()];
}
