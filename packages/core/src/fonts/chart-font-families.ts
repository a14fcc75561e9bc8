// The font families that a chart names, wherever in its model they stand.

/** Distinct names in the order found; theme references count as the theme's fonts. */
export function chartFontFamilies(chart: object): string[] {
  const theme = chart as Readonly<Record<string, unknown>>;
  const families = new Set<string>();
  const seen = new Set<object>([chart]);
  const open: object[] = [chart];
  for (let record = open.pop(); record; record = open.pop()) {
    for (const [key, value] of Object.entries(record)) {
      if (typeof value === "string") {
        if (!namesFamily(key)) continue;
        const family = resolveThemeFont(value, theme).trim();
        if (family !== "" && !family.startsWith("+")) families.add(family);
      } else if (typeof value === "object" && value !== null && !ArrayBuffer.isView(value)) {
        if (seen.has(value)) continue;
        seen.add(value);
        open.push(value);
      }
    }
  }
  return [...families];
}

function namesFamily(key: string): boolean {
  return (
    key === "fontFace" ||
    /^[A-Za-z]+FontFace$/.test(key) ||
    key === "themeMajorFontLatin" ||
    key === "themeMinorFontLatin"
  );
}

function resolveThemeFont(value: string, theme: Readonly<Record<string, unknown>>): string {
  const font = value.startsWith("+mj")
    ? theme.themeMajorFontLatin
    : value.startsWith("+mn")
      ? theme.themeMinorFontLatin
      : value;
  return typeof font === "string" ? font : "";
}
