// Arrowheads and the other ends of lines. Each is built in a frame of its own: the tip
// lies at the origin, the line comes in from the left. Ends grow with their line, but
// a line thinner than 2 points has the ends of one that is 2 points wide.

import type { Line, LineEnd } from "./drawing-records.ts";
import { type Charge, type RetainedPath, RetainedPathRecorder } from "./retained-path.ts";
import { type ResolvedStroke, resolveStroke } from "./stroke.ts";

export interface LineEndGeometry {
  readonly path: RetainedPath;
  readonly paint: "fill" | "stroke";
  readonly stroke: ResolvedStroke;
}

export interface LineEndBounds {
  readonly x0: number;
  readonly x1: number;
  readonly halfY: number;
}

/** All sizes are multiples of the line's width. */
const sizes = { sm: 2, med: 3, lg: 5 };
const notches = { sm: 1, med: 2, lg: 3 };
const openLengths = { sm: 2, med: 3, lg: 4.5 };
const openHalfWidths = { sm: 1.25, med: 1.75, lg: 2.5 };
const THINNEST_POINTS = 2;

type EndedLine = Pick<Line, "width">;

/** `scale` turns the line's units into device units, as do all measures here. */
function measure(
  { type, w = "med", len = "med" }: LineEnd,
  { width }: EndedLine,
  scale: number,
  unitsPerPoint: number,
) {
  const base = Math.max(width, THINNEST_POINTS * unitsPerPoint) * scale;
  const stroke = resolveStroke({ width, lineCap: type === "arrow" ? "round" : "butt" }, scale);
  const along = openLengths[len] * base;
  const across = openHalfWidths[w] * base;
  return {
    base,
    stroke,
    length: sizes[len] * base,
    halfWidth: (sizes[w] * base) / 2,
    notch: notches[len] * base,
    along,
    across,
    /** An open arrow's corner stays behind the tip, so that its sharp outer edge ends there. */
    setback: ((stroke.lineWidth / 2) * Math.hypot(along, across)) / across,
  };
}

/** Nothing for an end that shows nothing. */
export function lineEndGeometry(
  end: LineEnd,
  line: EndedLine,
  scale: number,
  unitsPerPoint: number,
  charge?: Charge,
): LineEndGeometry | undefined {
  const { stroke, length, halfWidth, notch, along, across, setback } = measure(
    end,
    line,
    scale,
    unitsPerPoint,
  );
  const { commands, sink } = new RetainedPathRecorder(charge);
  switch (end.type) {
    case "triangle":
    case "stealth":
      sink.moveTo(0, 0);
      sink.lineTo(-length, -halfWidth);
      if (end.type === "stealth") sink.lineTo(-notch, 0);
      sink.lineTo(-length, halfWidth);
      sink.closePath();
      break;
    case "arrow":
      sink.moveTo(-setback - along, -across);
      sink.lineTo(-setback, 0);
      sink.lineTo(-setback - along, across);
      break;
    case "diamond":
      sink.moveTo(length / 2, 0);
      sink.lineTo(0, -halfWidth);
      sink.lineTo(-length / 2, 0);
      sink.lineTo(0, halfWidth);
      sink.closePath();
      break;
    case "oval":
      sink.ellipse(0, 0, length / 2, halfWidth, 0, 0, 2 * Math.PI);
      break;
    default:
      return undefined;
  }
  const paint = end.type === "arrow" ? "stroke" : "fill";
  return Object.freeze({ path: Object.freeze(commands), paint, stroke });
}

/** How far before its tip the line has to stop. */
export function lineEndInset(
  end: LineEnd,
  line: EndedLine,
  scale: number,
  unitsPerPoint: number,
): number {
  const { base, length, notch, setback } = measure(end, line, scale, unitsPerPoint);
  switch (end.type) {
    case "triangle":
      return length - base / 2;
    case "stealth":
      return notch;
    case "arrow":
      return setback;
    default:
      return 0;
  }
}

export function lineEndBounds(
  end: LineEnd,
  line: EndedLine,
  scale: number,
  unitsPerPoint: number,
): LineEndBounds | undefined {
  const { stroke, length, halfWidth, along, across, setback } = measure(
    end,
    line,
    scale,
    unitsPerPoint,
  );
  const radius = stroke.lineWidth / 2;
  switch (end.type) {
    case "triangle":
    case "stealth":
      return { x0: -length, x1: 0, halfY: halfWidth };
    case "arrow":
      return { x0: -setback - along - radius, x1: 0, halfY: across + radius };
    case "diamond":
    case "oval":
      return { x0: -length / 2, x1: length / 2, halfY: halfWidth };
    default:
      return undefined;
  }
}

/** How far the end reaches from its tip, in any direction. */
export function lineEndExtent(
  end: LineEnd,
  line: EndedLine,
  scale: number,
  unitsPerPoint: number,
): number {
  const bounds = lineEndBounds(end, line, scale, unitsPerPoint);
  return bounds ? Math.hypot(Math.max(-bounds.x0, bounds.x1), bounds.halfY) : 0;
}
