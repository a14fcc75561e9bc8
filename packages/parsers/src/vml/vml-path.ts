// Outlines of older vector markup: a terse language of letters and numbers, in which
// "@3" stands for the result of the shape's fourth formula and "#0" for its first adjust
// value. What comes out are lines and curves across the unit square.

import type { PathCommand, Subpath, SubpathPaint } from "@orvane/core/drawingml/drawing-records";
import { entryOf } from "@orvane/core/entry-of";
import type { TextRect } from "@orvane/core/models/word-drawings";
import { emitQuarters } from "../drawing/geometry.ts";

export interface VmlSpace {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/**
 * The order of formulas and adjustments matters, because the path, the rectangles and the formulas
 * refer to them by index, counted from 0.
 */
export interface VmlOutline {
  readonly path: string;
  /** Left, top, right and bottom; one rectangle after the other, parted by ";". */
  readonly textRects?: string | undefined;
  readonly formulas: readonly string[];
  readonly adjustments: readonly number[];
  readonly space: VmlSpace;
}

/**
 * Formulas beyond this are not worked out, and a reference to one gives 0.
 */
const MOST_FORMULAS = 256;
/**
 * A longer path is cut off, not refused.
 */
const MOST_COMMANDS = 100_000;

/**
 * Formulas run in order and see only the results before them; a reference to itself or to a later
 * one gives 0.
 */
function evaluateFormulas({ formulas, adjustments, space }: VmlOutline): number[] {
  const { width, height } = space;
  // Keys are in lower case because operands are lowered before the lookup. The centres take the
  // origin into account: x = -10 and width = 100 put xcenter at 40.
  const named: Readonly<Record<string, number>> = {
    width,
    height,
    xcenter: space.x + width / 2,
    ycenter: space.y + height / 2,
    xlimo: width / 2,
    ylimo: height / 2,
    pixelwidth: width,
    pixelheight: height,
    pixellinewidth: 1,
    linedrawn: 1,
    hasstroke: 1,
    hasfill: 1,
  };
  const results: number[] = [];
  for (const formula of formulas.slice(0, MOST_FORMULAS)) {
    const [operation = "", ...operands] = formula.trim().split(/\s+/);
    // Missing and unreadable operands are 0.
    const [a = 0, b = 0, c = 0] = operands.map((operand) => {
      if (operand.startsWith("@")) return results[Number(operand.slice(1))] ?? 0;
      if (operand.startsWith("#")) return adjustments[Number(operand.slice(1))] ?? 0;
      return entryOf(named, operand.toLowerCase()) ?? (Number(operand) || 0);
    });
    const result = calculate(operation, a, b, c);
    // A root of a negative number, say, becomes 0, so that NaN does not spread into the path.
    // Something is pushed for every formula, or later references would be off by one.
    results.push(Number.isFinite(result) ? result : 0);
  }
  return results;
}

/** Angles are in 65,536ths of a degree. */
const ANGLE_UNIT = 65_536;
const radians = (angle: number) => (angle / ANGLE_UNIT / 180) * Math.PI;

function calculate(operation: string, a: number, b: number, c: number): number {
  switch (operation) {
    case "val":
      return a;
    case "sum":
      return a + b - c;
    case "prod":
    case "product":
      // A missing or zero divisor counts as 1, so "prod 10 3 0" is 30.
      return (a * b) / (c || 1);
    case "mid":
      return (a + b) / 2;
    case "abs":
      return Math.abs(a);
    case "min":
      return Math.min(a, b);
    case "max":
      return Math.max(a, b);
    case "if":
      return a > 0 ? b : c;
    case "mod":
      // This is no remainder but the length of a vector: 3, 4 and 0 give 5.
      return Math.hypot(a, b, c);
    case "atan2":
      // The result is turned back into the unit that radians expects: a = 1 and b = 1 give 45
      // degrees, or 2,949,120.
      return (Math.atan2(b, a) / Math.PI) * 180 * ANGLE_UNIT;
    case "sin":
      return a * Math.sin(radians(b));
    case "cos":
      return a * Math.cos(radians(b));
    case "cosatan2":
      // The cosine of the direction of (b, c), times a: 10, 3 and 4 give 6, and the sine below
      // gives 8.
      return a * Math.cos(Math.atan2(c, b));
    case "sinatan2":
      return a * Math.sin(Math.atan2(c, b));
    case "sqrt":
      return Math.sqrt(a);
    case "sumangle":
      // The first operand is in the small unit already, the other two are whole degrees.
      return a + b * ANGLE_UNIT - c * ANGLE_UNIT;
    case "ellipse":
      // The height of an ellipse at a, with b and c as its half axes: 3, 5 and 5 give 4.
      return c * Math.sqrt(1 - (a / (b || 1)) ** 2);
    case "tan":
      return a * Math.tan(radians(b));
    default:
      return 0;
  }
}

interface Token {
  readonly command: string;
  readonly values: readonly number[];
}

/** A comma stands between two values, and a missing one is 0. */
function readValues(
  text: string,
  { adjustments }: VmlOutline,
  results: readonly number[],
): number[] {
  // A number takes the comma behind it along, so a comma that is matched by itself marks a gap:
  // "10,,20" gives 10, 0 and 20.
  return Array.from(text.matchAll(/([@#]?-?\d+(?:\.\d+)?)\s*,?\s*|,\s*/g), ([, value = "0"]) => {
    if (value.startsWith("@")) return results[Number(value.slice(1))] ?? 0;
    if (value.startsWith("#")) return adjustments[Number(value.slice(1))] ?? 0;
    return Number(value);
  });
}

function readTokens(outline: VmlOutline, results: readonly number[]): Token[] {
  const tokens: Token[] = [];
  // The commands from "ha" to "hi" draw nothing, but have to be matched as a whole: otherwise the
  // "c" of "hc" would be taken for a curve and the "e" of "he" for an end.
  for (const [, command = "", text = ""] of outline.path.matchAll(
    /(ha|hb|hc|hd|he|hf|hg|hh|hi|nf|ns|ae|al|at|ar|wa|wr|qx|qy|qb|[mlcxetrv])([^a-z]*)/g,
  )) {
    const values = readValues(text, outline, results);
    // A comma at the very end leaves out one value more.
    if (/,\s*$/.test(text)) values.push(0);
    tokens.push({ command, values });
    if (tokens.length > MOST_COMMANDS) break;
  }
  return tokens;
}

export function readVmlPath(outline: VmlOutline): {
  readonly subpaths: Subpath[];
  readonly subpathPaint: SubpathPaint[];
  readonly vmlTextRects?: readonly TextRect[];
} {
  const { space } = outline;
  // This must come first, as both the path and the text rectangles may refer to results.
  const results = evaluateFormulas(outline);
  const pen = new Pen(space);
  for (const { command, values } of readTokens(outline, results)) pen.run(command, values);
  // A path need not finish with "e"; this hands over what is still being drawn, and adds nothing
  // if there is none.
  pen.end();
  const vmlTextRects = (outline.textRects?.split(";") ?? []).flatMap((text): TextRect[] => {
    const [left = 0, top = 0, right = 0, bottom = 0] = readValues(text, outline, results);
    // A rectangle without an area is left out, and so is the empty text behind a last ";".
    if (right <= left || bottom <= top) return [];
    const [l, r] = [left, right].map((x) => (x - space.x) / space.width) as [number, number];
    const [t, b] = [top, bottom].map((y) => (y - space.y) / space.height) as [number, number];
    return [{ l, t, r, b }];
  });
  return {
    subpaths: pen.subpaths,
    subpathPaint: pen.paint,
    ...(vmlTextRects.length > 0 && { vmlTextRects }),
  };
}

/**
 * Commands gather in one subpath until end() moves them to the lists. `subpaths` and `paint` grow
 * together, so that the same index belongs to the same outline.
 */
class Pen {
  readonly subpaths: Subpath[] = [];
  readonly paint: SubpathPaint[] = [];
  #commands: PathCommand[] = [];
  #look: { fill?: "none"; stroke?: false } = {};
  /**
   * The current point stays in units of the path, not of the unit square, because relative
   * commands add to it.
   */
  #x = 0;
  #y = 0;

  readonly #space: VmlSpace;

  constructor(space: VmlSpace) {
    this.#space = space;
  }

  run(command: string, values: readonly number[]): void {
    switch (command) {
      case "m":
        this.#each(values, 2, ([x = 0, y = 0]) => this.#moveTo(x, y));
        return;
      case "l":
        this.#each(values, 2, ([x = 0, y = 0]) => this.#lineTo(x, y));
        return;
      case "t":
        // Each pair counts from the point that the pair before it reached, since #x and #y are
        // read anew for every group.
        this.#each(values, 2, ([x = 0, y = 0]) => this.#moveTo(this.#x + x, this.#y + y));
        return;
      case "r":
        this.#each(values, 2, ([x = 0, y = 0]) => this.#lineTo(this.#x + x, this.#y + y));
        return;
      case "c":
        this.#each(values, 6, ([a = 0, b = 0, c = 0, d = 0, x = 0, y = 0]) =>
          this.#curveTo(a, b, c, d, x, y),
        );
        return;
      case "v":
        this.#each(values, 6, ([a = 0, b = 0, c = 0, d = 0, x = 0, y = 0]) => {
          // All three points of a curve count from where it starts, not from one another.
          const [left, top] = [this.#x, this.#y];
          this.#curveTo(left + a, top + b, left + c, top + d, left + x, top + y);
        });
        return;
      case "qx":
      case "qy":
        this.#quarters(values, command === "qx");
        return;
      case "wa":
      case "at":
      case "wr":
      case "ar": {
        const isClockwise = command === "wa" || command === "wr";
        const isJoined = command === "wa" || command === "at";
        this.#each(values, 8, (box) => this.#arcInBox(box, isClockwise, isJoined));
        return;
      }
      case "ae":
      case "al":
        this.#each(values, 6, (arc) => this.#arcByAngle(arc, command === "ae"));
        return;
      case "x":
        if (this.#commands.length > 0) this.#commands.push({ cmd: "close" });
        return;
      case "e":
        this.end();
        return;
      case "nf":
        // This holds for the whole subpath being gathered, even for what was drawn before it, and
        // lasts until end().
        this.#look.fill = "none";
        return;
      case "ns":
        this.#look.stroke = false;
        return;
    }
  }

  end(): void {
    if (this.#commands.length > 0) {
      this.subpaths.push(this.#commands);
      this.paint.push(this.#look);
    }
    // A fresh array is needed, as the old one now belongs to `subpaths`. The look is dropped even
    // if nothing was drawn.
    this.#commands = [];
    this.#look = {};
  }

  /**
   * The first group is drawn even when values are short or missing, and the callbacks fill in 0:
   * "m5" moves to (5, 0). Five values in pairs make two points.
   */
  #each(values: readonly number[], size: number, draw: (group: readonly number[]) => void): void {
    // Values left over at the end are no further point.
    for (let at = 0; at === 0 || at + size <= values.length; at += size) {
      draw(values.slice(at, at + size));
    }
  }

  #across(x: number): number {
    // With x = -100 and width = 200, the coordinate 0 lands on 0.5. A space without width gives 0
    // instead of a division by zero.
    return this.#space.width === 0 ? 0 : (x - this.#space.x) / this.#space.width;
  }

  #down(y: number): number {
    return this.#space.height === 0 ? 0 : (y - this.#space.y) / this.#space.height;
  }

  #moveTo(x: number, y: number): void {
    [this.#x, this.#y] = [x, y];
    this.#commands.push({ cmd: "moveTo", x: this.#across(x), y: this.#down(y) });
  }

  #lineTo(x: number, y: number): void {
    [this.#x, this.#y] = [x, y];
    this.#commands.push({ cmd: "lineTo", x: this.#across(x), y: this.#down(y) });
  }

  #curveTo(a: number, b: number, c: number, d: number, x: number, y: number): void {
    [this.#x, this.#y] = [x, y];
    this.#commands.push({
      cmd: "cubicTo",
      x1: this.#across(a),
      y1: this.#down(b),
      x2: this.#across(c),
      y2: this.#down(d),
      x: this.#across(x),
      y: this.#down(y),
    });
  }

  /** Quarters of ellipses that leave along one axis and arrive along the other, in turn. */
  #quarters(values: readonly number[], startsAlongX: boolean): void {
    // The share of the way to the corner at which the control points lie. From (0, 0) to (100,
    // 50), starting along x, they are (55.23, 0) and (100, 22.385).
    const bend = 0.5523;
    let alongX = startsAlongX;
    this.#each(values, 2, ([x = 0, y = 0]) => {
      const [dx, dy] = [x - this.#x, y - this.#y];
      const [left, top] = [this.#x, this.#y];
      if (alongX) this.#curveTo(left + bend * dx, top, x, y - bend * dy, x, y);
      else this.#curveTo(left, top + bend * dy, x - bend * dx, y, x, y);
      alongX = !alongX;
    });
  }

  /**
   * The arc lies on the ellipse in a box. It runs from the ray through one point to the ray
   * through another.
   */
  #arcInBox(box: readonly number[], isClockwise: boolean, isJoined: boolean): void {
    const [left = 0, top = 0, right = 0, bottom = 0, x1 = 0, y1 = 0, x2 = 0, y2 = 0] = box;
    const ellipse = {
      x: (left + right) / 2,
      y: (top + bottom) / 2,
      radiusX: Math.abs(right - left) / 2,
      radiusY: Math.abs(bottom - top) / 2,
    };
    // Scaling by the opposite radius turns the ray's direction into the ellipse's own parameter,
    // which #arc puts into cosine and sine. With radii 20 and 10, the ray through (20, 10) from
    // the centre gives 45 degrees. A radius of 0 counts as 1 here, so that it does not wipe out
    // the direction.
    const angleTo = (x: number, y: number) =>
      Math.atan2(
        (y - ellipse.y) * (ellipse.radiusX || 1),
        (x - ellipse.x) * (ellipse.radiusY || 1),
      );
    const start = angleTo(x1, y1);
    let sweep = angleTo(x2, y2) - start;
    // As y runs downward, growing angles go clockwise. From 90 degrees to 0 the difference is -90,
    // which becomes 270 clockwise. Two equal angles make a full turn, not an empty arc.
    if (isClockwise && sweep <= 0) sweep += 2 * Math.PI;
    if (!isClockwise && sweep >= 0) sweep -= 2 * Math.PI;
    this.#arc(ellipse, start, sweep, isJoined);
  }

  #arcByAngle(values: readonly number[], isJoined: boolean): void {
    const [x = 0, y = 0, radiusX = 0, radiusY = 0, start = 0, sweep = 0] = values;
    // Positive angles in the path go against the clock, so both signs are turned: a start of 90
    // degrees is the top of the ellipse.
    this.#arc({ x, y, radiusX, radiusY }, -radians(start), -radians(sweep), isJoined);
  }

  #arc(
    ellipse: { x: number; y: number; radiusX: number; radiusY: number },
    start: number,
    sweep: number,
    isJoined: boolean,
  ): void {
    const x = ellipse.x + ellipse.radiusX * Math.cos(start);
    const y = ellipse.y + ellipse.radiusY * Math.sin(start);
    // A line can only join what has been begun; the first arc of a subpath moves to its start in
    // either case.
    if (isJoined && this.#commands.length > 0) this.#lineTo(x, y);
    else this.#moveTo(x, y);
    // The points pass through #curveTo while still in path units, which scales them and leaves the
    // current point at the end of the last curve. The last argument is the angle of the end, not
    // the sweep.
    emitQuarters((...points) => this.#curveTo(...points), ellipse, start, start + sweep);
  }
}
