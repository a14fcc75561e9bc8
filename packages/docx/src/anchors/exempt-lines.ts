// In documents of 2010, the line that an object hangs on keeps its width if its text does not
// touch the object's outline. Pictures alone in a line also stay beside a lower object that
// other text has to leave above or below it: that is how letterheads put a name beside a sign.

import { paragraphFontSize } from "../paragraph/font-shape-input.ts";
import type { ParagraphAcquisitionInput } from "../paragraph/paragraph-acquisition-input.ts";
import type { ParagraphLayoutRequest } from "../paragraph/paragraph-layout-request.ts";
import { anchorIds } from "../paragraph/slice-paragraph.ts";
import { greatest, least } from "../text/extremes.ts";
import { type Interval, outlineIntervals } from "../text/floats/wrap-polygons.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import type { PointPt } from "../text/rects.ts";
import type { AnchorOccurrenceLayout } from "./drawing-node.ts";
import type { WrapExclusion } from "./wrap-exclusion.ts";

/** Each object leaves one line alone. These are the beginnings of those lines, by its occurrence. */
export type ExemptLines = ReadonlyMap<string, PointPt>;

export function findExemptLines(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  lines: readonly RetainedLine[],
  anchors: readonly AnchorOccurrenceLayout[],
): ExemptLines {
  const candidates = request.environment.compat.mode14TightAnchor
    ? anchors.flatMap(({ exclusion }) =>
        exclusion?.wrap === "tight" || exclusion?.wrap === "topAndBottom" ? [exclusion] : [],
      )
    : [];
  if (candidates.length === 0) return new Map();
  const { paragraphXPt: xPt } = request.placement;
  return new Map(
    candidates.flatMap((exclusion): [string, PointPt][] => {
      const { anchorOccurrenceId: id } = exclusion;
      const host = id && lines.find((line) => anchorIds(line).includes(id));
      return host && isFree(host, exclusion, paragraph)
        ? [[id, { xPt, yPt: host.bounds.yPt }]]
        : [];
    }),
  );
}

/** Narrower lines above send more text down, which may then reach the object after all. */
export function stillExempt(
  exempt: ExemptLines,
  paragraph: ParagraphAcquisitionInput,
  lines: readonly RetainedLine[],
  anchors: readonly AnchorOccurrenceLayout[],
): ExemptLines {
  const kept = [...exempt].filter(([id, { yPt }]) => {
    const exclusion = anchors.find(({ result }) => result.occurrenceId === id)?.exclusion;
    const line = lines.find(({ bounds }) => Math.abs(bounds.yPt - yPt) < 1e-6);
    return !exclusion || !line || isFree(line, exclusion, paragraph);
  });
  return kept.length === exempt.size ? exempt : new Map(kept);
}

function isFree(
  line: RetainedLine,
  exclusion: WrapExclusion,
  paragraph: ParagraphAcquisitionInput,
): boolean {
  if (exclusion.wrap === "topAndBottom") return hasOnlyPicturesBeside(line, exclusion);
  return !touches(line, exclusion, paragraph);
}

function hasOnlyPicturesBeside(
  { bounds, placements }: RetainedLine,
  { bounds: object }: WrapExclusion,
) {
  const content = placements.filter(({ kind }) => kind !== "anchor-host");
  const areBeside = content.every(({ kind, bounds: own }) => {
    const middlePt = own.xPt + own.widthPt / 2;
    const isBeside = middlePt < object.xPt || middlePt > object.xPt + object.widthPt;
    return (kind === "drawing" || kind === "resource") && isBeside;
  });
  return content.length > 0 && areBeside && object.yPt > bounds.yPt;
}

function touches(
  line: RetainedLine,
  { polygon }: WrapExclusion,
  paragraph: ParagraphAcquisitionInput,
): boolean {
  const { yPt, heightPt } = line.bounds;
  const { from, to } = inkSpan(line, paragraphFontSize(paragraph));
  return outlineIntervals(polygon, yPt, yPt + heightPt).some(
    (interval) => interval.from < to && interval.to > from,
  );
}

/** Without text, a line is as wide as a letter of its paragraph. */
function inkSpan({ bounds, placements }: RetainedLine, letterPt: number): Interval {
  const ink = placements.filter(
    ({ kind, bounds: own }) => kind !== "anchor-host" && kind !== "drawing" && own.widthPt > 0,
  );
  if (ink.length === 0) return { from: bounds.xPt, to: bounds.xPt + letterPt };
  return {
    from: least(ink.map(({ bounds: own }) => own.xPt)),
    to: greatest(ink.map(({ bounds: own }) => own.xPt + own.widthPt)),
  };
}

export function withExemptLines(
  anchors: readonly AnchorOccurrenceLayout[],
  exempt: ExemptLines,
): readonly AnchorOccurrenceLayout[] {
  if (exempt.size === 0) return anchors;
  return anchors.map((anchor) => {
    const { exclusion } = anchor;
    const exemptLinePt = exempt.get(exclusion?.anchorOccurrenceId ?? "");
    if (!exclusion || !exemptLinePt) return anchor;
    return { ...anchor, exclusion: { ...exclusion, exemptLinePt } };
  });
}
