// Dash patterns as on and off lengths, beginning with on. Every length is a
// multiple of the line's width, so a thicker line has longer dashes.

import type { LineCap } from "./drawing-records.ts";

const presets: ReadonlyMap<string, readonly number[]> = new Map([
  ["dot", [1, 3]],
  ["dash", [4, 3]],
  ["lgDash", [8, 3]],
  ["dashDot", [4, 3, 1, 3]],
  ["lgDashDot", [8, 3, 1, 3]],
  ["lgDashDotDot", [8, 3, 1, 3, 1, 3]],
  ["sysDash", [3, 1]],
  ["sysDot", [1, 1]],
  ["sysDashDot", [3, 1, 1, 1]],
  ["sysDashDotDot", [3, 1, 1, 1, 1, 1]],
]);

/** Empty, that is solid, for "solid" and names that are not known. */
export function presetDashPattern(dashStyle: string, lineWidth: number): number[] {
  return customDashPattern(presets.get(dashStyle) ?? [], lineWidth);
}

export function customDashPattern(customDash: readonly number[], lineWidth: number): number[] {
  return customDash.map((length) => length * lineWidth);
}

/**
 * Round and square ends are part of a dash, while the 2D context adds them to it: without
 * this, round dots would flow into one line.
 */
export function leaveRoomForCaps(dash: number[], cap: LineCap, lineWidth: number): number[] {
  if (cap === "butt") return dash;
  // A square dot without any length would not turn with its line.
  const most = cap === "square" ? 0.99 * lineWidth : lineWidth;
  const ends = dash.map((length, index) => (index % 2 === 0 ? Math.min(length, most) : 0));
  return dash.map((length, index) => length - ends[index]! + (ends[index - 1] ?? 0));
}
