// What reads TIFF pictures is fetched when a document has one.

import type { TiffCodec } from "./decode-image.ts";

export const tiffCodec: TiffCodec = {
  render: async (...asked) => (await import("./read-tiff.ts")).renderTiff(...asked),
};
