// Cuts the runs of a paragraph into the segments that its lines are built of: words,
// tabs, breaks and the objects among them. Nothing is measured yet; what is settled is
// how each piece is set, and where between them a line may end.

import type { BreakRun } from "@orvane/core/models/word-text";
import type { ParagraphRun, ParagraphTextRun } from "../runs/paragraph-run.ts";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { addAutoSpace, keepSpacesAfterMarks } from "./auto-space.ts";
import { narrowClosingPairs } from "./closing-pairs.ts";
import { findExplicitBreaks } from "./explicit-breaks.ts";
import type { FitTextRegions } from "./fit-text.ts";
import { anchorHostSegments, mathSegment, pictureSegment } from "./object-segments.ts";
import { compressPunctuation } from "./punctuation-compression.ts";
import { DEFAULT_FONT_SIZE_PT } from "./run-format.ts";
import { type MergedRun, mergeRuns } from "./run-merging.ts";
import { findSeaBreaks } from "./sea-breaks.ts";
import { joinSegments, type TextAround } from "./segment-joins.ts";
import type { MeasuredSegment, RunSpan } from "./segment-records.ts";
import { metricProbes, tabSegment, textRunSegments } from "./text-run-segments.ts";
import { type CutRun, startRun } from "./text-segments.ts";
import { balanceWidths } from "./width-balance.ts";

/** So many characters tell how two texts meet, marks included. */
const MOST_BESIDE = 16;

/**
 * Works in two stages. The loop turns runs into segments, with beside as the text that objects
 * take their font from; then one pass after another goes over the whole list and settles breaks,
 * widths and gaps on the same segments. Runs outside the span are still read, for the font beside
 * it and the characters around it.
 */
export function buildSegments(
  runs: readonly ParagraphRun[],
  environment: SegmentEnvironment,
  span: RunSpan = { firstRun: 0, endRun: runs.length },
): MeasuredSegment[] {
  const segments: MeasuredSegment[] = [];
  const fitTextRegions: FitTextRegions = { count: 0 };
  let beside = textBeside(runs, span.firstRun) ?? environment.paragraphMark;
  const mergedRuns = mergeRuns(runs, environment, span);
  const besideHebrew = findRunsBesideHebrew(mergedRuns);
  for (const [index, merged] of mergedRuns.entries()) {
    // An undrawn formula becomes text before its type is tested, and so also serves as beside for
    // what follows.
    const run = textOfUndrawnFormula(merged.run, beside, environment) ?? merged.run;
    if (run.type === "text") {
      beside = run;
      const added = textRunSegments(
        { ...merged, run, isBesideHebrew: besideHebrew?.[index] },
        segments.at(-1),
        fitTextRegions,
        environment,
      );
      // A run may have more words than a call can have arguments.
      for (const segment of added) segments.push(segment);
    } else {
      segments.push(...objectSegments(merged, beside, environment));
      // No region of fitted text stays open across an object.
      fitTextRegions.open = undefined;
    }
  }
  findExplicitBreaks(mergedRuns, segments);
  balanceWidths(segments, environment);
  const around = textAround(runs, span);
  joinSegments(segments, around);
  findSeaBreaks(segments, around);
  // narrowClosingPairs skips marks that already have a compression, so it comes after this.
  compressPunctuation(segments, environment);
  narrowClosingPairs(segments, environment);
  addAutoSpace(segments, environment);
  // Last, since it clears the leave to shrink that addAutoSpace has just given.
  keepSpacesAfterMarks(segments);
  return segments;
}

/** A formula that could not be typeset is text like that around it, and breaks into lines. */
function textOfUndrawnFormula(
  run: MergedRun["run"],
  beside: ParagraphTextRun,
  { layoutServices }: SegmentEnvironment,
): ParagraphTextRun | undefined {
  // A formula with metrics stays a formula and is set by objectSegments.
  if (run.type !== "math" || layoutServices.math.resolve(run.resourceKey)) {
    return undefined;
  }
  // What belongs to the neighbour alone is dropped, such as its raised position, ruby and note
  // reference. Size and colour are the formula's own where it has them.
  const { vertAlign, position, ruby, rubyBaseContinuation, noteRef, ...format } = beside;
  const { fallbackText: text, fontSize = format.fontSize, color = format.color, revision } = run;
  return { ...format, type: "text", text, fontSize, color, revision };
}

const hebrewLetter = /[\u05d0-\u05f2\ufb1d-\ufb4f]/;
const rightToLeftLetter = /[\u05d0-\u05f2\u0620-\u064a\u066e-\u06d3\u0750-\u077f\ufb1d-\ufdff]/;

/** A run without such letters goes with those before it, at a paragraph's start with the next. */
function findRunsBesideHebrew(runs: readonly MergedRun[]): boolean[] | undefined {
  const letters = runs.map(({ run }) =>
    run.type === "text" ? rightToLeftLetter.exec(run.text)?.[0] : undefined,
  );
  // Undefined means that no run is beside Hebrew. Only the first right-to-left letter of a run is
  // looked at, so a run with both kinds goes by the one that comes first.
  if (!letters.some((letter) => letter && hebrewLetter.test(letter))) return undefined;
  // Runs ahead of the first such letter borrow it: for "12", "שלום", "34" all three come out true.
  let nearest = letters.find((letter) => letter !== undefined);
  return letters.map((letter) => {
    nearest = letter ?? nearest;
    return hebrewLetter.test(nearest!);
  });
}

/** The characters that the span was parted from. */
function textAround(runs: readonly ParagraphRun[], span: RunSpan): TextAround {
  const { firstRun, endRun, firstOffset = 0, endOffset = 0 } = span;
  const textOf = (run: ParagraphRun | undefined) => (run?.type === "text" ? run.text : "");
  // With a firstOffset the text before the span lies in the same run, else in an earlier one.
  const previous = firstOffset > 0 ? undefined : runs[firstRun - 1];
  const isBehindHyphen = previous?.type === "text" && previous.optionalHyphen === true;
  // An optional hyphen is stepped over, and the run before it is read instead.
  const before = firstOffset > 0 ? runs[firstRun] : isBehindHyphen ? runs[firstRun - 2] : previous;
  // An offset of 0 must keep the whole of the earlier run, hence the undefined. A span that starts
  // at 20 gets the characters 4 to 19 of its own first run. endRun is the first run behind the
  // span or, with an endOffset, the run that the span stops in.
  return {
    before: textOf(before)
      .slice(0, firstOffset || undefined)
      .slice(-MOST_BESIDE),
    after: textOf(runs[endRun]).slice(endOffset, endOffset + MOST_BESIDE),
    isBehindHyphen,
  };
}

/** What has no font of its own takes after the text before it, or else behind it. */
function textBeside(runs: readonly ParagraphRun[], index: number): ParagraphTextRun | undefined {
  // The nearest text before wins, however many objects stand between.
  for (let at = index - 1; at >= 0; at--) {
    const run = runs[at]!;
    if (run.type === "text") return run;
  }
  for (let at = index; at < runs.length; at++) {
    const run = runs[at]!;
    if (run.type === "text") return run;
  }
  return undefined;
}

function objectSegments(
  { run, runIndex }: MergedRun,
  beside: ParagraphTextRun,
  environment: SegmentEnvironment,
): MeasuredSegment[] {
  // An empty run in the neighbour's font, without its raised position or ruby, gives breaks and
  // tabs their format and adds no letters.
  const cutBeside = (fontSize = beside.fontSize) => {
    const { vertAlign, position, ruby, ...format } = beside;
    return startRun({ run: { ...format, text: "", fontSize }, runIndex }, environment);
  };
  switch (run.type) {
    case "text":
      return [];
    case "break":
      // A break of another kind leaves nothing in the line.
      if (run.breakType !== "line") return [];
      return [breakSegment(cutBeside(), run)];
    case "ptab": {
      const { alignment, relativeTo, leader, fontSize } = run;
      return [tabSegment(cutBeside(fontSize), { leader, ptab: { alignment, relativeTo } })];
    }
    case "math": {
      // A size of 0 counts as none here, so it falls through to the neighbour's and then to the
      // default.
      const fontSize = run.fontSize || beside.fontSize || DEFAULT_FONT_SIZE_PT;
      const metrics = environment.layoutServices.math.resolve(run.resourceKey);
      return metrics ? [mathSegment(run, runIndex, fontSize, metrics, environment)] : [];
    }
    case "anchorHost":
      return anchorHostSegments(run, runIndex, environment);
    default: {
      const picture = pictureSegment(run, runIndex, environment);
      return picture ? [picture] : [];
    }
  }
}

/**
 * A break takes no width; its size and probe carry what the line can learn of the font beside it.
 */
function breakSegment(cut: CutRun, { clearsObjects }: BreakRun): MeasuredSegment {
  const { fontSize } = cut.format.style;
  const [metricProbe] = metricProbes(cut);
  return {
    kind: "break",
    fontSize,
    measuredWidth: 0,
    sourceRunIndex: cut.runIndex,
    metricProbe,
    ...(clearsObjects && { clearsObjects }),
  };
}
