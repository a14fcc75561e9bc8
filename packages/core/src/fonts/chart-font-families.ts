// The font families that a chart names, wherever in its model they stand.

import { normalizeFamilyKey } from "./family-key.ts";

export interface ChartThemeFonts {
  readonly themeMajorFontLatin?: unknown;
  readonly themeMinorFontLatin?: unknown;
}

/** Distinct names in the order found; theme references count as the theme's fonts. */
export function chartFontFamilies(chart: ChartThemeFonts): string[] {
  const families = new Set<string>();
  const seen = new Set<object>([chart]);
  const open: object[] = [chart];
  for (let record = open.pop(); record; record = open.pop()) {
    for (const [key, value] of Object.entries(record)) {
      if (typeof value === "string") {
        if (!namesFamily(key)) continue;
        const family = resolveChartFont(value, chart);
        if (family) families.add(family);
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

/** The same chart with other names for its families, by the keys of those that it has. */
export function applyChartFontSubstitutions<Chart extends object>(
  chart: Chart,
  names: ReadonlyMap<string, string> | undefined,
): Chart {
  if (!names || names.size === 0) return chart;
  const renamed = (value: object): object => {
    if (ArrayBuffer.isView(value)) return value;
    let isChanged = false;
    const entries = Object.entries(value).map(([key, member]): [string, unknown] => {
      const own = renamedMember(key, member);
      isChanged ||= own !== member;
      return [key, own];
    });
    if (!isChanged) return value;
    return Array.isArray(value) ? entries.map(([, own]) => own) : Object.fromEntries(entries);
  };
  const renamedMember = (key: string, member: unknown) => {
    if (typeof member === "object" && member !== null) return renamed(member);
    if (typeof member !== "string" || !namesFamily(key)) return member;
    return names.get(normalizeFamilyKey(member)) ?? member;
  };
  return renamed(chart) as Chart;
}

/** The family that a face names; nothing for references that the theme does not answer. */
export function resolveChartFont(face: string, theme: ChartThemeFonts): string | undefined {
  const font = face.startsWith("+mj")
    ? theme.themeMajorFontLatin
    : face.startsWith("+mn")
      ? theme.themeMinorFontLatin
      : face;
  const family = typeof font === "string" ? font.trim() : "";
  return family === "" || family.startsWith("+") ? undefined : family;
}
