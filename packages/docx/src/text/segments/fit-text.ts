// Fit text: neighbouring runs that share an id are spread over a width that their author
// chose, or condensed into it. Lengths are points.

import type { ParagraphTextRun } from "../runs/paragraph-run.ts";
import type { FitTextMember, MeasuredSegment, TextSegment } from "./segment-records.ts";

/** Counts the regions of a paragraph while its runs are cut. */
export interface FitTextRegions {
  count: number;
  open?: { readonly id: string; readonly member: FitTextMember };
}

/** Undefined ends the region, as does anything else between two runs. */
export function nextFitText(
  regions: FitTextRegions,
  run: ParagraphTextRun | undefined,
): FitTextMember | undefined {
  if (!run?.fitTextVal || run.fitTextVal < 0) {
    regions.open = undefined;
    return undefined;
  }
  const id = normalizeId(run.fitTextId);
  if (regions.open?.id !== id) {
    const member = {
      regionIndex: regions.count,
      widthPt: run.fitTextVal / 20,
      perGapPt: 0,
      glyphScale: 1,
      trailingPadPt: 0,
      isStart: false,
      isEnd: false,
    };
    regions.count += 1;
    regions.open = { id, member };
  }
  return regions.open.member;
}

function normalizeId(id: ParagraphTextRun["fitTextId"] = 0): string {
  const text = String(id).trim();
  return /^[+-]?\d+$/.test(text) ? String(BigInt(text)) : text;
}

/**
 * Spreads the regions once their text can be measured. The widths are those of the text
 * as such, without its run's horizontal scale.
 */
export function spaceFitText(
  segments: readonly MeasuredSegment[],
  naturalWidth: (segment: TextSegment) => number,
): void {
  for (const members of regionsOf(segments)) {
    let natural = 0;
    let characters = 0;
    for (const segment of members) {
      natural += naturalWidth(segment) * segment.style.charScale;
      characters += Array.from(segment.text).length;
    }
    const slack = members[0]!.fitText!.widthPt - natural;
    const gaps = characters - 1;
    const isWide = slack < 0 && natural > 0;
    members.forEach(({ fitText }, index) => {
      fitText!.glyphScale = isWide ? (natural + slack) / natural : 1;
      fitText!.perGapPt = !isWide && gaps > 0 ? slack / gaps : 0;
      fitText!.isStart = index === 0;
      fitText!.isEnd = index === members.length - 1;
      fitText!.trailingPadPt = fitText!.isEnd && !isWide && gaps === 0 ? slack : 0;
    });
  }
}

function regionsOf(segments: readonly MeasuredSegment[]): Iterable<TextSegment[]> {
  const regions = new Map<number, TextSegment[]>();
  for (const segment of segments) {
    if (segment.kind !== "text" || !segment.fitText) continue;
    const { regionIndex } = segment.fitText;
    const region = regions.get(regionIndex);
    if (region) region.push(segment);
    else regions.set(regionIndex, [segment]);
  }
  return regions.values();
}
