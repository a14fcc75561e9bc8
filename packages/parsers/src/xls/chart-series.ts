// One series of a chart: where its points come from, and how it looks.

import { element, solidFill, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { deviationsMarkup } from "./chart-deviations.ts";
import { labelsMarkup } from "./chart-labels.ts";
import {
  type ChartSurroundings,
  chartLookMarkup,
  invertedFill,
  markerMarkup,
  NO_LINE,
  storedText,
} from "./chart-looks.ts";
import { type ChartNode, chartType, nodeOf, nodesOf, numberAt } from "./chart-records.ts";
import {
  type ListedSeries,
  pointsMarkup,
  referenceMarkup,
  type SeriesSurroundings,
  sourceOf,
} from "./chart-sources.ts";
import { paletteColor } from "./xls-colors.ts";

export interface SeriesGroupNode {
  /** The name of the element that stands around the series. */
  readonly name: string;
  /**
   * It gives the format that its series share, and says whether the slices of a pie vary in
   * colour.
   */
  readonly group: ChartNode;
  /** All series of the chart, in their order. */
  readonly all: readonly ListedSeries[];
}

/**
 * A data format begins with the number of its point. This one means the series as a whole.
 */
const ALL_POINTS = 0xffff;

/** Automatic colours are numbers in the usual palette: first those of areas, then of lines. */
const FIRST_AREA = 24;
const FIRST_LINE = 32;
/**
 * After so many the colours repeat. A series at place 9 has 9 % 8 = 1, which is colour 25 for
 * areas and 33 for lines.
 */
const AUTOMATIC_COLORS = 8;

export function seriesMarkup(
  listed: ListedSeries,
  { name, group, all }: SeriesGroupNode,
  surroundings: SeriesSurroundings,
): XmlElement {
  const { node: series, index } = listed;
  const formats = nodesOf(series, chartType.dataFormat);
  const whole = wholeFormat(formats, group);
  const isLine = /line|scatter|radar/.test(name);
  const isXy = /scatter|bubble/.test(name);
  // Case must not matter here, or "c:ofPieChart" with its capital letter would be missed.
  const isPie = /pie|doughnut/i.test(name);
  const first = isLine ? FIRST_LINE : FIRST_AREA;
  const own = ofAllPoints(formats);
  // A series keeps its colour when others are removed, or move past it.
  const place = own ? numberAt(own, 4) : index;
  const color = paletteColor([], first + (place % AUTOMATIC_COLORS)) ?? "000000";
  const automatic = isLine ? { line: color } : { fill: color, line: "000000" };
  const data = (tag: string, kind: number) => pointsMarkup(tag, listed, kind, surroundings);
  // This text serves as the name only where the source of the name doesn't lead to cells.
  const written = storedText(series, surroundings);
  const title =
    referenceMarkup(listed, sourceOf.name, "c:strRef", surroundings) ??
    (written ? element("c:v", {}, written) : undefined);
  const inverted = invertedFill(whole);
  // Points that no line joins hand the colour of the series to their markers instead.
  const isJoined = numberAt(nodeOf(whole, chartType.line), 4) !== NO_LINE;
  // Both `c:idx` and `c:order` count through the whole chart, so series in different groups don't
  // share a number.
  return element("c:ser", {}, [
    valueElement("c:idx", index),
    valueElement("c:order", index),
    title && element("c:tx", {}, [title]),
    isPie ? undefined : chartLookMarkup(whole, surroundings, automatic),
    valueElement("c:invertIfNegative", inverted !== undefined),
    isLine
      ? markerMarkup(nodeOf(whole, chartType.marker), isJoined ? undefined : color)
      : undefined,
    ...(isPie ? sliceColors(series, group) : []),
    ...pointLooks(formats, surroundings),
    labelsMarkup(whole, listed, surroundings),
    ...deviationsMarkup(listed, all, surroundings),
    data(isXy ? "c:xVal" : "c:cat", sourceOf.categories),
    data(isXy ? "c:yVal" : "c:val", sourceOf.values),
    isXy ? data("c:bubbleSize", sourceOf.sizes) : undefined,
    valueElement("c:smooth", (numberAt(nodeOf(whole, chartType.seriesLook), 0) & 0x1) !== 0),
    inverted && invertedMarkup(inverted),
  ]);
}

/**
 * The base markup has no place for the second colour of inverted bars, so it goes into an
 * extension element.
 */
function invertedMarkup(fill: XmlElement): XmlElement {
  const look = element("c14:invertSolidFillFmt", {}, [element("c14:spPr", {}, [fill])]);
  return element("c:extLst", {}, [element("c:ext", {}, [look])]);
}

const ofAllPoints = (formats: readonly ChartNode[]) =>
  formats.find((format) => numberAt(format, 0) === ALL_POINTS);

/** What a series doesn't say of itself, its group says for all. */
function wholeFormat(formats: readonly ChartNode[], group: ChartNode): ChartNode | undefined {
  // The series' own children must come first: `nodeOf` takes the first record of a type, so those
  // of the group only fill the gaps. With just one of the two formats, that one is used unchanged.
  const own = ofAllPoints(formats);
  const shared = nodeOf(group, chartType.dataFormat);
  return own && shared
    ? { ...own, children: [...own.children, ...shared.children] }
    : (own ?? shared);
}

/**
 * The count comes from the file and can be as high as 65535, so it is limited before any elements
 * are made.
 */
const MOST_SLICES = 100;

/** Each slice has an automatic colour of its own; what its format says comes after it. */
function sliceColors(series: ChartNode, group: ChartNode): XmlElement[] {
  const isVaried = (numberAt(group, 16) & 0x1) !== 0;
  // The count of values is at 6 in the series' record. Without varied colours there are no
  // automatic slices.
  const count = isVaried ? Math.min(MOST_SLICES, numberAt(series, 6)) : 0;
  return Array.from({ length: count }, (_, index) => {
    // Slices go through 16 colours, 24 to 31 and then 32 to 39, before they repeat. Index 17 gives
    // 17 % 16 = 1 and so colour 25.
    const color = paletteColor([], FIRST_AREA + (index % (2 * AUTOMATIC_COLORS))) ?? "000000";
    const line = element("a:ln", { w: 9525 }, [solidFill("000000")]);
    return element("c:dPt", {}, [
      valueElement("c:idx", index),
      element("c:spPr", {}, [solidFill(color), line]),
    ]);
  });
}

function pointLooks(formats: readonly ChartNode[], surroundings: ChartSurroundings): XmlElement[] {
  // The format for all points is left out, as `wholeFormat` has already dealt with it. Its number,
  // 65535, would otherwise be written as that of a point.
  return formats
    .filter((format) => numberAt(format, 0) !== ALL_POINTS)
    .map((format) => {
      // A format without a slice record reads as 0, and then no `c:explosion` is written.
      const pulledOut = numberAt(nodeOf(format, chartType.slice), 0);
      return element("c:dPt", {}, [
        valueElement("c:idx", numberAt(format, 0)),
        pulledOut > 0 ? valueElement("c:explosion", pulledOut) : undefined,
        chartLookMarkup(format, surroundings, {}),
      ]);
    });
}
