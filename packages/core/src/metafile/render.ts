// Plays a metafile on a surface of its own.

import type { Context2d } from "../canvas/context-2d.ts";
import { createSurface } from "../canvas/surfaces.ts";
import { type FaceNames, type FindFaceNames, prepareFaces } from "../fonts/face-names.ts";
import type { FontNeed } from "../fonts/stand-in-fonts.ts";

export interface PlayOptions {
  readonly fontFamilies?: FaceNames | undefined;
  /** Called once, when there is something that could not be drawn. */
  readonly onUnsupported?: ((messages: readonly string[]) => void) | undefined;
}

export interface RenderedMetafile {
  /** Absent when nothing was drawn. */
  readonly bitmap: ImageBitmap | undefined;
  /**
   * Set independently of the bitmap, so messages can be present although nothing was drawn.
   */
  readonly unsupported: readonly string[];
}

export interface MetafilePlayer {
  readonly fontNeeds: (bytes: Uint8Array) => readonly FontNeed[];
  /** Returns whether anything was drawn. */
  readonly play: (
    bytes: Uint8Array,
    context: Context2d,
    width: number,
    height: number,
    options: PlayOptions,
  ) => boolean;
}

export async function renderMetafile(
  { fontNeeds, play }: MetafilePlayer,
  bytes: Uint8Array,
  width: number,
  height: number,
  faceNames?: FindFaceNames,
): Promise<RenderedMetafile> {
  // Replaced by the callback while play runs; without a call it stays empty.
  let unsupported: readonly string[] = [];
  // Zero, negative and NaN sizes all fail this test, so no surface is created and play is not
  // called.
  const surface = width > 0 && height > 0 ? createSurface(width, height) : undefined;
  if (!surface) return { bitmap: undefined, unsupported };
  // The awaited argument is settled before play is entered. That order matters because play
  // returns a plain boolean and cannot wait for a face itself.
  const drew = play(bytes, surface.context, width, height, {
    fontFamilies: await prepareFaces(fontNeeds(bytes), faceNames),
    onUnsupported: (messages) => {
      unsupported = messages;
    },
  });
  // An untouched surface is not turned into a bitmap, which lets callers tell an empty picture
  // from a drawn one.
  return { bitmap: drew ? await createImageBitmap(surface.canvas) : undefined, unsupported };
}
