// What the first bytes of a picture tell: its format, the size at which it is shown
// and its resolution. A few bytes can claim a picture that fills the memory, so
// every size is known before anything is decoded. Bad headers are no failure; they
// tell less.

import { isEmf, isWmf } from "../metafile/signatures.ts";
import type { Size } from "./image-limits.ts";
import { inspectJpegHeader } from "./jpeg-header.ts";
import {
  type Inspection,
  inspectBytes,
  inspectPart,
  type PartReader,
  read,
} from "./part-reader.ts";
import {
  type ImageResolution,
  type PictureFacts,
  readTiffHeader,
  resolutionOf,
  turned,
} from "./tiff-header.ts";

export type ImageFormat =
  "png" | "jpeg" | "gif" | "bmp" | "webp" | "avif" | "ico" | "tiff" | "wmf" | "emf";

export interface ImageHeader extends PictureFacts {
  readonly format?: ImageFormat;
  /** It has frames that follow each other, or may have: only the end of a GIF tells. */
  readonly isMoving?: boolean;
}

const METRES_PER_INCH = 0.0254;
/** So many chunks and blocks are passed over at most. Of pictures that have more, the size stays unknown. */
const MOST_PIECES = 4096;

export function readImageHeader(reader: PartReader): Promise<ImageHeader> {
  return inspectPart(inspectPicture(), reader);
}

/** `head`: as many of the first bytes as are at hand. */
export function imageHeaderOf(head: Uint8Array): ImageHeader {
  return inspectBytes(inspectPicture(), head);
}

function* inspectPicture(): Inspection<ImageHeader> {
  const head = yield* read(0, 44);
  if (head.byteLength < 16) return {};
  switch (head.getUint32(0)) {
    case 0x89504e47:
      return { format: "png", ...(yield* readPngHeader()) };
    case 0x47494638:
      return { format: "gif", ...(yield* readGifHeader()) };
    case 0x52494646:
      if (head.getUint32(8) !== 0x57454250) return {};
      return { format: "webp", ...(yield* readWebpHeader()) };
    case 0x00000100:
      return { format: "ico", ...(yield* readIcoHeader(head.getUint16(4, true))) };
    case 0x49492a00:
    case 0x4d4d002a:
      return { format: "tiff", ...(yield* readTiffHeader()) };
  }
  if (head.getUint16(0) === 0xffd8) return { format: "jpeg", ...(yield* inspectJpegHeader()) };
  if (head.getUint32(4) === 0x66747970 && avifBrands.has(head.getUint32(8))) {
    return { format: "avif", ...(yield* readAvifHeader()) };
  }
  const bytes = new Uint8Array(head.buffer, head.byteOffset, head.byteLength);
  if (isWmf(bytes)) return { format: "wmf" };
  if (isEmf(bytes)) return { format: "emf" };
  if (head.getUint16(0) === 0x424d) return { format: "bmp", ...readBmpHeader(head) };
  return {};
}

function* readPngHeader(): Inspection<ImageHeader> {
  const ihdr = yield* read(8, 16);
  if (ihdr.byteLength < 16 || ihdr.getUint32(4) !== 0x49484452) return {};
  const size = { width: ihdr.getUint32(8), height: ihdr.getUint32(12) };
  let isTurned = false;
  let resolution: ImageResolution | undefined;
  let isMoving = false;
  for (let at = 8, piece = 0; ; piece++) {
    if (piece === MOST_PIECES) return {};
    const chunk = yield* read(at, 17);
    if (chunk.byteLength < 8) break;
    const [length, type] = [chunk.getUint32(0), chunk.getUint32(4)];
    if (type === 0x49444154 || type === 0x49454e44) break;
    isMoving ||= type === 0x6163544c;
    if (type === 0x70485973 && length >= 9 && chunk.byteLength === 17) {
      const perInch = chunk.getUint8(16) === 1 ? METRES_PER_INCH : 0;
      resolution = resolutionOf(chunk.getUint32(8) * perInch, chunk.getUint32(12) * perInch);
    }
    if (type === 0x65584966) isTurned = (yield* readTiffHeader(at + 8))?.isTurned ?? false;
    at += 12 + length;
  }
  return {
    dimensions: turned(size, isTurned),
    ...(resolution && { resolution }),
    ...(isMoving && { isMoving }),
  };
}

/** The first frame may reach beyond the screen that the file announces. */
function* readGifHeader(): Inspection<ImageHeader> {
  const screen = yield* read(6, 7);
  if (screen.byteLength < 7) return {};
  const flags = screen.getUint8(4);
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  for (let piece = 0; piece < MOST_PIECES; piece++) {
    const block = yield* read(at, 9);
    const kind = block.byteLength === 9 ? block.getUint8(0) : 0;
    if (kind === 0x2c) {
      const right = block.getUint16(1, true) + block.getUint16(5, true);
      const bottom = block.getUint16(3, true) + block.getUint16(7, true);
      return {
        dimensions: {
          width: Math.max(screen.getUint16(0, true), right),
          height: Math.max(screen.getUint16(2, true), bottom),
        },
        isMoving: true,
      };
    }
    if (kind !== 0x21) return {};
    at += 2;
    for (let length = -1; length !== 0 && piece < MOST_PIECES; piece++) {
      const size = yield* read(at, 1);
      if (size.byteLength === 0) return {};
      length = size.getUint8(0);
      at += 1 + length;
    }
  }
  return {};
}

function readBmpHeader(head: DataView): ImageHeader {
  if (head.byteLength < 26) return {};
  const isOldest = head.getUint32(14, true) === 12;
  const [width, height] = isOldest
    ? [head.getUint16(18, true), head.getUint16(20, true)]
    : [head.getInt32(18, true), head.getInt32(22, true)];
  // A negative height tells that the rows run from the top.
  return { dimensions: { width: Math.abs(width), height: Math.abs(height) } };
}

function* readWebpHeader(): Inspection<ImageHeader> {
  const chunk = yield* read(12, 18);
  // A whole picture of one colour takes no more.
  if (chunk.byteLength < 13) return {};
  switch (chunk.getUint32(0)) {
    case 0x56503820: {
      if (chunk.byteLength < 18) return {};
      const [width, height] = [chunk.getUint16(14, true), chunk.getUint16(16, true)];
      return { dimensions: { width: width & 0x3fff, height: height & 0x3fff } };
    }
    case 0x5650384c: {
      const bits = chunk.getUint32(9, true);
      return { dimensions: { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 } };
    }
    case 0x56503858: {
      if (chunk.byteLength < 18) return {};
      const size = {
        width: (chunk.getUint32(12, true) & 0xffffff) + 1,
        height: (chunk.getUint32(14, true) >>> 8) + 1,
      };
      const flags = chunk.getUint8(8);
      const isMoving = (flags & 0x02) !== 0;
      const isTurned = (flags & 0x0a) !== 0 && (yield* isWebpTurned(isMoving));
      if (isTurned === undefined) return {};
      return { dimensions: turned(size, isTurned), ...(isMoving && { isMoving }) };
    }
  }
  return {};
}

/**
 * Undefined for more pieces than anybody counts. Browsers take seconds for thousands of frames,
 * however small: where there are some, all are passed.
 */
function* isWebpTurned(isMoving: boolean): Inspection<boolean | undefined> {
  let isTurned = false;
  for (let at = 12, piece = 0; piece < MOST_PIECES; piece++) {
    const chunk = yield* read(at, 8);
    if (chunk.byteLength < 8) return isTurned;
    if (chunk.getUint32(0) === 0x45584946) {
      isTurned = (yield* readTiffHeader(at + 8))?.isTurned ?? false;
      if (!isMoving) return isTurned;
    }
    const length = chunk.getUint32(4, true);
    at += 8 + length + (length & 1);
  }
  return undefined;
}

/** The brand of those that have frames. */
const AVIS = 0x61766973;
/** "avif", "avis" and "mif1", which leaves open what the file holds. */
const avifBrands: ReadonlySet<number> = new Set([0x61766966, AVIS, 0x6d696631]);
const AVIF_HEADER_BYTES = 65_536;

/** Its boxes lie in each other; those that tell of sizes are known by their names alone. */
function* readAvifHeader(): Inspection<ImageHeader> {
  const boxes = yield* read(0, AVIF_HEADER_BYTES);
  let size: Size = { width: 0, height: 0 };
  let isTurned = false;
  let isMoving = false;
  for (let at = 4; at + 16 <= boxes.byteLength; at++) {
    const name = boxes.getUint32(at);
    if (name === 0x6d646174) break;
    isMoving ||= name === AVIS;
    if (name === 0x69726f74) isTurned = (boxes.getUint8(at + 4) & 1) === 1;
    if (name !== 0x69737065) continue;
    // Thumbnails and tiles have their own.
    const [width, height] = [boxes.getUint32(at + 8), boxes.getUint32(at + 12)];
    if (width * height > size.width * size.height) size = { width, height };
  }
  if (size.width === 0) return {};
  return { dimensions: turned(size, isTurned), ...(isMoving && { isMoving }) };
}

/** The largest of its pictures is the one that is shown. */
function* readIcoHeader(count: number): Inspection<ImageHeader> {
  const entries = yield* read(6, 16 * Math.min(count, MOST_PIECES));
  let size: Size = { width: 0, height: 0 };
  for (let at = 0; at + 16 <= entries.byteLength; at += 16) {
    const [width, height] = [entries.getUint8(at) || 256, entries.getUint8(at + 1) || 256];
    if (width * height > size.width * size.height) size = { width, height };
  }
  return size.width > 0 ? { dimensions: size } : {};
}
