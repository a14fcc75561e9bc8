// Plays an enhanced metafile on a canvas. Such a file may hold the picture twice: as
// plain records and as the newer EMF+ records in their comments. The newer ones are
// played only when all of them can be. What cannot be drawn is named to the caller, and
// the rest of the picture is drawn.

import type { Context2d } from "../../canvas/context-2d.ts";
import { createSurface } from "../../canvas/surfaces.ts";
import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { type FindFaceNames, prepareFaces } from "../../fonts/face-names.ts";
import { isEmf } from "../signatures.ts";
import { dispatchEmfRecord, headerRecord } from "./dispatch.ts";
import { emfFontNeeds } from "./font-needs.ts";
import {
  createEmfPlaybackState,
  type EmfPlaybackOptions,
  type EmfPlaybackState,
} from "./playback-state.ts";
import { EmfPlusPlayer } from "./plus-player.ts";
import { commentRecord } from "./plus-records.ts";
import { scanEmfPlus } from "./plus-scan.ts";
import { EmfRecordCursor } from "./record-cursor.ts";
import { emfRecords } from "./records.ts";

export interface PlayEmfOptions extends EmfPlaybackOptions {
  /** Called once, when there is something to tell. */
  readonly onUnsupported?: (messages: readonly string[]) => void;
}

export interface RenderedEmf {
  /** Absent when nothing was drawn. */
  readonly bitmap: ImageBitmap | undefined;
  readonly unsupported: readonly string[];
}

export async function renderEmfToBitmap(
  bytes: Uint8Array,
  width: number,
  height: number,
  faceNames?: FindFaceNames,
): Promise<RenderedEmf> {
  let unsupported: readonly string[] = [];
  const isPlayable = isEmf(bytes) && width > 0 && height > 0;
  const surface = isPlayable ? createSurface(width, height) : undefined;
  if (!surface) return { bitmap: undefined, unsupported };
  const fontFamilies = await prepareFaces(emfFontNeeds(bytes), faceNames);
  surface.context.lineJoin = "round";
  surface.context.lineCap = "round";
  const onUnsupported = (messages: readonly string[]) => {
    unsupported = messages;
  };
  const drew = playEmf(bytes, surface.context, width, height, { fontFamilies, onUnsupported });
  return { bitmap: drew ? await createImageBitmap(surface.canvas) : undefined, unsupported };
}

/** Whether anything was drawn. The context comes back as it was. */
export function playEmf(
  bytes: Uint8Array,
  context: Context2d,
  width: number,
  height: number,
  options: PlayEmfOptions = {},
): boolean {
  if (!isEmf(bytes) || !(width > 0 && height > 0)) return false;
  const scan = scanEmfPlus(bytes);
  let state = createEmfPlaybackState(context, width, height, options);
  if (scan.play) {
    const player = new EmfPlusPlayer(state);
    playEmfRecords(bytes, state, player, scan.dual);
    if (player.drawFailed && scan.dual) {
      const messages = state.unsupported;
      context.clearRect(0, 0, width, height);
      state = createEmfPlaybackState(context, width, height, options);
      playEmfRecords(bytes, state);
      for (const message of messages) state.unsupported.add(message);
    }
  } else {
    if (!scan.dual) for (const message of scan.failures) state.unsupported.add(message);
    playEmfRecords(bytes, state);
  }
  if (state.unsupported.size > 0) options.onUnsupported?.([...state.unsupported]);
  return state.drew;
}

/** Without a player for EMF+ records, the plain records are played. */
function playEmfRecords(
  bytes: Uint8Array,
  state: EmfPlaybackState,
  plusPlayer?: EmfPlusPlayer,
  dual = false,
): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  state.ctx.save();
  try {
    for (const { type, start, end } of emfRecords(bytes, state.unsupported)) {
      if (plusPlayer && type !== headerRecord) {
        if (type === commentRecord) {
          plusPlayer.playComment(view, start, end);
          if (dual && plusPlayer.drawFailed) return;
          continue;
        }
        if (!plusPlayer.gdiAllowed) continue;
      }
      playRecord(state, type, new EmfRecordCursor(bytes, start, end));
    }
  } finally {
    state.ctx.restore();
  }
}

function playRecord(state: EmfPlaybackState, type: number, cursor: EmfRecordCursor): void {
  try {
    dispatchEmfRecord(state, type, cursor);
  } catch (error) {
    if (isOoxmlDecodedImageLimitError(error)) throw error;
    state.unsupported.add(`EMF record ${type} (malformed)`);
  }
}
