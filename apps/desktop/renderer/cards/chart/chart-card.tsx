// A chart in a card. This file brings the charting library along, so it loads with the
// first chart.

import type { UiState } from "@orvane/protocol/cards/expression/values";
import type { UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import { useMemo } from "react";
import {
  Area,
  Bar,
  CartesianGrid,
  ComposedChart,
  Legend,
  Line,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from "recharts";
import { uiTemplateText } from "../node-env.ts";
import {
  type ChartData,
  type ChartPoint,
  type ChartSeries,
  chartData,
  compactChartNumber,
  shortChartNumber,
} from "./chart-points.ts";

const CHART_PALETTE = [
  "var(--color-chart-1)",
  "var(--color-chart-2)",
  "var(--color-chart-3)",
  "var(--color-chart-4)",
  "var(--color-chart-5)",
  "var(--color-primary)",
];

/** If there are more points than these, dots would hide their line. */
const MOST_DOTS = 24;

const tick = { fontSize: 11, fill: "var(--color-muted-foreground)" };
/**
 * Both value axes share this, so they look alike. The width is fixed, which is why their numbers
 * go through compactChartNumber: 12345 becomes 12.3K.
 */
const valueAxis = { width: 48, tick, tickLine: false, axisLine: false } as const;

/** Entries stay as the agent listed them, and are not sorted by their names. */
const inOrder = () => 0;

interface ChartProps {
  readonly node: UiNodeOf<"chart">;
  readonly scope: UiState;
  readonly streaming: boolean;
}

/**
 * This is the default export because React's lazy, by which the card loads it, reads that one. The
 * place of a series ties everything together: values[2] of each point belongs to series[2], in the
 * drawing as in the table.
 */
export default function GenerativeUiChart({ node, scope, streaming }: ChartProps) {
  // Sampling a plot evaluates its formulas at each point, so the result is kept while node and
  // scope are the same objects. A change of streaming alone doesn't repeat it.
  const { points, series } = useMemo(() => chartData(node, scope), [node, scope]);
  // This has to stay below useMemo, since hooks must run in every render. A plot from 2 to 1, for
  // one, has no points and draws nothing, not even its title.
  if (points.length === 0 || series.length === 0) return null;
  const title = uiTemplateText({ scope, streaming })(node.title);
  // The right axis is there only if a series is measured on it, and it then takes the place of the
  // right margin. The left axis is always there, but the grid follows the right one if every
  // series does.
  const usesRight = series.some(({ right }) => right);
  // The tooltip and the hidden table both use this, so they tell the same number. With the unit
  // "kg", 0.004 becomes "0.004 kg", while a gap becomes an empty text and gets no unit.
  const withUnit = (value: unknown) => {
    const text = typeof value === "number" ? shortChartNumber(value) : String(value ?? "");
    return text && node.unit ? `${text} ${node.unit}` : text;
  };
  return (
    <figure className="min-w-0">
      {title && <figcaption className="mb-2 text-muted-foreground text-xs">{title}</figcaption>}
      <div className="h-52 w-full">
        <ResponsiveContainer width="100%" height="100%">
          <ComposedChart
            aria-label={title}
            data={[...points]}
            margin={{ top: 8, right: usesRight ? 0 : 8, bottom: 0, left: 0 }}
          >
            <CartesianGrid
              yAxisId={series.every(({ right }) => right) ? "right" : "left"}
              vertical={false}
              strokeDasharray="3 3"
              stroke="var(--color-border)"
            />
            <XAxis
              dataKey="x"
              tick={tick}
              tickLine={false}
              axisLine={false}
              minTickGap={16}
              interval="equidistantPreserveEnd"
            />
            <YAxis yAxisId="left" tickFormatter={compactChartNumber} {...valueAxis} />
            {usesRight && (
              <YAxis
                yAxisId="right"
                orientation="right"
                tickFormatter={compactChartNumber}
                {...valueAxis}
              />
            )}
            <Tooltip
              formatter={withUnit}
              contentStyle={{
                background: "var(--color-popover)",
                border: "1px solid var(--color-border)",
                borderRadius: 8,
                fontSize: 12,
              }}
              labelStyle={{ color: "var(--color-muted-foreground)" }}
              itemSorter={inOrder}
              cursor={{ fill: "var(--color-muted)", stroke: "var(--color-border)" }}
              isAnimationActive={false}
            />
            {series.length > 1 && <Legend itemSorter={null} wrapperStyle={{ fontSize: 12 }} />}
            {series.map((one, index) => drawnSeries(one, index, points.length))}
          </ComposedChart>
        </ResponsiveContainer>
      </div>
      <PointTable points={points} series={series} title={title} withUnit={withUnit} />
    </figure>
  );
}

interface PointTableProps extends ChartData {
  readonly title: string;
  readonly withUnit: (value: unknown) => string;
}

/**
 * The picture tells those who can't see it nothing. A table is never smaller than its words, so
 * the element around it is what hides it.
 */
function PointTable({ points, series, title, withUnit }: PointTableProps) {
  return (
    <div className="sr-only">
      <table aria-label={title}>
        <thead>
          <tr>
            <td />
            {series.map(({ name }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a series is its place
              <th key={index} scope="col">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {points.map(({ x, values }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place
            <tr key={index}>
              <th scope="row">{x}</th>
              {series.map((_series, column) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a series is its place
                <td key={column}>{withUnit(values[column])}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * This is called as a function and not used as a component, so that the chart's direct children
 * are Recharts' own Line, Area and Bar.
 */
function drawnSeries({ name, kind, right }: ChartSeries, index: number, pointCount: number) {
  // Colours start over after the sixth: the seventh series has index 6, and 6 % 6 is 0.
  const color = CHART_PALETTE[index % CHART_PALETTE.length] ?? "var(--color-primary)";
  // Animation is off because the data may change with the scope, and each change would set it
  // going again.
  const shared = {
    name,
    // Values are found by place and not by name, as two series may have the same name. An
    // undefined value leaves a gap in a line, for Recharts doesn't join across one unless told to.
    dataKey: ({ values }: ChartPoint) => values[index],
    yAxisId: right ? "right" : "left",
    isAnimationActive: false,
  };
  switch (kind) {
    case "line":
      return (
        <Line
          key={index}
          {...shared}
          type="monotone"
          stroke={color}
          strokeWidth={2}
          dot={pointCount <= MOST_DOTS}
        />
      );
    case "area":
      return (
        <Area
          key={index}
          {...shared}
          type="monotone"
          stroke={color}
          strokeWidth={2}
          fill={color}
          fillOpacity={0.15}
        />
      );
    // Only the two upper corners are rounded, so the bar stands flat on the axis.
    case "bar":
      return <Bar key={index} {...shared} fill={color} radius={[4, 4, 0, 0]} />;
  }
}
