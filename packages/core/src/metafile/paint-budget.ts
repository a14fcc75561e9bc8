// A small file can ask for hours of painting: the same large area again and again. Each
// drawing is charged before with about the nanoseconds that it takes a usual computer.

import type { Point } from "../canvas/affine.ts";
import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import type { Outline } from "./outline.ts";

const MOST_NANOSECONDS = 3.2e9;

export class PaintBudget {
  readonly #canvasPixels: number;
  readonly #longestSide: number;
  #used = 0;

  constructor(width: number, height: number) {
    this.#canvasPixels = width * height;
    this.#longestSide = Math.max(width, height);
  }

  charge(nanoseconds: number): void {
    // What has no place on the canvas has no price, either.
    if (nanoseconds > 0) this.#used += nanoseconds;
    if (this.#used <= MOST_NANOSECONDS) return;
    throw new OoxmlDecodedImageLimitError("metafile-painting", MOST_NANOSECONDS, this.#used);
  }

  fill({ length, slantedLength, pointCount }: Outline, isMixed: boolean): void {
    const area = Math.min(this.#canvasPixels, (length / 4) ** 2);
    this.charge(1000 + area * (isMixed ? 0.5 : 0.08) + slantedLength * 25 + pointCount * 50);
  }

  stroke({ length, slantedLength, pointCount }: Outline, width: number, isMixed: boolean): void {
    const sides = (length * 2 + slantedLength * 10) * width;
    this.charge(1000 + sides * (isMixed ? 2 : 1) + pointCount * 50);
  }

  gradient({ length }: Outline): void {
    this.charge(1000 + Math.min(this.#canvasPixels, (length / 4) ** 2) * 2);
  }

  bitmap(from: Point, to: Point): void {
    const area = Math.abs((to.x - from.x) * (to.y - from.y));
    this.charge(50_000 + Math.min(this.#canvasPixels, area) * 5);
  }

  clear(): void {
    this.charge(1000 + this.#canvasPixels * 0.2);
  }

  font(): void {
    this.charge(1_000_000);
  }

  text(characters: number, sizePx: number): void {
    this.charge(2000 + characters * (1000 + Math.min(sizePx, this.#longestSide) * 60));
  }

  /** It compares the sides with each other. */
  clip({ slantedLength, pointCount }: Outline): void {
    this.charge(30_000 + slantedLength * 25 + pointCount * (400 + pointCount * 0.12));
  }

  /** Each drawing looks at all points of its clip. */
  drawUnder(clipPoints: number): void {
    this.charge(clipPoints * 400);
  }

  /** The canvas looks at all that is in the path when it closes a figure. */
  close({ pointCount }: Outline): void {
    this.charge(pointCount * 4);
  }

  copy({ pointCount }: Outline): void {
    this.charge(5000 + pointCount * 200);
  }
}
