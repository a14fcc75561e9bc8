// Metafiles are lists of drawing commands: they are played at the size at which they
// are shown. The players load when the first metafile comes.

import type { FindFaceNames } from "../fonts/face-names.ts";
import { createLazyLoader } from "../lazy-module.ts";
import { metafileRasterSize } from "../metafile/raster-size.ts";
import { readEmbeddedEmf } from "../metafile/wmf/embedded-emf.ts";

export interface MetafileOptions {
  /** The size at which the picture is shown; 0 when not known. */
  readonly widthPt?: number;
  readonly heightPt?: number;
  /** For its text. */
  readonly faceNames?: FindFaceNames | undefined;
}

const wmfPlayer = createLazyLoader(() => import("../metafile/wmf/player.ts"));
const emfPlayer = createLazyLoader(() => import("../metafile/emf/player.ts"));

/** Undefined for metafiles that draw nothing. What a player cannot draw is left out. */
export async function playMetafile(
  format: "wmf" | "emf",
  part: Blob,
  { widthPt = 0, heightPt = 0, faceNames }: MetafileOptions,
): Promise<ImageBitmap | undefined> {
  const { width, height } = metafileRasterSize(widthPt, heightPt);
  const bytes = new Uint8Array(await part.arrayBuffer());
  const enhanced = format === "emf" ? bytes : readEmbeddedEmf(bytes);
  if (enhanced) {
    const { renderEmfToBitmap } = await emfPlayer.load();
    return (await renderEmfToBitmap(enhanced, width, height, faceNames)).bitmap;
  }
  const { renderWmfToBitmap } = await wmfPlayer.load();
  return (await renderWmfToBitmap(bytes, width, height, faceNames)).bitmap;
}
