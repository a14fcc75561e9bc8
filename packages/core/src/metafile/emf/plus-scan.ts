// Looks through an enhanced metafile before it is played, to learn what its EMF+ records are for.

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
}

export function scanEmfPlus(bytes: Uint8Array): EmfPlusScan {
  // The player reports what is wrong with them.
  const messages = new Set<string>();
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let [present, dual, draws] = [false, false, false];
  for (const { type, start, end } of emfRecords(bytes, messages)) {
    if (type !== EmfRecordType.COMMENT || !isPlusComment(view, start, end)) continue;
    for (const record of emfPlusRecords(view, start, end, messages)) {
      if (record.type === PlusRecordType.HEADER) {
        present = true;
        dual = (record.flags & DUAL) !== 0;
      }
      draws ||= isPlusDrawing(record.type);
    }
  }
  return { dual, draws: present && draws };
}
