// Plays a Windows metafile on a canvas. The records of ordinary office pictures are
// drawn; for what cannot be drawn faithfully the caller gets diagnostics. Once a record
// is met that may have changed anything, text and single lines are left out: better no
// label than one in a wrong place.

import type { Context2d } from "../../canvas/context-2d.ts";
import { createSurface } from "../../canvas/surfaces.ts";
import { type FaceNames, type FindFaceNames, prepareFaces } from "../../fonts/face-names.ts";
import { cssColorRef } from "../color-ref.ts";
import { checkSavedContexts } from "../saved-context-limit.ts";
import { isWmf } from "../signatures.ts";
import { applyWmfClip, clipRecords } from "./clip.ts";
import {
  copyPen,
  createWmfDeviceContext,
  distrustState,
  settingsOf,
  type WmfDeviceContext,
  type WmfRecordHandler,
} from "./device-context.ts";
import { wmfFontNeeds } from "./font-needs.ts";
import { readLogFont } from "./log-font.ts";
import { mappingRecords } from "./mapping.ts";
import { type WmfCursor, WmfRecordType, wmfRecordStart, wmfRecords } from "./records.ts";
import { shapeRecords } from "./shapes.ts";
import { hasOneWord, textRecords } from "./text-records.ts";

export type UnsupportedListener = (diagnostics: readonly string[]) => void;

const takePlace: WmfRecordHandler = ({ objects }) => objects.add({ kind: "other" });

const handlers = new Map<number, WmfRecordHandler>(
  Object.entries({
    ...mappingRecords,
    ...clipRecords,
    ...shapeRecords,
    ...textRecords,
    [WmfRecordType.SAVEDC]: saveContext,
    [WmfRecordType.RESTOREDC]: restoreContext,
    [WmfRecordType.SETROP2]: setMix,
    [WmfRecordType.SETPOLYFILLMODE]: (state: WmfDeviceContext, parameters: WmfCursor) => {
      state.fillRule = parameters.u16() === 1 ? "evenodd" : "nonzero";
    },
    [WmfRecordType.CREATEPALETTE]: takePlace,
    [WmfRecordType.CREATEPATTERNBRUSH]: takePlace,
    [WmfRecordType.DIBCREATEPATTERNBRUSH]: takePlace,
    [WmfRecordType.CREATEPENINDIRECT]: createPen,
    [WmfRecordType.CREATEBRUSHINDIRECT]: createBrush,
    [WmfRecordType.CREATEFONTINDIRECT]: createFont,
    [WmfRecordType.SELECTOBJECT]: selectObject,
    [WmfRecordType.DELETEOBJECT]: deleteObject,
  }).map(([type, handler]) => [Number(type), handler]),
);

const drawingRecords: ReadonlySet<number> = new Set([
  WmfRecordType.LINETO,
  WmfRecordType.POLYLINE,
  WmfRecordType.POLYGON,
  WmfRecordType.POLYPOLYGON,
  WmfRecordType.RECTANGLE,
  WmfRecordType.ROUNDRECT,
  WmfRecordType.ELLIPSE,
  WmfRecordType.ARC,
  WmfRecordType.PIE,
  WmfRecordType.CHORD,
  WmfRecordType.TEXTOUT,
  WmfRecordType.EXTTEXTOUT,
  WmfRecordType.STRETCHDIBITS,
  WmfRecordType.DIBSTRETCHBLT,
  WmfRecordType.DIBBITBLT,
  WmfRecordType.SETDIBTODEV,
]);

/** Palettes, areas, curves and copies: left out, and nothing later depends on them. */
const ignoredRecords: ReadonlySet<number> = new Set([
  0x0035, 0x0037, 0x0105, 0x0107, 0x012a, 0x012b, 0x0139, 0x0228, 0x0231, 0x0234, 0x0419, 0x041f,
  0x0429, 0x0436, 0x0548, 0x061d, 0x0922, 0x0b23,
]);

/** Undefined when nothing was drawn. */
export async function renderWmfToBitmap(
  bytes: Uint8Array,
  widthPx: number,
  heightPx: number,
  onUnsupported?: UnsupportedListener,
  faceNames?: FindFaceNames,
): Promise<ImageBitmap | undefined> {
  if (!isWmf(bytes) || !(widthPx > 0 && heightPx > 0)) return undefined;
  const surface = createSurface(widthPx, heightPx);
  if (!surface) return undefined;
  const fontFamilies = await prepareFaces(wmfFontNeeds(bytes), faceNames);
  surface.context.lineJoin = "round";
  surface.context.lineCap = "round";
  const drew = playWmf(bytes, surface.context, widthPx, heightPx, onUnsupported, fontFamilies);
  return drew ? createImageBitmap(surface.canvas) : undefined;
}

/** Whether anything was drawn. The context comes back as it was. */
export function playWmf(
  bytes: Uint8Array,
  context: Context2d,
  width: number,
  height: number,
  onUnsupported?: UnsupportedListener,
  fontFamilies?: FaceNames,
): boolean {
  if (!isWmf(bytes)) return false;
  const state = createWmfDeviceContext(context, width, height, fontFamilies);
  context.save();
  try {
    playWmfRecords(bytes, state);
  } finally {
    context.restore();
  }
  if (state.unsupported.size > 0) onUnsupported?.([...state.unsupported]);
  return state.drew;
}

export function playWmfRecords(
  bytes: Uint8Array,
  state: WmfDeviceContext,
  offset = wmfRecordStart(bytes),
): void {
  for (const { type, parameters } of wmfRecords(bytes, offset)) {
    if (drawingRecords.has(type)) applyWmfClip(state);
    const handler = handlers.get(type);
    if (handler) handler(state, parameters);
    else if (!ignoredRecords.has(type)) distrustState(state);
  }
}

function saveContext(state: WmfDeviceContext, { size }: WmfCursor): void {
  if (size !== 0) {
    state.unsupported.add("META_SAVEDC malformed");
    return;
  }
  checkSavedContexts(state.saved.push(settingsOf(state)));
}

/** Counts from the newest when negative, else from the oldest. */
function restoreContext(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (parameters.size !== 2) {
    state.unsupported.add("META_RESTOREDC malformed");
    return;
  }
  const level = parameters.i16();
  const settings = level === 0 ? undefined : state.saved.at(level < 0 ? level : level - 1);
  if (!settings) {
    state.unsupported.add("META_RESTOREDC invalid level");
    return;
  }
  state.saved.length = level < 0 ? state.saved.length + level : level - 1;
  Object.assign(state, settings);
  state.clipDirty = true;
}

function setMix(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (!hasOneWord(parameters)) {
    state.rop2 = 0;
    state.unsupported.add("META_SETROP2 malformed");
    return;
  }
  state.rop2 = parameters.u16();
  const drawsNothing = 11;
  if (state.rop2 !== copyPen && state.rop2 !== drawsNothing) {
    state.unsupported.add("META_SETROP2 (unsupported binary mix)");
  }
}

const nullPen = 5;
const nullBrush = 1;

function createPen(state: WmfDeviceContext, parameters: WmfCursor): void {
  const isWhole = parameters.size === 10;
  const style = parameters.u16();
  const lineWidth = parameters.i16();
  parameters.skip(2);
  const color = cssColorRef(parameters.u32());
  state.objects.add({
    kind: "pen",
    stroke: (style & 0xff) === nullPen ? undefined : color,
    width: Math.abs(lineWidth),
    lineWidth,
    lineEligible: isWhole && lineWidth >= 0 && (style === 0 || style === nullPen),
  });
  if (!isWhole) state.lineStateSafe = false;
}

function createBrush(state: WmfDeviceContext, parameters: WmfCursor): void {
  const style = parameters.u16();
  const color = cssColorRef(parameters.u32());
  state.objects.add({ kind: "brush", fill: style === nullBrush ? undefined : color });
  if (parameters.size !== 8) state.lineStateSafe = false;
}

function createFont(state: WmfDeviceContext, parameters: WmfCursor): void {
  const font = readLogFont(parameters.bytes(parameters.size));
  state.objects.add(font);
  if (!font.valid) state.lineStateSafe = false;
}

function selectObject(state: WmfDeviceContext, parameters: WmfCursor): void {
  const object = parameters.size === 2 ? state.objects.get(parameters.u16()) : undefined;
  if (object?.kind === "pen") state.curPen = object;
  else if (object?.kind === "brush") state.curBrush = object;
  else if (object?.kind === "font") state.curFont = object;
  else {
    state.lineStateSafe = false;
    if (object?.kind !== "other") state.extTextSafe = false;
  }
}

function deleteObject(state: WmfDeviceContext, parameters: WmfCursor): void {
  if (parameters.size !== 2) {
    state.extTextSafe = false;
    state.lineStateSafe = false;
    return;
  }
  const object = state.objects.remove(parameters.u16());
  if (!object) return;
  if (state.curPen === object) state.curPen = undefined;
  if (state.curBrush === object) state.curBrush = undefined;
  if (state.curFont === object) state.curFont = undefined;
}
