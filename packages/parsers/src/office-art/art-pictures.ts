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

const idBytes = 16;
const metafileHeaderBytes = 34;
const entryBytes = 36;
/** What one compressed metafile may unpack to. */
const mostMetafileBytes = 64 * 1024 * 1024;
const isPacked = 0;
const shortHeaderBytes = 12;
const usualHeaderBytes = 40;

const metafileTypes: ReadonlyMap<number, string> = new Map([
  [0xf01a, "image/x-emf"],
  [0xf01b, "image/x-wmf"],
  [0xf01c, "image/x-pict"],
]);
const dib = 0xf01f;
const bitmapTypes: ReadonlyMap<number, string> = new Map([
  [0xf01d, "image/jpeg"],
  [0xf01e, "image/png"],
  [dib, "image/bmp"],
  [0xf029, "image/tiff"],
  [0xf02a, "image/jpeg"],
]);

/** Of a file's `drawingGroup`. `elsewhere` is the stream that pictures may lie in. */
export function readPictureList(
  drawingGroup: ArtRecord | undefined,
  elsewhere?: Uint8Array,
): readonly (ArtPicture | undefined)[] {
  const store = findArtRecord(drawingGroup?.data, artType.pictureStore);
  if (!store) return [];
  return Array.from(artRecords(store.data), (record) => readPicture(record, elsewhere));
}

/** Of a picture's own record, or of its entry in a list. */
export function readPicture(record: ArtRecord, elsewhere?: Uint8Array): ArtPicture | undefined {
  if (record.type === artType.pictureEntry) {
    const inside = pictureOfEntry(record.data, elsewhere);
    return inside && inside.type !== artType.pictureEntry ? readPicture(inside) : undefined;
  }
  const { type, instance, data } = record;
  // An odd one tells of a second identifier.
  const start = idBytes * (1 + (instance & 1));
  const bitmap = bitmapTypes.get(type);
  if (bitmap) {
    const bytes = data.subarray(start + 1);
    return {
      ...{ mimeType: bitmap, storedBytes: data.length },
      read: () => (type === dib ? withFileHeader(bytes) : bytes),
    };
  }
  const metafile = metafileTypes.get(type);
  return metafile
    ? {
        ...{ mimeType: metafile, storedBytes: data.length },
        read: () => readMetafile(data.subarray(start)),
      }
    : undefined;
}

function pictureOfEntry(entry: Uint8Array, elsewhere: Uint8Array | undefined) {
  if (entry.length < entryBytes) return undefined;
  const view = viewOf(entry);
  const [embedded] = artRecords(entry.subarray(entryBytes + view.getUint8(33)));
  if (embedded || !elsewhere) return embedded;
  const [stored] = artRecords(elsewhere.subarray(view.getUint32(28, true)));
  return stored;
}

function readMetafile(data: Uint8Array): Uint8Array {
  const size = viewOf(data).getUint32(28, true);
  const bytes = data.subarray(metafileHeaderBytes, metafileHeaderBytes + size);
  if (data[32] !== isPacked) return bytes;
  const unpackedSize = viewOf(data).getUint32(0, true);
  // Never grows beyond the room that it is given.
  return unzlibSync(bytes, { out: new Uint8Array(Math.min(unpackedSize, mostMetafileBytes)) });
}

/** Bitmaps are stored without the header that they have as files. */
export function withFileHeader(bytes: Uint8Array): Uint8Array {
  const view = viewOf(bytes);
  const headerSize = bytes.length > shortHeaderBytes ? view.getUint32(0, true) : 0;
  const isShort = headerSize === shortHeaderBytes;
  if (!isShort && bytes.length < usualHeaderBytes) return bytes;
  const bits = view.getUint16(isShort ? 10 : 14, true);
  const usedColors = isShort ? 0 : view.getUint32(32, true);
  const colors = usedColors || (bits <= 8 ? 2 ** bits : 0);
  const masks = headerSize === usualHeaderBytes && view.getUint32(16, true) === 3 ? 12 : 0;
  const header = new Uint8Array(14);
  const fields = viewOf(header);
  fields.setUint16(0, 0x4d42, true);
  fields.setUint32(2, header.length + bytes.length, true);
  const colorBytes = isShort ? 3 : 4;
  fields.setUint32(10, header.length + headerSize + masks + colors * colorBytes, true);
  return joinBytes([header, bytes]);
}
