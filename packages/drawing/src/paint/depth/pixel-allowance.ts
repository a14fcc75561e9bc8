// Depth is worked out pixel by pixel, which takes a hundred times as long as painting flat. A
// file may ask for any amount of it, so a slide has only so many pixels; later shapes are flat.

/** Two large screens have as many pixels. */
const MOST_PIXELS = 2 ** 24;

export class PixelAllowance {
  #left = MOST_PIXELS;

  /** False when there are not as many left. */
  take(width: number, height: number): boolean {
    const pixels = width * height;
    if (!(pixels <= this.#left)) return false;
    this.#left -= pixels;
    return true;
  }
}
