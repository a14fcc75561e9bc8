// The shapes into which text is bent, by their names.

import { radians } from "../radians.ts";
import type { TextWarp, WarpEdge } from "./text-warp.ts";

/** An edge by its height alone. */
function edge(height: (x: number) => number): WarpEdge {
  // The share of the way serves as x itself, so such an edge always spans the full width of the
  // box.
  return (x) => ({ x, y: height(x) });
}

function level(y: number, from = 0, to = 1): WarpEdge {
  return (along) => ({ x: from + (to - from) * along, y });
}

function slope(from: number, to: number): WarpEdge {
  return edge((x) => from + (to - from) * x);
}

/** The edge runs from the sides to a corner in the middle. */
function roof(side: number, middle: number): WarpEdge {
  // The factor is 1 at both sides and 0 at x = 0.5, which leaves `side` at the ends and `middle`
  // at the corner.
  return edge((x) => middle + (side - middle) * Math.abs(2 * x - 1));
}

function bow(side: number, middle: number): WarpEdge {
  // A parabola: 4x(1 - x) is 0 at the ends and 1 in the middle.
  return edge((x) => side + (middle - side) * 4 * x * (1 - x));
}

/** Half an ellipse, `height` below its ends. */
function rim(y: number, height: number): WarpEdge {
  // The root is 0.5 at the middle, so doubling it gives the full height there. A negative height
  // bends the edge upwards, as textCanUp needs. The maximum with 0 keeps rounding at the ends from
  // giving NaN.
  return edge((x) => y + height * 2 * Math.sqrt(Math.max(0, x * (1 - x))));
}

/** The edge has three parts of equal length: it goes to the middle, along it, and back. */
function flattened(side: number, middle: number): WarpEdge {
  // The factor falls from 1 to 0 over the first third and stays 0 until x = 2/3. With side 0.25
  // and middle 0, the height at x = 1/6 is 0.125.
  return edge((x) => middle + (side - middle) * Math.max(0, 1 - 3 * Math.min(x, 1 - x)));
}

/** Angles are degrees, clockwise from the right. */
function arc(from: number, to: number, radiusX = 0.5, radiusY = radiusX, y = 0.5): WarpEdge {
  return (along) => {
    const angle = radians(from + (to - from) * along);
    return { x: 0.5 + radiusX * Math.cos(angle), y: y + radiusY * Math.sin(angle) };
  };
}

/** Clockwise to the same height on the other side, once around at the most. */
function over(start: number, radius?: number): WarpEdge {
  // The end angle mirrors the start across the vertical axis. From 180 the turn is -180, made 180,
  // so the edge runs left to right over the top.
  return arc(start, start + positiveTurn(180 - 2 * start), radius);
}

function under(start: number, radius?: number): WarpEdge {
  // Within this function `edge` is the arc, not the helper of that name. Reversing it makes text
  // read from left to right: from 0 the arc goes right to left through the bottom.
  const edge = over(start, radius);
  return (along) => edge(1 - along);
}

function around(start: number, radius?: number): WarpEdge {
  // The end mirrors the start across the horizontal axis: 180 gives a full turn, and 200 a turn of
  // 320 that stops at 160.
  return arc(start, start + positiveTurn(-2 * start), radius);
}

function positiveTurn(angle: number): number {
  // The remainder keeps the sign of the angle, hence the second one. A turn of 0 becomes 360,
  // since an arc without length would hold no text.
  return ((angle % 360) + 360) % 360 || 360;
}

function band(top: WarpEdge, bottom: WarpEdge): TextWarp {
  return { kind: "bands", bands: [{ top, bottom }] };
}

function path(edgeOfPath: WarpEdge, standsOnPath = false): TextWarp {
  return { kind: "paths", paths: [{ edge: edgeOfPath, standsOnPath }] };
}

/** Slanted sideways: one edge ends before the other. */
function plain(middle: number): TextWarp {
  // At 0.5 there is no gap, and both edges span the box. At 0.75 the gap is 0.5: the top runs from
  // 0 to 0.5 and the bottom from 0.5 to 1.
  const gap = 1 - 2 * Math.min(middle, 1 - middle);
  return middle > 0.5
    ? band(level(0, 0, 1 - gap), level(1, gap, 1))
    : band(level(0, gap, 1), level(1, 0, 1 - gap));
}

/** A negative height begins with a trough. */
function waves(height: number, shift: number, count: number): TextWarp {
  const room = Math.abs(height);
  const wave = (y: number, from: number): WarpEdge => {
    return (along) => {
      const phase = (along * count) % 1;
      // The cubic is 0 at both ends of a wave, so waves join without a jump. Its product peaks
      // near 0.096, so ten times that stays just under the height, and the edges stay within the
      // box. A positive height rises first, because y grows downwards.
      const rise = 10 * height * phase * (1 - phase) * (2 * phase - 1);
      return { x: from + (1 - 2 * Math.abs(shift)) * along, y: y + rise };
    };
  };
  // A shift moves the two edges apart: at 0.1 both are 0.8 wide, the top from 0 and the bottom
  // from 0.2.
  return band(wave(room, Math.max(0, -2 * shift)), wave(1 - room, Math.max(0, 2 * shift)));
}

/** Each preset by its name. Its values are fractions of the box. */
const bands: Readonly<Record<string, (first?: number, second?: number) => TextWarp>> = {
  textPlain: (a = 0.5) => plain(a),
  textStop: (a = 0.25) => band(flattened(a, 0), flattened(1 - a, 1)),
  textTriangle: (a = 0.5) => band(roof(a, 0), level(1)),
  textTriangleInverted: (a = 0.5) => band(level(0), roof(a, 1)),
  textChevron: (a = 0.25) => band(roof(a, 0), roof(1, 1 - a)),
  textChevronInverted: (a = 0.75) => band(roof(0, 1 - a), roof(a, 1)),
  textFadeRight: (a = 0.33333) => band(slope(0, a), slope(1, 1 - a)),
  textFadeLeft: (a = 0.33333) => band(slope(a, 0), slope(1 - a, 1)),
  textFadeUp: (a = 0.33333) => band(level(0, a, 1 - a), level(1)),
  textFadeDown: (a = 0.33333) => band(level(0), level(1, a, 1 - a)),
  textSlantUp: (a = 0.55556) => band(slope(a, 0), slope(1, 1 - a)),
  textSlantDown: (a = 0.44444) => band(slope(0, 1 - a), slope(a, 1)),
  textCascadeUp: (a = 0.44444) => band(slope((1 - a) / 2, 0), slope(1, (1 + a) / 2)),
  textCascadeDown: (a = 0.44444) => band(slope(0, (1 - a) / 2), slope((1 + a) / 2, 1)),
  textCurveUp: (a = 0.45977) =>
    band(
      edge((x) => a * (1 - x * x)),
      edge((x) => 1 - (2 / 3) * a * x * x),
    ),
  textCurveDown: (a = 0.45977) =>
    band(
      edge((x) => a * (1 - (1 - x) ** 2)),
      edge((x) => 1 - (2 / 3) * a * (1 - x) ** 2),
    ),
  textCanUp: (a = 0.85714) => band(rim(1 - a, a - 1), rim(1, a - 1)),
  textCanDown: (a = 0.14286) => band(rim(0, a), rim(1 - a, a)),
  textInflate: (a = 0.1875) => band(bow(a, 0), bow(1 - a, 1)),
  textDeflate: (a = 0.1875) => band(bow(0, a), bow(1, 1 - a)),
  textInflateTop: (a = 0.4) => band(bow(a, 0), level(1)),
  textDeflateTop: (a = 0.5) => band(bow(0, a), level(1)),
  textInflateBottom: (a = 0.6) => band(level(0), bow(a, 1)),
  textDeflateBottom: (a = 0.5) => band(level(0), bow(1, a)),
  // Neighbouring edges keep 0.05 between them all along: here 0.45 and 0.5 at the sides, 0.3 and
  // 0.35 in the middle.
  textDeflateInflate: (a = 0.35) => ({
    kind: "bands",
    bands: [
      { top: level(0), bottom: bow(a + 0.1, a - 0.05) },
      { top: bow(a + 0.15, a), bottom: level(1) },
    ],
  }),
  textDeflateInflateDeflate: (a = 0.25) => ({
    kind: "bands",
    bands: [
      { top: level(0), bottom: bow(a + 0.1, a - 0.05) },
      { top: bow(a + 0.15, a), bottom: bow(0.85 - a, 1 - a) },
      { top: bow(0.9 - a, 1.05 - a), bottom: level(1) },
    ],
  }),
  textWave1: (a = 0.125, shift = 0) => waves(a, shift, 1),
  textWave2: (a = 0.125, shift = 0) => waves(-a, shift, 1),
  textDoubleWave1: (a = 0.0625, shift = 0) => waves(a, shift, 2),
  textWave4: (a = 0.0625, shift = 0) => waves(-a, shift, 2),
  // Each edge is a whole ellipse as wide as the box and `a` high. At 0.6 the upper one covers 0 to
  // 0.6 and the lower one 0.4 to 1. The outside ring differs only in running anticlockwise.
  textRingInside: (a = 0.6) =>
    band(arc(180, 540, 0.5, a / 2, a / 2), arc(180, 540, 0.5, a / 2, 1 - a / 2)),
  textRingOutside: (a = 0.6) =>
    band(arc(180, -180, 0.5, a / 2, a / 2), arc(180, -180, 0.5, a / 2, 1 - a / 2)),
};

/** The angle at which text begins; then, for bands, the inner radius as a part of the outer one. */
const arcs: Readonly<Record<string, (start?: number, inner?: number) => TextWarp>> = {
  textArchUp: (start = 180) => path(over(start)),
  textArchDown: (start = 0) => path(under(start), true),
  textCircle: (start = 180) => path(around(start)),
  // From 180, the last arc goes anticlockwise through the bottom, so all three paths read from
  // left to right. The level line ignores the start angle.
  textButton: (start = 180) => ({
    kind: "paths",
    paths: [
      { edge: over(start), standsOnPath: false },
      { edge: level(0.5), standsOnPath: true },
      { edge: arc(start, start - 180), standsOnPath: true },
    ],
  }),
  textArchUpPour: (start = 180, inner = 0.5) => band(over(start), over(start, inner / 2)),
  textArchDownPour: (start = 0, inner = 0.5) => band(under(start, inner / 2), under(start)),
  textCirclePour: (start = 180, inner = 0.5) => band(around(start), around(start, inner / 2)),
  // With an inner part of 0.5, the middle band lies between heights 0.375 and 0.625 and runs from
  // 0.25 to 0.75, within the inner circle.
  textButtonPour: (start = 180, inner = 0.5) => ({
    kind: "bands",
    bands: [
      { top: over(start), bottom: over(start, inner / 2) },
      {
        top: level(0.5 - inner / 4, 0.5 - inner / 2, 0.5 + inner / 2),
        bottom: level(0.5 + inner / 4, 0.5 - inner / 2, 0.5 + inner / 2),
      },
      { top: arc(start, start - 180, inner / 2), bottom: arc(start, start - 180) },
    ],
  }),
};

/** Nothing for text that is not bent. Adjust values are as they stand in files. */
export function textWarpOf(
  preset: string,
  adjust: readonly (number | undefined)[] = [],
): TextWarp | undefined {
  const [first, second] = adjust;
  // An undefined value stays undefined and lets the preset's default apply, while 0 stays 0 and is
  // used. 50000 becomes 0.5.
  const fraction = (value: number | undefined) => value && value / 100_000;
  // The check for own keys keeps inherited names such as toString from passing for presets.
  if (Object.hasOwn(bands, preset)) return bands[preset]!(fraction(first), fraction(second));
  if (!Object.hasOwn(arcs, preset)) return undefined;
  // The first value is an angle here, in 60000ths of a degree: 10800000 becomes 180.
  return arcs[preset]!(first && first / 60_000, fraction(second));
}
