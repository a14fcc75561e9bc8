// Error bars and trendlines. Files say how far a value may be off in several ways; records
// have a length for every point.

import type { ErrorBars, TrendLine } from "@orvane/core/chart/series-model";
import { child, type XmlElement } from "../xml/xml-element.ts";
import { chartLine, plainLine, readOutline } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { choiceValue, numberValue, textValue } from "./chart-values.ts";
import { readFormatCode } from "./number-formats.ts";
import { numbersOf, readStoredPoints } from "./stored-points.ts";

/**
 * One entry for each point, with null where the point has no value.
 */
type Values = readonly (number | null)[];

const THIN_LINE = 9525;

/** `xValues` are those of scatter charts. */
export function readErrorBars(
  bars: XmlElement,
  values: Values,
  xValues: Values,
  { context, colors, isOn }: ScopeOfLines,
): ErrorBars {
  const direction = choiceValue(bars, "c:errDir", ["x", "y"]);
  const sides = textValue(bars, "c:errBarType");
  // Without a direction the bars measure the values, as they do for "y".
  const measured = direction === "x" ? xValues : values;
  // Gives a function of the side, because only custom lengths differ between plus and minus.
  const lengths = errorLengths(bars, measured);
  const isOfSeries = textValue(bars, "c:errValType") === "stdDev";
  // A side that is not drawn still gets a list as long as the values.
  const none = values.map(() => null);
  const automatic = plainLine(colors.text, THIN_LINE);
  return {
    plus: sides === "minus" ? none : lengths("c:plus"),
    minus: sides === "plus" ? none : lengths("c:minus"),
    offsets: isOfSeries ? distancesFromMean(measured) : undefined,
    direction,
    noEndCap: isOn(bars, "c:noEndCap"),
    line: chartLine(readOutline(child(bars, "c:spPr"), context, automatic)),
  };
}

type ScopeOfLines = Pick<ChartScope, "context" | "colors" | "isOn">;

/**
 * The amount is 0 when none is stored. The returned function takes the name of the element for the
 * side, which matters only for custom lengths.
 */
function errorLengths(bars: XmlElement, values: Values): (side: string) => Values {
  const amount = numberValue(bars, "c:val") ?? 0;
  // Points without a value stay null, so they get no bar.
  const same = (length: number) => () => values.map((value) => (value === null ? null : length));
  switch (textValue(bars, "c:errValType")) {
    case "cust":
      return (side) => {
        const lengths = numbersOf(readStoredPoints(child(bars, side), values.length));
        // A single length is meant for all points.
        return lengths.length === 1 ? values.map(() => lengths[0] ?? null) : lengths;
      };
    case "percentage":
      // Null and 0 pass through as they are. Lengths are never negative: a value of -50 with an
      // amount of 10 gives 5.
      return () => values.map((value) => value && Math.abs((value * amount) / 100));
    case "stdDev":
      // The amount is a multiple of the deviation. Values 2, 4 and 6 have a variance of 4, so an
      // amount of 1.5 gives a length of 3 everywhere.
      return same(amount * Math.sqrt(variance(values)));
    case "stdErr":
      // The amount plays no part here. Without known values the division yields NaN, but it never
      // shows, since `same` then returns null for every point.
      return same(Math.sqrt(variance(values) / values.filter((value) => value !== null).length));
    default:
      return same(amount);
  }
}

function meanOf(known: readonly number[]): number {
  return known.reduce((sum, value) => sum + value, 0) / known.length;
}

/**
 * Bars of the standard deviation are centred on the mean of the series, not on each point. Values
 * 2, 4 and 9 have the mean 5, so the offsets are 3, 1 and -4.
 */
function distancesFromMean(values: Values): Values {
  const mean = meanOf(values.filter((value) => value !== null));
  return values.map((value) => (value === null ? null : mean - value));
}

/** The variance of a sample, which divides by one less than the count. */
function variance(values: Values): number {
  const known = values.filter((value) => value !== null);
  // Fewer than two values have no spread, and a single one would divide by zero below.
  if (known.length < 2) return 0;
  const mean = meanOf(known);
  const squares = known.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  return squares / (known.length - 1);
}

const curves = ["linear", "exp", "log", "movingAvg", "poly", "power"] as const;

/**
 * An unknown or missing type is read as linear. Settings such as order and period are taken as
 * stored, whatever the type, and stay undefined where the file has none.
 */
export function readTrendLine(
  line: XmlElement,
  seriesColor: string,
  { context, isOn }: ChartScope,
): TrendLine {
  // The line takes the colour of its series unless the outline in the markup says otherwise.
  const automatic = plainLine(seriesColor, 19_050);
  const properties = child(line, "c:spPr");
  return {
    type: choiceValue(line, "c:trendlineType", curves) ?? "linear",
    order: numberValue(line, "c:order"),
    period: numberValue(line, "c:period"),
    forward: numberValue(line, "c:forward"),
    backward: numberValue(line, "c:backward"),
    intercept: numberValue(line, "c:intercept"),
    name: child(line, "c:name")?.text,
    displayEquation: isOn(line, "c:dispEq"),
    displayRSquared: isOn(line, "c:dispRSqr"),
    formatCode: readFormatCode(child(line, "c:trendlineLbl")),
    line: {
      ...chartLine(readOutline(properties, context, automatic)),
      // Dots tell it from the line of the series where its author gave it no look.
      ...(!child(properties, "a:ln") && { dash: "sysDot" }),
    },
  };
}
