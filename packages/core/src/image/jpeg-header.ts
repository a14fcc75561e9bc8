// Walks the markers of a JPEG file up to its first scan, for the size at which the
// photo is shown and its resolution.

import type { Size } from "./image-limits.ts";
import { type Inspection, read } from "./part-reader.ts";
import {
  type ImageResolution,
  type PictureFacts,
  readTiffHeader,
  resolutionOf,
  type TiffHeader,
  turned,
  turnedResolution,
} from "./tiff-header.ts";

const EXIF = 0x45786966;
const JFIF = 0x4a464946;
const CENTIMETRES_PER_INCH = 2.54;
/** Photos have some ten before their first scan; one with far more is made to be slow. */
const MOST_SEGMENTS = 1000;
/** What may lie between two of them. */
const MOST_FILL_BYTES = 65_536;

export function* inspectJpegHeader(): Inspection<PictureFacts> {
  let frame: Size | undefined;
  let camera: TiffHeader | undefined;
  let density: ImageResolution | undefined;

  let at = 2;
  for (let segments = 0; segments < MOST_SEGMENTS && !(frame && camera); segments++) {
    const marker = yield* nextMarker(at);
    if (!marker || marker.code === 0xd9 || marker.code === 0xda) break;
    at = marker.end;
    if (standsAlone(marker.code)) continue;

    const segment = yield* read(at, 16);
    const length = segment.byteLength < 2 ? 0 : segment.getUint16(0);
    if (length < 2) break;
    if (isFrame(marker.code) && !frame) {
      if (length < 7 || segment.byteLength < 7) break;
      frame = { width: segment.getUint16(5), height: segment.getUint16(3) };
    } else if (marker.code === 0xe1 && !camera && startsWith(segment, length, EXIF)) {
      camera = yield* readTiffHeader(at + 8);
    } else if (marker.code === 0xe0 && !density && startsWith(segment, length, JFIF)) {
      density = jfifDensity(segment);
    }
    at += length;
  }

  const isTurned = camera?.isTurned ?? false;
  return {
    ...(frame?.width && frame.height && { dimensions: turned(frame, isTurned) }),
    resolution: density ? turnedResolution(density, isTurned) : camera?.resolution,
    ...(camera?.turn && { turn: camera.turn }),
  };
}

/** What lies between segments is skipped; a marker is 0xFF and a code other than 0x00 and 0xFF. */
function* nextMarker(from: number) {
  const windowBytes = 4096;
  for (let at = from; at < from + MOST_FILL_BYTES; ) {
    const view = yield* read(at, windowBytes);
    if (view.byteLength < 2) return undefined;
    const bytes = new Uint8Array(view.buffer, view.byteOffset, view.byteLength);
    for (let index = 0; index + 1 < bytes.length; index++) {
      const code = bytes[index + 1] ?? 0;
      if (bytes[index] === 0xff && code !== 0 && code !== 0xff) {
        return { code, end: at + index + 2 };
      }
    }
    at += bytes.length - 1;
  }
  return undefined;
}

function standsAlone(code: number): boolean {
  return code === 0x01 || (code >= 0xd0 && code <= 0xd8);
}

function isFrame(code: number): boolean {
  // 0xC4, 0xC8 and 0xCC lie among the frames but hold tables.
  return code >= 0xc0 && code <= 0xcf && code !== 0xc4 && code !== 0xc8 && code !== 0xcc;
}

function startsWith(segment: DataView, length: number, name: number): boolean {
  return length >= 8 && segment.byteLength >= 8 && segment.getUint32(2) === name;
}

function jfifDensity(segment: DataView): ImageResolution | undefined {
  if (segment.byteLength < 14) return undefined;
  const perInch = { 1: 1, 2: CENTIMETRES_PER_INCH }[segment.getUint8(9)] ?? 0;
  return resolutionOf(segment.getUint16(10) * perInch, segment.getUint16(12) * perInch);
}
