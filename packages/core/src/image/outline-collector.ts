// Stands in for a context while a drawing is read. Whatever the drawing fills in the colour
// that it is given becomes one outline, which is painted in a fraction of the time.

import {
  type Affine,
  identity,
  multiply,
  rotation,
  scaling,
  translation,
} from "../canvas/affine.ts";

export type DrawingContext = Pick<
  CanvasRenderingContext2D,
  | "save"
  | "restore"
  | "translate"
  | "scale"
  | "rotate"
  | "transform"
  | "beginPath"
  | "rect"
  | "clip"
  | "fill"
  | "stroke"
  | "fillText"
  | "strokeText"
  | "fillStyle"
  | "strokeStyle"
  | "lineWidth"
  | "font"
  | "textBaseline"
>;

const givenColor = "currentColor";

export class OutlineCollector implements DrawingContext {
  fillStyle: DrawingContext["fillStyle"] = givenColor;
  strokeStyle: DrawingContext["strokeStyle"] = givenColor;
  lineWidth = 1;
  font = "";
  textBaseline: DrawingContext["textBaseline"] = "alphabetic";
  readonly #letters = new Path2D();
  /** Apart from the letters: where both run around an area in opposite ways, it stays empty. */
  readonly #bars = new Path2D();
  readonly #saved: { matrix: Affine; fillStyle: DrawingContext["fillStyle"] }[] = [];
  #matrix = identity;
  #rects: Path2D | undefined;
  #isPlain = true;

  /** Undefined for a drawing that does more than fill outlines. */
  get outlines(): readonly Path2D[] | undefined {
    return this.#isPlain ? [this.#letters, this.#bars] : undefined;
  }

  save(): void {
    this.#saved.push({ matrix: this.#matrix, fillStyle: this.fillStyle });
  }

  restore(): void {
    const { matrix = identity, fillStyle = givenColor } = this.#saved.pop() ?? {};
    this.#matrix = matrix;
    this.fillStyle = fillStyle;
  }

  translate(x: number, y: number): void {
    this.#matrix = multiply(this.#matrix, translation(x, y));
  }

  scale(x: number, y: number): void {
    this.#matrix = multiply(this.#matrix, scaling(x, y));
  }

  rotate(angle: number): void {
    this.#matrix = multiply(this.#matrix, rotation(angle));
  }

  transform(a: number, b: number, c: number, d: number, e: number, f: number): void {
    this.#matrix = multiply(this.#matrix, { a, b, c, d, e, f });
  }

  beginPath(): void {
    this.#rects = new Path2D();
  }

  rect(x: number, y: number, width: number, height: number): void {
    this.#rects?.rect(x, y, width, height);
  }

  fill(path?: Path2D | CanvasFillRule, rule?: CanvasFillRule): void {
    if (this.fillStyle !== givenColor || rule === "evenodd") this.#isPlain = false;
    if (path instanceof Path2D) this.#letters.addPath(path, this.#matrix);
    else if (this.#rects) this.#bars.addPath(this.#rects, this.#matrix);
  }

  clip(): void {
    this.#isPlain = false;
  }

  stroke(): void {
    this.#isPlain = false;
  }

  fillText(): void {
    this.#isPlain = false;
  }

  strokeText(): void {
    this.#isPlain = false;
  }
}
