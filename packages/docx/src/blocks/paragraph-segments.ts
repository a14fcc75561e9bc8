// The segments of a paragraph that is longer than a page. Each page breaks as many of them
// into lines as it can hold, and the next one goes on with the rest: what a paragraph costs
// grows with its length alone.

import type { MeasuredLine } from "../text/line-records.ts";
import type { MeasuredSegment, SourceBoundary } from "../text/segment-records.ts";
import { type LinesRequest, segmentsOf } from "./layout-paragraph-lines.ts";
import { withObjectLineHeights } from "./object-line-heights.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";

/** A segment is a word, more or less: these fill a page and some more. */
const WINDOW = 1600;
/** Widows and breaks look ahead; the last lines of a window end for want of text. */
const SPARE_LINES = 5;

interface LongParagraph {
  readonly context: LinesRequest["context"];
  readonly environment: LayoutEnvironment;
  readonly segments: readonly MeasuredSegment[];
}
const longParagraphs = new WeakMap<ParagraphAcquisitionInput, LongParagraph>();

export function paragraphSegments(request: LinesRequest): readonly MeasuredSegment[] {
  const { paragraph, context, environment } = request;
  const known = longParagraphs.get(paragraph);
  const isKnown =
    known &&
    isSetAlike(known.context, context) &&
    showsSameText(paragraph, known.environment, environment);
  if (isKnown) return known.segments;
  const segments = withObjectLineHeights(segmentsOf(request), request);
  if (segments.length > WINDOW) longParagraphs.set(paragraph, { context, environment, segments });
  return segments;
}

function isSetAlike(one: LinesRequest["context"], other: LinesRequest["context"]): boolean {
  return (
    one.lineSpacing === other.lineSpacing &&
    one.grid === other.grid &&
    one.baseRtl === other.baseRtl &&
    one.isJustified === other.isJustified
  );
}

/** Numbers of pages and notes are the only text that another page may change. */
export function showsSameText(
  { runs }: ParagraphAcquisitionInput,
  before: LayoutEnvironment,
  now: LayoutEnvironment,
): boolean {
  if (before === now) return true;
  const hasNoteMark = runs.some((run) => run.type === "text" && run.noteRef !== undefined);
  return (before.noteNumbers === now.noteNumbers || !hasNoteMark) && !runs.some(dependsOnPage);
}

function dependsOnPage(run: ParagraphAcquisitionInput["runs"][number]): boolean {
  return (
    run.type === "field" ||
    ("anchorAcquisitionInput" in run && run.anchorAcquisitionInput !== undefined) ||
    (run.type === "shape" && run.textBoxContent !== undefined)
  );
}

export interface LinesInReach {
  readonly lines: readonly MeasuredLine[];
  /** The paragraph has more of them. */
  readonly goesOn: boolean;
}

export function breakWithinReach(
  { paragraph, continuation, context }: LinesRequest,
  segments: readonly MeasuredSegment[],
  breakLines: (
    segments: readonly MeasuredSegment[],
    start: SourceBoundary | undefined,
  ) => readonly MeasuredLine[],
  reaches: (lines: readonly MeasuredLine[]) => boolean,
): LinesInReach {
  const start = continuation?.boundary;
  // Objects hang on lines further on, and ruby makes all lines as high as the highest.
  const isPlain = !context.hasRuby && !paragraph.runs.some(({ type }) => type === "anchorHost");
  const first = Math.min(start?.segIndex ?? 0, segments.length - 1);
  if (!isPlain || segments.length <= WINDOW)
    return { lines: breakLines(segments, start), goesOn: false };
  for (let count = WINDOW; ; count *= 2) {
    const end = Math.min(segments.length, first + count);
    const window = segments.slice(first, end).map((segment) => ({ ...segment }));
    const ownStart = start && { ...start, segIndex: start.segIndex - first };
    const lines = breakLines(window, ownStart).map((line): MeasuredLine => {
      const { consumedEnd } = line;
      return { ...line, consumedEnd: { ...consumedEnd, segIndex: consumedEnd.segIndex + first } };
    });
    if (end === segments.length) return { lines, goesOn: false };
    const whole = lines.slice(0, -2);
    if (reaches(whole.slice(0, -SPARE_LINES))) return { lines: whole, goesOn: true };
  }
}
