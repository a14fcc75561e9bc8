// The turns of one canvas: whoever begins last may show its result, everybody else
// comes too late. Bitmaps from a worker are handed over here and are closed here,
// shown or not.

import { supersedePaints } from "../canvas/paint-turns.ts";

export interface CssSize {
  readonly cssWidth: number;
  readonly cssHeight: number;
}

export class RenderDispatcher {
  readonly #canvas: HTMLCanvasElement;
  readonly #bitmapMode: boolean;
  #latest = 0;
  #isDestroyed = false;

  /**
   * In bitmap mode the canvas takes bitmaps over without copying them, and can never
   * be painted on by anything else.
   */
  constructor(canvas: HTMLCanvasElement, bitmapMode: boolean) {
    this.#canvas = canvas;
    this.#bitmapMode = bitmapMode;
  }

  begin(): number {
    return ++this.#latest;
  }

  isCurrent(token: number): boolean {
    return !this.#isDestroyed && token === this.#latest;
  }

  /** False, with the canvas untouched, when the token is stale. */
  commitBitmap(token: number, bitmap: ImageBitmap, size?: CssSize): boolean {
    const isCurrent = this.isCurrent(token);
    if (isCurrent) {
      // Setting the width empties a painted canvas, even when it stays the same.
      this.#canvas.width = bitmap.width;
      this.#canvas.height = bitmap.height;
      if (size) {
        this.#canvas.style.width = `${size.cssWidth}px`;
        this.#canvas.style.height = `${size.cssHeight}px`;
      }
      if (this.#bitmapMode) {
        this.#canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(bitmap);
      } else {
        this.#canvas.getContext("2d")?.drawImage(bitmap, 0, 0);
      }
    }
    bitmap.close();
    return isCurrent;
  }

  /**
   * Empties the canvas and stops whoever still paints it. A painted canvas keeps its
   * memory for the next paint, since getting it anew can cost several frames.
   */
  clear(): void {
    supersedePaints(this.#canvas);
    this.#canvas.width = this.#bitmapMode ? 0 : this.#canvas.width;
  }

  destroy(): void {
    this.#isDestroyed = true;
  }
}
