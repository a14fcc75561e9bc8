// All that one run of text becomes: words and tabs, the mark of a note, a hyphen that
// may show, or nothing but the height of its font.

import { noteNumberOf, noteReferenceMarkText } from "../runs/note-marks.ts";
import type { ParagraphTextRun } from "../runs/paragraph-run.ts";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { standaloneShapeRequest } from "../shaping/shape-request.ts";
import { type FitTextRegions, nextFitText } from "./fit-text.ts";
import type { HyphenRun, MergedTextRun } from "./run-merging.ts";
import type {
  MeasuredSegment,
  OptionalHyphenBreak,
  RubyGroup,
  TabSegment,
  TextSegment,
} from "./segment-records.ts";
import { type CutRun, cutRunText, startRun } from "./text-segments.ts";

type PlainSegment = Extract<MeasuredSegment, { kind: "text" | "tab" }>;

/**
 * `previous` is the segment right before this run and serves only to carry on a guide text.
 * `fitTextRegions` is handed on from run to run, so runs have to come in their order in the
 * paragraph. The early returns skip fitted widths, optional hyphens inside the text and guides.
 */
export function textRunSegments(
  merged: MergedTextRun,
  previous: MeasuredSegment | undefined,
  fitTextRegions: FitTextRegions,
  environment: SegmentEnvironment,
): PlainSegment[] {
  const { run, optionalHyphens = [] } = merged;
  const cut = startRun(merged, environment);
  if (run.optionalHyphen) return hyphenHolders(cut);
  if (run.noteSeparatorMarker) return metricProbes(cut);

  // There are three outcomes: undefined without a reference, which leaves the run's text; an empty
  // mark, which leaves only the font's height; or a mark that is cut in place of the text. Hence
  // `??` below, and the test for "" before it.
  const mark = run.noteRef && noteMark(run, run.noteRef, environment);
  if (mark === "") return metricProbes(cut);
  const segments = cutAroundTabs(cut, mark ?? run.text, fitTextRegions);
  // Has to follow the cutting, since hyphens are placed by the offsets and lengths of the finished
  // segments.
  if (optionalHyphens.length > 0) placeOptionalHyphens(segments, optionalHyphens, cut);
  const group = rubyGroupOf(run, previous, environment);
  if (group) joinRubyGroup(segments, group);
  return segments;
}

function cutAroundTabs(cut: CutRun, text: string, fitTextRegions: FitTextRegions): PlainSegment[] {
  const { run, sources } = cut;
  const segments: PlainSegment[] = [];
  let tab: TabSegment | undefined;
  // Counts along the source text. From 0, "ab\tc" puts "ab" at 0, the tab at 2 and "c" at 3.
  let { offset = 0 } = cut;
  for (const [index, piece] of text.split("\t").entries()) {
    if (index > 0) {
      // Called for its effect on the regions alone, before the text behind the tab asks for its
      // own place in them.
      nextFitText(fitTextRegions, undefined);
      // Built at the first tab and copied for the others, so a run without tabs never measures a
      // probe for one.
      tab ??= tabSegment(cut, {
        displacedFloatTabFrame: cut.environment.compat.tabDisplacedReadingFrame,
      });
      segments.push({
        ...tab,
        sourceTextSequence: sources,
        sourceTextOffset: sources && offset,
      });
      offset += 1;
    }
    const fitText = nextFitText(fitTextRegions, run);
    for (const segment of cutRunText(cut, piece, offset)) {
      // Each segment needs a copy of its own, because gap, scale and padding in it can be written
      // later.
      segment.fitText = fitText && { ...fitText };
      segments.push(segment);
      offset += segment.text.length;
    }
  }
  return segments;
}

export function tabSegment(
  cut: CutRun,
  own: Pick<TabSegment, "leader" | "ptab" | "displacedFloatTabFrame">,
): TabSegment {
  const { run, runIndex, format } = cut;
  // A tab has no letters, so its line takes the height from this probe. Its own width stays 0
  // until the line is laid out.
  const [metricProbe] = metricProbes(cut);
  return {
    kind: "tab",
    fontSize: format.style.fontSize,
    bold: run.bold,
    italic: run.italic,
    style: format.style,
    textShapeRequest: format.request,
    measuredWidth: 0,
    sourceRunIndex: runIndex,
    ...own,
    metricProbe,
  };
}

/** Takes no room until a line ends with it. */
function hyphenHolders(cut: CutRun): TextSegment[] {
  // The visible hyphen is cut like any text and hangs on an empty copy of itself. `joinSegments`
  // knows the holder by `optionalHyphen`, though its text is empty.
  return cutRunText(cut, "-").map((hyphen) => ({ ...withoutText(hyphen), optionalHyphen: hyphen }));
}

/** Gives a line the height of the run's font, as a letter of it would. */
export function metricProbes(cut: CutRun, probe = "x"): TextSegment[] {
  // The letter is kept aside here because `withoutText` empties `text`.
  return cutRunText(cut, probe).map((segment) => ({
    ...withoutText(segment),
    metricProbeText: segment.text,
  }));
}

function withoutText(segment: TextSegment): TextSegment {
  const textShapeRequest = standaloneShapeRequest(segment.textShapeRequest, "");
  return { ...segment, text: "", metricOnly: true, textShapeRequest };
}

/** Each in the first segment that reaches up to it; both follow the text. */
function placeOptionalHyphens(
  segments: readonly PlainSegment[],
  hyphens: readonly HyphenRun[],
  { run, runIndex: firstRun, environment }: CutRun,
): void {
  // All hyphens share the looks of the merged run. Only the run index differs between their
  // copies.
  const [glyph] = cutRunText(startRun({ run, runIndex: firstRun }, environment), "-");
  if (!glyph) return;
  const breaks = new Map<TextSegment, OptionalHyphenBreak[]>();
  let at = 0;
  // `at` never goes back, so hyphens must come in rising order of offset. With "auto" at 0 and
  // "mobile" at 4, a hyphen at 4 falls to the end of "auto", and one at 6 gets offset 2 inside
  // "mobile".
  for (const { offset, runIndex } of hyphens) {
    while (at < segments.length && !reaches(segments[at]!, offset)) at += 1;
    const segment = segments[at];
    if (segment?.kind !== "text") return;
    const own = breaks.get(segment) ?? [];
    breaks.set(segment, own);
    const hyphen = { ...glyph, sourceRunIndex: runIndex };
    own.push({ offset: offset - segment.sourceTextOffset!, glyph: hyphen });
  }
  for (const [segment, own] of breaks) segment.optionalHyphenBreaks = own;
}

/**
 * Tabs never hold a hyphen and are passed over. `>=` gives a hyphen between two segments to the
 * earlier one, where `endsWithOptionalHyphen` looks for it. Text segments need their
 * `sourceTextOffset` here.
 */
function reaches(segment: PlainSegment, offset: number): boolean {
  return segment.kind === "text" && segment.sourceTextOffset! + segment.text.length >= offset;
}

type NoteReference = NonNullable<ParagraphTextRun["noteRef"]>;

/** Empty when the author's own mark follows, or the note is not to be found. */
function noteMark(
  { text: ownText, lang }: ParagraphTextRun,
  reference: NoteReference,
  environment: SegmentEnvironment,
): string {
  const { kind, id, customMarkFollows } = reference;
  const { noteNumbering } = environment;
  // A negative number gives no mark, while an undefined one keeps the run's own text. Zero goes on
  // to be formatted.
  const number = noteNumberOf(reference, environment);
  if (customMarkFollows || (number !== undefined && number < 0)) return "";
  if (number === undefined) return ownText;
  // A format set for this single note goes before the numbering of its kind.
  const format = noteNumbering?.formats?.get(`${kind}:${id}`);
  const numbering = format ? { format, start: 1 } : noteNumbering?.[kind];
  return noteReferenceMarkText(number, numbering, lang);
}

function rubyGroupOf(
  run: ParagraphTextRun,
  previous: MeasuredSegment | undefined,
  { paragraphRtl }: SegmentEnvironment,
): RubyGroup | undefined {
  if (!run.ruby) {
    // The group is handed on as the same object, so pieces of this run join those already in it.
    // After a tab there is nothing to continue.
    const isContinued = run.rubyBaseContinuation && previous?.kind === "text";
    return isContinued ? previous.rubyGroup : undefined;
  }
  const { guideRuns, align = run.ruby.align } = run.typographyInput?.ruby ?? {};
  const guideText = guideRuns?.map((guide) => guide.text).join("");
  // Guide runs count only if together they spell the guide exactly: "ka" and "na" serve for
  // "kana". Otherwise the plain guide text stands alone.
  const ownGuideRuns = guideText === run.ruby.text ? guideRuns : undefined;
  return {
    ruby: { ...run.ruby, align, guideRuns: ownGuideRuns },
    pieces: [],
    baseRtl: paragraphRtl,
  };
}

/** Text under one guide stands on one line. */
function joinRubyGroup(segments: readonly PlainSegment[], group: RubyGroup): void {
  for (const segment of segments) {
    if (segment.kind !== "text") continue;
    segment.rubyGroup = group;
    // Taken before the push, and across runs: after two pieces of an earlier run, the next one
    // gets 2.
    segment.rubyPieceIndex = group.pieces.length;
    // Only the first piece carries the guide, so that it is there once. That piece is not joined
    // here, which leaves a line free to end before the whole group.
    if (group.pieces.length === 0) {
      segment.ruby = group.ruby;
    } else {
      segment.joinPrev = true;
      segment.hardJoinPrev = true;
    }
    group.pieces.push(segment);
  }
}
