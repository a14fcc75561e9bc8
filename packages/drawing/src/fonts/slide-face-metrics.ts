// The heights of well-known faces, as office applications see them. Slides take the
// lines of their text from these, never from the face that happens to be drawn, so that
// text stands where its author left it.

import {
  decorationOf,
  type FaceDecoration,
  type FontMetricProfile,
} from "@orvane/core/fonts/font-metric-profile";
import { officeLineMetrics } from "@orvane/core/fonts/line-metrics";
import { findFontMetricProfiles } from "@orvane/core/fonts/metric-profiles";
import type { LineBox } from "@orvane/core/text/body/body-geometry";

/** Each of the optional members is missing where the tables do not tell it. */
export interface SlideFaceMetrics {
  /** The part of a line that lies above the baseline, between 0 and 1. */
  readonly share: number;
  /** The measures are multiples of the font size. */
  readonly glyph?: LineBox;
  /**
   * The lines of bodies that keep to no rules of office applications, in multiples of the
   * font size.
   */
  readonly excel?: LineBox;
  readonly decoration?: FaceDecoration;
}

const familyAliases: ReadonlyMap<string, string> = new Map([
  ["palatino", "Palatino Linotype"],
  ["helvetica", "Arial"],
  ["helvetica neue", "Arial"],
]);

type Faces = readonly FontMetricProfile[];

/** Faces of another weight serve where the family has no more than that one. */
function facesOf(family: string, bold: boolean, italic: boolean): Faces {
  const trimmed = family.trim();
  const name = familyAliases.get(trimmed.toLocaleLowerCase("en-US")) ?? trimmed;
  const style = italic ? "italic" : "normal";
  const wanted = findFontMetricProfiles(name, { weight: bold ? 700 : 400, style });
  if (wanted.length > 0) return wanted;
  const all = findFontMetricProfiles(name, { style });
  return all.every(({ weight }) => weight === all[0]!.weight) ? all : [];
}

/** The weight of the face that a run gets. */
export function resolveProfileWeight(family: string, bold: boolean, italic: boolean): number {
  return facesOf(family, bold, italic)[0]?.weight ?? (bold ? 700 : 400);
}

const CACHE_SIZE = 256;
/** Least recently used first; null for faces without metrics. */
const cache = new Map<string, SlideFaceMetrics | null>();

export function slideFaceMetrics(
  family: string,
  bold: boolean,
  italic: boolean,
): SlideFaceMetrics | undefined {
  const name = family.trim().toLocaleLowerCase("en-US");
  const key = `${name}|${bold ? 700 : 400}|${italic ? "i" : "n"}`;
  const known = cache.get(key);
  cache.delete(key);
  const metrics = known === undefined ? (readMetrics(family, bold, italic) ?? null) : known;
  cache.set(key, metrics);
  if (cache.size > CACHE_SIZE) cache.delete(cache.keys().next().value!);
  return metrics ?? undefined;
}

function readMetrics(family: string, bold: boolean, italic: boolean): SlideFaceMetrics | undefined {
  const all = facesOf(family, bold, italic);
  const ofSystem = all.filter(({ source }) => source === "macos-supplemental");
  const faces =
    ofSystem.length > 0 ? ofSystem : all.filter(({ source }) => source === "office-mac");
  const [share] = commonValues(faces, shareOf) ?? [];
  if (share === undefined) return undefined;
  const glyph = commonValues(faces, glyphBoxOf);
  const excel = commonValues(faces, excelBoxOf, 0);
  const [decoration, ...others] = faces.map(decorationOf);
  const isCommon = others.every((one) => JSON.stringify(one) === JSON.stringify(decoration));
  return Object.freeze({
    share,
    ...(glyph && { glyph: lineBox(glyph) }),
    ...(excel && { excel: lineBox(excel) }),
    ...(decoration && isCommon && { decoration }),
  });
}

function lineBox([ascent, descent]: readonly number[]): LineBox {
  return Object.freeze({ ascent: ascent!, descent: descent! });
}

type ReadValues = (face: FontMetricProfile) => readonly number[] | undefined;

/** Values count only when every face has them and all say the same. */
function commonValues(
  faces: Faces,
  read: ReadValues,
  tolerance = 1e-12,
): readonly number[] | undefined {
  const [first, ...others] = faces.map(read);
  const agree = others.every((values) =>
    values?.every((value, index) => Math.abs(value - (first?.[index] ?? Number.NaN)) <= tolerance),
  );
  return agree ? first : undefined;
}

/** The heights above and below the baseline, in font units. */
function heightsOf({ typoMetrics, win }: FontMetricProfile): readonly number[] | undefined {
  if (!typoMetrics) return win;
  const [ascender, descender, lineGap] = typoMetrics;
  return [ascender + Math.max(0, lineGap), -descender];
}

function shareOf(face: FontMetricProfile): readonly number[] | undefined {
  const [ascent = 0, descent = 0] = heightsOf(face) ?? [];
  const share = ascent / (ascent + descent);
  return share > 0 && share < 1 ? [share] : undefined;
}

function glyphBoxOf(face: FontMetricProfile): readonly number[] | undefined {
  return face.unitsPerEm > 0 && shareOf(face)
    ? heightsOf(face)?.map((height) => height / face.unitsPerEm)
    : undefined;
}

function excelBoxOf(face: FontMetricProfile): readonly number[] | undefined {
  const { source, win, ...tables } = face;
  const faceSource = source === "macos-supplemental" ? "system" : "office-bundle";
  const box = win && officeLineMetrics({ faceSource, win, ...tables });
  return box && [box.ascentRatio, box.descentRatio];
}
