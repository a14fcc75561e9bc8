// The text of a paragraph that may be longer than a page. It is cut into segments part by
// part, as pages ask for them, and each page breaks as many into lines as it can hold: what
// a paragraph costs grows with its length alone, and its first page waits for no other.

import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { lineBreakOpportunities, needsLineBreakAlgorithm } from "@orvane/core/text/line-breaks";
import type { MeasuredLine } from "../text/lines/line-records.ts";
import { fieldDisplayText } from "../text/runs/field-text.ts";
import { noteNumberOf } from "../text/runs/note-marks.ts";
import type { MeasuredSegment, RunSpan, SourceBoundary } from "../text/segments/segment-records.ts";
import { sliceSegment } from "../text/segments/slice-segment.ts";
import { type LinesRequest, segmentsOf } from "./lines-request.ts";
import { withObjectLineHeights } from "./object-line-heights.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";

/**
 * A part has so many characters, and each run counts as some more. A page holds about two
 * parts.
 */
const PART = 2000;
/** In a narrow cell, that is many pages. */
const LONG_TEXT = 1500;
const RUN = 4;
/** A run is cut at the end of a word, which is looked for within so many characters. */
const SEAM_REACH = 400;
/** What most pages are filled with. */
const WINDOW = 4500;
/** Pages overlap in parts, and are tried more than once. With many notes, each looks at ten. */
const PARTS_KEPT = 16;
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
  /** The text is cut as far as pages have asked for it. */
  readonly parts: TextPart[];
  /** The last page had use for so many characters. */
  window: number;
  /** The parts that were cut last, the latest first. */
  latest: readonly CutPart[];
}
interface CutPart {
  readonly index: number;
  readonly environment: LayoutEnvironment;
  readonly cut: readonly MeasuredSegment[];
}
const longTexts = new WeakMap<ParagraphAcquisitionInput, LongText>();

interface TextSize {
  readonly length: number;
  readonly holdsObjects: boolean;
}
const sizes = new WeakMap<Runs, TextSize>();

/** Others are cut and broken at once. */
export function isLongText({ paragraph }: LinesRequest): boolean {
  return sizeOf(paragraph.runs).length > LONG_TEXT;
}

function sizeOf(runs: Runs): TextSize {
  let size = sizes.get(runs);
  if (!size) {
    const length = runs.reduce((sum, run) => sum + lengthOf(run), 0);
    size = { length, holdsObjects: runs.some(({ type }) => type === "anchorHost") };
    sizes.set(runs, size);
  }
  return size;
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
  /** How far down each line leads. */
  endsOf: (lines: readonly MeasuredLine[]) => readonly number[],
): LinesInReach {
  const { paragraph, continuation, context, placement } = request;
  const { startYPt, neededYPt } = placement;
  const text = longTextOf(request);
  const start = continuation?.boundary;
  const { length: wholeLength, holdsObjects } = sizeOf(paragraph.runs);
  // Ruby makes all lines as high as the highest.
  const isAtOnce = context.hasRuby || (holdsObjects && wholeLength <= WINDOW);
  const first = isAtOnce ? 0 : Math.max(0, (start?.segIndex ?? 0) - 1);
  const textEnd = isAtOnce ? undefined : placement.textEnd;
  const isBounded = !isAtOnce && !textEnd;
  for (let most = isBounded ? text.window : Number.POSITIVE_INFINITY; ; most *= 2) {
    const { segments, length, isEnd } = segmentsFrom(text, request, first, most, textEnd);
    const ownStart = start && { ...start, segIndex: start.segIndex - first };
    const lines = breakLines(segments, ownStart).map((line): MeasuredLine => {
      const { consumedEnd } = line;
      return { ...line, consumedEnd: { ...consumedEnd, segIndex: consumedEnd.segIndex + first } };
    });
    if (!isBounded) return { lines: textEnd ? endingAt(lines, textEnd) : lines, goesOn: !isEnd };
    const whole = isEnd ? lines : lines.slice(0, linesBeforeLast(lines, 2));
    const endsPt = endsOf(whole);
    const overPt = (endsPt[linesBeforeLast(whole, SPARE_LINES) - 1] ?? startYPt) - neededYPt;
    if (overPt <= 0 && isEnd) return { lines, goesOn: false };
    if (overPt <= 0) continue;
    const reachPt = neededYPt - startYPt;
    const share = reachPt / (reachPt + overPt);
    text.window = Math.max(WINDOW / 32, Math.ceil(length * (share * 1.1 + 0.05)));
    const shown = holdsObjects ? linesInReach(whole, endsPt, neededYPt) : whole;
    return { lines: shown, goesOn: !isEnd || shown.length < whole.length };
  }
}

/** The breaker knows of no text behind the last line. */
function endingAt(lines: readonly MeasuredLine[], consumedEnd: SourceBoundary) {
  return lines.map((line, at) => (at === lines.length - 1 ? { ...line, consumedEnd } : line));
}

/** Beside a float, a row has several lines. */
function linesBeforeLast(lines: readonly MeasuredLine[], rows: number): number {
  const end = (lines.at(-1)?.physicalLineIndex ?? 0) - rows;
  return lines.findLastIndex(({ physicalLineIndex }) => physicalLineIndex <= end) + 1;
}

/**
 * An object on a line further down may stand in the way of those above. Which ones are known
 * depends on the text and the room alone, and not on how much was broken into lines.
 */
function linesInReach(
  lines: readonly MeasuredLine[],
  endsPt: readonly number[],
  neededYPt: number,
): readonly MeasuredLine[] {
  const below = lines[endsPt.findIndex((endPt) => endPt > neededYPt)];
  const last = (below?.physicalLineIndex ?? 0) + SPARE_LINES;
  return lines.filter(({ physicalLineIndex }) => physicalLineIndex <= last);
}

function longTextOf({ paragraph, context }: LinesRequest): LongText {
  const known = longTexts.get(paragraph);
  if (known && isSetAlike(known.context, context)) return known;
  const made = { context, parts: [], window: WINDOW, latest: [] };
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

interface SegmentsInReach {
  readonly segments: readonly MeasuredSegment[];
  /** The number of characters. */
  readonly length: number;
  readonly isEnd: boolean;
}

/** Copies: lines write to their segments, and keep them. */
function segmentsFrom(
  text: LongText,
  request: LinesRequest,
  first: number,
  mostLength: number,
  textEnd: SourceBoundary | undefined,
): SegmentsInReach {
  const { parts } = text;
  const { runs } = request.paragraph;
  const segments: MeasuredSegment[] = [];
  let length = 0;
  for (let index = 0; ; index += 1) {
    const known = parts[index];
    const before = parts[index - 1];
    const isLast = known?.endRun === runs.length;
    if (known && !isLast && known.start + known.count <= first) continue;
    const start = before ? before.start + before.count : 0;
    const span = known ?? nextSpan(request, before);
    const cut = cutPart(text, request, span, index);
    // Fields may have more words than on an earlier page: what follows is counted again.
    if (known?.count !== cut.length) parts.length = index;
    parts[index] = { ...span, start, count: cut.length };
    for (let at = Math.max(0, first - start); at < cut.length; at += 1) {
      const segment = cut[at]!;
      if (textEnd && start + at >= textEnd.segIndex) {
        const isCut = segment.kind === "text" && textEnd.charOffset > 0;
        if (isCut) segments.push(sliceSegment(segment, 0, textEnd.charOffset));
        return { segments, length, isEnd: false };
      }
      if (length >= mostLength) return { segments, length, isEnd: false };
      length += segment.kind === "text" ? Math.max(1, segment.text.length) : 1;
      // Spread copies grow so slowly in some engines that text takes three times as long.
      segments.push(Object.assign({}, segment));
    }
    if (span.endRun === runs.length) return { segments, length, isEnd: true };
  }
}

function cutPart(
  text: LongText,
  request: LinesRequest,
  span: RunSpan,
  index: number,
): readonly MeasuredSegment[] {
  const { environment } = request;
  const known = text.latest.find((part) => part.index === index);
  if (known?.environment === environment) return known.cut;
  const runs = request.paragraph.runs.slice(span.firstRun, span.endRun + 1);
  if (known && runs.every((run) => showsSameText(run, known.environment, environment)))
    return known.cut;
  const cut = withObjectLineHeights(segmentsOf(request, span), request, index === 0);
  const others = text.latest.filter((part) => part !== known);
  text.latest = [{ index, environment, cut }, ...others].slice(0, PARTS_KEPT);
  return cut;
}

function nextSpan({ paragraph: { runs } }: LinesRequest, before?: RunSpan): RunSpan {
  const { endRun: firstRun = 0, endOffset: firstOffset = 0 } = before ?? {};
  const start = { firstRun, ...(firstOffset > 0 && { firstOffset }) };
  let length = 0;
  for (let endRun = firstRun; endRun < runs.length; endRun += 1) {
    const run = runs[endRun]!;
    const offset = endRun === firstRun ? firstOffset : 0;
    const isFull = length >= PART && offset === 0;
    if (isFull && (!isJoined(runs, endRun) || (length >= 2 * PART && isPlainText(run))))
      return { ...start, endRun };
    const from = offset + Math.max(0, PART - length);
    const endOffset = isPlainText(run) ? seamBehind(run.text, from) : undefined;
    if (endOffset !== undefined) return { ...start, endRun, endOffset };
    length += lengthOf(run) - offset;
  }
  return { ...start, endRun: runs.length };
}

/** Nothing but its characters decides about it. */
function isPlainText(run: Runs[number]): run is Extract<Runs[number], { type: "text" }> {
  return (
    run.type === "text" &&
    !run.optionalHyphen &&
    !run.noteRef &&
    !run.noteSeparatorMarker &&
    !run.ruby &&
    !run.rubyBaseContinuation &&
    !run.fitTextVal &&
    !run.eastAsianVert &&
    !run.eastAsianCombine
  );
}

const betweenWords = /[\p{L}\p{N}!-~] (?=[\p{L}\p{N}])/u;
const ideographs = "[\\u3041-\\u3096\\u30a1-\\u30fa\\u4e00-\\u9fff]";
const betweenIdeographs = new RegExp(`${ideographs}(?=${ideographs})`);
const insideWord = /[\p{L}\p{N}](?=[\p{L}\p{N}])/u;

/** Where the text can be cut with the least to pass on; a short rest stays with what is before. */
function seamBehind(text: string, from: number): number | undefined {
  if (text.length - from < 2 * SEAM_REACH) return undefined;
  const part = text.slice(from, from + SEAM_REACH);
  for (const seam of [betweenWords, betweenIdeographs]) {
    const match = seam.exec(part);
    if (match) return from + match.index + match[0].length;
  }
  if (needsLineBreakAlgorithm(part)) {
    const [first] = lineBreakOpportunities(part, { cjk: true });
    if (first !== undefined) return from + first;
  }
  const inWord = insideWord.exec(part);
  if (inWord) return from + inWord.index + inWord[0].length;
  const [first] = graphemeClusterOffsets(part);
  return first === undefined ? undefined : from + first;
}

/** Runs that lines are broken, shaped or spaced across. */
function isJoined(runs: Runs, at: number): boolean {
  const [before, after] = [runs[at - 1], runs[at]];
  if (before?.type === "break") return false;
  const isPlain = before?.type === "text" && after?.type === "text" && !after.hyperlink;
  return !(isPlain && /[!-~] $/.test(before.text) && /^[A-Za-z0-9]/.test(after.text));
}

/** Objects can hold text of their own, and stand elsewhere on every page. */
export function showsSameContent(
  { runs }: Pick<ParagraphAcquisitionInput, "runs">,
  before: LayoutEnvironment,
  now: LayoutEnvironment,
): boolean {
  const holdsNothing = (run: Runs[number]) =>
    !("anchorAcquisitionInput" in run && run.anchorAcquisitionInput) &&
    !(run.type === "shape" && run.textBoxContent);
  return (
    before === now || runs.every((run) => holdsNothing(run) && showsSameText(run, before, now))
  );
}

/** Fields and the numbers of notes are the only text that another page may change. */
function showsSameText(
  run: Runs[number],
  before: LayoutEnvironment,
  now: LayoutEnvironment,
): boolean {
  if (run.type === "field") return fieldDisplayText(run, before) === fieldDisplayText(run, now);
  if (run.type !== "text" || !run.noteRef) return true;
  // Every page asks about each note of a long paragraph; most documents count them only once.
  if (run.noteRef.id && before.noteNumbers === now.noteNumbers) return true;
  return noteNumberOf(run.noteRef, before) === noteNumberOf(run.noteRef, now);
}
