// Text of an enhanced metafile, drawn with the canvas's own spacing.

import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { classifyFamily } from "../../fonts/family-class.ts";
import { standInFamilies } from "../../fonts/stand-in-fonts.ts";
import { cssColorRef } from "../color-ref.ts";
import { metafileFamilyList, signFamilyList } from "../family-list.ts";
import { remapSymbolText } from "../symbol-text.ts";
import { mapEmfPoint, verticalScale } from "./mapping.ts";
import type { EmfPlaybackState, EmfRecordHandlers } from "./playback-state.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

const maxTextUnits = 65_536;
const symbolCharset = 2;
const withoutRect = 0x100;
const alignRight = 2;
/**
 * Centre contains the bit for right, so both bits have to be masked out and compared together.
 */
const alignCenter = 6;
const alignBaseline = 24;

export const textRecords: EmfRecordHandlers = {
  18: (state, cursor) => {
    state.bkMode = cursor.u32();
  },
  22: (state, cursor) => {
    state.textAlign = cursor.u32();
  },
  24: (state, cursor) => {
    state.textColor = cssColorRef(cursor.u32());
  },
  25: (state, cursor) => {
    state.backColor = cssColorRef(cursor.u32());
  },
  82: createFont,
  84: textOut,
};

/**
 * Stores the font under the index the record gives. Only the index goes through the cursor; the
 * other fields have fixed places and are read from the view.
 */
function createFont(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  // The last field read, the name, ends 40 + 64 = 104 bytes into the record, which is 96 behind
  // the header.
  if (cursor.remaining < 96) throw new RangeError("Truncated EMF LOGFONTW");
  const index = cursor.u32();
  const { view, recordStart } = cursor;
  const field = readText(view, recordStart + 40, 32);
  // A name of fewer than 32 units ends at its first zero, and what follows is ignored. A name that
  // fills the field has no zero.
  const end = field.indexOf("\0");
  state.objects.set(index, {
    kind: "font",
    height: Math.abs(view.getInt32(recordStart + 12, true)),
    escapement: view.getInt32(recordStart + 20, true),
    weight: view.getInt32(recordStart + 28, true),
    italic: view.getUint8(recordStart + 32) !== 0,
    charset: view.getUint8(recordStart + 35),
    face: end < 0 ? field : field.slice(0, end),
  });
}

/**
 * Joins UTF-16 units one by one, so surrogate pairs come out whole. The view throws if the units
 * run past the end of the record.
 */
export function readText(view: DataView, at: number, units: number): string {
  let text = "";
  for (let index = 0; index < units; index++) {
    text += String.fromCharCode(view.getUint16(at + index * 2, true));
  }
  return text;
}

interface TextRecord {
  readonly x: number;
  readonly y: number;
  readonly text: string;
  readonly options: number;
  /** The file gives the characters' advances. */
  readonly hasAdvances: boolean;
}

/**
 * Reads and checks the record first, so a broken one throws even if no font is selected. What
 * cannot be drawn faithfully is noted in the unsupported set, before a missing font or an unusable
 * size ends the method.
 */
function textOut(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const record = readTextRecord(cursor);
  if (!record) return;
  const { ctx, curFont: font, textAlign } = state;
  // The glyphs do not join the path: the text is noted and then painted at once.
  if (state.inPath) state.unsupported.add("EMR_EXTTEXTOUTW (glyph path)");
  // Undefined means that the record's own text is drawn in the font's own family.
  const symbols =
    font?.charset === symbolCharset ? mapSymbols(state, record, font.face) : undefined;
  const sizePx = (font?.height ?? 0) * verticalScale(state);
  // A missing font counts as size 0. The negated test also turns away NaN, which a plain "less
  // than 1" would let through.
  if (!font || !(sizePx >= 1 && sizePx < Infinity)) return;

  const { x, y } = mapEmfPoint(state, record.x, record.y);
  const style = `${font.italic ? "italic " : ""}${font.weight >= 700 ? "bold " : ""}`;
  const family = symbols === undefined ? familyOf(state, font.face) : signFamilyList("serif");
  const horizontal = textAlign & 6;
  // Font, colour, alignment and transform are changed only up to the restore, so later records
  // find the canvas as it was.
  ctx.save();
  ctx.font = `${style}${sizePx}px ${family}`;
  ctx.fillStyle = state.textColor;
  ctx.textAlign =
    horizontal === alignRight ? "right" : horizontal === alignCenter ? "center" : "left";
  ctx.textBaseline = "alphabetic";
  const text = symbols ?? record.text;
  const isOnBaseline = (textAlign & alignBaseline) === alignBaseline;
  // Canvas text sits on its baseline. If the record's point is not on the baseline it is taken as
  // the top of the line, and the text moves down by the ascent. The font has to be set before this
  // measurement.
  const ascent = isOnBaseline ? 0 : ctx.measureText(text).fontBoundingBoxAscent;
  // Moving comes before turning, so the text turns about its reference point and the ascent is
  // measured along the turned axis.
  ctx.translate(x, y);
  // The angle is in tenths of a degree, counterclockwise, while the canvas turns clockwise: 900
  // becomes -pi / 2.
  if (font.escapement !== 0) ctx.rotate((-font.escapement * Math.PI) / 1800);
  ctx.fillText(text, 0, ascent);
  ctx.restore();
  state.drew = true;
}

/** Undefined for a record without text. */
function readTextRecord(cursor: EmfRecordCursor): TextRecord | undefined {
  // The 28 bytes skipped and the five numbers after them.
  if (cursor.remaining < 48) throw new RangeError("Truncated EMF text record");
  cursor.skip(28);
  const [x, y] = [cursor.i32(), cursor.i32()];
  const [count, offset, options] = [cursor.u32(), cursor.u32(), cursor.u32()];
  // Header 8, skipped part 28, five numbers 20 and the offset of the advances 4 make 60; a
  // rectangle adds 16.
  const fixedBytes = options & withoutRect ? 60 : 76;
  const { view, recordStart, end } = cursor;
  const size = end - recordStart;
  if (size < fixedBytes) throw new RangeError("Truncated EMF text header");
  // Checked before the offset, which need not be valid for an empty text.
  if (count === 0) return undefined;
  // A string may neither begin inside the fixed part nor run past the record, at two bytes a unit.
  if (offset < fixedBytes || offset + count * 2 > size) {
    throw new RangeError("Truncated EMF text string");
  }
  if (count > maxTextUnits) {
    throw new OoxmlDecodedImageLimitError("metafile-record-text-units", maxTextUnits, count);
  }
  // The offset of the advances is the last number of the fixed part. Only its being there is
  // noted; the advances are not read.
  const hasAdvances = view.getUint32(recordStart + fixedBytes - 4, true) !== 0;
  return { x, y, options, hasAdvances, text: readText(view, recordStart + offset, count) };
}

function mapSymbols(
  { unsupported }: EmfPlaybackState,
  { text, options, hasAdvances }: TextRecord,
  face: string,
): string | undefined {
  // Symbol fonts keep their characters in this private range. Text without any is left as it is.
  if (!/[\uf000-\uf0ff]/.test(text)) return undefined;
  // Only texts without any options are remapped; the others are reported below.
  const mapped = options === 0 ? remapSymbolText(text, face) : undefined;
  if (mapped === undefined) {
    // One character has no neighbour to space, so its advance is not reported. Longer texts are
    // reported and still drawn with the mapped characters.
    unsupported.add("EMR_EXTTEXTOUTW (unsupported symbol encoding)");
  } else if (text.length > 1 && hasAdvances) {
    unsupported.add("EMR_EXTTEXTOUTW (symbol character advances)");
  }
  return mapped;
}

function familyOf({ fontFamilies }: EmfPlaybackState, face: string): string {
  if (face === "") return "sans-serif";
  const family = classifyFamily(face);
  const generic = family === "mono" ? "monospace" : family === "serif" ? "serif" : "sans-serif";
  return metafileFamilyList([face, ...standInFamilies(face)], generic, fontFamilies);
}
