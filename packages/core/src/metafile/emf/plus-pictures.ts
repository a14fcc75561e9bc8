// EMF+ records may hold pictures as files of their own, or in forms that nothing else here
// reads. Decoding them takes a while, so it is done before any record is played.

import { readImageHeader } from "../../image/image-headers.ts";
import { MAX_RETAINED_PIXELS } from "../../image/image-limits.ts";
import { openPart } from "../../image/part-reader.ts";
import { createTarget } from "../device-context.ts";
import { IMAGE_TYPE, PlusImages } from "./plus-images.ts";
import { emfPlusRecords, PlusRecordType } from "./plus-records.ts";
import { EmfRecordType, emfRecords } from "./records.ts";

/** In the order in which a file defines them; undefined for those that can't be read. */
export type PlusPictures = readonly (ImageBitmap | undefined)[];

const HEADER_BYTES = 28;
/** Bytes of a pixel, by its format: blue, green and red, and perhaps one that counts for nothing. */
const plainFormats: ReadonlyMap<number, 3 | 4> = new Map([
  [0x0002_1808, 3],
  [0x0002_2009, 4],
]);

/** Whether an object is such a picture. */
export function isPlusPicture(type: number, data: DataView): boolean {
  const isBitmap =
    type === IMAGE_TYPE && data.byteLength > HEADER_BYTES && data.getUint32(4, true) === 1;
  return isBitmap && (isFile(data) || plainFormats.has(data.getUint32(20, true)));
}

function isFile(data: DataView): boolean {
  return data.getUint32(24, true) === 1;
}

export async function decodePlusPictures(bytes: Uint8Array): Promise<PlusPictures> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const messages = new Set<string>();
  const images = new PlusImages(createTarget(undefined, 1, 1));
  const pictures: Promise<ImageBitmap | undefined>[] = [];
  let pixelsLeft = MAX_RETAINED_PIXELS;
  const admit = (width: number, height: number) => {
    pixelsLeft -= width * height;
    return width > 0 && height > 0 && pixelsLeft >= 0;
  };
  for (const { type, start, end } of emfRecords(bytes, messages)) {
    if (type !== EmfRecordType.COMMENT) continue;
    for (const record of emfPlusRecords(view, start, end, messages)) {
      if (record.type !== PlusRecordType.OBJECT) continue;
      try {
        images.define(record.flags, record.data, (_id, kind, data) => {
          if (isPlusPicture(kind, data)) {
            const decoded = isFile(data) ? decodeFile(data, admit) : decodePixels(data, admit);
            pictures.push(decoded.catch(() => undefined));
          }
          return true;
        });
      } catch {
        // The player reports damaged objects.
      }
    }
  }
  return Promise.all(pictures);
}

type Admit = (width: number, height: number) => boolean;

async function decodeFile(data: DataView, admit: Admit): Promise<ImageBitmap | undefined> {
  const file = new Blob([new Uint8Array(data.buffer, data.byteOffset + HEADER_BYTES).slice()]);
  const { dimensions } = await readImageHeader(openPart(file));
  if (!dimensions || !admit(dimensions.width, dimensions.height)) return undefined;
  return createImageBitmap(file);
}

async function decodePixels(data: DataView, admit: Admit): Promise<ImageBitmap | undefined> {
  const [width, height] = [data.getInt32(8, true), data.getInt32(12, true)];
  const stride = data.getInt32(16, true);
  const pixelBytes = plainFormats.get(data.getUint32(20, true))!;
  const isWhole = stride >= width * pixelBytes && HEADER_BYTES + stride * height <= data.byteLength;
  if (!isWhole || !admit(width, height)) return undefined;
  const pixels = new ImageData(width, height);
  for (let row = 0, to = 0; row < height; row++) {
    let at = HEADER_BYTES + row * stride;
    for (let x = 0; x < width; x++, at += pixelBytes, to += 4) {
      pixels.data[to] = data.getUint8(at + 2);
      pixels.data[to + 1] = data.getUint8(at + 1);
      pixels.data[to + 2] = data.getUint8(at);
      pixels.data[to + 3] = 255;
    }
  }
  return createImageBitmap(pixels);
}
