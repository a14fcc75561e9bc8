// Decodes the device-independent bitmaps of metafiles. A run-length bitmap of a few
// bytes can claim millions of pixels, and a file can draw it thousands of times: its
// size is checked before any memory is taken, and all bitmaps of one playback share
// a budget of pixels.

import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import { checkRetainedSize, MAX_RETAINED_PIXELS } from "../image/image-limits.ts";

/**
 * `data` holds width * height * 4 bytes without padding between the rows, whatever the layout in
 * the file was.
 */
export interface DeviceBitmap {
  readonly width: number;
  readonly height: number;
  /** RGBA, rows from the top. */
  readonly data: Uint8ClampedArray<ArrayBuffer>;
  /** The file, too, has the upper rows first. */
  readonly isTopDown?: boolean;
}

/** A part of the file, as absolute offset and length. */
export interface ByteRange {
  readonly at: number;
  readonly size: number;
}

/**
 * Only ever counts up: pixels stay charged after their bitmap is no longer in use, so drawing the
 * same bitmap again costs again if it is decoded again.
 */
export class DecodedPixelBudget {
  readonly #limit = MAX_RETAINED_PIXELS * 2;
  #used = 0;

  charge(pixels: number): void {
    this.#used += pixels;
    // Reaching the limit exactly is still allowed. The sum is raised before the check, so once it
    // has thrown, each later charge of a positive size throws too.
    if (this.#used > this.#limit) {
      throw new OoxmlDecodedImageLimitError("image-pixels", this.#limit, this.#used);
    }
  }
}

/**
 * Both header forms are brought into this one shape, so the decoding below need not know which one
 * the file had. Nothing in it is checked against the pixel data yet; `decodePixels` does that.
 */
interface BitmapHeader {
  readonly width: number;
  readonly height: number;
  readonly isTopDown: boolean;
  readonly bitsPerPixel: number;
  readonly compression: number;
  /** Absolute; the colours and what else stands before the pixels. */
  readonly paletteAt: number;
  readonly paletteCount: number;
  readonly bytesPerColor: 3 | 4;
  readonly masks: readonly [red: number, green: number, blue: number];
}

const UNCOMPRESSED = 0;
const RUN_LENGTH8 = 1;
const RUN_LENGTH4 = 2;
const BIT_FIELDS = 3;
/**
 * Pixels are put together as 32-bit numbers with red in the lowest byte and alpha in the highest.
 * In the little-endian memory of usual machines that gives the byte order RGBA.
 */
const OPAQUE = 0xff000000;

/** The pixels follow their header. */
export function decodePackedBitmap(
  view: DataView,
  packed: ByteRange,
  budget: DecodedPixelBudget,
): DeviceBitmap | undefined {
  const header = readHeader(view, packed);
  if (!header) return undefined;
  const end = packed.at + packed.size;
  // The palette is skipped even where the pixels don't use it: 24-bit pixels after 10 colours of 4
  // bytes start 40 bytes later. A palette count too large for the range makes the size negative,
  // which `decodePixels` turns down.
  const bitsAt = header.paletteAt + header.paletteCount * header.bytesPerColor;
  return decodePixels(view, header, { at: bitsAt, size: end - bitsAt }, end, budget);
}

/**
 * Undefined for bitmaps that are cut short or in a form that is not decoded. `hasAlpha` asks
 * for the transparency of each pixel, which most bitmaps have no use for.
 */
export function decodeDeviceBitmap(
  view: DataView,
  info: ByteRange,
  bits: ByteRange,
  budget: DecodedPixelBudget,
  hasAlpha: boolean,
): DeviceBitmap | undefined {
  const header = readHeader(view, info);
  const bitmap = header && decodePixels(view, header, bits, info.at + info.size, budget);
  // Runs after decoding, since it corrects the opaque pixels that are already in `data`.
  if (bitmap && hasAlpha && header.bitsPerPixel === 32) {
    readAlpha(new Uint8Array(view.buffer, view.byteOffset + bits.at), header, bitmap.data);
  }
  return bitmap;
}

/** Colours are stored as dark as their pixels are transparent. */
function readAlpha(bits: Uint8Array, header: BitmapHeader, data: Uint8ClampedArray): void {
  const { width, height } = header;
  for (let row = 0; row < height; row++) {
    let to = rowStart(header, row) * 4;
    for (let x = 0; x < width; x++, to += 4) {
      // Rows of 32-bit pixels need no padding, so the position follows from the width alone.
      const alpha = bits[(row * width + x) * 4 + 3]!;
      // Alpha 0 is left out, as it would divide by zero. A stored 20 at alpha 51 becomes 20 * 255
      // / 51 = 100; results above 255 are clamped by the array.
      for (let channel = 0; channel < 3 && alpha > 0; channel++) {
        data[to + channel] = (data[to + channel]! * 255) / alpha;
      }
      data[to + 3] = alpha;
    }
  }
}

function readHeader(view: DataView, { at, size }: ByteRange): BitmapHeader | undefined {
  if (size < 12 || at + size > view.byteLength) return undefined;
  const headerSize = view.getUint32(at, true);
  // The oldest header has 16-bit sizes without a sign, so its rows can't be top down, and its
  // colours take 3 bytes instead of 4.
  if (headerSize === 12) {
    const bitsPerPixel = view.getUint16(at + 10, true);
    return {
      width: view.getUint16(at + 4, true),
      height: view.getUint16(at + 6, true),
      isTopDown: false,
      bitsPerPixel,
      compression: UNCOMPRESSED,
      paletteAt: at + 12,
      paletteCount: bitsPerPixel <= 8 ? 2 ** bitsPerPixel : 0,
      bytesPerColor: 3,
      masks: usualMasks(bitsPerPixel),
    };
  }
  if (headerSize < 40 || headerSize > size) return undefined;
  const height = view.getInt32(at + 8, true);
  const bitsPerPixel = view.getUint16(at + 14, true);
  const compression = view.getUint32(at + 16, true);
  const colorsUsed = view.getUint32(at + 32, true);
  const hasMasks = compression === BIT_FIELDS;
  // The masks are read from bytes 40 to 51, whether they belong to the header or follow it.
  if (hasMasks && size < 52) return undefined;
  return {
    width: view.getInt32(at + 4, true),
    height: Math.abs(height),
    isTopDown: height < 0,
    bitsPerPixel,
    compression,
    // Later headers have room for the masks; after the first one they follow.
    paletteAt: at + headerSize + (hasMasks && headerSize === 40 ? 12 : 0),
    paletteCount: colorsUsed || (bitsPerPixel <= 8 ? 2 ** bitsPerPixel : 0),
    bytesPerColor: 4,
    masks: hasMasks
      ? [
          view.getUint32(at + 40, true),
          view.getUint32(at + 44, true),
          view.getUint32(at + 48, true),
        ]
      : usualMasks(bitsPerPixel),
  };
}

/**
 * For 16 bits these are five bits per channel, with the highest bit unused.
 */
function usualMasks(bitsPerPixel: number): BitmapHeader["masks"] {
  return bitsPerPixel === 16 ? [0x7c00, 0x3e0, 0x1f] : [0xff0000, 0xff00, 0xff];
}

/**
 * `infoEnd` bounds the palette, which may lie apart from the pixels. All checks stand before the
 * allocation, and the unpackers rely on them: except for runs, they read without looking for the
 * end of the data.
 */
function decodePixels(
  view: DataView,
  header: BitmapHeader,
  { at, size }: ByteRange,
  infoEnd: number,
  budget: DecodedPixelBudget,
): DeviceBitmap | undefined {
  const { width, height, bitsPerPixel, compression } = header;
  if (!(width > 0 && height > 0 && size > 0) || at + size > view.byteLength) return undefined;
  const isRunLength = compression === RUN_LENGTH8 || compression === RUN_LENGTH4;
  if (isRunLength) {
    if (bitsPerPixel !== (compression === RUN_LENGTH8 ? 8 : 4)) return undefined;
  } else {
    const isKnown = compression === UNCOMPRESSED || compression === BIT_FIELDS;
    if (!isKnown || ![1, 4, 8, 16, 24, 32].includes(bitsPerPixel)) return undefined;
    // The last row may lack its padding. At 24 bits and a width of 5, rows take 16 bytes, but 15
    // are enough for the last. Run-length data has no fixed row size, so this can't be asked of
    // it.
    const lastRow = Math.ceil((width * bitsPerPixel) / 8);
    if (rowBytes(header) * (height - 1) + lastRow > size) return undefined;
  }
  checkRetainedSize(header);
  budget.charge(width * height);

  const pixels = new Uint32Array(width * height);
  const bits = new Uint8Array(view.buffer, view.byteOffset + at, size);
  if (bitsPerPixel <= 8) {
    const palette = readPalette(view, header, infoEnd);
    if (isRunLength) unpackRuns(bits, header, palette, pixels);
    else unpackIndices(bits, header, palette, pixels);
  } else if (bitsPerPixel === 24) {
    unpackTriples(bits, header, pixels);
  } else {
    unpackMasked(new DataView(view.buffer, view.byteOffset + at, size), header, pixels);
  }
  const { isTopDown } = header;
  return { width, height, isTopDown, data: new Uint8ClampedArray(pixels.buffer) };
}

/**
 * Stored rows are filled up to a multiple of 4 bytes: 5 pixels of 24 bits are 120 bits, hence 16
 * bytes.
 */
function rowBytes({ width, bitsPerPixel }: BitmapHeader): number {
  return Math.ceil((width * bitsPerPixel) / 32) * 4;
}

/** Where the stored row begins among the pixels. */
function rowStart({ width, height, isTopDown }: BitmapHeader, row: number): number {
  // With 3 rows of 10 pixels stored from the bottom, row 0 begins at pixel 20.
  return (isTopDown ? row : height - 1 - row) * width;
}

/** Indices beyond the palette are black; of two colours that aren't told, one is white. */
function readPalette(view: DataView, header: BitmapHeader, infoEnd: number): Uint32Array {
  const { paletteAt, paletteCount, bytesPerColor } = header;
  const palette = new Uint32Array(256).fill(OPAQUE);
  const room = Math.max(0, Math.floor((infoEnd - paletteAt) / bytesPerColor));
  if (header.bitsPerPixel === 1 && room === 0) palette[1] = 0xffffffff;
  // The count comes from the file and can be huge, so the loop also stops at the end of the header
  // data and at the 256 entries there are.
  for (let index = 0; index < Math.min(paletteCount, room, 256); index++) {
    const at = paletteAt + index * bytesPerColor;
    const [blue, green, red] = [view.getUint8(at), view.getUint8(at + 1), view.getUint8(at + 2)];
    // The bit operations give a signed number; storing it in a Uint32Array brings back the
    // unsigned one.
    palette[index] = OPAQUE | (blue << 16) | (green << 8) | red;
  }
  return palette;
}

function unpackIndices(
  bits: Uint8Array,
  header: BitmapHeader,
  palette: Uint32Array,
  pixels: Uint32Array,
): void {
  const { width, height, bitsPerPixel } = header;
  const stride = rowBytes(header);
  const mask = 2 ** bitsPerPixel - 1;
  for (let row = 0; row < height; row++) {
    const start = rowStart(header, row);
    for (let x = 0; x < width; x++) {
      const bit = x * bitsPerPixel;
      // The leftmost pixel sits in the highest bits. At 4 bits, pixel 0 is shifted by 4 and pixel
      // 1 by 0; at 1 bit, pixel 10 is in the second byte, shifted by 5.
      const byte = bits[row * stride + (bit >> 3)]!;
      pixels[start + x] = palette[(byte >> (8 - bitsPerPixel - (bit & 7))) & mask]!;
    }
  }
}

function unpackTriples(bits: Uint8Array, header: BitmapHeader, pixels: Uint32Array): void {
  const { width, height } = header;
  const stride = rowBytes(header);
  for (let row = 0; row < height; row++) {
    const start = rowStart(header, row);
    // Starts anew from the stride for each row, which skips the padding. The three bytes are blue,
    // green and red.
    for (let x = 0, at = row * stride; x < width; x++, at += 3) {
      pixels[start + x] = OPAQUE | (bits[at]! << 16) | (bits[at + 1]! << 8) | bits[at + 2]!;
    }
  }
}

function unpackMasked(bits: DataView, header: BitmapHeader, pixels: Uint32Array): void {
  const { width, height, bitsPerPixel, masks } = header;
  const stride = rowBytes(header);
  const [red, green, blue] = [channelOf(masks[0]), channelOf(masks[1]), channelOf(masks[2])];
  for (let row = 0; row < height; row++) {
    const start = rowStart(header, row);
    for (let x = 0; x < width; x++) {
      const value =
        bitsPerPixel === 16
          ? bits.getUint16(row * stride + x * 2, true)
          : bits.getUint32(row * stride + x * 4, true);
      pixels[start + x] =
        OPAQUE |
        (channelValue(value, blue) << 16) |
        (channelValue(value, green) << 8) |
        channelValue(value, red);
    }
  }
}

interface Channel {
  readonly shift: number;
  readonly mask: number;
}

function channelOf(mask: number): Channel {
  // `mask & -mask` leaves the lowest set bit, whose position is the shift: 0x7c00 gives a shift of
  // 10 and a mask of 0x1f.
  const shift = mask === 0 ? 0 : 31 - Math.clz32(mask & -mask);
  return { shift, mask: mask >>> shift };
}

function channelValue(value: number, { shift, mask }: Channel): number {
  if (mask === 0) return 0;
  const own = (value >>> shift) & mask;
  // Stretches the channel to 0 to 255: of five bits, 31 becomes 255 and 16 becomes 132. `>>> 0`
  // undoes the sign that `&` gives a mask of all 32 bits.
  return mask === 0xff ? own : Math.round(((own >>> 0) * 255) / mask);
}

/** Pixels that no run reaches stay transparent. */
function unpackRuns(
  bits: Uint8Array,
  header: BitmapHeader,
  palette: Uint32Array,
  pixels: Uint32Array,
): void {
  const { width, height, bitsPerPixel } = header;
  const isNibbles = bitsPerPixel === 4;
  let [x, row, at] = [0, 0, 0];
  // Data that ends early is no error here: what has been painted up to then is kept.
  while (at + 1 < bits.length && row < height) {
    const count = bits[at]!;
    const value = bits[at + 1]!;
    at += 2;
    const start = rowStart(header, row);
    if (count > 0) {
      // A run that is too long is cut at the right edge and does not go on in the next row.
      for (let index = 0; index < count && x < width; index++, x++) {
        // At 4 bits the two halves of the byte take turns: 0x21 paints 2, 1, 2, 1.
        const nibble = index & 1 ? value & 15 : value >> 4;
        pixels[start + x] = palette[isNibbles ? nibble : value]!;
      }
    } else if (value === 0) {
      x = 0;
      row += 1;
    } else if (value === 1) {
      return;
    } else if (value === 2) {
      // Jumps ahead without painting. Beyond the right edge nothing is painted until the row ends;
      // beyond the last row the loop stops.
      x += bits[at] ?? 0;
      row += bits[at + 1] ?? 0;
      at += 2;
    } else {
      for (let index = 0; index < value && x < width; index++, x++) {
        // Here the count is the number of pixels that follow, one byte each or two to a byte.
        // Missing bytes count as index 0.
        const byte = bits[at + (isNibbles ? index >> 1 : index)] ?? 0;
        const nibble = index & 1 ? byte & 15 : byte >> 4;
        pixels[start + x] = palette[isNibbles ? nibble : byte]!;
      }
      // Literal pixels fill whole 16-bit words.
      at += Math.ceil((isNibbles ? value / 2 : value) / 2) * 2;
    }
  }
}
