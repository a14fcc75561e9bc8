// Trend lines and error bars. Each is a series of its own here, which names the series that it
// belongs to; error bars to either side are two of them.

import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { chartLookMarkup, storedText } from "./chart-looks.ts";
import { type ChartNode, chartType, nodeOf, numberAt, valuesOf } from "./chart-records.ts";
import {
  type ListedSeries,
  pointsMarkup,
  type SeriesSurroundings,
  sourceOf,
} from "./chart-sources.ts";

/** `all` are the series of the chart, which count from 1 for those that name them. */
export function deviationsMarkup(
  series: ListedSeries,
  all: readonly ListedSeries[],
  surroundings: SeriesSurroundings,
): XmlElement[] {
  // `index` counts from 0 and the stored parent from 1, so the series with index 2 owns those that
  // name 3.
  const own = all.filter(
    ({ node }) => numberAt(nodeOf(node, chartType.seriesParent), 0) === series.index + 1,
  );
  // `own` mixes trend lines with error bars. Each helper gives `undefined` for what isn't its
  // kind, and the empty list drops it.
  return [
    ...own.flatMap(({ node }) => trendMarkup(node, surroundings) ?? []),
    ...(["x", "y"] as const).flatMap((axis) => errorsMarkup(axis, own, surroundings) ?? []),
  ];
}

function lookMarkup(series: ChartNode, surroundings: SeriesSurroundings): XmlElement | undefined {
  // Handing over a colour makes automatic lines come out thin and black instead of as they were
  // last stored. No fill is named, so an automatic ground gives none.
  return chartLookMarkup(nodeOf(series, chartType.dataFormat), surroundings, { line: "000000" });
}

const curves = ["poly", "exp", "log", "power", "movingAvg"];

function trendMarkup(series: ChartNode, surroundings: SeriesSurroundings): XmlElement | undefined {
  const values = valuesOf(nodeOf(series, chartType.trendLine));
  if (!values) return undefined;
  // The reads from here to `backward` follow the order of the record and can't change places, even
  // where a value is used much later.
  const curve = curves[values.u8()] ?? "poly";
  const order = values.u8();
  const intercept = values.float();
  const [showsEquation, showsFit] = [values.u8() !== 0, values.u8() !== 0];
  const [forward, backward] = [values.float(), values.float()];
  const name = storedText(series, surroundings);
  // A straight line is stored as a polynomial of a low order: "poly" with 1 becomes "linear", with
  // 3 it stays "poly". For a moving average the same byte is the period.
  return element("c:trendline", {}, [
    name ? element("c:name", {}, name) : undefined,
    lookMarkup(series, surroundings),
    valueElement("c:trendlineType", curve === "poly" && order < 2 ? "linear" : curve),
    valueElement(curve === "movingAvg" ? "c:period" : "c:order", order),
    forward > 0 ? valueElement("c:forward", forward) : undefined,
    backward > 0 ? valueElement("c:backward", backward) : undefined,
    // One that is left open is no number.
    Number.isFinite(intercept) ? valueElement("c:intercept", intercept) : undefined,
    valueElement("c:dispRSqr", showsFit),
    valueElement("c:dispEq", showsEquation),
  ]);
}

const sidesOf = { x: { plus: 1, minus: 2 }, y: { plus: 3, minus: 4 } } as const;
const amounts = [undefined, "percentage", "fixedVal", "stdDev", "cust", "stdErr"];

/** Both sides of an axis say the same, but for lengths that are cells. */
function errorsMarkup(
  axis: keyof typeof sidesOf,
  own: readonly ListedSeries[],
  surroundings: SeriesSurroundings,
): XmlElement | undefined {
  // The first byte of the error bars says which side they are for, in the numbers of `sidesOf`.
  const sideAt = (side: number) =>
    own.find(({ node }) => nodeOf(node, chartType.errorBars)?.record.data[0] === side);
  const [plus, minus] = [sideAt(sidesOf[axis].plus), sideAt(sidesOf[axis].minus)];
  // The plus side speaks for both if it is there. With neither, the axis gets no error bars.
  const stated = plus ?? minus;
  const values = valuesOf(nodeOf(stated?.node, chartType.errorBars));
  if (!stated || !values) return undefined;
  // The side is known by now, so its byte is passed over.
  values.skip(1);
  const amount = amounts[values.u8()];
  const hasCaps = values.u8() !== 0;
  values.skip(1);
  // Lengths from cells may differ between the sides, so each side brings its own series. This
  // doesn't touch `values`, whose next number is still the shared length for `c:val`.
  const lengths = (tag: string, side: ListedSeries | undefined) =>
    side && amount === "cust" ? pointsMarkup(tag, side, sourceOf.values, surroundings) : undefined;
  return element("c:errBars", {}, [
    valueElement("c:errDir", axis),
    valueElement("c:errBarType", plus && minus ? "both" : plus ? "plus" : "minus"),
    valueElement("c:errValType", amount),
    valueElement("c:noEndCap", !hasCaps),
    lengths("c:plus", plus),
    lengths("c:minus", minus),
    valueElement("c:val", values.float()),
    lookMarkup(stated.node, surroundings),
  ]);
}
