// The text of a paragraph that may be longer than a page. It is cut into segments part by
// part, as pages ask for them, and each page breaks as many into lines as it can hold: what
// a paragraph costs grows with its length alone, and its first page waits for no other.

import type { MeasuredLine } from "../text/lines/line-records.ts";
import type { MeasuredSegment, RunSpan, SourceBoundary } from "../text/segments/segment-records.ts";
import { type LinesRequest, segmentsOf } from "./lines-request.ts";
import { withObjectLineHeights } from "./object-line-heights.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";

/** In characters; each run counts as some more. A page holds about two. */
const PART = 2500;
const LONG_TEXT = 6000;
const RUN = 4;
/** A segment is a word, more or less: these fill most pages. */
const WINDOW = 800;
/** Widows and breaks look ahead; the last lines of a window end for want of text. */
const SPARE_LINES = 5;

type Runs = ParagraphAcquisitionInput["runs"];

/** Runs that are cut together, and how many segments they become. */
interface TextPart extends RunSpan {
  readonly start: number;
  readonly count: number;
}

interface LongText {
  readonly context: LinesRequest["context"];
  /** As far as pages have asked. */
  readonly parts: TextPart[];
  /** As many segments as the last page had use for. */
  window: number;
  /** The part that was cut last, which the next page goes on in. */
  latest?: {
    readonly index: number;
    readonly environment: LayoutEnvironment;
    readonly cut: readonly MeasuredSegment[];
  };
}
const longTexts = new WeakMap<ParagraphAcquisitionInput, LongText>();
const lengths = new WeakMap<Runs, number>();

/** Others are cut and broken at once. */
export function isLongText({ paragraph: { runs } }: LinesRequest): boolean {
  let length = lengths.get(runs);
  if (length === undefined) {
    length = runs.reduce((sum, run) => sum + lengthOf(run), 0);
    lengths.set(runs, length);
  }
  return length > LONG_TEXT;
}

function lengthOf(run: Runs[number]): number {
  return RUN + (run.type === "text" ? run.text.length : 0);
}

export interface LinesInReach {
  readonly lines: readonly MeasuredLine[];
  /** The paragraph has more of them. */
  readonly goesOn: boolean;
}

export function breakWithinReach(
  request: LinesRequest,
  breakLines: (
    segments: readonly MeasuredSegment[],
    start: SourceBoundary | undefined,
  ) => readonly MeasuredLine[],
  /** How far down the lines lead. */
  endOf: (lines: readonly MeasuredLine[]) => number,
): LinesInReach {
  const { paragraph, continuation, context, placement } = request;
  const text = longTextOf(request);
  const start = continuation?.boundary;
  // Objects hang on lines further on, and ruby makes all lines as high as the highest.
  const isPlain = !context.hasRuby && !paragraph.runs.some(({ type }) => type === "anchorHost");
  const first = isPlain ? Math.max(0, (start?.segIndex ?? 0) - 1) : 0;
  for (let count = isPlain ? text.window : Number.POSITIVE_INFINITY; ; count *= 2) {
    const { segments, isEnd } = segmentsFrom(text, request, first, first + count);
    const ownStart = start && { ...start, segIndex: start.segIndex - first };
    const lines = breakLines(segments, ownStart).map((line): MeasuredLine => {
      const { consumedEnd } = line;
      return { ...line, consumedEnd: { ...consumedEnd, segIndex: consumedEnd.segIndex + first } };
    });
    if (isEnd) return { lines, goesOn: false };
    const whole = lines.slice(0, -2);
    const overPt = endOf(whole.slice(0, -SPARE_LINES)) - placement.neededYPt;
    if (overPt <= 0) continue;
    const reachPt = placement.neededYPt - placement.startYPt;
    const share = reachPt / (reachPt + overPt);
    text.window = Math.max(WINDOW / 4, Math.ceil(count * (share * 1.1 + 0.05)));
    return { lines: whole, goesOn: true };
  }
}

function longTextOf({ paragraph, context }: LinesRequest): LongText {
  const known = longTexts.get(paragraph);
  if (known && isSetAlike(known.context, context)) return known;
  const made = { context, parts: [], window: WINDOW };
  longTexts.set(paragraph, made);
  return made;
}

function isSetAlike(one: LinesRequest["context"], other: LinesRequest["context"]): boolean {
  return (
    one.lineSpacing === other.lineSpacing &&
    one.grid === other.grid &&
    one.baseRtl === other.baseRtl &&
    one.isJustified === other.isJustified
  );
}

/** Copies: lines write to their segments, and keep them. */
function segmentsFrom(
  text: LongText,
  request: LinesRequest,
  first: number,
  end: number,
): { readonly segments: readonly MeasuredSegment[]; readonly isEnd: boolean } {
  const { parts } = text;
  const { runs } = request.paragraph;
  const segments: MeasuredSegment[] = [];
  for (let index = 0; ; index += 1) {
    const known = parts[index];
    const before = parts[index - 1];
    const isLast = known?.endRun === runs.length;
    if (known && !isLast && known.start + known.count <= first) continue;
    const start = before ? before.start + before.count : 0;
    const span = known ?? nextSpan(request, before?.endRun ?? 0);
    const cut = cutPart(text, request, span, index);
    // Fields may have more words than on an earlier page: what follows is counted again.
    if (known?.count !== cut.length) parts.length = index;
    parts[index] = { ...span, start, count: cut.length };
    for (let at = Math.max(0, first - start); at < Math.min(cut.length, end - start); at += 1)
      // Spread copies grow so slowly in some engines that text takes three times as long.
      segments.push(Object.assign({}, cut[at]!));
    if (start + cut.length > end) return { segments, isEnd: false };
    if (span.endRun === runs.length) {
      delete text.latest;
      return { segments, isEnd: true };
    }
  }
}

function cutPart(
  text: LongText,
  request: LinesRequest,
  span: RunSpan,
  index: number,
): readonly MeasuredSegment[] {
  const { paragraph, environment } = request;
  const { latest } = text;
  const isKnown = latest?.index === index;
  if (latest && isKnown && showsSameText(paragraph, latest.environment, environment))
    return latest.cut;
  const cut = withObjectLineHeights(segmentsOf(request, span), request, index === 0);
  text.latest = { index, environment, cut };
  return cut;
}

function nextSpan({ paragraph: { runs }, context }: LinesRequest, firstRun: number): RunSpan {
  let [endRun, length] = [firstRun, 0];
  while (endRun < runs.length) {
    const isFull = length >= PART && !context.hasEastAsianText && !isJoined(runs, endRun);
    if (isFull) break;
    length += lengthOf(runs[endRun]!);
    endRun += 1;
  }
  return { firstRun, endRun };
}

/** Runs that lines are broken, shaped or spaced across. */
function isJoined(runs: Runs, at: number): boolean {
  const [before, after] = [runs[at - 1], runs[at]];
  if (before?.type === "break") return false;
  const isPlain = before?.type === "text" && after?.type === "text" && !after.hyperlink;
  return !(isPlain && /[!-~] $/.test(before.text) && /^[A-Za-z0-9]/.test(after.text));
}

/** Numbers of pages and notes are the only text that another page may change. */
export function showsSameText(
  { runs }: Pick<ParagraphAcquisitionInput, "runs">,
  before: LayoutEnvironment,
  now: LayoutEnvironment,
): boolean {
  if (before === now) return true;
  const hasNoteMark = runs.some((run) => run.type === "text" && run.noteRef !== undefined);
  return (before.noteNumbers === now.noteNumbers || !hasNoteMark) && !runs.some(dependsOnPage);
}

function dependsOnPage(run: Runs[number]): boolean {
  return (
    run.type === "field" ||
    ("anchorAcquisitionInput" in run && run.anchorAcquisitionInput !== undefined) ||
    (run.type === "shape" && run.textBoxContent !== undefined)
  );
}
