// The outline of a shape that is no preset, in the language of the older vector markup,
// which says the same with letters: lists of points, what to do with them, and formulas.

import type { VmlOutline, VmlSpace } from "../vml/vml-path.ts";
import { type ArtProperties, artProperty } from "./art-properties.ts";

/** Outlines run over a square with this side, where a shape states no other space. */
export const USUAL_SIDE = 21_600;
const MOST_ADJUSTMENTS = 10;
const FORMULA_MARK = 0x80000000;

/** Shapes that claim no kind at all: converters write them so. */
const NO_KIND = 0xfff;

/** Undefined for a shape that has no points, or no room for them. */
export function readArtPath(kind: number, properties: ArtProperties): VmlOutline | undefined {
  const stated = spaceOf(properties);
  const space = (kind === NO_KIND ? spaceOfPoints(properties, stated) : undefined) ?? stated;
  const steps = space && readArtSteps(properties);
  return steps && { ...steps, space };
}

/**
 * Converters may store the points in one space and state another, or none: then the outline is
 * lost in a corner, or leaves its shape. Nothing where both fit.
 */
function spaceOfPoints(
  properties: ArtProperties,
  { width, height }: Pick<VmlSpace, "width" | "height"> = { width: 0, height: 0 },
): VmlSpace | undefined {
  let [right, bottom] = [0, 0];
  for (const point of properties.list(artProperty.points, 8)) {
    const [x, y] = readPoint(point).split(",").map(Number);
    // The place of a point may be a formula.
    if (!Number.isFinite(x) || !Number.isFinite(y)) return undefined;
    [right, bottom] = [Math.max(right, x!), Math.max(bottom, y!)];
  }
  const isLost = right < width * 0.6 && bottom < height * 0.6;
  const isBeyond = right > width * 1.05 || bottom > height * 1.05;
  return (isLost || isBeyond) && right > 0 && bottom > 0
    ? { x: 0, y: 0, width: right, height: bottom }
    : undefined;
}

/** What to do with the points of an outline, wherever they lie. */
export function readArtSteps(properties: ArtProperties): Omit<VmlOutline, "space"> | undefined {
  const points = properties.list(artProperty.points, 8).map(readPoint);
  if (points.length === 0) return undefined;
  return {
    path: pathOf(properties, points),
    formulas: properties.list(artProperty.formulas, 8).map(formulaOf),
    adjustments: Array.from(
      { length: MOST_ADJUSTMENTS },
      (_, index) => properties.adjustment(index) ?? 0,
    ),
  };
}

/** The coordinates that an outline runs over; nothing where they leave it no room. */
export function spaceOf(properties: ArtProperties): VmlSpace | undefined {
  const side = (property: number, usual: number) => properties.signed(property) ?? usual;
  const x = side(artProperty.spaceLeft, 0);
  const y = side(artProperty.spaceTop, 0);
  const width = side(artProperty.spaceRight, USUAL_SIDE) - x;
  const height = side(artProperty.spaceBottom, USUAL_SIDE) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : undefined;
}

function readPoint(point: DataView): string {
  const isShort = point.byteLength < 8;
  const coordinate = (at: number) => {
    if (isShort) return String(point.getInt16(at / 2, true));
    const value = point.getUint32(at, true);
    return value >= FORMULA_MARK && value < FORMULA_MARK + 0x80
      ? `@${value - FORMULA_MARK}`
      : String(value | 0);
  };
  return point.byteLength < 4 ? "0,0" : `${coordinate(0)},${coordinate(4)}`;
}

/** How many points a plain step takes for each of its parts. */
const steps = [
  { letter: "l", points: 1 },
  { letter: "c", points: 3 },
  { letter: "m", points: 1 },
  { letter: "x", points: 0 },
  { letter: "e", points: 0 },
] as const;
const ESCAPE_STEP = 5;

/** They say themselves how many points they take. */
const escapes: Readonly<Record<number, string>> = {
  1: "ae",
  2: "al",
  3: "at",
  4: "ar",
  5: "wa",
  6: "wr",
  7: "qx",
  8: "qy",
  10: "nf",
  11: "ns",
};

function pathOf(properties: ArtProperties, points: readonly string[]): string {
  const stored = properties.list(artProperty.segments, 2);
  const segments = stored.filter(({ byteLength }) => byteLength >= 2);
  if (segments.length === 0) {
    const [first = "", ...others] = points;
    const kind = properties.number(artProperty.pathKind) ?? 1;
    const [letter, end] = [kind >= 2 ? "c" : "l", kind % 2 === 1 ? "x" : ""];
    return `m${first}${letter}${others.join(",")}${end}e`;
  }
  let at = 0;
  let path = "";
  for (const segment of segments) {
    const value = segment.getUint16(0, true);
    const kind = value >> 13;
    const step = steps[kind];
    const letter = kind === ESCAPE_STEP ? escapes[(value >> 8) & 0x1f] : step?.letter;
    const parts = value & 0x1fff;
    const count = kind === ESCAPE_STEP ? value & 0xff : (step?.points ?? 0) * Math.max(1, parts);
    if (letter !== undefined) path += letter + points.slice(at, at + count).join(",");
    at += count;
  }
  return path;
}

const operations = `sum prod mid abs min max if mod atan2 sin cos cosatan2 sinatan2 sqrt
sumangle ellipse tan`.split(/\s+/);

const FIRST_RESULT = 0x400;
const namedOperands: Readonly<Record<number, string>> = {
  320: "0",
  321: "0",
  322: "width",
  323: "height",
};

function formulaOf(formula: DataView): string {
  if (formula.byteLength < 8) return "val 0";
  const kind = formula.getUint16(0, true);
  const operands = [0, 1, 2].map((index) => {
    const value = formula.getInt16(2 + index * 2, true);
    if (!(kind & (0x2000 << index))) return String(value);
    const adjustment = value - artProperty.firstAdjustment;
    if (value >= FIRST_RESULT) return `@${value - FIRST_RESULT}`;
    return adjustment >= 0 && adjustment < MOST_ADJUSTMENTS
      ? `#${adjustment}`
      : (namedOperands[value] ?? "0");
  });
  return `${operations[kind & 0x1fff] ?? "val"} ${operands.join(" ")}`;
}
