// Looks through an enhanced metafile before it is played, to learn whether its EMF+
// records can all be drawn. If not, its plain records are the better picture.

import { createTarget } from "../device-context.ts";
import { EmfPlusPlayer } from "./plus-player.ts";
import {
  DUAL,
  emfPlusRecords,
  isPlusComment,
  isPlusDrawing,
  PlusRecordType,
} from "./plus-records.ts";
import { EmfRecordType, emfRecords } from "./records.ts";

export interface EmfPlusScan {
  /** The plain records show the whole picture as well. */
  readonly dual: boolean;
  /** The EMF+ records draw something. */
  readonly draws: boolean;
  readonly failures: readonly string[];
}

export function scanEmfPlus(bytes: Uint8Array): EmfPlusScan {
  const target = createTarget(undefined, 1, 1);
  const { unsupported } = target;
  const player = new EmfPlusPlayer(target, true);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let [hasComment, present, dual, draws] = [false, false, false, false];
  for (const { type, start, end } of emfRecords(bytes, unsupported)) {
    if (type !== EmfRecordType.COMMENT || !isPlusComment(view, start, end)) continue;
    hasComment = true;
    for (const record of emfPlusRecords(view, start, end, unsupported)) {
      if (record.type === PlusRecordType.HEADER) {
        present = true;
        dual = (record.flags & DUAL) !== 0;
      }
      draws ||= isPlusDrawing(record.type);
    }
    player.playComment(view, start, end);
  }
  player.finish();
  const failures = hasComment ? [...unsupported] : [];
  return { dual, draws: present && draws, failures };
}
