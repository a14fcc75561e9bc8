// The fonts of a chart's texts as the canvas takes them. A face is a name or a
// reference to the theme; without one the theme's font for the role is used.

import { resolveChartFont } from "../../fonts/chart-font-families.ts";
import { familyStack, signFamilyList } from "../../fonts/family-stack.ts";
import { drawnWeight } from "../../fonts/family-weight.ts";
import type { AxisCommon } from "../axis-model.ts";
import type { ChartModel } from "../chart-model.ts";

/** Titles are written in the major font, everything else in the minor one. */
export type FontRole = "major" | "minor";

/** A CSS family list. */
export function chartFontFamily(
  chart: Pick<ChartModel, "themeMajorFontLatin" | "themeMinorFontLatin" | "cjkLanguage">,
  face: string | undefined,
  role: FontRole,
): string {
  const family =
    resolveChartFont(face ?? "", chart) ??
    resolveChartFont(role === "major" ? "+mj-lt" : "+mn-lt", chart);
  if (family) return familyStack(family, chart.cjkLanguage);
  return chart.cjkLanguage ? familyStack("Arial", chart.cjkLanguage) : signFamilyList("sans-serif");
}

export interface ChartFont {
  /** The size is counted in canvas units. */
  readonly size: number;
  readonly family: string;
  readonly bold?: boolean | undefined;
  readonly italic?: boolean | undefined;
}

export function fontText({ size, family, bold, italic }: ChartFont): string {
  const [first = ""] = family.split(",");
  // The list begins with the family that the chart names. Another may stand in for it.
  const weight = drawnWeight(first.replace(/^"|"$/g, ""), bold === true);
  return `${italic ? "italic " : ""}${weight === 400 ? "" : `${weight} `}${size}px ${family}`;
}

/** Of all texts but titles. Without a word, it is that of the theme. */
export function statedFont(
  chart: Parameters<typeof chartFontFamily>[0],
  size: number,
  stated: Pick<AxisCommon, "fontFace" | "fontBold" | "fontItalic"> = {},
): string {
  const { fontFace, fontBold: bold, fontItalic: italic } = stated;
  return fontText({ size, family: chartFontFamily(chart, fontFace, "minor"), bold, italic });
}
