// This turns measured lines into lines that stay. Every segment becomes an item with its range
// in the paragraph's text, and every item gets its place on the line.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import { isMultiple, lineBoxHeight } from "../../text/line-heights/line-box-height.ts";
import { hasCharacterGrid } from "../../text/lines/character-grid.ts";
import type { MeasuredLine } from "../../text/lines/line-records.ts";
import { measureCharacters } from "../../text/lines/segment-measurer.ts";
import { textsOfRuns } from "../../text/placement/cluster-boxes.ts";
import { buildLinePlacement } from "../../text/placement/line-placement.ts";
import type {
  DecorationLine,
  LineLeading,
  NoteReference,
  PlacedLine,
  RetainedLine,
  RetainedSegment,
  RunStarts,
} from "../../text/placement/placement-records.ts";
import type { LinePlacementRequest } from "../../text/placement/placement-request.ts";
import {
  placedLine,
  type ReadText,
  TextLine,
  type UnplacedLine,
} from "../../text/placement/text-line.ts";
import { mergeWrapFragments } from "../../text/placement/wrap-fragments.ts";
import type { RectPt } from "../../text/rects.ts";
import type { MeasuredSegment, TextSegment } from "../../text/segments/segment-records.ts";
import type { TextRange } from "../../text/shaping/shaping-records.ts";
import type { ParagraphLineContext } from "../line-context.ts";
import type { ParagraphPlacement, PositionedLine } from "../paragraph-line-layout.ts";
import { type LineAxis, lineAxis } from "./line-baselines.ts";
import type { RetainedLinesRequest } from "./retained-lines-request.ts";
import { retainMath, retainPicture, retainTab } from "./retained-objects.ts";
import { createSourceRanges, runAt, type SourceRanges, sourceRunsOf } from "./source-ranges.ts";
import { acquireVisibleText } from "./visible-text.ts";

/**
 * The ranges object keeps count of the text while it goes along, so the lines have to be retained
 * in their order and once each. Pieces of one physical line, parted by a float, are put together
 * at the end by the index that the breaker gave them.
 */
export function acquireRetainedLines(
  request: RetainedLinesRequest,
  runStarts: RunStarts,
): readonly RetainedLine[] {
  const { lines } = request.measured;
  const ranges = createSourceRanges(runStarts);
  // Depends on the text of all lines together, so it is found once for the paragraph.
  const decimalTabPt = automaticDecimalTab(request);
  const retained = lines.map((line, index) =>
    retainLine(request, { line, index, decimalTabPt }, ranges),
  );
  return mergeWrapFragments(
    retained,
    lines.map(({ layout }) => layout.physicalLineIndex),
  );
}

/**
 * The index is the place among the measured lines, where 0 is the line that takes the first
 * indent.
 */
interface LineSource {
  readonly line: PositionedLine;
  readonly index: number;
  readonly decimalTabPt: number | undefined;
}

/**
 * Works out the baseline, ranges and leading at once, but puts off placing the segments where the
 * line holds nothing but text, tabs and breaks.
 */
function retainLine(
  request: RetainedLinesRequest,
  source: LineSource,
  ranges: SourceRanges,
): RetainedLine {
  const { line } = source;
  const { layout, topYPt: topPt, advancePt } = line;
  const axis = lineAxis(line, request);
  // A new line has to be opened before its segments ask for their ranges, and its own range is
  // known only after the last of them.
  ranges.startLine();
  const segmentRanges = layout.segments.map((segment) => ranges.rangeOf(segment));
  const range = ranges.lineRange();
  const wrapBounds = wrapBoundsOf(source, request);
  // Older documents keep a line beside a float whole.
  const isWhole =
    wrapBounds !== undefined && !request.environment.compat.gridEdgeBesideFloatKeepsRelief;
  // A line that is kept whole gives up none of its leading. Elsewhere the share comes from the
  // spacing and the grid.
  const leading = isWhole ? { gridAfterLeadingPt: 0 } : leadingBelow(line, axis, request);
  const text = unplaced({
    request,
    line,
    index: source.index,
    decimalTabPt: source.decimalTabPt,
    axis,
    range,
    segmentRanges,
    leading,
    wrapBounds,
  });
  // Pictures, formulas and anchor hosts are placed right away. A text line keeps the means to do
  // so and carries the outer measures that can be known without it.
  if (!layout.segments.every(isPlainText)) return text.place();
  const notes = notesIn(layout.segments, request.paragraph);
  const { baselinePt } = axis;
  const { endsWithBreak } = layout;
  return new TextLine(
    { range, ...leading, wrapBounds, topPt, baselinePt, advancePt, endsWithBreak, notes },
    text,
  );
}

function notesIn(
  segments: readonly MeasuredSegment[],
  { runs }: RetainedLinesRequest["paragraph"],
): readonly NoteReference[] {
  return segments.flatMap((segment) => noteIn(segment, runs) ?? []);
}

function noteIn(
  segment: MeasuredSegment,
  runs: RetainedLinesRequest["paragraph"]["runs"],
): NoteReference | undefined {
  // A segment without a source run looks at index -1, finds no run and so has no note.
  const run = segment.kind === "text" && runs[segment.sourceRunIndex ?? -1];
  return run && run.type === "text" ? noteOf(run.noteRef) : undefined;
}

/**
 * Text that only lends its metrics becomes an anchor host, so it does not count as plain.
 */
function isPlainText(segment: MeasuredSegment): boolean {
  return segment.kind === "text"
    ? !segment.metricOnly
    : segment.kind === "tab" || segment.kind === "break";
}

interface LineToPlace extends LineSource, Pick<PlacedLine, "range" | "wrapBounds"> {
  readonly leading: LineLeading;
  readonly request: RetainedLinesRequest;
  readonly axis: LineAxis;
  readonly segmentRanges: readonly TextRange[];
}

/** A function of its own: what it holds on to may stay for as long as the document. */
function unplaced(line: LineToPlace): UnplacedLine {
  return { place: () => placeLine(line), readTexts: () => readTexts(line) };
}

/**
 * Reads the text from the segments without placing them. Undefined stands for a line where that is
 * not enough: text from right to left, text running past the line's end, or text with tracked
 * changes.
 */
function readTexts({ request, line, segmentRanges }: LineToPlace): readonly ReadText[] | undefined {
  const { segments } = line.layout;
  const isMixed = segments.some(
    (segment) => segment.kind === "text" && (segment.style.rtl || hasRtlText(segment.text)),
  );
  if (isMixed || request.context.baseRtl || sticksOut(line.layout)) return undefined;
  // Copies have to know what was deleted.
  if (segments.some((segment) => segment.kind === "text" && segment.style.trackChangesMarkup))
    return undefined;
  const { runs } = request.paragraph;
  // Tabs read as a tab sign, breaks and the glyph of an optional hyphen as nothing. A note's
  // number is handed over as a number, apart from the ordinary text.
  return segments.flatMap((segment, at): ReadText | readonly ReadText[] => {
    if (segment.kind !== "text") return segment.kind === "tab" ? "\t" : [];
    if (segment.optionalHyphenGlyph) return [];
    if (noteIn(segment, runs)) return { noteNumber: segment.text };
    const range = segmentRanges[at]!;
    return textsOfRuns(segment.text, range, sourceRunsOf(segment, range));
  });
}

/** Text that begins behind the end of its line may be cut off. */
function sticksOut({ segments, availWidth }: MeasuredLine): boolean {
  // The last segment is left out because only its start matters. Widths of 60, 50 and 20 on a line
  // of 100 put that start at 110, which is too far; 60, 30 and 20 put it at 90, and the line may
  // be read.
  const before = segments.slice(0, -1).reduce((sum, { measuredWidth }) => sum + measuredWidth, 0);
  return before > availWidth;
}

function placeLine({
  request,
  line,
  index,
  decimalTabPt,
  axis,
  range,
  segmentRanges,
  leading,
  wrapBounds,
}: LineToPlace): PlacedLine {
  const { context, measured, environment } = request;
  const { layout, topYPt, advancePt } = line;
  // A float can split the last line into several pieces. They share a physical index, so each of
  // them counts as the last line and is aligned as such.
  const lastLayout = measured.lines.at(-1)!.layout;
  const { layoutServices } = environment;
  const isLastLine = layout.physicalLineIndex === lastLayout.physicalLineIndex;
  // Called for what it leaves on the segments, so it has to run before they are retained.
  measureCharacters(layout.segments, { layoutServices, characterGrid: context.grid });
  // Segments and ranges run side by side by index. A break gives no item, and the index still fits
  // because both lists are read before it is dropped.
  const segments = layout.segments.flatMap(
    (segment, at) => retainSegment(segment, segmentRanges[at]!, { request, line, axis }) ?? [],
  );
  // The paragraph's common settings go in first, then what belongs to this line. Only the first
  // measured line gets an indent.
  const placed = buildLinePlacement({
    ...settingOf(request),
    isLastLine,
    indentPt: index === 0 ? firstIndent(request, layout) : 0,
    decimalTabPt,
    displayMath: displayMathOf(layout, context),
    line: {
      range,
      topPt: topYPt,
      baselinePt: axis.baselinePt,
      advancePt,
      xOffsetPt: layout.xOffset,
      availableWidthPt: layout.availWidth,
      marginExtensionPt: layout.marginExtension,
      justifiedCompressionPt: layout.justifiedCompressionPt,
      gapPlan: layout.gapPlan,
      endsWithBreak: layout.endsWithBreak,
      segments,
    },
  });
  // Leading and wrap bounds were worked out before placing and are laid over the result, so a line
  // placed late has the same ones.
  return { ...placed, ...leading, wrapBounds };
}

/**
 * Only these parts of a request are needed for the common settings, so a paragraph without any
 * text line can supply them too.
 */
type LineSetting = Pick<
  RetainedLinesRequest,
  "measured" | "paragraph" | "context" | "environment" | "textXPt" | "availableWidthPt"
>;

/** What counts for every line of the paragraph. */
function settingOf({
  paragraph: { alignment },
  context,
  environment: { compat, verticalCJK, pageWritingMode, layoutServices },
  textXPt,
  availableWidthPt,
}: LineSetting) {
  // A proportional spread needs the Thai alignment, its compatibility switch and a text without a
  // character grid, all three together.
  return {
    alignment,
    stretchLastLine: context.stretchLastLine,
    endsAtHardBreak: context.endsAtHardBreak,
    doNotExpandShiftReturn: compat.doNotExpandShiftReturn,
    lineEndJustificationBeforeMode15: compat.lineEndJustificationBeforeMode15,
    textXPt,
    availableWidthPt,
    baseRtl: context.baseRtl,
    exactLineSpacing: context.lineSpacing?.rule === "exact",
    ulTrailSpace: compat.ulTrailSpace,
    runDirectionUnauthored: context.runDirectionUnauthored,
    wordWrap: context.wordWrap,
    thaiProportionalSpread:
      alignment === "thaiDistribute" &&
      compat.thaiDistributeProportionalSpread &&
      !hasCharacterGrid(context.grid),
    // Readers of vertical Japanese expect them to the right.
    underlineOverSide: verticalCJK === true && pageWritingMode === "vertical-rl",
    text: layoutServices.text,
  };
}

function firstIndent({ numbering, context }: RetainedLinesRequest, layout: MeasuredLine): number {
  if (!numbering) return context.firstIndentPt;
  // Where the breaker moved the numbered line beside a float, its own start offset wins over the
  // label's usual body offset.
  return layout.numberingFirstLine?.lineStartOffsetPt ?? numbering.bodyOffsetPt;
}

function displayMathOf(
  { segments }: MeasuredLine,
  { mathDefJc }: ParagraphLineContext,
): LinePlacementRequest["displayMath"] {
  // A break at the end does not turn a display formula into an inline one. Any other segment does,
  // and so does a formula that is not set as display.
  const parts = segments.filter(({ kind }) => kind !== "break");
  const [first] = parts;
  if (first?.kind !== "math") return undefined;
  if (!parts.every((part) => part.kind === "math" && part.display)) return undefined;
  // The first formula speaks for the line, then the document's default, then centring as a group.
  return first.jc ?? mathDefJc ?? "centerGroup";
}

/**
 * Takes a sign or opening bracket, a currency sign, digits with their separators, a closing
 * bracket and a percent or currency sign, in that order. "($1,234.50)" and "12 %" fit, "12 kg" and
 * "$-5" do not.
 */
const numberPattern = /^[+\-\u2212(]?\p{Sc}?[\p{Nd}.,'\u2019\s]+\)?[%\p{Sc}]?$/u;

/**
 * In a table, a number alone in its paragraph goes to a decimal stop without any tab before it.
 * The stop's distance counts from the left edge of the text.
 */
function automaticDecimalTab({
  paragraph,
  context: { baseRtl, inTable, physicalIndentLeftPt, physicalIndentRightPt },
  measured,
  availableWidthPt,
}: RetainedLinesRequest): number | undefined {
  const { tabStops = [] } = paragraph;
  // The stops may come in any order, so the one with the least position is looked for. Of two at
  // the same position the earlier in the list stays.
  const first = tabStops.reduce<(typeof tabStops)[number] | undefined>(
    (least, stop) => (least && least.pos <= stop.pos ? least : stop),
    undefined,
  );
  // Only the nearest stop counts: a decimal stop behind a left one is not reached without a tab.
  if (!inTable || first?.alignment !== "decimal") return undefined;
  const segments = measured.lines.flatMap(({ layout }) => layout.segments);
  if (segments.some(({ kind }) => kind === "tab")) return undefined;
  // The text is joined over all lines, so a number that was broken in a narrow cell is still seen
  // as one.
  const text = segments.map((segment) => (segment.kind === "text" ? segment.text : "")).join("");
  if (!numberPattern.test(text.trim())) return undefined;
  // A stop at 72 with a left indent of 10 lies 62 from the text's edge. From right to left, with a
  // width of 200 and a right indent of 10, it lies at 200 + 10 - 72 = 138.
  return baseRtl
    ? availableWidthPt + physicalIndentRightPt - first.pos
    : first.pos - physicalIndentLeftPt;
}

interface SegmentSource {
  readonly request: RetainedLinesRequest;
  readonly line: PositionedLine;
  readonly axis: LineAxis;
}

function retainSegment(
  segment: MeasuredSegment,
  range: TextRange,
  { request, line, axis }: SegmentSource,
): RetainedSegment | undefined {
  switch (segment.kind) {
    case "text":
      return segment.metricOnly
        ? anchorHost(segment, range, request)
        : retainText(segment, range, request);
    case "tab":
      return retainTab(segment, range, runAt(segment), request.environment.layoutServices.text);
    case "picture":
      return retainPicture(segment, range, { request, line, axis });
    case "math":
      return retainMath(segment, range, request.environment);
    case "break":
      // A break takes no place of its own; the line's endsWithBreak flag tells of it instead.
      return undefined;
  }
}

/** What carries an anchor or a note without a mark shows nothing, and still has a place. */
function anchorHost(
  { sourceRunIndex = -1 }: TextSegment,
  { start }: TextRange,
  { paragraph }: RetainedLinesRequest,
): RetainedSegment {
  const run = paragraph.runs[sourceRunIndex];
  // The range is empty and the width 0, so the host moves nothing on the line and covers no text.
  return {
    kind: "anchor-host",
    range: { start, end: start },
    sourceRunIndex,
    measuredWidthPt: 0,
    anchorOccurrenceId: run?.type === "anchorHost" ? run.anchorOccurrenceId : undefined,
    noteReference: run?.type === "text" ? noteOf(run.noteRef) : undefined,
  };
}

function noteOf(
  reference: { readonly kind: "footnote" | "endnote"; readonly id: string } | undefined,
) {
  // A fresh object with just these two fields, so the line does not hold on to the run's own
  // reference.
  return reference && { kind: reference.kind, id: reference.id };
}

function retainText(
  segment: TextSegment,
  range: TextRange,
  { paragraph, context, environment }: RetainedLinesRequest,
): RetainedSegment {
  const run = paragraph.runs[segment.sourceRunIndex ?? -1];
  const { text, verticalGlyphMeasurement } = environment.layoutServices;
  // The role of the whole segment follows its first source run.
  return acquireVisibleText(
    segment,
    {
      range,
      role: run?.type === "field" ? "field-result" : "content",
      noteReference: run?.type === "text" ? noteOf(run.noteRef) : undefined,
      sourceRuns: sourceRunsOf(segment, range)?.map((source) => {
        // A segment can span several runs, so each part is looked up by itself. A part from a
        // field also names the field's type as what it depends on.
        const part = paragraph.runs[source.sourceRunIndex];
        if (part?.type !== "field") return source;
        return { ...source, role: "field-result", dependency: part.fieldType };
      }),
    },
    { text, verticalGlyphMeasurement, characterGrid: context.grid },
  );
}

/** What a line has below its text, and may leave to the margin at the foot of a page. */
function leadingBelow(
  { layout, topYPt, advancePt }: PositionedLine,
  { baselinePt }: LineAxis,
  { context, paragraph }: RetainedLinesRequest,
): LineLeading {
  const { grid, lineSpacing } = context;
  const isOnGrid = !!grid.linePitchPt;
  const hasBar = paragraph.tabStops?.some(({ alignment }) => alignment === "bar");
  // Shading, borders and bars take up the line's full height, so such a paragraph leaves none of
  // its leading to the margin.
  if (paragraph.shading || paragraph.borders || hasBar)
    return isOnGrid ? { gridAfterLeadingPt: 0 } : {};
  // What the advance has beyond the natural height of the line, measured without spacing or grid.
  // A line squeezed below that height gives 0.
  const leadingPt = Math.max(0, advancePt - lineBoxHeight(layout, undefined, undefined));
  // Away from a grid only a multiple puts its extra below the text, so no other rule has anything
  // to overhang.
  if (!isOnGrid) return isMultiple(lineSpacing) ? { pageEdgeOverhangPt: leadingPt } : {};
  const belowTextPt = topYPt + advancePt - baselinePt - layout.visibleDescent;
  // With a top of 0, an advance of 20 and a natural height of 14, half the leading is 3. A
  // baseline at 13 with a visible descent of 3 leaves 4 below the text, so the result is 3. The
  // second bound keeps the cut from reaching into the glyphs.
  return { gridAfterLeadingPt: Math.max(0, Math.min(leadingPt / 2, belowTextPt)) };
}

function wrapBoundsOf(
  { line: { layout, topYPt, advancePt }, index }: LineSource,
  { textXPt, availableWidthPt, context }: RetainedLinesRequest,
): RectPt | undefined {
  const { xOffset, availWidth, numberingFirstLine } = layout;
  // A line of full width that starts at the text's edge is not touched by a float and has no
  // bounds of its own.
  if (availWidth >= availableWidthPt && xOffset === 0) return undefined;
  // A hanging first line widens its bounds to the left. With text at 50, a width of 120 and an
  // indent of -18 they start at 32 and are 138 wide, so the right edge stays at 170. A numbered
  // line placed by the breaker has this in its offset already.
  const hangPt = index === 0 && !numberingFirstLine ? Math.min(0, context.firstIndentPt) : 0;
  return {
    xPt: textXPt + xOffset + hangPt,
    yPt: topYPt,
    widthPt: availWidth - hangPt,
    heightPt: advancePt,
  };
}

/** The line of a paragraph that shows nothing but its label. */
export function markOnlyLinePlacement(request: LineSetting): RetainedLine {
  const { measured, availableWidthPt, context } = request;
  const { contentStartYPt: topPt, contentEndYPt, mark } = measured;
  // The override of endsAtHardBreak has to follow the spread, or the paragraph's own value would
  // win. The baseline hangs from the top where the label is a picture with a known offset, and is
  // counted up from the content's end otherwise.
  return buildLinePlacement({
    ...settingOf(request),
    endsAtHardBreak: false,
    isLastLine: true,
    indentPt: context.firstIndentPt,
    line: {
      range: { start: 0, end: 0 },
      topPt,
      baselinePt:
        mark?.pictureBaselineOffsetPt === undefined
          ? contentEndYPt - measured.lastLineBelowBaselinePt
          : topPt + mark.pictureBaselineOffsetPt,
      advancePt: contentEndYPt - topPt,
      xOffsetPt: 0,
      availableWidthPt,
      endsWithBreak: false,
      segments: [],
    },
  });
}

/**
 * A paragraph can go on from an earlier page. Its first line doesn't start at the beginning
 * of the text then.
 */
export function shiftContinuationRanges(
  lines: readonly RetainedLine[],
  sourceStart: number,
): readonly RetainedLine[] {
  // If the page's text starts at 120 and the first line at 0, everything moves by 120. With no
  // lines, or with ranges that already fit, the same array comes back.
  const by = sourceStart - (lines[0]?.range.start ?? sourceStart);
  if (by === 0) return lines;
  const shift = <Piece extends { readonly range: TextRange }>(piece: Piece): Piece => ({
    ...piece,
    range: rangeOf(piece),
  });
  const rangeOf = ({ range }: { readonly range: TextRange }): TextRange => ({
    start: range.start + by,
    end: range.end + by,
  });
  // Ranges sit at three depths, on the line, on its placements and on the source runs of text.
  // They have to move by the same amount, or a place in the text would no longer lead to its run.
  const placed = (line: PlacedLine): PlacedLine => ({
    ...shift(line),
    placements: line.placements.map((placement) => {
      if (placement.kind !== "text") return shift(placement);
      return { ...shift(placement), sourceRuns: placement.sourceRuns?.map(shift) };
    }),
  });
  // A text line gets its new range at once and takes the function along for its placements, so it
  // need not be placed for this.
  return lines.map((line) =>
    line instanceof TextLine ? line.changed({ range: rangeOf(line) }, placed) : placed(line),
  );
}

/** How far from its text a paragraph has the sign that its look was changed. */
const CHANGE_BAR_GAP_PT = 4;

/**
 * Upright lines at the paragraph's bar stops, and one in the colour of whoever changed its
 * look; the band is that of the column.
 */
export function attachBarTabRules(
  lines: readonly RetainedLine[],
  { paragraphXPt, availableWidthPt }: ParagraphPlacement,
  { tabStops, baseRtl }: Pick<ParagraphLineContext, "tabStops" | "baseRtl">,
  changeColor?: string,
): readonly RetainedLine[] {
  const bars = tabStops
    .filter(({ alignment }) => alignment === "bar")
    .map(({ pos }) => ({ pos, color: "#000000", widthPt: 0 }));
  // The negative position puts the bar outside the text. For a column at 72 that is 468 wide it
  // stands at 68, or at 544 in a paragraph from right to left.
  if (changeColor) bars.push({ pos: -CHANGE_BAR_GAP_PT, color: changeColor, widthPt: 1 });
  if (bars.length === 0) return lines;
  return lines.map((line) => {
    // Each line draws its own part of a bar, as high as its bounds, so a bar can follow the
    // paragraph over a page break.
    const { yPt, heightPt } = line.bounds;
    const barTabRules = bars.map(({ pos, color, widthPt }): DecorationLine => {
      const xPt = paragraphXPt + (baseRtl ? availableWidthPt - pos : pos);
      return {
        kind: "border",
        from: { xPt, yPt },
        to: { xPt, yPt: yPt + heightPt },
        color,
        widthPt,
        authoredStyle: "single",
        style: "solid",
      };
    });
    // The rules are added to a placed line, so a text line that was still waiting is placed here.
    // Without any bars the early return above spares it that.
    return { ...placedLine(line), barTabRules };
  });
}
