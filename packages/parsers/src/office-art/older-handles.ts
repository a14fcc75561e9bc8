// How far the handles of a preset were moved. Older files count from the edges of the outline's
// own space, newer ones in shares of the shape, or of its shorter side. Shapes that differ in
// more than that have outlines of their own.

import { USUAL_SIDE } from "./art-path.ts";
import type { ArtProperties } from "./art-properties.ts";

type Values = readonly number[];

export interface ShapeSize {
  readonly width: number;
  readonly height: number;
}

interface Handles {
  readonly usual: Values;
  /** Gets the size of the shape in lengths of its shorter side. */
  readonly newer: (values: Values, w: number, h: number) => Values;
}

const FULL = USUAL_SIDE;
const HALF = FULL / 2;
function handles(usual: Values, newer: Handles["newer"]): Handles {
  return { usual, newer };
}

const tip = handles([1_350, 25_920], ([x = 0, y = 0]) => [x - HALF, y - HALF]);
/** Points of the line, from its far end on. */
const lines = [
  [-8_280, 24_300, -1_800, 4_050],
  [-10_080, 24_300, -3_600, 4_050, -1_800, 4_050],
  [-1_800, 24_400, -3_600, FULL, -3_600, 4_050, -1_800, 4_050],
].map((usual) => handles(usual, (values) => values.toReversed()));
const [line, bentLine, twiceBentLine] = lines as [Handles, Handles, Handles];
const upright = handles([-1_800, 24_300, -1_800, 4_050], line.newer);
const star = handles([2_700], ([depth = 0]) => [HALF - depth]);
const twoBends = handles([HALF, HALF], (values) => values);
const threeBends = handles([HALF, HALF, HALF], (values) => values);
const bracket = handles([1_800], ([bend = 0], _w, h) => [bend * h]);
const brace = handles([1_800, HALF], ([bend = 0, middle = 0], _w, h) => [bend * h, middle]);
const scroll = handles([2_700], (values) => values);
/** Widths of the shaft and the head. */
const bend = ([head = 0, shaft = 0]: Values) => [2 * shaft - FULL - head, FULL - head] as const;

const byKind: Readonly<Record<number, Handles>> = {
  22: handles([5_400], ([lid = 0], _w, h) => [lid * h]),
  35: twoBends,
  36: threeBends,
  39: twoBends,
  40: threeBends,
  41: line,
  42: bentLine,
  43: twiceBentLine,
  44: line,
  45: bentLine,
  46: twiceBentLine,
  47: line,
  48: bentLine,
  49: twiceBentLine,
  50: line,
  51: bentLine,
  52: twiceBentLine,
  53: handles([5_400, 2_700], ([x = 0, y = 0]) => [y, FULL - 2 * x]),
  54: handles([5_400, 18_900], ([x = 0, y = 0]) => [FULL - y, FULL - 2 * x]),
  57: handles([2_700], (values) => values),
  58: handles([2_538], star.newer),
  59: star,
  60: star,
  61: tip,
  62: tip,
  63: tip,
  64: handles([2_809, HALF], ([depth = 0, shift = 0]) => [depth, shift - HALF]),
  65: handles([18_900], ([fold = 0]) => [FULL - fold]),
  85: bracket,
  86: bracket,
  87: brace,
  88: brace,
  92: star,
  93: handles([16_200, 5_400], ([head = 0, shaft = 0], w) => [FULL - 2 * shaft, (FULL - head) * w]),
  96: handles([17_520], ([mouth = 0]) => [mouth - 16_515]),
  97: scroll,
  98: scroll,
  102: handles([12_960, 19_440, 14_400], (values, w, h) => [
    ...bend(values).map((width) => width * h),
    (FULL - values[2]!) * w,
  ]),
  103: handles([12_960, 19_440, 7_200], (values, w, h) => [
    ...bend(values).map((width) => width * h),
    values[2]! * w,
  ]),
  104: handles([12_960, 19_440, 7_200], (values, w, h) => [
    ...bend(values).map((width) => width * w),
    values[2]! * h,
  ]),
  105: handles([12_960, 19_440, 14_400], (values, w, h) => [
    ...bend(values).map((width) => width * w),
    (FULL - values[2]!) * h,
  ]),
  106: tip,
  107: handles([5_400, 5_400, 18_900], ([x = 0, y = 0, end = 0]) => [y, FULL - 2 * x, FULL - end]),
  108: handles([5_400, 16_200, 2_700], ([x = 0, y = 0, end = 0]) => [FULL - y, FULL - 2 * x, end]),
  178: upright,
  179: upright,
  180: upright,
  181: upright,
  185: handles([3_700], (values) => values),
  186: handles([1_800], (values) => values),
  187: handles([8_100], star.newer),
  188: handles([1_404, HALF], ([depth = 0, shift = 0]) => [depth, shift - HALF]),
};
/** Their one value means the same in both. */
const sharing: ReadonlySet<number> = new Set([2, 5, 10, 11, 16, 21, 34, 38, 84, 183, 184]);

/** In shares of the usual space; none where a shape has its usual form in newer files. */
export function newerHandles(
  kind: number,
  properties: ArtProperties,
  { width, height }: ShapeSize,
): Values {
  const first = properties.adjustment(0);
  if (sharing.has(kind)) return first === undefined ? [] : [first];
  const own = byKind[kind];
  const side = Math.min(width, height) || 1;
  const values = own?.usual.map((usual, index) => properties.adjustment(index) ?? usual);
  return own && values ? own.newer(values, width / side || 1, height / side || 1) : [];
}
