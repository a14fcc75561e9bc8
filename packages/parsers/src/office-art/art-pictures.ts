// Pictures of older office files. All of a file's pictures stand in one list, and shapes
// name them by their place in it, counted from 1. In some formats the list holds only where
// the picture lies in another stream.

import { joinBytes } from "@orvane/core/join-bytes";
import { unzlibSync } from "fflate";
import { viewOf } from "../compound/byte-view.ts";
import { type ArtRecord, artRecords, artType, findArtRecord } from "./art-records.ts";

export interface ArtPicture {
  readonly mimeType: string;
  readonly storedBytes: number;
  /** Unpacks it; may fail on a damaged picture. */
  readonly read: () => Uint8Array;
}

/** One that markup can name. */
export interface LinkedPicture extends ArtPicture {
  /** The relationship that leads to it. */
  readonly link: string;
}

const ID_BYTES = 16;
const METAFILE_HEADER_BYTES = 34;
const ENTRY_BYTES = 36;
/** What one compressed metafile may unpack to. */
const MOST_METAFILE_BYTES = 64 * 1024 * 1024;
const IS_PACKED = 0;
const SHORT_HEADER_BYTES = 12;
const USUAL_HEADER_BYTES = 40;

const metafileTypes: ReadonlyMap<number, string> = new Map([
  [0xf01a, "image/x-emf"],
  [0xf01b, "image/x-wmf"],
  [0xf01c, "image/x-pict"],
]);
const DIB = 0xf01f;
const bitmapTypes: ReadonlyMap<number, string> = new Map([
  [0xf01d, "image/jpeg"],
  [0xf01e, "image/png"],
  [DIB, "image/bmp"],
  [0xf029, "image/tiff"],
  [0xf02a, "image/jpeg"],
]);

/**
 * Reads the pictures in a file's `drawingGroup`. `elsewhere` is the stream that they may
 * lie in.
 */
export function readPictureList(
  drawingGroup: ArtRecord | undefined,
  elsewhere?: Uint8Array,
): readonly (ArtPicture | undefined)[] {
  const store = findArtRecord(drawingGroup?.data, artType.pictureStore);
  if (!store) return [];
  return Array.from(artRecords(store.data), (record) => readPicture(record, elsewhere));
}

/** Reads a picture from its own record, or from its entry in a list. */
export function readPicture(record: ArtRecord, elsewhere?: Uint8Array): ArtPicture | undefined {
  if (record.type === artType.pictureEntry) {
    const inside = pictureOfEntry(record.data, elsewhere);
    return inside && inside.type !== artType.pictureEntry ? readPicture(inside) : undefined;
  }
  const { type, instance, data } = record;
  // An odd one tells of a second identifier.
  const start = ID_BYTES * (1 + (instance & 1));
  const bitmap = bitmapTypes.get(type);
  if (bitmap) {
    const bytes = data.subarray(start + 1);
    return {
      mimeType: bitmap,
      storedBytes: data.length,
      read: () => (type === DIB ? withFileHeader(bytes) : bytes),
    };
  }
  const metafile = metafileTypes.get(type);
  return metafile
    ? {
        mimeType: metafile,
        storedBytes: data.length,
        read: () => readMetafile(data.subarray(start)),
      }
    : undefined;
}

function pictureOfEntry(entry: Uint8Array, elsewhere: Uint8Array | undefined) {
  if (entry.length < ENTRY_BYTES) return undefined;
  const view = viewOf(entry);
  const [embedded] = artRecords(entry.subarray(ENTRY_BYTES + view.getUint8(33)));
  if (embedded || !elsewhere) return embedded;
  const [stored] = artRecords(elsewhere.subarray(view.getUint32(28, true)));
  return stored;
}

function readMetafile(data: Uint8Array): Uint8Array {
  const size = viewOf(data).getUint32(28, true);
  const bytes = data.subarray(METAFILE_HEADER_BYTES, METAFILE_HEADER_BYTES + size);
  if (data[32] !== IS_PACKED) return bytes;
  const unpackedSize = viewOf(data).getUint32(0, true);
  // Never grows beyond the room that it is given.
  return unzlibSync(bytes, { out: new Uint8Array(Math.min(unpackedSize, MOST_METAFILE_BYTES)) });
}

/** Bitmaps are stored without the header that they have as files. */
export function withFileHeader(bytes: Uint8Array): Uint8Array {
  const view = viewOf(bytes);
  const headerSize = bytes.length > SHORT_HEADER_BYTES ? view.getUint32(0, true) : 0;
  const isShort = headerSize === SHORT_HEADER_BYTES;
  if (!isShort && bytes.length < USUAL_HEADER_BYTES) return bytes;
  const bits = view.getUint16(isShort ? 10 : 14, true);
  const usedColors = isShort ? 0 : view.getUint32(32, true);
  const colors = usedColors || (bits <= 8 ? 2 ** bits : 0);
  const masks = headerSize === USUAL_HEADER_BYTES && view.getUint32(16, true) === 3 ? 12 : 0;
  const header = new Uint8Array(14);
  const fields = viewOf(header);
  fields.setUint16(0, 0x4d42, true);
  fields.setUint32(2, header.length + bytes.length, true);
  const colorBytes = isShort ? 3 : 4;
  fields.setUint32(10, header.length + headerSize + masks + colors * colorBytes, true);
  return joinBytes([header, bytes]);
}
