// The sizes of a face that metafiles rely on: a text's height may mean the
// whole line, and its width an average character. In parts of the em.

import type { Context2d } from "../../canvas/context-2d.ts";
import {
  decorationOf,
  type FaceDecoration,
  type FontMetricProfile,
} from "../../fonts/font-metric-profile.ts";
import { findFontMetricProfiles } from "../../fonts/metric-profiles.ts";
import type { LogicalFont } from "./logical-font.ts";

export interface FaceMetrics {
  readonly ascentEm: number;
  readonly descentEm: number;
  /** Answering may take the measuring of letters. */
  readonly avgCharWidthEm: () => number;
}

const PROBE_SIZE = 1000;

/** How often each letter stands in English text, of a thousand characters. */
const letterWeights: readonly (readonly [letter: string, weight: number])[] = [
  ["a", 64],
  ["b", 14],
  ["c", 27],
  ["d", 35],
  ["e", 100],
  ["f", 20],
  ["g", 14],
  ["h", 42],
  ["i", 63],
  ["j", 3],
  ["k", 6],
  ["l", 35],
  ["m", 20],
  ["n", 56],
  ["o", 56],
  ["p", 17],
  ["q", 4],
  ["r", 49],
  ["s", 56],
  ["t", 71],
  ["u", 31],
  ["v", 10],
  ["w", 18],
  ["x", 3],
  ["y", 18],
  ["z", 2],
  [" ", 166],
];

function profileOf({ face, italic }: LogicalFont, weight: number): FontMetricProfile | undefined {
  const style = italic ? "italic" : "normal";
  for (const query of [{ weight, style }, { style }, {}]) {
    const [profile] = findFontMetricProfiles(face, query);
    if (profile) return profile;
  }
  return undefined;
}

/** `fontAt` gives the CSS font of the text at a size in pixels. */
export function measureFace(
  context: Context2d,
  font: LogicalFont,
  fontAt: (sizePx: number) => string,
  weight: number,
): FaceMetrics | undefined {
  const estimate = () => estimateAverageCharWidth(context, fontAt);
  const profile = profileOf(font, weight);
  if (profile && profile.unitsPerEm > 0) {
    const { unitsPerEm, xAvgCharWidth, hhea } = profile;
    const [ascent, descent] = profile.win ?? [hhea[0], -hhea[1]];
    return {
      ascentEm: ascent / unitsPerEm,
      descentEm: descent / unitsPerEm,
      avgCharWidthEm: xAvgCharWidth > 0 ? () => xAvgCharWidth / unitsPerEm : estimate,
    };
  }
  context.font = fontAt(PROBE_SIZE);
  const measured = context.measureText("Hg");
  const ascentEm = measured.fontBoundingBoxAscent / PROBE_SIZE;
  const descentEm = measured.fontBoundingBoxDescent / PROBE_SIZE;
  const height = ascentEm + descentEm;
  return Number.isFinite(height) && height > 0
    ? { ascentEm, descentEm, avgCharWidthEm: estimate }
    : undefined;
}

function estimateAverageCharWidth(context: Context2d, fontAt: (sizePx: number) => string): number {
  context.font = fontAt(PROBE_SIZE);
  let sum = 0;
  for (const [letter, weight] of letterWeights) sum += context.measureText(letter).width * weight;
  return sum / 1000 / PROBE_SIZE;
}

export function faceDecoration(font: LogicalFont, weight: number): FaceDecoration | undefined {
  const profile = profileOf(font, weight);
  return profile && decorationOf(profile);
}
