// A line as the 2D context draws it. It is resolved once, at the scale of its
// device, and then painted, measured and kept in this form.

import type { Context2d } from "../canvas/context-2d.ts";
import { colorToCss } from "./colours.ts";
import { customDashPattern, leaveRoomForCaps, presetDashPattern } from "./dash-patterns.ts";
import type { Line, LineCap, LineJoin } from "./drawing-records.ts";

export interface ResolvedStroke {
  /** 0 for no line; a line that is there is at least a hairline of 0.5. */
  readonly lineWidth: number;
  readonly lineCap: LineCap;
  readonly lineJoin: LineJoin;
  readonly miterLimit: number;
  /** Lengths of strokes and gaps in turn. The list is empty for a solid line. */
  readonly dash: readonly number[];
}

const HAIRLINE = 0.5;

export const noLine: ResolvedStroke = Object.freeze({
  lineWidth: 0,
  lineCap: "butt",
  lineJoin: "miter",
  miterLimit: 10,
  dash: Object.freeze([]),
});

type StrokeLine = Pick<
  Line,
  "width" | "customDash" | "dashStyle" | "lineCap" | "lineJoin" | "miterLimit"
>;

/** `scale` turns the line's units into device units. */
export function resolveStroke(line: StrokeLine | undefined, scale: number): ResolvedStroke {
  if (!Number.isFinite(scale) || scale < 0) throw new RangeError("Invalid DrawingML stroke scale");
  if (!line) return noLine;
  if (!Number.isFinite(line.width) || line.width < 0) {
    throw new RangeError("Invalid DrawingML stroke width");
  }
  const lineWidth = Math.max(HAIRLINE, line.width * scale);
  const { lineCap = "butt", lineJoin = "miter", miterLimit = 10 } = line;
  const dash = leaveRoomForCaps(resolveDash(line, lineWidth), lineCap, lineWidth);
  const valid =
    Number.isFinite(lineWidth) &&
    Number.isFinite(miterLimit) &&
    miterLimit > 0 &&
    dash.every((length) => Number.isFinite(length) && length >= 0);
  if (!valid) throw new RangeError("Invalid resolved DrawingML stroke");
  // A dash without length has nothing but its caps to be seen by.
  const hasDots = dash.some((length, index) => index % 2 === 0 && length === 0);
  return Object.freeze({
    lineWidth,
    lineCap: lineCap === "butt" && hasDots ? "square" : lineCap,
    lineJoin,
    miterLimit,
    dash: Object.freeze(dash),
  });
}

function resolveDash({ customDash, dashStyle }: StrokeLine, lineWidth: number): number[] {
  if (customDash) return customDashPattern(customDash, lineWidth);
  return dashStyle ? presetDashPattern(dashStyle, lineWidth) : [];
}

/** The colour of a line without a fill of its own. */
export function lineColor({ color = "000000" }: Pick<Line, "color">): string {
  return colorToCss(color);
}

export function applyResolvedStroke(context: Context2d, stroke: ResolvedStroke): void {
  context.lineWidth = stroke.lineWidth;
  context.lineCap = stroke.lineCap;
  context.lineJoin = stroke.lineJoin;
  context.miterLimit = stroke.miterLimit;
  context.setLineDash([...stroke.dash]);
}
