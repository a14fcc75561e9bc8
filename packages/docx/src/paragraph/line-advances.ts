// How far each line moves the next one down. Besides its own text, a first line has the
// paragraph's label to hold, and lines with ruby are all as high as the highest.

import { greatest } from "../text/extremes.ts";
import {
  hasLinePitchGrid,
  lineBoxHeight,
  snapToPitch,
} from "../text/line-heights/line-box-height.ts";
import type { MeasuredLine } from "../text/lines/line-records.ts";
import type { CompatSwitches } from "../text/runs/compat-switches.ts";
import type { LinesRequest } from "./lines-request.ts";
import type { MarkerLineBox } from "./numbering-marker-geometry.ts";
import { isInlineObject } from "./retained/line-baselines.ts";
import { resolveSpecifiedTextLineBox } from "./specified-line-box.ts";

/**
 * The layout can differ from the line that was broken: a label or picture bullet may have raised
 * its metrics. Use this one along with the advance.
 */
export interface AdvancedLine {
  readonly layout: MeasuredLine;
  readonly advancePt: number;
}
export interface LineAdvances {
  readonly advanced: readonly AdvancedLine[];
  /** If the paragraph has ruby, every line is this high. Otherwise it is 0. */
  readonly uniformRubyAdvancePt: number;
}

/**
 * Picks one of three heights for a line: that of its label, the shared ruby height, or its own.
 * The pictured rows come first, because the shared height leaves them out.
 */
export function allocateLineAdvances(
  lines: readonly MeasuredLine[],
  request: LinesRequest,
): LineAdvances {
  const pictured = picturedRows(lines, request);
  const uniformRubyAdvancePt = uniformRubyAdvance(lines, pictured, request);
  const row = lines[0]?.physicalLineIndex;
  const advanced = lines.map((line, index) => {
    const isFirstRow = line.physicalLineIndex === row;
    // The first piece holds the bullet itself, so just the later pieces of its row are raised to
    // match.
    const layout = isFirstRow && index > 0 ? besidePictureBullet(line, lines[0]!, request) : line;
    const labelled = withLabel(layout, index, isFirstRow, request);
    // A labelled line skips the ruby height below without harm to it, because `admitsLabel`
    // refuses paragraphs with ruby.
    if (labelled) return labelled;
    // With ruby, a line without a picture counts 0 for itself and takes the shared height. A
    // pictured one takes the greater: shared 22 and own 40 give 40.
    const isOwnHeight = uniformRubyAdvancePt === 0 || pictured.has(line.physicalLineIndex);
    const ownPt = isOwnHeight ? advanceOf(layout, isFirstRow, request) : 0;
    return { layout, advancePt: Math.max(uniformRubyAdvancePt, ownPt) };
  });
  return { advanced, uniformRubyAdvancePt };
}

/**
 * Returns 0 without ruby, which callers read as "every line has its own height". Pictured rows are
 * left out, or one tall picture would stretch the whole paragraph.
 */
function uniformRubyAdvance(
  lines: readonly MeasuredLine[],
  pictured: ReadonlySet<number>,
  { context, continuation }: LinesRequest,
): number {
  const { lineSpacing, grid, hasRuby, hasEastAsianText: eastAsian } = context;
  if (!hasRuby) return 0;
  const heights = lines
    .filter(({ physicalLineIndex }) => !pictured.has(physicalLineIndex))
    .map(({ ascent, descent, intendedSingle }) =>
      lineBoxHeight({ ascent, descent, intendedSingle, hasRuby, eastAsian }, lineSpacing, grid),
    );
  // A continued paragraph keeps at least the height its earlier part used. Off the grid, lines of
  // 18 and 22 give 22 after a known 20, but 24 after a known 24. If all rows hold pictures, the
  // known height stands alone.
  const knownPt = continuation?.uniformRubyAdvancePt ?? 0;
  return heights.length === 0 ? knownPt : Math.max(onGrid(greatest(heights), grid), knownPt);
}

/** Beside ruby, a picture makes its own line higher, on both sides of a float, and no other. */
function picturedRows(
  lines: readonly MeasuredLine[],
  { context }: LinesRequest,
): ReadonlySet<number> {
  const rows = new Set<number>();
  if (!context.hasRuby) return rows;
  for (const { segments, physicalLineIndex } of lines) {
    // Rows are kept by physical index, so a picture in one piece marks the pieces beside it too.
    if (segments.some((segment) => isInlineObject(segment))) rows.add(physicalLineIndex);
  }
  return rows;
}

/**
 * Without a line pitch the height passes through unchanged.
 */
function onGrid(heightPt: number, grid: LinesRequest["context"]["grid"]): number {
  return hasLinePitchGrid(grid) ? snapToPitch(heightPt, grid.linePitchPt!) : heightPt;
}

/** How high the picture is that stands for the paragraph's bullet; lines of an exact height ignore it. */
export function pictureBulletHeight({
  paragraph: { numbering, numberingMarkerShapeInput: input },
  context: { lineSpacing },
}: Pick<LinesRequest, "paragraph" | "context">): number | undefined {
  if (!numbering?.picBulletImagePath) return undefined;
  // An exact rule with a value of 0 or less does not count as exact here, and the bullet keeps its
  // height.
  if (lineSpacing?.rule === "exact" && lineSpacing.value > 0) return undefined;
  // Without a height of its own the bullet is as high as the marker's font size. If that is
  // missing too, the result is undefined and callers go on as if there were no bullet.
  return numbering.picBulletHeightPt ?? input?.fontSizePt;
}

/** The first part of the line holds the bullet, the others are as high. */
function besidePictureBullet(
  line: MeasuredLine,
  first: MeasuredLine,
  request: LinesRequest,
): MeasuredLine {
  // The bullet stands at the paragraph's start, so a continuation has none to match. Otherwise a
  // bullet of 20 lifts an ascent of 9 to 20 and leaves one of 24 alone.
  const bulletPt = request.continuation ? undefined : pictureBulletHeight(request);
  if (bulletPt === undefined) return line;
  return {
    ...line,
    ascent: Math.max(line.ascent, bulletPt),
    visibleAscent: Math.max(line.visibleAscent, bulletPt),
    inlinePictureTextSingle: Math.max(line.inlinePictureTextSingle, first.inlinePictureTextSingle),
  };
}

/** Undefined where the label changes nothing. */
function withLabel(
  line: MeasuredLine,
  index: number,
  isFirstRow: boolean,
  request: LinesRequest,
): AdvancedLine | undefined {
  const { context, environment } = request;
  const { compat } = environment;
  const { markerText, lineBox } = context.numberingMarkerGeometry ?? {};
  // The label belongs to the first piece. Under the mode 15 switch the other pieces of the first
  // row are raised with it.
  const holdsLabel = index === 0 || (isFirstRow && compat.textMarkerFirstLineUnionMode15);
  if (!lineBox || markerText === "" || !holdsLabel || !admitsLabel(line, request)) return undefined;
  const raised = raisedByLabel(line, lineBox, compat);
  // Taken from the line before it was raised, so that the label's effect can be told from the
  // text's own height.
  const bodyPt = singleOf(line);
  const labelledPt = compat.textMarkerKeepsBodyDescent
    ? raised.ascent + raised.descent
    : Math.max(raised.ascent + raised.descent, lineBox.intendedSinglePt);
  const { lineSpacing } = context;
  // When the label adds no height, or the rule is a minimum, the usual calculation decides, with
  // the label's height passed along.
  if (labelledPt <= bodyPt || lineSpacing?.rule === "atLeast") {
    return { layout: raised, advancePt: advanceOf(raised, isFirstRow, request, labelledPt) };
  }
  // A multiple counts for the text alone.
  return { layout: raised, advancePt: labelledPt + bodyPt * ((lineSpacing?.value ?? 1) - 1) };
}

/**
 * A label counts with no line spacing, with a multiple of at least 1, or in mode 15 with a
 * minimum. A continuation, a line pitch, ruby or an inline picture's text height rules it out, and
 * so does a wrap outside mode 15.
 */
function admitsLabel(
  { uniformPositionAuto, inlinePictureTextSingle }: MeasuredLine,
  { context, placement, environment, continuation }: LinesRequest,
): boolean {
  const { lineSpacing, grid, hasRuby } = context;
  const isMode15 = environment.compat.textMarkerFirstLineUnionMode15;
  const admitsSpacing =
    !lineSpacing ||
    (lineSpacing.rule === "atLeast" && isMode15) ||
    (lineSpacing.rule === "auto" && lineSpacing.value >= 1);
  return (
    admitsSpacing &&
    !continuation &&
    (isMode15 || !placement.wrap) &&
    !grid.linePitchPt &&
    !hasRuby &&
    !uniformPositionAuto &&
    !inlinePictureTextSingle
  );
}

/**
 * Takes the greater of text and label, metric by metric. Text of 10 over 3 with a label of 12 over
 * 4 becomes 12 over 4, or 12 over 3 where the body keeps its descent.
 */
function raisedByLabel(
  line: MeasuredLine,
  { ascentPt, descentPt, intendedSinglePt }: MarkerLineBox,
  { textMarkerKeepsBodyDescent }: CompatSwitches,
): MeasuredLine {
  const ascent = Math.max(line.ascent, ascentPt);
  const visibleAscent = Math.max(line.visibleAscent, ascentPt);
  if (textMarkerKeepsBodyDescent) return { ...line, ascent, visibleAscent };
  return {
    ...line,
    ascent,
    visibleAscent,
    descent: Math.max(line.descent, descentPt),
    visibleDescent: Math.max(line.visibleDescent, descentPt),
    intendedSingle: Math.max(line.intendedSingle, intendedSinglePt),
    visibleIntendedSingle: Math.max(line.visibleIntendedSingle, intendedSinglePt),
  };
}

function singleOf({ ascent, descent, intendedSingle }: MeasuredLine): number {
  return Math.max(ascent + descent, intendedSingle);
}

function advanceOf(
  line: MeasuredLine,
  isFirstRow: boolean,
  request: LinesRequest,
  labelledPt = 0,
): number {
  // A box that the specified spacing settles comes first, and neither grid nor bullet changes it.
  const specified = resolveSpecifiedTextLineBox(line, request, labelledPt);
  if (specified) return specified.advancePt;
  const { lineSpacing, grid } = request.context;
  const { ascent, descent, intendedSingle } = line;
  const bulletPt = isFirstRow && !request.continuation ? pictureBulletHeight(request) : undefined;
  // Equality has to count: `besidePictureBullet` raises later pieces to exactly the bullet's
  // height.
  const holdsBullet = bulletPt !== undefined && bulletPt >= ascent;
  const gridCountSingle = holdsBullet
    ? Math.max(line.gridCountSingle, ascent + descent)
    : line.gridCountSingle;
  const { hasRuby } = request.context;
  const advancePt = lineBoxHeight({ ...line, gridCountSingle, hasRuby }, lineSpacing, grid);
  const isNatural = !lineSpacing || lineSpacing.rule === "auto";
  // What follows rounds a picture's height to the grid. It applies just to natural spacing on a
  // pitch, where ascent and descent fill the intended single height.
  if (!hasLinePitchGrid(grid) || !isNatural || ascent + descent < intendedSingle) return advancePt;
  const isPicturesHeight = line.segments.some(
    (segment) => segment.kind === "picture" && segment.heightPt >= ascent,
  );
  // The picture has to reach the full ascent to count. A smaller one leaves the height to the
  // text.
  return isPicturesHeight || holdsBullet ? onGrid(advancePt, grid) : advancePt;
}
