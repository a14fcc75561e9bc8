// An opened file as the reader of its format hands it out: first a record that a viewer
// cannot do without, then the rest in pieces, and pictures, films and fonts by their names.

import type { SignSet } from "@orvane/core/fonts/tables/lean-font";
import type { OfficeParts } from "../package/office-package.ts";

/** Records may hold whatever survives as JSON. */
export interface DocumentSource<Frame, Place, Piece> {
  readonly file: Pick<OfficeParts, "usage" | "beginOperation" | "read"> & Partial<OfficeParts>;
  readFrame(): Frame;
  /** Makes the pieces from there quick to read, for those who can wait a moment. */
  prepareReading?(from: Place): Promise<void> | undefined;
  readPieces(from: Place): Iterable<Piece>;
  /** Where fonts are stored in a wrapping. */
  readFont?(part: string): Uint8Array<ArrayBuffer>;
  /** East Asian characters that its text may have; without it fonts keep all of them. */
  writtenSigns?(): SignSet;
}
