// Cuts the runs of a paragraph into the segments that its lines are built of: words,
// tabs, breaks and the objects among them. Nothing is measured yet; what is settled is
// how each piece is set, and where between them a line may end.

import { addAutoSpace, keepSpacesAfterMarks } from "./auto-space.ts";
import { narrowClosingPairs } from "./closing-pairs.ts";
import { findExplicitBreaks } from "./explicit-breaks.ts";
import type { FitTextRegions } from "./fit-text.ts";
import { anchorHostSegments, mathSegment, pictureSegment } from "./object-segments.ts";
import type { ParagraphRun } from "./paragraph-run.ts";
import { compressPunctuation } from "./punctuation-compression.ts";
import { defaultFontSizePt } from "./run-format.ts";
import { type MergedRun, mergeRuns } from "./run-merging.ts";
import { joinSegments } from "./segment-joins.ts";
import type { MeasuredSegment, RunSpan } from "./segment-records.ts";
import type { SegmentEnvironment } from "./text-environment.ts";
import { metricProbes, textRunSegments } from "./text-run-segments.ts";
import { startRun } from "./text-segments.ts";
import { balanceWidths } from "./width-balance.ts";

/**
 * Works in two stages. The loop turns each merged run into segments, in order, and carries over
 * whether the next text must stay joined to the last. The passes after it then go over the whole
 * list, because what they settle can depend on neighbours from different runs. The span limits
 * which runs are cut, but the full list of runs is still handed on, so that an object can look for
 * text outside the span.
 */
export function buildSegments(
  runs: readonly ParagraphRun[],
  environment: SegmentEnvironment,
  span: RunSpan = { firstRun: 0, endRun: runs.length },
): MeasuredSegment[] {
  const segments: MeasuredSegment[] = [];
  // One record serves all runs, so a fitted region can go on from one run into the next.
  const fitTextRegions: FitTextRegions = { count: 0 };
  let joinsNext = false;
  for (const merged of mergeRuns(runs, environment, span)) {
    const { run } = merged;
    if (run.type === "text") {
      const added = textRunSegments(
        { ...merged, run },
        segments.at(-1),
        fitTextRegions,
        environment,
      );
      const first = added[0];
      // Either side can forbid the break: the run before with noBreakAfter, or this one with
      // noBreakBefore. Only the first segment is marked, since the rule is about the border
      // between the runs and not the words within.
      if (first?.kind === "text" && (joinsNext || run.noBreakBefore)) {
        first.joinPrev = true;
        first.hardJoinPrev = true;
      }
      // A run may have more words than a call can have arguments.
      for (const segment of added) segments.push(segment);
      joinsNext = run.noBreakAfter === true;
    } else {
      segments.push(...objectSegments(merged, runs, environment));
      // An object ends an open fitted region, and it also cancels a join that the text before it
      // asked for.
      fitTextRegions.open = undefined;
      joinsNext = false;
    }
  }
  // These passes return nothing that is used here; they change the list or its segments in place.
  // Each one sees what those before it have settled, so their order is part of the result.
  findExplicitBreaks(runs, segments, span);
  balanceWidths(segments, environment);
  joinSegments(segments);
  compressPunctuation(segments, environment);
  narrowClosingPairs(segments, environment);
  addAutoSpace(segments, environment);
  keepSpacesAfterMarks(segments);
  return segments;
}

function objectSegments(
  { run, runIndex }: MergedRun,
  runs: readonly ParagraphRun[],
  environment: SegmentEnvironment,
): MeasuredSegment[] {
  const common = { measuredWidth: 0, sourceRunIndex: runIndex };
  switch (run.type) {
    // Text does not get this far, as buildSegments handles it itself. The case is there to keep it
    // out of the default branch.
    case "text":
      return [];
    case "break":
      // Breaks of other types leave no segment behind.
      if (run.breakType !== "line") return [];
      return [breakSegment(textBeside(runs, runIndex), runIndex, environment)];
    case "ptab": {
      const { alignment, relativeTo, leader } = run;
      // A size of 0 counts as missing too, and is then taken from the text nearby.
      const fontSize = run.fontSize || textSizeBeside(runs, runIndex);
      return [{ kind: "tab", fontSize, leader, ptab: { alignment, relativeTo }, ...common }];
    }
    case "math": {
      const fontSize = run.fontSize || textSizeBeside(runs, runIndex);
      return [mathSegment(run, runIndex, fontSize, environment)];
    }
    case "anchorHost":
      return anchorHostSegments(run, runIndex, environment);
    default: {
      // A run that yields no picture adds nothing to the line.
      const picture = pictureSegment(run, runIndex, environment);
      return picture ? [picture] : [];
    }
  }
}

function breakSegment(
  beside: TextualRun | undefined,
  sourceRunIndex: number,
  environment: SegmentEnvironment,
): MeasuredSegment {
  const fontSize = beside?.fontSize || defaultFontSizePt;
  const common = { kind: "break", fontSize, measuredWidth: 0, sourceRunIndex } as const;
  // With no text in the whole paragraph there is no font to go by, so the break has a size but no
  // probe.
  if (!beside) return common;
  const { fontFamily, bold, italic } = beside;
  // An empty text in the neighbour's font is made only to get its metric probe. It does not become
  // a segment itself.
  const run = { type: "text", text: "", fontFamily, bold, italic, fontSize } as const;
  const [metricProbe] = metricProbes(startRun({ run, runIndex: sourceRunIndex }, environment));
  return { ...common, ...(metricProbe && { metricProbe }) };
}

type TextualRun = Extract<ParagraphRun, { type: "text" | "field" }>;

/** What has no font of its own takes after the text before it, or else behind it. */
function textBeside(runs: readonly ParagraphRun[], index: number): TextualRun | undefined {
  const isText = (run: ParagraphRun | undefined) => run?.type === "text" || run?.type === "field";
  // Text before wins at any distance, even with objects in between. For a picture, a break and a
  // text, the search from the break finds nothing before it and takes the text at index 2. If
  // there is none behind either, the index ends past the list and the result is undefined.
  let before = index - 1;
  while (before >= 0 && !isText(runs[before])) before -= 1;
  if (before >= 0) return runs[before] as TextualRun;
  let after = index + 1;
  while (after < runs.length && !isText(runs[after])) after += 1;
  return runs[after] as TextualRun | undefined;
}

function textSizeBeside(runs: readonly ParagraphRun[], index: number): number {
  return textBeside(runs, index)?.fontSize || defaultFontSizePt;
}
