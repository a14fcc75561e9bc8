// Metafiles are lists of drawing commands: they are played at the size at which they
// are shown. The players load when the first metafile comes.

import type { FindFaceNames } from "../fonts/face-names.ts";
import { createLazyLoader } from "../lazy-module.ts";
import { metafileRasterSize } from "../metafile/raster-size.ts";
import { readEmbeddedEmf } from "../metafile/wmf/embedded-emf.ts";
import { ImageFormatUnavailableError } from "./unavailable-picture.ts";

export interface MetafileOptions {
  /** The size at which the picture is shown; 0 when not known. */
  readonly widthPt?: number;
  readonly heightPt?: number;
  /** Finds the fonts for the picture's text. */
  readonly faceNames?: FindFaceNames | undefined;
  /** Called with what of the picture could not be drawn, when it is played. */
  readonly onIncomplete?: ((messages: readonly string[]) => void) | undefined;
}

const wmfPlayer = createLazyLoader(() => import("../metafile/wmf/player.ts"));
const emfPlayer = createLazyLoader(() => import("../metafile/emf/player.ts"));

/** Undefined for metafiles that draw nothing. What a player cannot draw is left out. */
export async function playMetafile(
  format: "wmf" | "emf",
  part: Blob,
  { widthPt = 0, heightPt = 0, faceNames, onIncomplete }: MetafileOptions,
): Promise<ImageBitmap | undefined> {
  const { width, height } = metafileRasterSize(widthPt, heightPt);
  const bytes = new Uint8Array(await part.arrayBuffer());
  const enhanced = format === "emf" ? bytes : readEmbeddedEmf(bytes);
  const render = enhanced
    ? (await emfPlayer.load()).renderEmfToBitmap
    : (await wmfPlayer.load()).renderWmfToBitmap;
  const { bitmap, unsupported } = await render(enhanced ?? bytes, width, height, faceNames);
  // A page with an empty place would tell nobody that there is a picture.
  if (!bitmap && unsupported.length > 0) throw new ImageFormatUnavailableError(format);
  if (unsupported.length > 0) onIncomplete?.(unsupported);
  return bitmap;
}
