// Plays a Windows metafile on a canvas. What cannot be drawn is named to the caller, and
// the rest of the picture is drawn.

import type { Context2d } from "../../canvas/context-2d.ts";
import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import type { FindFaceNames } from "../../fonts/face-names.ts";
import { type DeviceCall, deviceCalls, isCallName } from "../calls.ts";
import { selectClip } from "../clip.ts";
import { cssColorRef } from "../color-ref.ts";
import { createDeviceContext, type DeviceContext, playOn, report } from "../device-context.ts";
import { INVERTS_BELOW } from "../mix.ts";
import { type DeviceObject, solidBrush } from "../objects.ts";
import { fillRectangles } from "../painting.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { type PlayOptions, type RenderedMetafile, renderMetafile } from "../render.ts";
import { drawFigures, drawLines, drawPolygon } from "../shapes.ts";
import { isWmf } from "../signatures.ts";
import { bitmapRecords } from "./bitmap-records.ts";
import { wmfFontNeeds } from "./font-needs.ts";
import { readCall, type WmfHandler, type WmfHandlers } from "./handlers.ts";
import { type CreateObject, objectRecords } from "./object-records.ts";
import { type WmfRecord, type WmfRecordName, WmfRecordType, wmfRecords } from "./records.ts";
import { textRecords } from "./text-records.ts";

/**
 * The mode and the background a picture starts with, until its own records change them.
 */
const ANISOTROPIC_MODE = 8;
const OPAQUE_BACKGROUND = 2;

/**
 * `handlerOf` looks here last, so an entry whose name is also in `objectRecords` or is a call name
 * would never run. The two tables spread in at the end win over entries of the same name above
 * them.
 */
const ownRecords: WmfHandlers = {
  SETTEXTCOLOR: ({ now }, parameters) => {
    now.textColor = cssColorRef(parameters.u32());
  },
  SETBKCOLOR: ({ now }, parameters) => {
    now.backColor = cssColorRef(parameters.u32());
  },
  POLYLINE: (dc, parameters) => drawLines(dc, parameters.points(parameters.u16(), 16)),
  POLYGON: (dc, parameters) => drawPolygon(dc, parameters.points(parameters.u16(), 16)),
  POLYPOLYGON: (dc, parameters) => {
    const figures = parameters.u16();
    // All counts stand before the first point, so they are read completely and their sum tells how
    // many points follow. Counts of 4 and 4 give one list of 8 points, which `drawFigures` gets
    // together with the counts.
    const counts = Array.from({ length: figures }, () => parameters.u16());
    const points = counts.reduce((sum, count) => sum + count, 0);
    drawFigures(dc, "area", parameters.points(points, 16), counts);
  },
  SETPIXEL: (dc, parameters) => {
    // The colour comes first in the record, so it must be read before the coordinates.
    const brush = solidBrush(cssColorRef(parameters.u32()));
    const [x = 0, y = 0] = readCall(parameters, 2);
    // A rectangle of one unit: a pixel at 3, 5 becomes 3, 5, 4, 6.
    fillRectangles(dc, [x, y, x + 1, y + 1], brush);
  },
  SELECTCLIPREGION: (dc, parameters) => {
    // Undefined when the slot is empty or holds another kind of object. The clip then stays as it
    // is and the record is reported, while the records that paint a region just draw nothing.
    const rectangles = readRegion(dc, parameters);
    if (rectangles) selectClip(dc, rectangles, dc.now.toCanvas);
    else report(dc, "SELECTCLIPREGION invalid region");
  },
  PAINTREGION: (dc, parameters) => fillRectangles(dc, readRegion(dc, parameters) ?? []),
  INVERTREGION: (dc, parameters) =>
    fillRectangles(dc, readRegion(dc, parameters) ?? [], dc.now.brush, INVERTS_BELOW),
  FILLREGION: (dc, parameters) => {
    // Reading the region moves the cursor on to the number of the brush, so these two steps cannot
    // be swapped.
    const rectangles = readRegion(dc, parameters) ?? [];
    const brush = dc.objects.get(parameters.u16());
    if (brush?.kind === "brush") fillRectangles(dc, rectangles, brush);
  },
  /** Comments, and what is meant for printers. */
  ESCAPE: () => {},
  ...textRecords,
  ...bitmapRecords,
};

function readRegion({ objects }: DeviceContext, parameters: RecordCursor) {
  const object = objects.get(parameters.u16());
  return object?.kind === "region" ? object.rectangles : undefined;
}

/** Undefined for records that are known, but cannot be drawn here. */
function handlerOf(name: WmfRecordName): WmfHandler | undefined {
  // Objects first, then calls, then the records of this module. The lookup in `deviceCalls` is
  // only valid once `isCallName` has accepted the name.
  const create = objectRecords[name];
  if (create) return (dc, parameters) => addObject(dc, create, parameters);
  if (!isCallName(name)) return ownRecords[name];
  const [count, play]: DeviceCall = deviceCalls[name];
  return (dc, parameters) => play(dc, ...readCall(parameters, count));
}

/** A damaged object takes its place, too: else all later ones would stand in wrong ones. */
function addObject(dc: DeviceContext, create: CreateObject, parameters: RecordCursor): void {
  // Stays in place when `create` throws. The slot is filled in `finally` and the error goes on to
  // `playRecord`, which reports it. If the second of three objects is damaged, the third still
  // gets number 2.
  let object: DeviceObject = { kind: "other" };
  try {
    object = create(parameters, dc);
  } finally {
    dc.objects.add(object);
  }
}

/**
 * Built once, by record number. Records without a handler are kept with their name, which lets
 * `playRecord` tell them from unknown numbers.
 */
const handlers = new Map(
  Object.entries(WmfRecordType).map(([key, type]) => {
    const name = key as WmfRecordName;
    return [type as number, { name, handle: handlerOf(name) }] as const;
  }),
);

function playRecord(dc: DeviceContext, { type, parameters }: WmfRecord): void {
  const { name, handle } = handlers.get(type) ?? {};
  // An unknown number is passed over silently; a known record without a handler is reported by
  // name.
  if (!name) return;
  if (!handle) {
    report(dc, name);
    return;
  }
  try {
    handle(dc, parameters);
  } catch (error) {
    // A limit holds for the whole picture, so this error must end it. Swallowed here, it would let
    // the file go on with its next bitmap.
    if (isOoxmlDecodedImageLimitError(error)) throw error;
    // Names that end in TEXTOUT put the reason in brackets, like the other problems with text.
    report(dc, name.endsWith("TEXTOUT") ? `${name} (malformed)` : `${name} malformed`);
  }
}

export function renderWmfToBitmap(
  bytes: Uint8Array,
  width: number,
  height: number,
  faceNames?: FindFaceNames,
): Promise<RenderedMetafile> {
  const player = { fontNeeds: wmfFontNeeds, play: playWmf };
  return renderMetafile(player, bytes, width, height, faceNames);
}

/** Whether anything was drawn. The context comes back as it was. */
export function playWmf(
  bytes: Uint8Array,
  context: Context2d,
  width: number,
  height: number,
  { fontFamilies, onUnsupported }: PlayOptions = {},
): boolean {
  // Bytes of another format leave the context untouched and report nothing.
  if (!isWmf(bytes)) return false;
  // The extent starts as the size of the surface, so one unit is one pixel until the file sets a
  // window. A size of 0 becomes 1, which keeps the extent from being zero.
  const dc = createDeviceContext(context, width, height, {
    recordPrefix: "META_",
    mapMode: ANISOTROPIC_MODE,
    extent: { x: width || 1, y: height || 1 },
    backMode: OPAQUE_BACKGROUND,
    fontFamilies,
  });
  playOn(dc, () => {
    for (const record of wmfRecords(bytes)) playRecord(dc, record);
  });
  // Called at most once, after the last record, and not at all when there is nothing to report.
  if (dc.unsupported.size > 0) onUnsupported?.([...dc.unsupported]);
  return dc.drew;
}
