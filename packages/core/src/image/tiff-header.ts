// The first directory of a TIFF file. Photos of other formats carry one as well,
// their Exif block, which tells how the camera was held.

import type { Size } from "./image-limits.ts";
import { type Inspection, read } from "./part-reader.ts";

/** Dots per inch. */
export interface ImageResolution {
  readonly dpiX: number;
  readonly dpiY: number;
}

/** What a header tells, of whatever format. */
export interface PictureFacts {
  readonly dimensions?: Size;
  readonly resolution?: ImageResolution;
  /** How the picture is turned to be shown. */
  readonly turn?: {
    /** With the clock. */
    readonly degrees: number;
    /** Where two bytes of the file say so. */
    readonly at: number;
  };
}

export interface TiffHeader extends PictureFacts {
  /** True when the picture is shown turned by a quarter, so that width and height swap. */
  readonly isTurned: boolean;
}

const tags = {
  width: 256,
  height: 257,
  orientation: 274,
  resolutionX: 282,
  resolutionY: 283,
  resolutionUnit: 296,
} as const;
/** By the orientation, from 1; some are mirrored as well. */
const turns = [0, 0, 180, 180, 90, 90, 270, 270];
const types = { short: 3, long: 4, rational: 5 } as const;
const ENTRY_BYTES = 12;
const MOST_ENTRIES = 512;
const CENTIMETRES_PER_INCH = 2.54;

export function* readTiffHeader(base = 0): Inspection<TiffHeader | undefined> {
  const header = yield* read(base, 8);
  if (header.byteLength < 8) return undefined;
  const order = header.getUint16(0);
  const isLittle = order === 0x4949;
  if (!isLittle && order !== 0x4d4d) return undefined;
  const directory = header.getUint32(4, isLittle);
  if (header.getUint16(2, isLittle) !== 42 || directory < 8) return undefined;

  const count = yield* read(base + directory, 2);
  if (count.byteLength < 2) return undefined;
  const length = Math.min(count.getUint16(0, isLittle), MOST_ENTRIES) * ENTRY_BYTES;
  const entries = yield* read(base + directory + 2, length);

  const values = new Map<number, number>();
  let orientationAt = 0;
  for (let at = 0; at + ENTRY_BYTES <= entries.byteLength; at += ENTRY_BYTES) {
    const tag = entries.getUint16(at, isLittle);
    const type = entries.getUint16(at + 2, isLittle);
    if (tag === tags.orientation) orientationAt = base + directory + 2 + at + 8;
    if (entries.getUint32(at + 4, isLittle) !== 1) continue;
    if (type === types.short) values.set(tag, entries.getUint16(at + 8, isLittle));
    else if (type === types.long) values.set(tag, entries.getUint32(at + 8, isLittle));
    else if (type === types.rational && (tag === tags.resolutionX || tag === tags.resolutionY)) {
      const rational = yield* read(base + entries.getUint32(at + 8, isLittle), 8);
      if (rational.byteLength < 8) continue;
      values.set(tag, rational.getUint32(0, isLittle) / rational.getUint32(4, isLittle));
    }
  }

  const orientation = values.get(tags.orientation) ?? 1;
  const isTurned = orientation >= 5;
  const degrees = turns[orientation - 1] ?? 0;
  const [width, height] = [values.get(tags.width), values.get(tags.height)];
  const perInch = { 2: 1, 3: CENTIMETRES_PER_INCH }[values.get(tags.resolutionUnit) ?? 2] ?? 0;
  const resolution = resolutionOf(
    (values.get(tags.resolutionX) ?? 0) * perInch,
    (values.get(tags.resolutionY) ?? 0) * perInch,
  );
  return {
    isTurned,
    ...(orientation > 1 && { turn: { degrees, at: orientationAt } }),
    ...(width && height && { dimensions: turned({ width, height }, isTurned) }),
    ...(resolution && { resolution: turnedResolution(resolution, isTurned) }),
  };
}

/** Undefined unless both are usable. */
export function resolutionOf(dpiX: number, dpiY: number): ImageResolution | undefined {
  return dpiX > 0 && dpiY > 0 && Number.isFinite(dpiX) && Number.isFinite(dpiY)
    ? { dpiX, dpiY }
    : undefined;
}

export function turned(size: Size, isTurned: boolean): Size {
  return isTurned ? { width: size.height, height: size.width } : size;
}

export function turnedResolution({ dpiX, dpiY }: ImageResolution, isTurned: boolean) {
  return isTurned ? { dpiX: dpiY, dpiY: dpiX } : { dpiX, dpiY };
}
