// Dash patterns as on and off lengths, beginning with on. Every length is a
// multiple of the line's width, so a thicker line has longer dashes.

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
