// Draws one text of a metafile: sized by its logical font, stretched to the width that the
// font asks for, set at the spacings of the file, and turned by its escapement. Lengths
// are pixels of the canvas.

import { determinant, invert, type Point, transformPoint } from "../../canvas/affine.ts";
import { decorationThicknessRatio, strikeoutPositionRatio } from "../../drawingml/underline.ts";
import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { getOrMake } from "../../get-or-make.ts";
import { inFullCells } from "../../text/full-cells.ts";
import { withJoiners } from "../../text/joined-letters.ts";
import { measureText } from "../../text/shown-texts.ts";
import { verticalOrientationOf } from "../../text/unicode/character-properties.ts";
import { applyClip, clipToRectangle } from "../clip.ts";
import { type Box, type DeviceContext, report } from "../device-context.ts";
import { isReflected } from "../mapping.ts";
import { COPY_PEN } from "../mix.ts";
import { solidBrush } from "../objects.ts";
import { fillRectangles } from "../painting.ts";
import { decodeCharsetText, decodeUnicodeText } from "./charsets.ts";
import type { TextUnit } from "./decoded-text.ts";
import { faceDraws } from "./faces.ts";
import type { LogicalFont } from "./logical-font.ts";
import { type PreparedFont, prepareFont } from "./prepared-font.ts";
import { type DrawnCharacter, layoutRuns, type PlacedRuns, type TextRun } from "./runs.ts";

/**
 * The reference point is in logical units, and it counts for nothing while the text alignment
 * works from the current position instead.
 */
export interface TextRecord {
  readonly x: number;
  readonly y: number;
  /** Bytes in the character set of the font. */
  readonly text: string | Uint8Array;
  readonly options: number;
  /** The options say whether this is filled or clipped to. */
  readonly rect?: Box | undefined;
  /** An advance for each byte or unit of the text, or with `pairs` an advance and a rise. */
  readonly advances?: ArrayLike<number> | undefined;
}

/**
 * Bits to be tested one at a time. With `pairs` the advances are read two by two, so the entry for
 * unit 3 is at 6 and its rise at 7.
 */
export const textOptions = {
  opaque: 0x0002,
  clipped: 0x0004,
  glyphIndex: 0x0010,
  rtlReading: 0x0080,
  pairs: 0x2000,
} as const;

/** The canvas has whole pixels, so that its sides are hardly ever in the picture's ratio. */
const UNSEEN_STRETCH = 0.02;
/** Letters that stand this little from where the file has them look no different. */
const UNSEEN_GAP_EM = 0.03;
const OPAQUE_BACKGROUND = 2;
const UPDATE_POSITION = 0x0001;
/**
 * A field of two bits, to be masked and then compared as a whole: centre (6) contains the bit of
 * right (2), so testing that bit alone would take centred text for right-aligned.
 */
const HORIZONTAL_MASK = 0x0006;
export const ALIGN_RIGHT = 0x0002;
export const ALIGN_CENTER = 0x0006;
const VERTICAL_MASK = 0x0018;
const ALIGN_BOTTOM = 0x0008;
export const ALIGN_BASELINE = 0x0018;
const RTL_READING = 0x0100;

/** `name` is that of the record, for messages. */
export function drawText(dc: DeviceContext, name: string, record: TextRecord): void {
  if (dc.now.path?.isOpen) report(dc, `${name} (glyph path)`);
  const { rect, options } = record;
  // Kept because the record's rectangle narrows the clip for this text alone; the last line puts
  // it back, also after a failure that was merely reported.
  const { clip } = dc.now;
  if (rect && options & textOptions.clipped) clipToRectangle(dc, rect);
  applyClip(dc);
  // Filled after the clip is applied and before the text is looked at, so that a record with an
  // empty string still paints its rectangle.
  if (rect && options & textOptions.opaque) {
    const { left, top, right, bottom } = rect;
    fillRectangles(dc, [left, top, right, bottom], solidBrush(dc.now.backColor), COPY_PEN);
  }
  try {
    const problem = paintText(dc, record);
    if (problem !== undefined) report(dc, `${name} (${problem})`);
  } catch (error) {
    // Running into the image limit has to reach the caller. Anything else costs only this text and
    // becomes a message.
    if (isOoxmlDecodedImageLimitError(error)) throw error;
    report(dc, `${name} (text output failed)`);
  }
  dc.now.clip = clip;
}

/** Returns why the text was left out. */
function paintText(dc: DeviceContext, record: TextRecord): string | undefined {
  const { ctx, now, fontFamilies } = dc;
  const { text, options } = record;
  if (text.length === 0) return undefined;
  const { font } = now;
  if (!font) return "no font selected";
  if (font.height === 0) return "default font height";
  if (options & textOptions.glyphIndex) return "glyph index string";
  const draws = (probe: string) => faceDraws(ctx, font.face, probe, fontFamilies);
  // A string is decoded as Unicode, bytes by the character set of the font. Either way each unit
  // remembers where it began and how many entries it took, which textPieces needs to find its
  // advances.
  const decoded =
    typeof text === "string"
      ? { units: decodeUnicodeText(text, font, draws), problem: undefined }
      : decodeCharsetText(text, font.charset, font.face, draws);
  if (decoded.problem !== undefined) return decoded.problem;
  const prepared = preparedFontOf(dc, font);
  if (!prepared) return "font metrics unavailable";
  const baseline = baselineOf(dc, font);
  const sized = sizeFont(baseline, font, prepared);
  if (typeof sized === "string") return sized;
  paintUnits(dc, record, sized, baseline, decoded.units);
  return undefined;
}

/** Each font is made ready once. Undefined where the canvas cannot measure it. */
export function preparedFontOf(dc: DeviceContext, font: LogicalFont): PreparedFont | undefined {
  // Looked up by the font object itself. A font that could not be measured is not stored, so the
  // next text in it tries again, and the budget is charged only for one that succeeds.
  const known = dc.preparedFonts.get(font);
  if (known) return known;
  const prepared = prepareFont(dc.ctx, font, dc.fontFamilies);
  if (!prepared) return undefined;
  dc.paintBudget.font();
  dc.preparedFonts.set(font, prepared);
  return prepared;
}

/**
 * Everything here is in canvas pixels; ascent and descent are both distances from the baseline,
 * the first upwards and the second downwards.
 */
interface SizedFont {
  readonly font: LogicalFont;
  readonly sizePx: number;
  readonly ascent: number;
  readonly descent: number;
  /** How far the letters are stretched across. */
  readonly widthScale: number;
  readonly cssFonts: Readonly<Record<TextUnit["face"], string>>;
  readonly decorations: PreparedFont["decorations"];
}

/** Letters are stretched with their picture. */
function sizeFont(
  { along, across }: Baseline,
  font: LogicalFont,
  { metrics, cssFonts, decorations }: PreparedFont,
): SizedFont | string {
  const { ascentEm, descentEm } = metrics;
  // With 0.9 em above the baseline and 0.3 below, a height of 120 is the whole line and gives an
  // em of 100, while -120 is the em itself and gives 120.
  const emHeight = font.height < 0 ? -font.height : font.height / (ascentEm + descentEm);
  const sizePx = emHeight * Math.abs(across);
  // Written as a positive test so that NaN is turned away too, together with zero and infinity.
  if (!(sizePx > 0 && sizePx < Infinity)) return "degenerate font size";
  const stretch = along / Math.abs(across);
  // A width in the font is a wish for the average character: 50 units at one pixel each, in a face
  // averaging 0.5 em at 80 pixels, give 50 / 40 = 1.25. Without one the letters follow the
  // picture, where 1.01 counts as 1 and 1.05 stays. The average is asked for only in the first
  // case, since it may take measuring.
  const widthScale =
    font.width !== 0
      ? Math.abs(font.width * along) / (metrics.avgCharWidthEm() * sizePx)
      : Math.abs(stretch - 1) < UNSEEN_STRETCH
        ? 1
        : stretch;
  if (!(widthScale > 0 && widthScale < Infinity)) return "degenerate font width";
  return {
    font,
    sizePx,
    ascent: ascentEm * sizePx,
    descent: descentEm * sizePx,
    widthScale,
    cssFonts: cssFonts(sizePx),
    decorations,
  };
}

/** The line that letters stand on. */
interface Baseline {
  /** Clockwise, in radians. */
  readonly rotation: number;
  /** One logical unit, measured along the line and across it, downwards. */
  readonly along: number;
  /**
   * Negative where the picture is reflected, so sizes take its absolute value and rises keep the
   * sign.
   */
  readonly across: number;
}

/**
 * Sends two unit vectors through the canvas matrix, (cos, -sin) along the line and (sin, cos)
 * across it, and takes their lengths; the translation plays no part. Escapement is
 * counter-clockwise and canvas rotation clockwise, hence the subtraction: 900 tenths in an
 * upright, unturned picture give a quarter turn to the left. A world transform that mirrors or
 * collapses adds no angle of its own.
 */
function baselineOf(dc: DeviceContext, { escapement }: LogicalFont): Baseline {
  const { toCanvas, mapping } = dc.now;
  const { a, b, c, d } = toCanvas;
  const angle = (escapement * Math.PI) / 1800;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const direction = isReflected(dc) ? -1 : 1;
  const { world } = mapping;
  const worldAngle = determinant(world) > 0 ? Math.atan2(world.b, world.a) : 0;
  return {
    rotation: worldAngle - angle * direction,
    along: Math.hypot(a * cos - c * sin, b * cos - d * sin),
    across: Math.hypot(a * sin + c * cos, b * sin + d * cos) * direction,
  };
}

/**
 * Lays the units out, finds the starting point from the alignment, paints, and then moves the
 * current position. The pieces must be made just once for each text, because making them uses up
 * justification pixels.
 */
function paintUnits(
  dc: DeviceContext,
  record: TextRecord,
  sized: SizedFont,
  baseline: Baseline,
  units: readonly TextUnit[],
): void {
  const { ctx, now } = dc;
  const { textAlign } = now;
  const horizontal = textAlign & HORIZONTAL_MASK;
  const updatesPosition = (textAlign & UPDATE_POSITION) !== 0;
  const isRtl = (textAlign & RTL_READING) !== 0 || (record.options & textOptions.rtlReading) !== 0;
  const hasBackground = now.backMode === OPAQUE_BACKGROUND;
  const hasLines = sized.font.underline || sized.font.strikeout;
  const isVertical = hasVerticalFont(sized);
  // Rounded after scaling, so that each character gets the same whole number of pixels: 3 units at
  // 0.4 pixels give 1.
  const characterExtra = Math.round(now.characterExtra * baseline.along);
  // A gap of 0 for vertical fonts keeps characters from being merged into one run, since paintRuns
  // decides by the first character whether to turn a run. The advance is asked for only if
  // alignment, position, background or lines depend on it, which can save measuring.
  const placed = layoutRuns(textPieces(dc, record, sized, units, characterExtra, baseline), {
    isRtl,
    isFixed: record.advances !== undefined,
    isSpaced: record.advances !== undefined || characterExtra !== 0 || isVertical,
    isJustified: now.justification !== undefined,
    unseenGapPx: isVertical ? 0 : sized.sizePx * UNSEEN_GAP_EM,
    isMeasured: horizontal !== 0 || updatesPosition || hasBackground || hasLines,
    measure: createMeasure(dc, sized.widthScale),
  });

  const anchor = transformPoint(now.toCanvas, updatesPosition ? now.position : record);
  // A text 200 pixels long starts at -200 if right-aligned and at -100 if centred, measured along
  // its own line.
  const factor = horizontal === ALIGN_RIGHT ? -1 : horizontal === ALIGN_CENTER ? -0.5 : 0;
  const start = {
    x: factor * placed.advance,
    y: factor * placed.rise + baselineOffset(textAlign, sized),
  };
  // Works on shifted copies, so the placed runs stay relative to the text's start for
  // movePosition. All backgrounds come before any letters, or one run's background would cover
  // what its neighbour lets hang over. Lines need the runs from left to right, because only
  // consecutive ones are merged.
  const paint = (from: Point) => {
    const runs = placed.runs.map((run) => ({ ...run, x: from.x + run.x, rise: from.y + run.rise }));
    if (hasBackground) paintBackground(dc, runs, sized);
    paintRuns(dc, runs, sized, isRtl);
    if (hasLines)
      paintLines(
        dc,
        placed.order.map((index) => runs[index]!),
        sized,
      );
  };
  if (baseline.rotation === 0) {
    paint({ x: anchor.x + start.x, y: anchor.y + start.y });
  } else {
    // The origin moves to the reference point before turning, so the alignment offsets in `start`
    // act along and across the turned line.
    ctx.save();
    ctx.translate(anchor.x, anchor.y);
    ctx.rotate(baseline.rotation);
    paint(start);
    ctx.restore();
  }
  dc.drew = true;
  // Centred text leaves the current position where it was.
  if (updatesPosition && horizontal !== ALIGN_CENTER) {
    movePosition(dc, anchor, placed, baseline, horizontal === ALIGN_RIGHT ? -1 : 1);
  }
}

/** How far below the reference point the letters stand. */
function baselineOffset(textAlign: number, { ascent, descent }: SizedFont): number {
  const vertical = textAlign & VERTICAL_MASK;
  return vertical === ALIGN_BASELINE ? 0 : vertical === ALIGN_BOTTOM ? -descent : ascent;
}

/**
 * Walks from the reference point to the end of the text in canvas pixels and converts that back to
 * logical units. Right-aligned text walks backwards: an advance of 50 without rotation ends 50
 * pixels to the left. If the matrix cannot be inverted, the position stays.
 */
function movePosition(
  { now }: DeviceContext,
  anchor: Point,
  { advance, rise }: PlacedRuns,
  { rotation }: Baseline,
  direction: number,
): void {
  const toLogical = invert(now.toCanvas);
  if (!toLogical) return;
  const [cos, sin] = [Math.cos(rotation) * direction, Math.sin(rotation) * direction];
  const end = {
    x: anchor.x + advance * cos - rise * sin,
    y: anchor.y + advance * sin + rise * cos,
  };
  now.position = transformPoint(toLogical, end);
}

/** Spends what is left over of the justification's pixels on the first blanks. */
function textPieces(
  { now }: DeviceContext,
  { advances, options }: TextRecord,
  { cssFonts }: SizedFont,
  units: readonly TextUnit[],
  characterExtra: number,
  { along, across }: Baseline,
): DrawnCharacter[] {
  const hasPairs = (options & textOptions.pairs) !== 0;
  return units.map(({ text, start, count, face }) => {
    let advance = 0;
    let rise = 0;
    // A unit made of several bytes or code units gets the sum of their entries, and entries that
    // the file lacks count as 0.
    for (let at = start; advances && at < start + count; at++) {
      advance += advances[hasPairs ? at * 2 : at] ?? 0;
      if (hasPairs) rise += advances[at * 2 + 1] ?? 0;
    }
    let breakPx: number | undefined;
    if (now.justification && text === " ") {
      // With 3 pixels for each blank and 2 left over, the blanks get 4, 4 and 3. The remainder is
      // written back to the state, so the next text goes on from there.
      const { each, leftOver } = now.justification;
      breakPx = each + Math.min(leftOver, 1);
      if (leftOver > 0) now.justification = { each, leftOver: leftOver - 1 };
    }
    const font = cssFonts[face];
    return { text, font, advance: advance * along + characterExtra, rise: rise * across, breakPx };
  });
}

/** Widths are the same in the whole file, and measuring takes longer than looking them up. */
function createMeasure({ ctx, textWidths }: DeviceContext, widthScale: number) {
  let current: string | undefined;
  let widths = new Map<string, number>();
  return (text: string, font: string): number => {
    if (font !== current) {
      widths = getOrMake(textWidths, font, () => new Map());
      current = font;
    }
    // Runs only for a width not yet known, so the context's font is not dependably the one asked
    // about, and painting has to set its own. The stored width is unscaled, which lets texts of
    // different stretch share it.
    const measure = () => {
      ctx.font = font;
      return measureText(ctx, text).width;
    };
    return getOrMake(widths, text, measure) * widthScale;
  };
}

function paintBackground(
  { ctx, now }: DeviceContext,
  runs: readonly TextRun[],
  { ascent, descent }: SizedFont,
): void {
  ctx.fillStyle = now.backColor;
  for (const { x, rise, advance } of runs) {
    if (advance > 0) ctx.fillRect(x, rise - ascent, advance, ascent + descent);
  }
}

/** Its text runs down the page once it is turned, and most of its characters stand upright. */
function hasVerticalFont({ font }: SizedFont): boolean {
  return font.face.startsWith("@");
}

/**
 * Draws the runs at the places they were given, setting font and direction anew for each.
 */
function paintRuns(
  { ctx, now, paintBudget }: DeviceContext,
  runs: readonly TextRun[],
  sized: SizedFont,
  isRtl: boolean,
): void {
  const { widthScale, sizePx, ascent, descent } = sized;
  ctx.fillStyle = now.textColor;
  for (const run of runs) {
    if (run.text === "") continue;
    paintBudget.text(run.text.length, sizePx);
    ctx.font = run.font;
    // A lone run leaves its ordering to the canvas and takes the reading direction of the text.
    // Several runs have already been put in visual order, so each goes by its own level.
    ctx.direction = (runs.length === 1 ? isRtl : runsBackwards(run)) ? "rtl" : "ltr";
    if (hasVerticalFont(sized) && verticalOrientationOf(run.text.codePointAt(0)!) !== "R") {
      // Turns the character back by a quarter about the centre of its box. With an ascent of 88
      // and a descent of 12 that centre lies 38 above the baseline, and the letter is then drawn
      // 38 below it.
      const middle = (ascent - descent) / 2;
      ctx.save();
      ctx.translate(run.x + run.advance / 2, run.rise - middle);
      ctx.rotate(-Math.PI / 2);
      ctx.fillText(run.text, -run.advance / 2, middle);
      ctx.restore();
      continue;
    }
    const shown = inFullCells(withJoiners(run.text, run));
    const stretch = widthScale * run.stretch;
    if (stretch === 1) {
      ctx.fillText(shown, run.x + run.shift, run.rise);
      continue;
    }
    // The origin moves to the run first, because scaling about any other point would shift the run
    // as well as widen it.
    ctx.save();
    ctx.translate(run.x + run.shift, run.rise);
    ctx.scale(stretch, 1);
    ctx.fillText(shown, 0, 0);
    ctx.restore();
  }
}

/** A joiner behind a letter only reaches it in text of the letter's own direction. */
function runsBackwards({ text, level, joinsNext }: TextRun): boolean {
  const isOneCharacter = text.length === (text.codePointAt(0)! > 0xffff ? 2 : 1);
  // A single character at an odd level is drawn left to right unless it joins the next: the layout
  // has already swapped a lone bracket for its mirror image, and right-to-left drawing would turn
  // it round again.
  return (joinsNext || !isOneCharacter) && (level & 1) === 1;
}

function paintLines(
  { ctx, now }: DeviceContext,
  runs: readonly TextRun[],
  { font, sizePx, decorations }: SizedFont,
): void {
  const usual = Math.max(1, sizePx * decorationThicknessRatio);
  // Offsets count downwards from the baseline. The face's own figures are used as they are; the
  // fallback is at least one pixel thick and starts at least two pixels down.
  const underline = decorations
    ? {
        top: decorations.underlineTopEm * sizePx,
        thickness: decorations.underlineThicknessEm * sizePx,
      }
    : { top: Math.max(2, usual), thickness: usual };
  const strikeout = decorations
    ? { top: decorations.strikeTopEm * sizePx, thickness: decorations.strikeThicknessEm * sizePx }
    : { top: -strikeoutPositionRatio * sizePx - usual / 2, thickness: usual };

  ctx.fillStyle = now.textColor;
  for (const { from, to, rise } of levelStretches(runs)) {
    // Stretches without a positive width draw nothing.
    if (!(to > from)) continue;
    for (const line of [font.underline && underline, font.strikeout && strikeout]) {
      if (line) ctx.fillRect(from, rise + line.top, to - from, line.thickness);
    }
  }
}

/** Neighbours on one baseline share their lines. */
function levelStretches(runs: readonly TextRun[]) {
  // Runs at 0 to 10 and 10 to 25 on one rise give a single stretch from 0 to 25, so no seam shows
  // between them; a change of rise starts a new one.
  const stretches: { from: number; to: number; rise: number }[] = [];
  for (const { x, advance, rise } of runs) {
    const last = stretches.at(-1);
    if (last?.rise === rise) last.to = x + advance;
    else stretches.push({ from: x, to: x + advance, rise });
  }
  return stretches;
}
