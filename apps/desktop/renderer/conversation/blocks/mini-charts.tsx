/*
 * Draws small charts from a list of numbers: bars made of plain boxes, and a line as an SVG path.
 * Each chart is scaled by its own data, so equal heights in two charts need not mean equal values.
 * The line's points are worked out in a box 100 wide, which the SVG then stretches to the width it
 * gets.
 */
import { useId } from "react";

interface BarsProps {
  readonly data: readonly number[];
  readonly color: string;
  readonly labels?: readonly string[] | undefined;
}

export function MiniBarChart({ data, color, labels }: BarsProps) {
  // The 1 keeps empty or all-zero data from dividing by zero. With [2, 4] the scale is 4 and the
  // bars are 50% and 100% high. Zero and negative values get the least height, 4%, so that their
  // place can still be seen.
  const scale = Math.max(1, ...data);
  return (
    <div className="flex gap-1">
      {data.map((value, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={index}
          title={[labels?.[index], value].filter((part) => part !== undefined).join(": ")}
          className="min-w-0 flex-1"
        >
          <div className="flex h-12 items-end">
            <div
              data-solid=""
              className="w-full rounded-t-sm"
              style={{ height: `${Math.max(4, (value / scale) * 100)}%`, background: color }}
            />
          </div>
          {labels && (
            <div className="mt-1 truncate text-center text-muted-foreground text-xs">
              {labels[index]}
            </div>
          )}
          <span className="sr-only">{value}</span>
        </div>
      ))}
    </div>
  );
}

function sparklinePath(data: readonly number[], height: number): string {
  const least = Math.min(...data);
  // Equal values have a range of 0, which becomes 1, and the line then runs flat near the bottom.
  const range = Math.max(...data) - least || 1;
  return data
    .map((value, index) => {
      // Needs two points or more: a single one would be 0 / 0, and NaN in the path.
      const x = (index / (data.length - 1)) * 100;
      // SVG counts y downward, so the value is taken off the height. At height 40 the least value
      // lies at 38 and the greatest at 2, which leaves room for the stroke.
      const y = height - ((value - least) / range) * (height - 4) - 2;
      return `${index === 0 ? "M" : "L"} ${x.toFixed(2)} ${y.toFixed(2)}`;
    })
    .join(" ");
}

interface SparklineProps extends Omit<BarsProps, "labels"> {
  readonly fill?: boolean;
  readonly height?: number;
}

export function Sparkline({ data, color, fill = true, height = 40 }: SparklineProps) {
  // Hooks must run on each draw, so this stands before the early return. The id keeps one chart's
  // fill from pointing at the gradient of another.
  const gradient = useId();
  // An empty box of the same height keeps the layout still until there are two points.
  if (data.length < 2) return <div style={{ height }} />;
  const line = sparklinePath(data, height);
  return (
    <svg
      viewBox={`0 0 100 ${height}`}
      preserveAspectRatio="none"
      aria-hidden="true"
      className="w-full"
      style={{ height }}
    >
      {fill && (
        <>
          <defs>
            <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
              <stop offset="0" stopColor={color} stopOpacity={0.25} />
              <stop offset="1" stopColor={color} stopOpacity={0} />
            </linearGradient>
          </defs>
          <path d={`${line} L 100 ${height} L 0 ${height} Z`} fill={`url(#${gradient})`} />
        </>
      )}
      <path
        d={line}
        fill="none"
        stroke={color}
        strokeWidth={1.5}
        strokeLinecap="round"
        strokeLinejoin="round"
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}
