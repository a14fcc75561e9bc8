// Draws one text of a Windows metafile: sized by its logical font, stretched to the
// width that the font asks for, set at the spacings of the file, and turned by its
// escapement. Lengths are device pixels.

import { decorationThicknessRatio, strikeoutPositionRatio } from "../../drawingml/underline.ts";
import { metafileFamilyList, signFamilyList } from "../family-list.ts";
import { decodeCharsetText, substituteSymbolFamily, type WmfTextUnit } from "./charsets.ts";
import { opaqueBackground, type WmfDeviceContext } from "./device-context.ts";
import type { WmfFont } from "./log-font.ts";
import { horizontalScale, mapWmfPoint, verticalScale } from "./mapping.ts";
import {
  symbolGenericFamily,
  wmfAuthoredFamilyList,
  wmfFaceDraws,
  wmfGenericFamily,
} from "./text-faces.ts";
import { faceDecorationMetrics, wmfFontMetrics } from "./text-metrics.ts";
import {
  layoutWmfRuns,
  type PlacedRuns,
  type TextPiece,
  textWithJoiners,
  type WmfRun,
} from "./text-runs.ts";

/**
 * `x` and `y` are logical units and go unused when the alignment asks for the current position.
 * `rect` is logical too.
 */
export interface WmfTextRecord {
  readonly x: number;
  readonly y: number;
  readonly bytes: Uint8Array;
  readonly options: number;
  /** To be filled or clipped to, as the options say. */
  readonly rect?: LogicalRect | undefined;
  /** An advance for each byte, or with `pairs` an advance and a rise. */
  readonly dx?: readonly number[] | undefined;
}

interface LogicalRect {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/**
 * `drew` can be false without a `problem`: an empty text with no rectangle to fill is no failure.
 */
export interface TextResult {
  readonly drew: boolean;
  /** Why the text was left out. */
  readonly problem?: string;
}

/**
 * Bits of a record's `options`. They can be combined, so each is tested with `&`.
 */
export const textOptions = {
  opaque: 0x0002,
  clipped: 0x0004,
  glyphIndex: 0x0010,
  rtlReading: 0x0080,
  pairs: 0x2000,
} as const;

const updatePosition = 0x0001;
const horizontalMask = 0x0006;
const alignRight = 0x0002;
/**
 * This holds the bit of `alignRight` as well, so the alignment must be cut out with
 * `horizontalMask` and compared whole. A test of single bits would take centred text for
 * right-aligned.
 */
const alignCenter = 0x0006;
const verticalMask = 0x0018;
const alignBottom = 0x0008;
const alignBaseline = 0x0018;
/**
 * A bit of the device context's `textAlign`, not to be mixed up with `textOptions.rtlReading`,
 * which is a bit of the record. Either one makes the text run from right to left.
 */
const rtlReading = 0x0100;

export function updatesPosition({ textAlign }: WmfDeviceContext): boolean {
  return (textAlign & updatePosition) !== 0;
}

/**
 * Goes from the cheap checks to the costly ones, and returns a reason in place of drawing when one
 * fails. Past this point `drawText` may divide by the scales and rely on a font size and stretch
 * that are finite and above zero.
 */
export function drawWmfText(state: WmfDeviceContext, record: WmfTextRecord): TextResult {
  if (!state.haveExt) return refuse("logical mapping undefined");
  const [scaleX, scaleY] = [horizontalScale(state), verticalScale(state)];
  if (!Number.isFinite(scaleX * scaleY) || scaleX * scaleY === 0) {
    return refuse("degenerate mapping");
  }
  // An empty text needs no font, but may still fill its rectangle, so this comes before the font
  // is looked at.
  if (record.bytes.length === 0) return { drew: fillRect(state, record) };
  const font = state.curFont;
  if (!font) return refuse("no font selected");
  const problem = fontProblem(font, record) ?? alignmentProblem(state);
  if (problem !== undefined) return refuse(problem);

  const { ctx } = state;
  // Clip, turn, font and colours set from here on are undone in `finally`, also after a refusal or
  // an exception. What `drawText` changes in `state` itself, the current position and the odd
  // pixels of justification, stays.
  ctx.save();
  try {
    // Set before anything is measured, so that widths are measured and letters drawn under the
    // same setting.
    ctx.fontKerning = "none";
    const face = prepareFace(state, font, record.bytes);
    if ("problem" in face) return refuse(face.problem);
    drawText(state, record, font, face);
    return { drew: face.units.length > 0 };
  } finally {
    ctx.restore();
  }
}

function refuse(problem: string): TextResult {
  return { drew: false, problem };
}

function fontProblem(font: WmfFont, { options }: WmfTextRecord): string | undefined {
  if (!font.valid) return "malformed font";
  if (font.height === 0) return "default font height";
  if (font.face.startsWith("@")) return "vertical font";
  return options & textOptions.glyphIndex ? "glyph index string" : undefined;
}

function alignmentProblem(state: WmfDeviceContext): string | undefined {
  // Each mask has room for four values, of which three have a meaning. These are the fourth ones.
  const isUndefined =
    (state.textAlign & horizontalMask) === 0x0004 || (state.textAlign & verticalMask) === 0x0010;
  if (isUndefined) return "undefined text alignment";
  const lacksPosition = updatesPosition(state) && !state.currentPositionKnown;
  return lacksPosition ? "current position undefined" : undefined;
}

interface PreparedFace {
  readonly units: readonly WmfTextUnit[];
  readonly sizePx: number;
  readonly weight: number;
  readonly ascent: number;
  readonly descent: number;
  /** How far the letters are stretched across. */
  readonly widthScale: number;
  /** CSS fonts by what a unit is drawn with. */
  readonly fonts: Readonly<Record<WmfTextUnit["face"], string>>;
}

function prepareFace(
  state: WmfDeviceContext,
  font: WmfFont,
  bytes: Uint8Array,
): PreparedFace | { readonly problem: string } {
  const { ctx, fontFamilies } = state;
  const decoded = decodeCharsetText(bytes, font.charset, font.face, (text) =>
    wmfFaceDraws(ctx, font.face, text, fontFamilies),
  );
  if (decoded.problem !== undefined) return { problem: decoded.problem };

  // Weight 0 leaves the choice open and becomes 400. Others are brought into the range that CSS
  // accepts, so 1200 becomes 1000.
  const weight = font.weight === 0 ? 400 : Math.min(Math.max(font.weight, 1), 1000);
  const cssFont = (families: string, sizePx: number) =>
    `${font.italic ? "italic " : ""}${weight} ${sizePx}px ${families}`;
  const authored = wmfAuthoredFamilyList(font, wmfGenericFamily(font), fontFamilies);
  const metrics = wmfFontMetrics(ctx, font, (sizePx) => cssFont(authored, sizePx), weight);
  if (!metrics) return { problem: "font metrics unavailable" };

  const { ascentEm, descentEm } = metrics;
  // A negative height is that of the em, a positive one that of the whole cell. With an ascent of
  // 0.9 em and a descent of 0.3, both -20 and 24 give an em of 20 units.
  const emHeight = font.height < 0 ? -font.height : font.height / (ascentEm + descentEm);
  const sizePx = emHeight * Math.abs(verticalScale(state));
  // Written as a negated comparison so that NaN is refused too.
  if (!(sizePx > 0 && sizePx < Infinity)) return { problem: "degenerate font size" };
  // The asked average width over the natural one. A width of 6 units at 2 pixels each, in a face
  // that averages 0.5 em at 20 pixels, gives 12 / 10 = 1.2. Width 0 keeps the natural proportions.
  const widthScale =
    font.width === 0
      ? 1
      : Math.abs(font.width * horizontalScale(state)) / (metrics.avgCharWidthEm() * sizePx);
  if (!(widthScale > 0 && widthScale < Infinity)) return { problem: "degenerate font width" };

  const generic = symbolGenericFamily(font);
  const substitute = metafileFamilyList([substituteSymbolFamily], generic, fontFamilies);
  return {
    units: decoded.units,
    sizePx,
    weight,
    ascent: ascentEm * sizePx,
    descent: descentEm * sizePx,
    widthScale,
    fonts: {
      authored: cssFont(authored, sizePx),
      symbol: cssFont(signFamilyList(generic), sizePx),
      substitute: cssFont(substitute, sizePx),
    },
  };
}

function drawText(
  state: WmfDeviceContext,
  record: WmfTextRecord,
  font: WmfFont,
  face: PreparedFace,
): void {
  const { ctx, textAlign } = state;
  const [scaleX, scaleY] = [horizontalScale(state), verticalScale(state)];
  // Escapement counts tenths of a degree: 900 is a quarter turn.
  const angle = (font.escapement * Math.PI) / 1800;
  // A positive escapement turns counterclockwise, while canvas angles grow clockwise, hence the
  // minus. If just one axis is mirrored, the turn is reversed.
  const rotation = angle === 0 ? 0 : -angle * Math.sign(scaleX * scaleY);
  // One logical unit, measured along the baseline and across it.
  const along = Math.hypot(Math.cos(angle) * scaleX, Math.sin(angle) * scaleY);
  // At a quarter turn the axes change places: with scales of 2 and 3, `along` is 3 and `across` 2.
  // The sign of `scaleY` is kept so that a rise goes the right way on a flipped axis.
  const across = Math.hypot(Math.sin(angle) * scaleX, Math.cos(angle) * scaleY) * Math.sign(scaleY);

  const isRtl = (textAlign & rtlReading) !== 0 || (record.options & textOptions.rtlReading) !== 0;
  const horizontal = textAlign & horizontalMask;
  const hasBackground = state.bkMode === opaqueBackground;
  const characterExtra = Math.round(state.charExtra * along);
  // `textPieces` uses up odd pixels of the justification in `state`, so it must run just once for
  // a text. `isMeasured` is set where something below depends on the widths: alignment, the
  // current position, a background or a line.
  const placed = layoutWmfRuns(textPieces(state, record, face, characterExtra, along, across), {
    isRtl,
    isFixed: record.dx !== undefined,
    isSpaced: record.dx !== undefined || characterExtra !== 0,
    isJustified: isJustified(state),
    isMeasured:
      horizontal !== 0 ||
      updatesPosition(state) ||
      hasBackground ||
      font.underline ||
      font.strikeout,
    measure: createMeasure(state, face.widthScale),
  });

  const logical = updatesPosition(state) ? { x: state.currentX, y: state.currentY } : record;
  const anchor = mapWmfPoint(state, logical.x, logical.y);
  // The part of the advance by which the text is moved back from its anchor. A centred text 80
  // pixels long starts 40 before it.
  const factor = horizontal === alignRight ? -1 : horizontal === alignCenter ? -0.5 : 0;
  const vertical = textAlign & verticalMask;
  // How far the baseline lies below the anchor. Text aligned at its top has it one ascent further
  // down, text aligned at its bottom one descent further up.
  const baseline =
    vertical === alignBaseline ? 0 : vertical === alignBottom ? -face.descent : face.ascent;

  // Fill and clip come before the transforms below, because the rectangle is already in device
  // pixels and does not turn with the text.
  if (record.options & textOptions.opaque) fillRect(state, record);
  if (record.options & textOptions.clipped && record.rect) {
    const { x, y, width, height } = deviceRect(state, record.rect);
    ctx.beginPath();
    ctx.rect(x, y, width, height);
    ctx.clip();
  }
  // The order matters: to the anchor, then the turn about it, then the shift for alignment along
  // the turned baseline.
  ctx.translate(anchor.x, anchor.y);
  if (rotation !== 0) ctx.rotate(rotation);
  ctx.translate(factor * placed.advance, factor * placed.rise + baseline);
  // All backgrounds are painted before any letters, so that the box of one run can't cover the
  // letters of its neighbour.
  if (hasBackground) paintBackground(state, placed, face);
  paintRuns(state, placed, face, isRtl);
  paintDecorations(state, placed, font, face);

  // Centred text leaves the current position alone, and right-aligned text moves it backwards. The
  // way is turned in device pixels, then divided by the scales to get logical units: an unturned
  // advance of 60 at scale 2 adds 30 to x.
  if (updatesPosition(state) && horizontal !== alignCenter) {
    const sign = horizontal === alignRight ? -1 : 1;
    const [cos, sin] = [Math.cos(rotation) * sign, Math.sin(rotation) * sign];
    state.currentX = logical.x + (placed.advance * cos - placed.rise * sin) / scaleX;
    state.currentY = logical.y + (placed.advance * sin + placed.rise * cos) / scaleY;
  }
}

function isJustified({ breakCount, breakQuotientPx, breakErrorPx }: WmfDeviceContext): boolean {
  return breakCount > 0 && (breakQuotientPx !== 0 || breakErrorPx !== 0);
}

/** Spends what is left of the justification's odd pixels on the first blanks. */
function textPieces(
  state: WmfDeviceContext,
  { bytes, dx, options }: WmfTextRecord,
  { units, fonts }: PreparedFace,
  characterExtra: number,
  along: number,
  across: number,
): TextPiece[] {
  const hasPairs = (options & textOptions.pairs) !== 0;
  const justifies = isJustified(state);
  return units.map(({ text, start, count, face }) => {
    let advance = 0;
    let rise = 0;
    // A unit may take several bytes, and its advance is the sum of theirs. With pairs, byte 3 has
    // its advance at index 6 and its rise at 7. Entries that are lacking count as 0.
    for (let byte = start; dx && byte < start + count; byte++) {
      advance += dx[hasPairs ? byte * 2 : byte] ?? 0;
      if (hasPairs) rise += dx[byte * 2 + 1] ?? 0;
    }
    let breakPx: number | undefined;
    // The byte is compared, not the decoded text, and only for units of one byte, since 0x20 may
    // also be part of a longer one.
    if (justifies && count === 1 && bytes[start] === 0x20) {
      breakPx = state.breakQuotientPx;
      // With a quotient of 2 and an error of 2, three blanks get 3, 3 and 2 pixels. The error left
      // over stays in `state` for the next text.
      if (state.breakErrorPx > 0) {
        breakPx += 1;
        state.breakErrorPx -= 1;
      }
    }
    const font = fonts[face];
    return { text, font, advance: advance * along + characterExtra, rise: rise * across, breakPx };
  });
}

/**
 * Remembers widths by font and text. It sets `ctx.font` only when the font differs from the last
 * one it set, so nothing else may change that while the layout is measuring.
 */
function createMeasure({ ctx }: WmfDeviceContext, widthScale: number) {
  const widths = new Map<string, number>();
  let current: string | undefined;
  return (text: string, font: string): number => {
    const key = `${font}\n${text}`;
    let width = widths.get(key);
    if (width === undefined) {
      if (font !== current) ctx.font = font;
      current = font;
      width = ctx.measureText(text).width * widthScale;
      widths.set(key, width);
    }
    return width;
  };
}

/**
 * A negative scale or swapped corners would give a negative size, so the smaller coordinates
 * become the origin.
 */
function deviceRect(state: WmfDeviceContext, { left, top, right, bottom }: LogicalRect) {
  const from = mapWmfPoint(state, left, top);
  const to = mapWmfPoint(state, right, bottom);
  const [width, height] = [Math.abs(to.x - from.x), Math.abs(to.y - from.y)];
  return { x: Math.min(from.x, to.x), y: Math.min(from.y, to.y), width, height };
}

/** Whether there was anything to fill. */
function fillRect(state: WmfDeviceContext, { options, rect }: WmfTextRecord): boolean {
  if (!rect || !(options & textOptions.opaque)) return false;
  const { x, y, width, height } = deviceRect(state, rect);
  if (!(width > 0 && height > 0)) return false;
  state.ctx.fillStyle = state.bkColor;
  state.ctx.fillRect(x, y, width, height);
  return true;
}

function paintBackground(
  { ctx, bkColor }: WmfDeviceContext,
  { runs }: PlacedRuns,
  { ascent, descent }: PreparedFace,
): void {
  ctx.fillStyle = bkColor;
  for (const { x, rise, advance } of runs) {
    if (advance > 0) ctx.fillRect(x, rise - ascent, advance, ascent + descent);
  }
}

function paintRuns(
  { ctx, textColor }: WmfDeviceContext,
  { runs }: PlacedRuns,
  { widthScale }: PreparedFace,
  isRtl: boolean,
): void {
  ctx.fillStyle = textColor;
  // "left" and not "start", so that `run.x` is the left edge in both directions.
  ctx.textAlign = "left";
  ctx.textBaseline = "alphabetic";
  for (const run of runs) {
    if (run.text === "") continue;
    ctx.font = run.font;
    // A run that stands alone takes the direction of the whole text. Among several, each follows
    // its own level.
    ctx.direction = (runs.length === 1 ? isRtl : runsBackwards(run)) ? "rtl" : "ltr";
    if (widthScale === 1) {
      ctx.fillText(textWithJoiners(run), run.x, run.rise);
      continue;
    }
    // Moving first and scaling afterwards stretches the letters but not their position, which the
    // layout worked out from stretched widths.
    ctx.save();
    ctx.translate(run.x, run.rise);
    ctx.scale(widthScale, 1);
    ctx.fillText(textWithJoiners(run), 0, 0);
    ctx.restore();
  }
}

/**
 * Odd levels run from right to left. A single character, even one of two code units, has no order
 * to turn round. The text must not be empty, which `paintRuns` sees to.
 */
function runsBackwards({ text, level }: WmfRun): boolean {
  const isOneCharacter = text.length === (text.codePointAt(0)! > 0xffff ? 2 : 1);
  return !isOneCharacter && (level & 1) === 1;
}

function paintDecorations(
  { ctx, textColor }: WmfDeviceContext,
  { runs, order }: PlacedRuns,
  font: WmfFont,
  { sizePx, weight }: PreparedFace,
): void {
  if (!font.underline && !font.strikeout) return;
  const metrics = faceDecorationMetrics(font, weight);
  const usual = Math.max(1, sizePx * decorationThicknessRatio);
  // Tops are measured downwards from the baseline. Without metrics of the face, the line is at
  // least 1 pixel thick and begins at least 2 below the baseline.
  const underline = metrics
    ? { top: metrics.underlineTopEm * sizePx, thickness: metrics.underlineThicknessEm * sizePx }
    : { top: Math.max(2, usual), thickness: usual };
  // The top is negative, above the baseline. The fallback takes off half the thickness to centre
  // the line on its position.
  const strikeout = metrics
    ? { top: metrics.strikeTopEm * sizePx, thickness: metrics.strikeThicknessEm * sizePx }
    : { top: -strikeoutPositionRatio * sizePx - usual / 2, thickness: usual };

  ctx.fillStyle = textColor;
  for (const { from, to, rise } of levelStretches(order.map((index) => runs[index]!))) {
    if (!(to > from)) continue;
    for (const line of [font.underline && underline, font.strikeout && strikeout]) {
      if (line) ctx.fillRect(from, rise + line.top, to - from, line.thickness);
    }
  }
}

/** Neighbours on one baseline share their lines. */
function levelStretches(runs: readonly WmfRun[]) {
  const stretches: { from: number; to: number; rise: number }[] = [];
  for (const { x, advance, rise } of runs) {
    const last = stretches.at(-1);
    // Runs at 0 and 10 with advances of 10 and 5 become one line from 0 to 15, without a seam. The
    // end is taken from the latest run, so the sequence given by `order` matters.
    if (last?.rise === rise) last.to = x + advance;
    else stretches.push({ from: x, to: x + advance, rise });
  }
  return stretches;
}
