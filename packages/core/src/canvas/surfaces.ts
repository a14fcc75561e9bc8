// Surfaces that are drawn on out of sight. The platform may refuse one, so every
// caller has a way to do without.

export interface Surface {
  readonly canvas: OffscreenCanvas;
  readonly context: OffscreenCanvasRenderingContext2D;
}

export function createSurface(
  width: number,
  height: number,
  settings?: CanvasRenderingContext2DSettings,
): Surface | undefined {
  try {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d", settings);
    return context ? { canvas, context } : undefined;
  } catch {
    return undefined;
  }
}

/** Gives the surface's pixels back at once instead of when it is collected. */
export function releaseSurface({ canvas }: Surface): void {
  canvas.width = 1;
  canvas.height = 1;
}
