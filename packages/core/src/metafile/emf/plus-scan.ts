// Looks through an enhanced metafile before it is played, to learn whether its EMF+
// records can all be drawn. If not, its plain records are the better picture.

import { DecodedPixelBudget } from "../device-bitmap.ts";
import type { EmfTarget } from "./playback-state.ts";
import { EmfPlusPlayer } from "./plus-player.ts";
import {
  commentRecord,
  emfPlusRecords,
  isPlusComment,
  isPlusDrawing,
  PlusRecordType,
} from "./plus-records.ts";
import { emfRecords } from "./records.ts";

export interface EmfPlusScan {
  readonly present: boolean;
  /** The plain records show the whole picture as well. */
  readonly dual: boolean;
  /** The EMF+ records draw, and all of them can be played. */
  readonly play: boolean;
  readonly failures: readonly string[];
}

export function scanEmfPlus(bytes: Uint8Array): EmfPlusScan {
  const unsupported = new Set<string>();
  const size = { W: 1, H: 1, left: 0, top: 0, boundsW: 1, boundsH: 1 };
  const pixelBudget = new DecodedPixelBudget();
  const target: EmfTarget = { ctx: undefined, ...size, drew: false, unsupported, pixelBudget };
  const player = new EmfPlusPlayer(target, true);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let [hasComment, present, dual, draws] = [false, false, false, false];
  for (const { type, start, end } of emfRecords(bytes, unsupported)) {
    if (type !== commentRecord || !isPlusComment(view, start, end)) continue;
    hasComment = true;
    for (const record of emfPlusRecords(view, start, end, unsupported)) {
      if (record.type === PlusRecordType.HEADER) {
        present = true;
        dual = (record.flags & 1) !== 0;
      }
      draws ||= isPlusDrawing(record.type);
    }
    player.playComment(view, start, end);
  }
  player.finish();
  const failures = hasComment ? [...unsupported] : [];
  return { present, dual, play: present && draws && failures.length === 0, failures };
}
