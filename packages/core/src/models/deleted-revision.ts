import type { Revision } from "./word-text.ts";

/** What such a change took away is there only while changes are shown. */
export function isDeletion(revision: Revision | undefined): boolean {
  return revision?.kind === "deletion" || revision?.kind === "moveFrom";
}
