// Whose turn it is on a canvas. A paint waits for pictures and fonts, and meanwhile
// the canvas may be asked for something else: only the newest paint may touch it.
// Ask before every visible step that follows a wait.

export type PaintCanvas = HTMLCanvasElement | OffscreenCanvas;

const turns = new WeakMap<PaintCanvas, number>();

/** Takes the canvas over. The answer is true for as long as nobody else has done so. */
export function beginPaint(canvas: PaintCanvas): () => boolean {
  supersedePaints(canvas);
  const turn = turns.get(canvas);
  return () => turns.get(canvas) === turn;
}

/** Stops whatever is still being painted on the canvas at its next check. */
export function supersedePaints(canvas: PaintCanvas): void {
  turns.set(canvas, (turns.get(canvas) ?? 0) + 1);
}
