// Metafiles are lists of drawing commands: they are played at the size at which
// they are shown.

import { ImageFormatUnavailableError } from "./unavailable-picture.ts";

export interface MetafileOptions {
  /** The size at which the picture is shown; 0 when not known. */
  readonly widthPt?: number;
  readonly heightPt?: number;
}

/**
 * Undefined for metafiles that draw nothing. No player is there yet: all of them are
 * unavailable pictures.
 */
export async function playMetafile(
  format: "wmf" | "emf",
  _part: Blob,
  _options: MetafileOptions,
): Promise<ImageBitmap | undefined> {
  throw new ImageFormatUnavailableError(format);
}
