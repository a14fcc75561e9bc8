// The sixteen colours of the highlighter, which files write by name.

const colors: ReadonlyMap<string, string> = new Map([
  ["black", "000000"],
  ["blue", "0000FF"],
  ["cyan", "00FFFF"],
  ["darkBlue", "000080"],
  ["darkCyan", "008080"],
  ["darkGray", "808080"],
  ["darkGreen", "008000"],
  ["darkMagenta", "800080"],
  ["darkRed", "800000"],
  ["darkYellow", "808000"],
  ["green", "00FF00"],
  ["lightGray", "C0C0C0"],
  ["magenta", "FF00FF"],
  ["red", "FF0000"],
  ["white", "FFFFFF"],
  ["yellow", "FFFF00"],
]);

/**
 * A name that is undefined or not in the map, "Yellow" with a capital included, gives "none". That
 * is a stated value, so it replaces a highlight from a weaker look, which undefined wouldn't do.
 */
export function highlightColor(name: string | undefined): string | "none" {
  return colors.get(name ?? "") ?? "none";
}
