// Spaces at the end of a line take no part in its alignment: they hang beyond its edge,
// and nothing is drawn under or behind them.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import { withWavePath } from "./decoration-lines.ts";
import type {
  DecorationLine,
  RetainedCluster,
  RetainedSegment,
  TextPlacement,
} from "./placement-records.ts";
import { isWordUnderline } from "./word-underlines.ts";

const anySpaces = /[ \u3000]+$/;

/** Where the spaces at the end of a text begin. */
export function trailingSpaceStart(text: string): number {
  return text.length - (anySpaces.exec(text)?.[0].length ?? 0);
}

/** The width of all that begins at the given place in the text, or behind it. */
export function advanceFrom(clusters: readonly RetainedCluster[], start: number): number {
  let widthPt = 0;
  for (const { range, advancePt } of clusters) if (range.start >= start) widthPt += advancePt;
  return widthPt;
}

/** The room that the spaces at the end of a left-to-right line take. */
export function trailingSpacePt(segments: readonly RetainedSegment[]): number {
  let widthPt = 0;
  for (let at = segments.length - 1; at >= 0; at--) {
    const segment = segments[at]!;
    if (segment.kind === "anchor-host") continue;
    if (segment.kind !== "text") break;
    const start = trailingSpaceStart(segment.text);
    widthPt += advanceFrom(segment.clusters, start);
    if (start > 0) break;
    widthPt += segment.leadingSeamPairPt ?? 0;
  }
  return widthPt;
}

/** Takes away what lies under and behind the spaces from the given place on. */
export function trimTrailingSpaceDecorations(
  placement: TextPlacement,
  spaceStart: number,
): TextPlacement {
  const { clusters, ownedTrailingSlackPt = 0, decorations, highlightFragments } = placement;
  const widthPt = advanceFrom(clusters, spaceStart) + ownedTrailingSlackPt;
  if (widthPt <= 0) return placement;
  const isKept = (line: DecorationLine) => line.kind === "overline" || isWordUnderline(line);
  const isRtl = placement.direction === "rtl";
  const trim = isRtl ? trimDecorationStart : trimDecorationEnd;
  const narrow = <Box extends { readonly xPt: number; readonly widthPt: number }>(
    box: Box,
  ): Box => {
    const takenPt = Math.min(widthPt, box.widthPt);
    return { ...box, xPt: box.xPt + (isRtl ? takenPt : 0), widthPt: box.widthPt - takenPt };
  };
  const isBlank = spaceStart === 0;
  return {
    ...placement,
    decorations: isBlank
      ? decorations.filter(isKept)
      : decorations.map((line) => (isKept(line) ? line : trim(line, widthPt))),
    // None at all would stand for the whole text.
    highlightFragments:
      highlightFragments &&
      (isBlank ? [] : highlightFragments.map((it) => ({ ...it, rect: narrow(it.rect) }))),
    highlightBounds: narrow(placement.highlightBounds),
  };
}

/** Shortens the line, but never past its start. */
function trimDecorationEnd(line: DecorationLine, widthPt: number): DecorationLine {
  const lengthPt = Math.max(0, line.to.xPt - line.from.xPt);
  const xPt = line.to.xPt - Math.min(widthPt, lengthPt);
  return withWavePath({ ...line, to: { ...line.to, xPt } });
}

/** The end of right-to-left text is at the left. */
function trimDecorationStart(line: DecorationLine, widthPt: number): DecorationLine {
  const xPt = Math.max(line.from.xPt, Math.min(line.from.xPt + widthPt, line.to.xPt));
  return withWavePath({ ...line, from: { ...line.from, xPt } });
}

/** Leaves nothing outside of the given places. */
export function clipPlacement(
  placement: TextPlacement,
  fromPt: number,
  toPt: number,
): TextPlacement {
  const clip = <Box extends { readonly xPt: number; readonly widthPt: number }>(box: Box): Box => {
    const xPt = Math.max(fromPt, box.xPt);
    return { ...box, xPt, widthPt: Math.max(0, Math.min(toPt, box.xPt + box.widthPt) - xPt) };
  };
  return {
    ...placement,
    decorations: placement.decorations
      .filter(({ from, to }) => from.xPt < toPt && to.xPt > fromPt)
      .map((line) =>
        withWavePath({
          ...line,
          from: { ...line.from, xPt: Math.max(fromPt, line.from.xPt) },
          to: { ...line.to, xPt: Math.min(toPt, line.to.xPt) },
        }),
      ),
    highlightFragments: placement.highlightFragments?.map((fragment) => ({
      ...fragment,
      rect: clip(fragment.rect),
    })),
    highlightBounds: clip(placement.highlightBounds),
  };
}

export interface SpaceHang {
  readonly rightPt: number;
  readonly leftPt: number;
  /** Spaces at the end of the text that stand inside the line, and the item before each. */
  readonly interior: readonly { readonly owner: number; readonly widthPt: number }[];
}

export const noHang: SpaceHang = { rightPt: 0, leftPt: 0, interior: [] };

/** Among right-to-left text the last spaces of the text may stand at either edge. */
export function trailingSpaceHang(
  segments: readonly RetainedSegment[],
  order: readonly number[],
): SpaceHang {
  const open = lastSpaces(segments);
  if (open.size === 0) return noHang;
  const visible = order.filter((index) => segments[index]!.kind !== "anchor-host");
  const isRtl = (index: number) => isRtlSegment(segments[index]!);
  const takeFrom = (indices: readonly number[], hangsHere: (index: number) => boolean): number => {
    let widthPt = 0;
    for (const index of indices) {
      const spaces = open.get(index);
      if (!spaces || !(spaces.isAll || hangsHere(index))) break;
      widthPt += spaces.widthPt;
      open.delete(index);
      if (!spaces.isAll) break;
    }
    return widthPt;
  };
  const rightPt = takeFrom(visible.toReversed(), (index) => !isRtl(index));
  const leftPt = takeFrom(visible, isRtl);
  const interior = Array.from(open).flatMap(([index, { isAll, widthPt }]) => {
    const owner = isAll || !isRtl(index) ? index : visible[visible.indexOf(index) - 1];
    return owner === undefined ? [] : { owner, widthPt };
  });
  return { rightPt, leftPt, interior };
}

export function isRtlSegment(segment: RetainedSegment): boolean {
  return segment.kind === "text" && (segment.rtl || hasRtlText(segment.text));
}

interface LastSpaces {
  readonly widthPt: number;
  readonly isAll: boolean;
}

function lastSpaces(segments: readonly RetainedSegment[]): Map<number, LastSpaces> {
  const found = new Map<number, LastSpaces>();
  for (let at = segments.length - 1; at >= 0; at--) {
    const segment = segments[at]!;
    if (segment.kind === "anchor-host") continue;
    if (segment.kind !== "text") break;
    const start = trailingSpaceStart(segment.text);
    const widthPt = advanceFrom(segment.clusters, start);
    if (widthPt > 0) found.set(at, { widthPt, isAll: start === 0 });
    if (start > 0) break;
  }
  return found;
}
