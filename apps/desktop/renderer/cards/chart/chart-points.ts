// What a chart draws: named series over categories, or formulas sampled over a range.
// A formula that has no value somewhere leaves a gap there.

import { evaluateUiNumber, fillTemplate } from "@orvane/protocol/cards/expression/evaluate";
import { formatUiNumber, type UiState } from "@orvane/protocol/cards/expression/values";
import {
  type ChartKind,
  UI_LIMITS,
  type UiNodeOf,
  type UiPlot,
} from "@orvane/protocol/cards/spec/nodes";

export interface ChartPoint {
  readonly x: string;
  /** One for each series, in their order. */
  readonly values: readonly (number | undefined)[];
}

export interface ChartSeries {
  readonly name: string;
  readonly kind: ChartKind;
  /** The series is measured on the right axis. */
  readonly right: boolean;
}

export interface ChartData {
  readonly points: readonly ChartPoint[];
  readonly series: readonly ChartSeries[];
}

export function chartData(node: UiNodeOf<"chart">, scope: UiState): ChartData {
  const { kind, plot, series = [], labels = [] } = node;
  if (plot) {
    return {
      points: samplePlot(plot, scope),
      series: plot.lines.map(({ name }) => ({
        name: fillTemplate(name, scope),
        kind,
        right: false,
      })),
    };
  }
  const length = Math.max(labels.length, ...series.map(({ values }) => values.length));
  return {
    points: Array.from({ length }, (_, index) => ({
      x: fillTemplate(labels[index] ?? String(index + 1), scope),
      values: series.map(({ values }) => evaluateUiNumber(values[index], scope)),
    })),
    series: series.map((one) => ({
      name: fillTemplate(one.name, scope),
      kind: one.kind ?? kind,
      right: one.axis === "right",
    })),
  };
}

const roundTo = (value: number, decimals: number) => Number(value.toFixed(decimals));

function samplePlot(plot: UiPlot, scope: UiState): ChartPoint[] {
  const from = evaluateUiNumber(plot.from, scope) ?? 0;
  const to = evaluateUiNumber(plot.to, scope) ?? from;
  const step = sampleStep(from, to, evaluateUiNumber(plot.step, scope));
  const points: ChartPoint[] = [];
  // Steps add up to a little more or less than the end.
  const end = to + step / 1e6;
  for (let at = from; at <= end && points.length <= UI_LIMITS.plotPoints; at += step) {
    const x = roundTo(at, 10);
    const values = plot.lines.map(({ y }) => {
      const value = evaluateUiNumber(y, { ...scope, x });
      return value === undefined ? undefined : roundTo(value, 6);
    });
    points.push({ x: formatUiNumber(x, 4), values });
  }
  return points;
}

function sampleStep(from: number, to: number, given: number | undefined): number {
  const span = to - from;
  const countsWhole = span > 0 && span <= 60 && Number.isInteger(from) && Number.isInteger(to);
  const step = given ?? (countsWhole ? 1 : span / 50);
  const isUsable = step > 0 && span / step <= UI_LIMITS.plotPoints;
  return isUsable ? step : span / UI_LIMITS.plotPoints || 1;
}

export function compactChartNumber(value: number): string {
  const size = Math.abs(value);
  if (size >= 1e9) return `${formatUiNumber(value / 1e9, 1)}B`;
  if (size >= 1e6) return `${formatUiNumber(value / 1e6, 1)}M`;
  // Four digits still fit beside the axis.
  if (size >= 1e4) return `${formatUiNumber(value / 1e3, 1)}K`;
  return shortChartNumber(value);
}

/** Two decimals, or what it takes for two digits: 0.004 is not 0. */
export function shortChartNumber(value: number): string {
  const firstDigit = -Math.floor(Math.log10(Math.abs(value)));
  return formatUiNumber(value, Number.isFinite(firstDigit) ? Math.max(2, firstDigit + 1) : 2);
}
