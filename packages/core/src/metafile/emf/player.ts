// Plays an enhanced metafile on a canvas. Such a file may hold the picture twice: as
// plain records and as the newer EMF+ records in their comments. Then the plain ones are played
// when not all of the newer can be. What cannot be drawn is named to the caller, and the rest of
// the picture is drawn.

import type { Context2d } from "../../canvas/context-2d.ts";
import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import type { FindFaceNames } from "../../fonts/face-names.ts";
import { type DeviceCall, deviceCalls, isCallName } from "../calls.ts";
import { createDeviceContext, type DeviceContext, playOn, report } from "../device-context.ts";
import {
  type MetafilePlayer,
  type PlayOptions,
  type RenderedMetafile,
  renderMetafile,
} from "../render.ts";
import { isEmf } from "../signatures.ts";
import { areaRecords } from "./area-records.ts";
import { bitmapRecords } from "./bitmap-records.ts";
import { emfFontNeeds } from "./font-needs.ts";
import type { EmfHandler, EmfHandlers } from "./handlers.ts";
import { objectRecords } from "./object-records.ts";
import { pathRecords } from "./path-records.ts";
import { decodePlusPictures, type PlusPictures } from "./plus-pictures.ts";
import { EmfPlusPlayer } from "./plus-player.ts";
import { type EmfPlusScan, scanEmfPlus } from "./plus-scan.ts";
import {
  type EmfRecord,
  type EmfRecordName,
  EmfRecordType,
  emfRecords,
  readRecord,
} from "./records.ts";
import { settingRecords } from "./setting-records.ts";
import { shapeRecords } from "./shape-records.ts";
import { textRecords } from "./text-records.ts";

const TEXT_MODE = 1;
const TRANSPARENT_BACKGROUND = 1;

const ownRecords: EmfHandlers = {
  ...settingRecords,
  ...objectRecords,
  ...shapeRecords,
  ...pathRecords,
  ...bitmapRecords,
  ...areaRecords,
  ...textRecords,
  /** Only the newer records in them are played. */
  COMMENT: () => {},
};

/** Undefined for records that are known, but cannot be drawn here. */
function handlerOf(name: EmfRecordName): EmfHandler | undefined {
  const own = ownRecords[name];
  if (own || !isCallName(name)) return own;
  const [count, play]: DeviceCall = deviceCalls[name];
  return (dc, record) => play(dc, ...record.numbers(count, 32));
}

const handlers = new Map(
  Object.entries(EmfRecordType).map(([key, type]) => {
    const name = key as EmfRecordName;
    return [type as number, { name, handle: handlerOf(name) }] as const;
  }),
);

export async function renderEmfToBitmap(
  bytes: Uint8Array,
  width: number,
  height: number,
  faceNames?: FindFaceNames,
): Promise<RenderedMetafile> {
  const plus = isEmf(bytes) ? scanEmfPlus(bytes) : undefined;
  const plusPictures = plus?.draws ? await decodePlusPictures(bytes) : [];
  const play: MetafilePlayer["play"] = (file, context, across, down, options) =>
    playEmf(file, context, across, down, { ...options, plus, plusPictures });
  const player = { fontNeeds: emfFontNeeds, play };
  try {
    return await renderMetafile(player, bytes, width, height, faceNames);
  } finally {
    for (const picture of plusPictures) picture?.close();
  }
}

interface EmfOptions extends PlayOptions {
  /** What was found out about the file before. */
  readonly plus?: EmfPlusScan | undefined;
  readonly plusPictures?: PlusPictures;
}

/** Whether anything was drawn. The context comes back as it was. */
export function playEmf(
  bytes: Uint8Array,
  context: Context2d,
  width: number,
  height: number,
  { fontFamilies, onUnsupported, plus, plusPictures = [] }: EmfOptions = {},
): boolean {
  if (!isEmf(bytes) || !(width > 0 && height > 0)) return false;
  const start = () =>
    createDeviceContext(context, width, height, {
      recordPrefix: "EMR_",
      mapMode: TEXT_MODE,
      extent: { x: 1, y: 1 },
      backMode: TRANSPARENT_BACKGROUND,
      fontFamilies,
    });
  const { dual, draws } = plus ?? scanEmfPlus(bytes);
  let dc = start();
  const player = draws ? new EmfPlusPlayer(dc, plusPictures) : undefined;
  playEmfRecords(bytes, dc, player, dual);
  if (player && (dual ? player.drawFailed : !dc.drew)) {
    // A second picture that is whole lacks nothing.
    const messages = dual ? [] : dc.unsupported;
    context.clearRect(0, 0, width, height);
    dc = start();
    playEmfRecords(bytes, dc);
    for (const message of messages) dc.unsupported.add(message);
  }
  if (dc.unsupported.size > 0) onUnsupported?.([...dc.unsupported]);
  return dc.drew;
}

/** The plain records are played if there is no player for EMF+ records. */
function playEmfRecords(
  bytes: Uint8Array,
  dc: DeviceContext,
  plusPlayer?: EmfPlusPlayer,
  dual = false,
): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  playOn(dc, () => {
    for (const record of emfRecords(bytes, dc.unsupported)) {
      if (plusPlayer && record.type !== EmfRecordType.HEADER) {
        if (record.type === EmfRecordType.COMMENT) {
          plusPlayer.playComment(view, record.start, record.end);
          if (dual && plusPlayer.drawFailed) return;
          continue;
        }
        if (!plusPlayer.gdiAllowed) continue;
      }
      playRecord(bytes, dc, record);
    }
  });
}

function playRecord(bytes: Uint8Array, dc: DeviceContext, record: EmfRecord): void {
  const { name, handle } = handlers.get(record.type) ?? {};
  if (!name) return;
  if (!handle) {
    report(dc, name);
    return;
  }
  try {
    handle(dc, readRecord(bytes, record));
  } catch (error) {
    if (isOoxmlDecodedImageLimitError(error)) throw error;
    dc.unsupported.add(`EMF record ${record.type} (malformed)`);
  }
}
