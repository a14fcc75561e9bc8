// Contexts for trial drawing, so that no test touches what the reader sees.

import type { Context2d } from "../canvas/context-2d.ts";

export type CanvasFactory = (
  width: number,
  height: number,
) => HTMLCanvasElement | OffscreenCanvas | null | undefined;

/**
 * A small canvas that is governed by the same fonts as the owner's. Nothing where
 * the platform refuses one.
 */
export function createProbeContext(
  owner: { readonly canvas?: unknown },
  createCanvas?: CanvasFactory,
  size = 48,
): Context2d | undefined {
  try {
    const canvas = createCanvas ? createCanvas(size, size) : canvasLike(owner, size);
    // The two kinds of canvas have the same call, which the types keep apart.
    const context = (canvas as HTMLCanvasElement | null | undefined)?.getContext("2d", {
      willReadFrequently: true,
    });
    return context ?? undefined;
  } catch {
    return undefined;
  }
}

function canvasLike(
  owner: { readonly canvas?: unknown },
  size: number,
): HTMLCanvasElement | OffscreenCanvas {
  const { ownerDocument } = (owner.canvas ?? {}) as { ownerDocument?: Document | null };
  if (!ownerDocument) return new OffscreenCanvas(size, size);
  const canvas = ownerDocument.createElement("canvas");
  canvas.width = size;
  canvas.height = size;
  return canvas;
}

/** Saves the context's state; `restore` brings the language back with everything else. */
export function saveContextWithLang(context: Context2d, lang?: string): void {
  context.save();
  const languageContext = context as { lang?: string };
  if (lang && languageContext.lang !== undefined && languageContext.lang !== lang) {
    languageContext.lang = lang;
  }
}
