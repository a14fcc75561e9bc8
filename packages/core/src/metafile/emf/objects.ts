// The pens and brushes of an enhanced metafile. Lines are always solid, and hatched
// areas take their colour whole.

import { cssColorRef } from "../color-ref.ts";
import { emfPenWidthPx } from "./mapping.ts";
import type { EmfObject, EmfPlaybackState, EmfRecordHandlers } from "./playback-state.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

/**
 * Compared with the low byte of a pen's style, as the higher bits hold other properties.
 */
const nullPen = 5;
const nullBrush = 1;

/**
 * The state holds the selected objects themselves, not their indexes. Creating another object
 * under a used index therefore leaves the selected one in use until the next selection.
 */
export const objectRecords: EmfRecordHandlers = {
  37: (state, cursor) => selectObject(state, cursor.u32()),
  38: (state, cursor) => {
    const index = cursor.u32();
    const style = cursor.u32();
    // The width is signed in this record, unlike in record 95, and a pen's width must not be
    // negative.
    const width = Math.abs(cursor.i32());
    cursor.skip(4);
    createPen(state, cursor, index, style, width);
  },
  39: (state, cursor) => {
    const index = cursor.u32();
    const style = cursor.u32();
    const color = cssColorRef(cursor.u32());
    // A null brush is still stored, without a fill. Selecting it then replaces the current brush,
    // whereas selecting an index with no object would leave the old one in use.
    const fill = style === nullBrush ? undefined : color;
    state.objects.set(index, { kind: "brush", fill });
  },
  40: (state, cursor) => {
    const index = cursor.u32();
    const object = state.objects.get(index);
    state.objects.delete(index);
    if (!object) return;
    // Compared by identity, so just the deleted object itself is deselected. After that nothing is
    // stroked, or filled, until another object is selected.
    if (state.curPen === object) state.curPen = undefined;
    if (state.curBrush === object) state.curBrush = undefined;
    if (state.curFont === object) state.curFont = undefined;
  },
  95: (state, cursor) => {
    const index = cursor.u32();
    cursor.skip(16);
    const style = cursor.u32();
    const width = cursor.u32();
    cursor.skip(4);
    createPen(state, cursor, index, style, width);
  },
};

/**
 * The cursor must stand at the colour; both callers skip the four bytes before it.
 */
function createPen(
  state: EmfPlaybackState,
  cursor: EmfRecordCursor,
  index: number,
  style: number,
  width: number,
): void {
  const color = cssColorRef(cursor.u32());
  const stroke = (style & 0xff) === nullPen ? undefined : color;
  state.objects.set(index, { kind: "pen", stroke, width });
}

/**
 * Stock objects have the top bit set in their index: 0x80000005 becomes 5, the brush without a
 * fill. A number that is not in the stock list is looked up among the file's own objects.
 */
function selectObject(state: EmfPlaybackState, index: number): void {
  const object = index >= stockStart ? stockObjects.get(index - stockStart) : undefined;
  select(state, object ?? state.objects.get(index));
}

/**
 * The kind picks the slot. An unknown index arrives as undefined and changes none of them.
 */
function select(state: EmfPlaybackState, object: EmfObject | undefined): void {
  if (object?.kind === "pen") state.curPen = object;
  else if (object?.kind === "brush") state.curBrush = object;
  else if (object?.kind === "font") state.curFont = object;
}

const stockStart = 0x8000_0000;

const stockFont = (face: string): EmfObject => ({
  kind: "font",
  charset: 0,
  height: 13,
  weight: 400,
  italic: false,
  face,
  escapement: 0,
});

/** Objects that every file has without creating them. */
const stockObjects = new Map<number, EmfObject>([
  [0, { kind: "brush", fill: "#ffffff" }],
  [1, { kind: "brush", fill: "#c0c0c0" }],
  [2, { kind: "brush", fill: "#808080" }],
  [3, { kind: "brush", fill: "#404040" }],
  [4, { kind: "brush", fill: "#000000" }],
  [5, { kind: "brush" }],
  [6, { kind: "pen", stroke: "#ffffff", width: 0 }],
  [7, { kind: "pen", stroke: "#000000", width: 0 }],
  [8, { kind: "pen", width: 0 }],
  [10, stockFont("Courier New")],
  [11, stockFont("Courier New")],
  [12, stockFont("Arial")],
  [13, stockFont("Arial")],
  [14, stockFont("Arial")],
  [16, stockFont("Courier New")],
  [17, stockFont("Arial")],
  [18, { kind: "brush", fill: "#ffffff" }],
  [19, { kind: "pen", stroke: "#000000", width: 0 }],
]);

/**
 * False both for a missing pen and for one that draws nothing.
 */
export function penStrokes({ curPen }: EmfPlaybackState): boolean {
  return curPen?.stroke !== undefined;
}

/** A pattern in two colours takes those of the moment. */
export function brushFill({
  curBrush,
  textColor,
  backColor,
}: EmfPlaybackState): string | undefined {
  // With no brush selected both values are undefined, and the caller paints nothing.
  const { fill, backShare } = curBrush ?? {};
  if (backShare === undefined) return fill;
  // The text colour takes the rest: a backShare of 0.25 mixes 25% background with 75% text colour.
  // As this is worked out at each fill, a later change of colours affects a brush already
  // selected.
  return `color-mix(in srgb, ${backColor} ${backShare * 100}%, ${textColor})`;
}

/**
 * Fills the path that the canvas holds at the moment and leaves it there, so strokePath can follow
 * on the same path.
 */
export function fillPath(state: EmfPlaybackState): void {
  const fill = brushFill(state);
  if (fill === undefined) return;
  state.ctx.fillStyle = fill;
  state.ctx.fill(state.fillRule);
  state.drew = true;
}

export function strokePath(state: EmfPlaybackState): void {
  const { ctx, curPen } = state;
  if (curPen?.stroke === undefined) return;
  ctx.strokeStyle = curPen.stroke;
  // The width is converted when the line is drawn, with the mapping of that moment. It is never
  // below 1, which matters because a canvas ignores a lineWidth of 0.
  ctx.lineWidth = emfPenWidthPx(state, curPen.width);
  ctx.stroke();
  state.drew = true;
}
