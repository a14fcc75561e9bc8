// What both kinds of metafiles record in the same way: calls with a few numbers. The older
// ones store them in 16 bits, and the last one first.

import type { Point } from "../canvas/affine.ts";
import { clipAround, clipToRectangle, moveClip } from "./clip.ts";
import {
  type Box,
  type DeviceContext,
  deleteObject,
  report,
  restoreContext,
  type Settings,
  saveContext,
  selectObject,
} from "./device-context.ts";
import { changeMapping, setMapMode } from "./mapping.ts";
import { isKnownMix } from "./mix.ts";
import { stockObject } from "./objects.ts";
import { rectanglesOutline } from "./outline.ts";
import {
  type ArcForm,
  drawArc,
  drawEllipse,
  drawRectangle,
  drawRoundRectangle,
  lineTo,
  moveTo,
} from "./shapes.ts";

/** How many numbers the record holds, and what they do. */
export type DeviceCall = readonly [
  count: number,
  play: (dc: DeviceContext, ...numbers: number[]) => void,
];

/**
 * Each play function takes its numbers in the order left, top, right, bottom or x before y, so
 * whoever reads a record that stores them last first has to turn them round. `satisfies` checks
 * the entries but keeps the exact keys, from which `isCallName` gets its narrow type.
 */
export const deviceCalls = {
  SAVEDC: [0, saveContext],
  RESTOREDC: [1, restoreContext],
  SELECTOBJECT: [1, (dc, index) => selectObject(dc, dc.objects.get(index) ?? stockObject(index))],
  DELETEOBJECT: [1, deleteObject],

  SETMAPMODE: [1, setMapMode],
  SETWINDOWORG: [2, (dc, x, y) => changeMapping(dc, { windowOrigin: { x, y } })],
  SETVIEWPORTORG: [2, (dc, x, y) => changeMapping(dc, { viewportOrigin: { x, y } })],
  OFFSETWINDOWORG: [
    2,
    (dc, x, y) => changeMapping(dc, { windowOrigin: moved(dc.now.mapping.windowOrigin, x, y) }),
  ],
  OFFSETVIEWPORTORG: [
    2,
    (dc, x, y) => changeMapping(dc, { viewportOrigin: moved(dc.now.mapping.viewportOrigin, x, y) }),
  ],
  SETWINDOWEXT: [
    2,
    (dc, x, y) => changeMapping(dc, { windowExtent: extent(dc.now.mapping.windowExtent, x, y) }),
  ],
  SETVIEWPORTEXT: [
    2,
    (dc, x, y) =>
      changeMapping(dc, { viewportExtent: extent(dc.now.mapping.viewportExtent, x, y) }),
  ],
  SCALEWINDOWEXT: [
    4,
    (dc, ...ratios) =>
      changeMapping(dc, { windowExtent: scaled(dc.now.mapping.windowExtent, ratios) }),
  ],
  SCALEVIEWPORTEXT: [
    4,
    (dc, ...ratios) =>
      changeMapping(dc, { viewportExtent: scaled(dc.now.mapping.viewportExtent, ratios) }),
  ],

  INTERSECTCLIPRECT: inBox(clipToRectangle),
  EXCLUDECLIPRECT: [
    4,
    (dc, ...rectangle) => clipAround(dc, rectanglesOutline(rectangle, dc.now.toCanvas)),
  ],
  OFFSETCLIPRGN: [2, moveClip],

  SETBKMODE: [1, (dc, backMode) => set(dc, { backMode })],
  SETROP2: [1, setMix],
  SETPOLYFILLMODE: [1, (dc, mode) => set(dc, { fillRule: mode === 1 ? "evenodd" : "nonzero" })],
  SETTEXTALIGN: [1, (dc, textAlign) => set(dc, { textAlign })],
  SETTEXTCHAREXTRA: [1, (dc, characterExtra) => set(dc, { characterExtra })],
  SETTEXTJUSTIFICATION: [2, justify],

  MOVETO: [2, moveTo],
  LINETO: [2, lineTo],
  RECTANGLE: inBox(drawRectangle),
  ELLIPSE: inBox(drawEllipse),
  ROUNDRECT: [
    6,
    (dc, left, top, right, bottom, width, height) =>
      drawRoundRectangle(dc, { left, top, right, bottom }, width, height),
  ],
  ARC: arc("line"),
  ARCTO: arc("line to"),
  CHORD: arc("chord"),
  PIE: arc("pie"),
} satisfies Readonly<Record<string, DeviceCall>>;

/**
 * Looks at own keys alone, so that a name like "toString", which objects inherit, does not pass as
 * a call.
 */
export function isCallName(name: string): name is keyof typeof deviceCalls {
  return Object.hasOwn(deviceCalls, name);
}

/**
 * Writes straight into the current settings. It suits values that nothing else is derived from;
 * changes of the mapping go through `changeMapping` instead.
 */
function set({ now }: DeviceContext, change: Partial<Settings>): void {
  Object.assign(now, change);
}

/**
 * Returns a new point and leaves the old one as it was: an origin of (10, 20) moved by (5, -3)
 * becomes (15, 17).
 */
function moved(point: Point, x: number, y: number): Point {
  return { x: point.x + x, y: point.y + y };
}

/** A side of 0 stays as it was. */
function extent(before: Point, x: number, y: number): Point {
  return { x: x || before.x, y: y || before.y };
}

/**
 * The ratios come as numerator and denominator for x, then the same for y.
 */
function scaled({ x, y }: Point, [xUp = 1, xDown = 1, yUp = 1, yDown = 1]: number[]): Point {
  // A side of 100 with the ratio 3 to 2 becomes 150. A denominator of 0 gives way to the
  // numerator, which makes the ratio 1. A numerator of 0 yields 0 or NaN, and for both `extent`
  // keeps the side from before.
  return extent({ x, y }, (x * xUp) / (xDown || xUp), (y * yUp) / (yDown || yUp));
}

/**
 * An unknown mix is reported but stored all the same, so the drawing that follows sees the number
 * from the record.
 */
function setMix(dc: DeviceContext, mix: number): void {
  dc.now.mix = mix;
  if (!isKnownMix(mix)) report(dc, "SETROP2 (unsupported binary mix)");
}

/** Blanks share the pixels, which are counted at the scale of the moment. */
function justify({ now }: DeviceContext, extra: number, blanks: number): void {
  // The length of the vector (a, b) is how many pixels one logical unit along x covers, also when
  // the text is rotated.
  const pixels = Math.round(extra * Math.hypot(now.toCanvas.a, now.toCanvas.b));
  // With 20 pixels for 3 blanks, each gets 6 and 2 are left over. Truncation goes towards zero, so
  // for -20 it is -6 and -2, with equal signs. Without blanks the quotient is useless, but then
  // `isShared` is false and it is dropped.
  const each = Math.trunc(pixels / blanks);
  const isShared = blanks > 0 && Number.isFinite(pixels) && pixels !== 0;
  // Undefined also ends a justification that was set before.
  now.justification = isShared ? { each, leftOver: pixels - each * blanks } : undefined;
}

/**
 * Wraps a function that wants a box into a call of four numbers.
 */
function inBox(play: (dc: DeviceContext, box: Box) => void): DeviceCall {
  return [4, (dc, left, top, right, bottom) => play(dc, { left, top, right, bottom })];
}

/**
 * The first four numbers are the box, the next two the point where the arc starts and the last two
 * where it ends. The form is bound here, so that four records share one reader.
 */
function arc(form: ArcForm): DeviceCall {
  return [
    8,
    (dc, left, top, right, bottom, fromX, fromY, toX, toY) =>
      drawArc(dc, { left, top, right, bottom }, { x: fromX, y: fromY }, { x: toX, y: toY }, form),
  ];
}
