// Line heights of well-known faces, for text whose face cannot be asked.

import type { FontMetricProfile } from "../../fonts/font-metric-profile.ts";
import { findFontMetricProfiles } from "../../fonts/metric-profiles.ts";
import type { LineBox } from "./body-geometry.ts";

/**
 * Asks for weight and style together, then weight alone, then the bare family, and keeps the first
 * query that finds something. A wrong slant is thus accepted before a wrong weight; undefined
 * means that all three came back empty.
 */
export function metricProfileForFace(
  family: string,
  bold: boolean,
  italic: boolean,
): FontMetricProfile | undefined {
  const weight = bold ? 700 : 400;
  const style = italic ? "italic" : "normal";
  const queries = [{ weight, style }, { weight }, {}];
  const profiles = queries
    .map((query) => findFontMetricProfiles(family, query))
    .find((found) => found.length > 0);
  // Several profiles may match equally well, so their source decides, with the first found as the
  // last resort.
  return (
    profiles?.find(({ source }) => source === "macos-supplemental") ??
    profiles?.find(({ source }) => source === "office-mac") ??
    profiles?.[0]
  );
}

/** All measures are multiples of the font size. */
export function profileLineMetrics(
  family: string,
  bold: boolean,
  italic: boolean,
): LineBox | undefined {
  const profile = metricProfileForFace(family, bold, italic);
  // Written as a negation so that NaN is turned away along with zero before the divisions.
  if (!profile || !(profile.unitsPerEm > 0)) return undefined;
  const { typoMetrics, win, unitsPerEm } = profile;
  if (typoMetrics) {
    // The whole gap goes above the baseline, and a negative one counts as 0. With 2000 units,
    // [1500, -500, 200] gives ascent 0.85 and descent 0.25.
    const [ascender, descender, lineGap] = typoMetrics;
    return {
      ascent: (ascender + Math.max(0, lineGap)) / unitsPerEm,
      descent: -descender / unitsPerEm,
    };
  }
  return win && { ascent: win[0] / unitsPerEm, descent: win[1] / unitsPerEm };
}
