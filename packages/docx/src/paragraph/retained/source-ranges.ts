// A paragraph's text as all its runs in one row, each as long as what it shows: text by
// its UTF-16 units, tabs and objects by one. Segments find their ranges in it.

import { countFirst } from "@orvane/core/count-first";
import type { RunStarts, SourceRun } from "../../text/placement/placement-records.ts";
import type { ParagraphRun } from "../../text/runs/paragraph-run.ts";
import type { TextEnvironment } from "../../text/runs/text-environment.ts";
import { isHiddenRevision } from "../../text/segments/run-merging.ts";
import type {
  MeasuredSegment,
  SourcePiece,
  TextSegment,
} from "../../text/segments/segment-records.ts";
import type { TextRange } from "../../text/shaping/shaping-records.ts";
import type { ParagraphAcquisitionInput } from "../paragraph-acquisition-input.ts";
import type { ParagraphLineLayout } from "../paragraph-line-layout.ts";

/** Counts from the paragraph's start, or from the first of the lines where they go on with it. */
export function mapRunStarts(
  { runs }: Pick<ParagraphAcquisitionInput, "runs">,
  { lines }: Pick<ParagraphLineLayout, "lines">,
  environment: Pick<TextEnvironment, "showTrackedChanges">,
  goesOn = false,
): RunStarts {
  // Holds the length that each run shows on these lines. Runs without a segment here stay out of
  // it and are counted by ownLength below.
  const shown = new Map<number, number>();
  let lastSequence: readonly SourcePiece[] | undefined;
  for (const { layout } of lines) {
    for (const segment of layout.segments) {
      const sequence = sequenceOf(segment);
      if (sequence) {
        // Segments cut from the same merged text share one array, and that array already gives the
        // full length of its runs, so it needs reading only once.
        if (sequence === lastSequence) continue;
        for (const { runIndex, start, end } of sequence) shown.set(runIndex, end - start);
        lastSequence = sequence;
      } else if (segment.sourceRunIndex !== undefined) {
        // Without a sequence, a run's length is the sum of its segments: "one " and "two" make 4 +
        // 3 = 7.
        const before = shown.get(segment.sourceRunIndex) ?? 0;
        shown.set(segment.sourceRunIndex, before + lengthOf(segment));
      }
    }
  }
  const runStarts = new Map<number, number>();
  // When the lines go on with a paragraph, the count starts at the lowest run they show, which the
  // loop finds by beginning from runs.length. If they show none, first stays past the end and the
  // map is empty.
  let [first, last] = [goesOn ? runs.length : 0, 0];
  for (const index of shown.keys()) {
    first = Math.min(first, index);
    last = Math.max(last, index);
  }
  let start = 0;
  for (let index = first; index <= last && index < runs.length; index += 1) {
    const run = runs[index]!;
    runStarts.set(index, start);
    // A hidden revision still gets a start, but adds nothing, so the run behind it starts at the
    // same place. The shown length goes before the run's own.
    start += isHiddenRevision(run, environment) ? 0 : (shown.get(index) ?? ownLength(run));
  }
  return runStarts;
}

function ownLength(run: ParagraphRun): number {
  switch (run.type) {
    case "text":
      return run.text.length;
    case "field":
      return run.fallbackText.length;
    case "anchorHost":
      return 0;
    default:
      return 1;
  }
}

function lengthOf(segment: MeasuredSegment): number {
  switch (segment.kind) {
    case "text":
      // The glyph of an optional hyphen is drawn but takes no room in the paragraph's text, so its
      // range is empty.
      return segment.optionalHyphenGlyph ? 0 : segment.text.length;
    case "math":
      return segment.fallbackText.length;
    default:
      return 1;
  }
}

function sequenceOf(segment: MeasuredSegment): readonly SourcePiece[] | undefined {
  return segment.kind === "text" || segment.kind === "tab" ? segment.sourceTextSequence : undefined;
}

/**
 * Keeps count between calls: start a line, ask for its segments in order, then take the line's
 * range. Asking twice for a segment without a sequence would count its length twice and shift the
 * rest of its run.
 */
export interface SourceRanges {
  startLine(): void;
  /** Asked once for each segment, in their order. */
  rangeOf(segment: MeasuredSegment): TextRange;
  /** The range reaches from the first segment since the line started to the last. */
  lineRange(): TextRange;
}

export function createSourceRanges(runStarts: RunStarts): SourceRanges {
  const consumed = new Map<number, number>();
  // The furthest end given so far. It is kept across lines, so that segments without a run, and
  // empty lines, have a place to stand.
  let reached = 0;
  let line: TextRange | undefined;

  function startOf(segment: MeasuredSegment, length: number): number {
    const sequence = sequenceOf(segment);
    // Merged text knows its own offset, counted from the start of the first merged run, so it
    // needs no entry in consumed.
    if (sequence) return (runStarts.get(sequence[0]!.runIndex) ?? reached) + offsetIn(segment);
    const { sourceRunIndex } = segment;
    if (sourceRunIndex === undefined) return reached;
    const before = consumed.get(sourceRunIndex) ?? 0;
    consumed.set(sourceRunIndex, before + length);
    return (runStarts.get(sourceRunIndex) ?? reached) + before;
  }

  return {
    startLine() {
      line = undefined;
    },
    rangeOf(segment) {
      const length = lengthOf(segment);
      const start = startOf(segment, length);
      const range = { start, end: start + length };
      // A line's first segment measures its end against what was reached before, so the line does
      // not end short of that.
      line = {
        start: Math.min(line?.start ?? start, start),
        end: Math.max(line?.end ?? reached, range.end),
      };
      reached = Math.max(reached, range.end);
      return range;
    },
    lineRange: () => line ?? { start: reached, end: reached },
  };
}

/** The run that a tab stands in; of merged runs, its own. */
export function runAt(segment: MeasuredSegment): number | undefined {
  const offset = offsetIn(segment);
  // An offset on the border of two pieces belongs to the later one: with pieces 0 to 3 and 3 to
  // 10, offset 3 finds the second.
  const piece = sequenceOf(segment)?.find(({ end }) => end > offset);
  return piece?.runIndex ?? segment.sourceRunIndex;
}

/** The runs that the text was merged from. */
export function sourceRunsOf(segment: TextSegment, range: TextRange): SourceRun[] | undefined {
  const { sourceTextSequence: sequence } = segment;
  if (!sequence) return undefined;
  const offset = offsetIn(segment);
  const end = offset + range.end - range.start;
  // Turns places in the merged text into places in the paragraph. With offset 3 and a range from
  // 43 to 45 the shift is 40, so a piece from 0 to 4 is cut to 3 to 4 and given as 43 to 44.
  const shift = range.start - offset;
  const runs: SourceRun[] = [];
  // The pieces must be in order, as the walk begins at the first one that ends behind the offset
  // and stops at the first that starts at or past the end.
  for (let at = countFirst(sequence, (piece) => piece.end <= offset); sequence[at]; at++) {
    const piece = sequence[at]!;
    if (piece.start >= end) break;
    const from = Math.max(piece.start, offset);
    const to = Math.min(piece.end, end);
    if (to <= from) continue;
    runs.push({
      sourceRunIndex: piece.runIndex,
      range: { start: from + shift, end: to + shift },
    });
  }
  return runs;
}

function offsetIn(segment: MeasuredSegment): number {
  const hasOffset = segment.kind === "text" || segment.kind === "tab";
  // Formulas and other objects, and texts without an offset, count from zero.
  return (hasOffset && segment.sourceTextOffset) || 0;
}
