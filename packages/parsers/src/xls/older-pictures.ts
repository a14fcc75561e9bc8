// Pictures of the older edition. Each lies behind the object that shows it.

import { type ArtPicture, withFileHeader } from "../office-art/art-pictures.ts";
import { recordType, wholeData, type XlsRecord } from "./xls-records.ts";

const format = { metafile: 2, bitmap: 9 } as const;
const HEADER_BYTES = 8;
/** Says how large a metafile was shown. */
const METAFILE_BYTES = 8;

export function readOlderPicture(record: XlsRecord | undefined): ArtPicture | undefined {
  if (record?.type !== recordType.picture) return undefined;
  const { data } = record;
  const read = () => wholeData(record).subarray(HEADER_BYTES);
  const storedBytes = data.length;
  switch (data[0]) {
    case format.metafile:
      return { mimeType: "image/x-wmf", storedBytes, read: () => read().subarray(METAFILE_BYTES) };
    case format.bitmap:
      return { mimeType: "image/bmp", storedBytes, read: () => withFileHeader(read()) };
    default:
      return undefined;
  }
}
