// What is known of the faces of office applications and systems without reading their
// files. It counts for the real faces only: a substitute has measures of its own.

import {
  decorationOf,
  type FaceDecoration,
  type FaceStyle,
  type FontMetricProfile,
} from "@orvane/core/fonts/font-metric-profile";
import { wordLineMetrics } from "@orvane/core/fonts/line-metrics";
import { findFontMetricProfiles } from "@orvane/core/fonts/metric-profiles";
import type { FontMetricRecord } from "./shaping-records.ts";

export interface FaceName {
  readonly family: string;
  readonly weight: number;
  readonly style: FaceStyle;
}

/** The first group that knows the family speaks for it. */
const sourceGroups = [
  ["office-mac"],
  ["macos-system", "macos-supplemental"],
  ["published-open-font"],
] as const;

function profilesOf({ family, weight, style }: FaceName): readonly FontMetricProfile[] {
  for (const sources of sourceGroups) {
    const profiles = sources.flatMap((source) =>
      findFontMetricProfiles(family, { source, weight, style, format: "docx" }),
    );
    if (profiles.length > 0) return profiles;
  }
  return [];
}

export function referenceLineMetric(face: FaceName): FontMetricRecord | undefined {
  return agreedValue(profilesOf(face), (profile) => {
    const [hheaAscent, hheaDescent, hheaLineGap] = profile.hhea;
    const [winAscent, winDescent] = profile.win ?? [];
    const { unitsPerEm, farEastCodePage } = profile;
    const hhea = { hheaAscent, hheaDescent, hheaLineGap };
    const ratios = wordLineMetrics({ unitsPerEm, ...hhea, winAscent, winDescent, farEastCodePage });
    return ratios && { ...face, ...ratios, farEastCodePage };
  });
}

/** The average width of a character, as a multiple of the font size. */
export function referenceAverageWidth(face: FaceName): number | undefined {
  return agreedValue(profilesOf(face), ({ xAvgCharWidth, unitsPerEm }) =>
    xAvgCharWidth > 0 ? xAvgCharWidth / unitsPerEm : undefined,
  );
}

export function referenceDecoration(face: FaceName): FaceDecoration | undefined {
  return agreedValue(profilesOf(face), decorationOf);
}

/** Faces that share a name have to share the value, or nobody knows whose it is. */
function agreedValue<Value>(
  profiles: readonly FontMetricProfile[],
  read: (profile: FontMetricProfile) => Value | undefined,
): Value | undefined {
  const [first, ...others] = profiles.map(read);
  const agrees = (other: Value | undefined) => JSON.stringify(other) === JSON.stringify(first);
  return others.every(agrees) ? first : undefined;
}
