// The measures that a line takes from a font: those read from the font's own file, or
// those that are known of a font of its name.

import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import { isWithin } from "@orvane/core/fonts/tables/sfnt-metrics";
import { isOfficeFace } from "./font-routes.ts";
import {
  type FaceName,
  referenceAverageWidth,
  referenceLineMetric,
} from "./reference-line-metrics.ts";
import type { FontMetricRecord, FontMetrics, ResolvedFace } from "./shaping-records.ts";

export function indexFontMetrics(records: Iterable<FontMetricRecord>): FontMetrics {
  const index = new Map<string, FontMetricRecord[]>();
  for (const record of records) {
    const key = faceKey(record);
    index.set(key, [...(index.get(key) ?? []), record]);
  }
  return index;
}

function faceKey({ family, weight, style }: FaceName): string {
  return `${normalizeFamilyKey(family)}|${weight}|${style}`;
}

export interface SegmentLineMetric extends FontMetricRecord {
  readonly source: "resource" | "reference";
}

export function segmentLineMetric(
  metrics: FontMetrics,
  font: ResolvedFace,
  text: string,
): SegmentLineMetric | undefined {
  const own = resolveRouteLineMetric(metrics, font, text);
  if (own) return { ...own, source: "resource" };
  const reference = isOfficeFont(font) ? referenceLineMetric(requestedFace(font)) : undefined;
  return reference && { ...reference, source: "reference" };
}

/**
 * The average width of a character, as a multiple of the font size. It is known of fonts
 * that came with a document or an application.
 */
export function segmentAverageWidth(
  metrics: FontMetrics,
  font: ResolvedFace,
  text: string,
): number | undefined {
  if (font.source !== "embedded" && font.source !== "local") return undefined;
  const own = resolveRouteLineMetric(metrics, font, `${text} `)?.averageCharWidthRatio;
  if (own || !isOfficeFont(font)) return own;
  return referenceAverageWidth(requestedFace(font));
}

/** Several files may serve one face; what they disagree about is not known. */
function resolveRouteLineMetric(
  metrics: FontMetrics,
  font: ResolvedFace,
  text: string,
): FontMetricRecord | undefined {
  if (font.source !== "embedded" && font.source !== "local") return undefined;
  const { resolvedFamily: family, resourceIdentity } = font;
  const { weight, style } = font.face ?? font;
  const records = metrics.get(faceKey({ family, weight, style })) ?? [];
  const covering = records.filter((record) => coversText(record, text));
  const own = covering.find((record) => record.sourceIdentity === resourceIdentity);
  return own && covering.every((record) => isSetAlike(record, own)) ? own : undefined;
}

function coversText({ unicodeRanges }: FontMetricRecord, text: string): boolean {
  if (!unicodeRanges) return true;
  return Array.from(text).every((character) => isWithin(unicodeRanges, character.codePointAt(0)!));
}

function isSetAlike(one: FontMetricRecord, other: FontMetricRecord): boolean {
  return (
    one.farEastCodePage === other.farEastCodePage &&
    one.lineHeightRatio === other.lineHeightRatio &&
    one.designAscentRatio === other.designAscentRatio &&
    one.designDescentRatio === other.designDescentRatio &&
    one.eastAsianLineHeightRatio === other.eastAsianLineHeightRatio &&
    one.averageCharWidthRatio === other.averageCharWidthRatio
  );
}

/** The built-in measures of a family are those of its real fonts, not of substitutes. */
export function isOfficeFont(face: ResolvedFace): boolean {
  return (face.source === "native" && face.installedFamily === true) || isOfficeFace(face);
}

export function requestedFace({ requestedFamily: family, weight, style }: ResolvedFace): FaceName {
  return { family, weight, style };
}
