// Room beside floats depends on how high a line is, and its height on what stands in
// it. So a paragraph among floats is broken again with the heights that it had, until
// its lines repeat. Where they go back and forth, heights may only grow from then on.

import type { LineProbes } from "../lines/breaker-records.ts";
import type { MeasuredLine, WrapContext } from "../lines/line-records.ts";
import { convergeExactly } from "./convergence.ts";

const LIMIT = 16;

/** One pass's lines, with what the next pass takes from them; by physical line. */
interface Probed {
  readonly lines: readonly MeasuredLine[];
  readonly heights: readonly number[];
  readonly floors: readonly number[];
  /** The part of the floors that may not reach beside a float. */
  readonly bands?: readonly number[];
}

export function convergeLineProbes(
  breakLines: (probes?: LineProbes) => readonly MeasuredLine[],
  wrap: WrapContext,
): readonly MeasuredLine[] {
  let highest: readonly number[] = [];
  const first = convergeExactly<Probed>({
    step: (previous) => {
      const lines = breakLines(previous && probesOf(previous.heights, previous));
      const heights = observedHeights(lines, wrap);
      highest = largerOf(highest, heights);
      const floors = previous
        ? largerOf(heights, previous.floors).slice(0, heights.length)
        : heights;
      return { lines, heights, floors, bands: bandsOf(lines, heights, floors, wrap, previous) };
    },
    stateOf,
    limit: LIMIT,
  });
  if (first.outcome !== "cycle" || LIMIT - first.passes < 2) return first.value.lines;

  const second = convergeExactly<Probed>({
    step: (previous = first.value) => {
      const probed = largerOf(highest, previous.heights);
      highest = probed;
      const lines = breakLines(probesOf(probed, { ...previous, floors: probed }));
      const heights = observedHeights(lines, wrap);
      return {
        lines,
        heights,
        floors: probed,
        bands: bandsOf(lines, heights, probed, wrap, previous),
      };
    },
    stateOf,
    limit: LIMIT - first.passes,
  });
  return second.value.lines;
}

function probesOf(
  heights: readonly number[],
  { floors, bands }: Pick<Probed, "floors" | "bands">,
): LineProbes {
  const leadings =
    bands && floors.map((floor, line) => Math.max(0, floor - (bands[line] ?? floor)));
  return { heights, floors, leadings };
}

/** The last part of a physical line stands for all. */
function isLastPart({ physicalLineIndex }: MeasuredLine, next: MeasuredLine | undefined): boolean {
  return next?.physicalLineIndex !== physicalLineIndex;
}

function observedHeights(lines: readonly MeasuredLine[], wrap: WrapContext): readonly number[] {
  return wrap.resolveLineAdvances(lines).filter((_, at) => isLastPart(lines[at]!, lines[at + 1]));
}

function bandsOf(
  lines: readonly MeasuredLine[],
  heights: readonly number[],
  floors: readonly number[],
  { probeTrailingLeading }: WrapContext,
  previous: Probed | undefined,
): readonly number[] | undefined {
  if (!probeTrailingLeading) return undefined;
  return lines
    .filter((line, at) => isLastPart(line, lines[at + 1]))
    .map((line, at) => {
      const floor = floors[at] ?? 0;
      const leading = Math.max(0, probeTrailingLeading(line, heights[at] ?? 0));
      return Math.min(floor, Math.max(floor - leading, previous?.bands?.[at] ?? -Infinity));
    });
}

function largerOf(left: readonly number[], right: readonly number[]): readonly number[] {
  const [longer, shorter] = left.length >= right.length ? [left, right] : [right, left];
  return longer.map((length, at) => Math.max(length, shorter[at] ?? 0));
}

function stateOf({ lines, heights, floors, bands }: Probed): string {
  const parts = lines.map(
    ({ physicalLineIndex, consumedEnd, topY, xOffset, availWidth }) =>
      `${physicalLineIndex} ${consumedEnd.segIndex}:${consumedEnd.charOffset} ${topY} ${xOffset} ${availWidth}`,
  );
  return [...parts, heights.join(), floors.join(), bands?.join()].join("|");
}
