// The labels of a series. What they say is a part of the series' look; how they look, and where
// they stand, is told by texts of the chart that are linked to the series.

import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { chartLookMarkup, textLookMarkup } from "./chart-looks.ts";
import { type ChartNode, chartType, nodeOf, numberAt } from "./chart-records.ts";
import type { ListedSeries, SeriesSurroundings } from "./chart-sources.ts";

/** What a text is linked to: the labels of a series, and then which of them. */
const LABELS = 4;
const ALL_POINTS = 0xffff;
/** Counted from 1. Labels that the author moved, or left to the program, have no such place. */
const places = ["outEnd", "inEnd", "ctr", "inBase", "t", "b", "l", "r", "bestFit"];

export function labelsMarkup(
  format: ChartNode | undefined,
  series: ListedSeries,
  surroundings: SeriesSurroundings,
): XmlElement | undefined {
  const flags = numberAt(nodeOf(format, chartType.label), 0);
  if (flags === 0) return undefined;
  const shows = (bits: number) => (flags & bits) !== 0;
  return element("c:dLbls", {}, [
    ...lookMarkup(series, surroundings),
    valueElement("c:showLegendKey", false),
    valueElement("c:showVal", shows(0x1)),
    valueElement("c:showCatName", shows(0x14)),
    valueElement("c:showSerName", shows(0x40)),
    valueElement("c:showPercent", shows(0x6)),
    valueElement("c:showBubbleSize", shows(0x20)),
    valueElement("c:showLeaderLines", false),
  ]);
}

function lookMarkup(
  { index }: ListedSeries,
  surroundings: SeriesSurroundings,
): (XmlElement | undefined)[] {
  const box = surroundings.textBoxes.find((one) => {
    const link = nodeOf(one, chartType.linkedObject);
    return [LABELS, index, ALL_POINTS].every((wanted, at) => numberAt(link, 2 * at) === wanted);
  });
  if (!box) return [];
  const source = nodeOf(box, chartType.source);
  const hasFormat = (numberAt(source, 2) & 0x1) !== 0;
  const formatCode = surroundings.formatOf(numberAt(source, 4));
  const place = places[(numberAt(box, 28) & 0xf) - 1];
  return [
    hasFormat ? element("c:numFmt", { formatCode, sourceLinked: false }) : undefined,
    chartLookMarkup(nodeOf(box, chartType.frame), surroundings, {}),
    textLookMarkup(box, surroundings, numberAt(box, 30) || undefined),
    place ? valueElement("c:dLblPos", place) : undefined,
  ];
}
