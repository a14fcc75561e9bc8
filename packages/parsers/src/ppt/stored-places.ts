// Where the parts of a .ppt lie. The file grows with each time that it is saved: what has
// changed is written behind the rest, with a new list of places. The newest list counts, and
// then those before it.

import type { CompoundFile } from "../compound/compound-file.ts";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { type ArtRecord, artRecords } from "../office-art/art-records.ts";
import { pptType } from "./ppt-records.ts";

export const deckStream = "PowerPoint Document";
export const userStream = "Current User";
/**
 * Where the user's stream tells whether the deck has a password. The place of the newest
 * list follows.
 */
export const PASSWORD_MARK_AT = 12;
const NEWEST_EDIT_AT = 16;
const PASSWORD_MARK = 0xf3d1c4df;
export const NO_PASSWORD_MARK = 0xe391c05f;

/** Far more than a person saves a file. */
const MOST_EDITS = 10_000;

export interface StoredPlaces {
  /** Where each part begins, by the number that other parts know it by. */
  readonly places: ReadonlyMap<number, number>;
  readonly documentId?: number | undefined;
  /** The part that a password is tried on. */
  readonly lockId?: number | undefined;
}

export function isPresentationProtected(file: CompoundFile): boolean {
  const user = file.read(userStream);
  return user !== undefined && new StreamBytes(user).long(PASSWORD_MARK_AT) === PASSWORD_MARK;
}

export function recordAt(stream: Uint8Array, at: number): ArtRecord | undefined {
  return artRecords(stream.subarray(at)).next().value ?? undefined;
}

export function readPlaces(stream: Uint8Array, user: Uint8Array): StoredPlaces {
  const places = new Map<number, number>();
  let newest: StreamBytes | undefined;
  let editAt = new StreamBytes(user).long(NEWEST_EDIT_AT);
  // Lists don't overlap, whatever a damaged file says.
  let left = stream.length;
  let isWhole = false;
  for (let edits = 0; edits < MOST_EDITS; edits += 1) {
    const edit = recordAt(stream, editAt);
    if (edit?.type !== pptType.edit) break;
    const bytes = new StreamBytes(edit.data);
    newest ??= bytes;
    const list = recordAt(stream, bytes.long(12));
    left -= list?.data.length ?? 0;
    if (left < 0) break;
    addPlaces(places, list);
    const before = bytes.long(8);
    // Each one lies behind those before it.
    isWhole = before === 0 && list?.type === pptType.places;
    if (before === 0 || before >= editAt) break;
    editAt = before;
  }
  if (!isWhole) addLostPlaces(places, stream);
  return { places, documentId: newest?.long(16), lockId: newest?.long(28) };
}

/** Where the way from one list to the next is damaged, the lists themselves are still there. */
function addLostPlaces(places: Map<number, number>, stream: Uint8Array): void {
  const lists = Array.from(artRecords(stream)).filter(({ type }) => type === pptType.places);
  for (const list of lists.reverse()) addPlaces(places, list);
}

/** Runs of numbers in order: the first, how many there are, and the place of each. */
function addPlaces(places: Map<number, number>, list: ArtRecord | undefined): void {
  if (list?.type !== pptType.places) return;
  const bytes = new StreamBytes(list.data);
  for (let at = 0; at + 4 <= bytes.length; ) {
    const run = bytes.long(at);
    const [first, count] = [run & 0xfffff, run >>> 20];
    at += 4;
    for (let index = 0; index < count && at + 4 <= bytes.length; index += 1, at += 4) {
      if (!places.has(first + index)) places.set(first + index, bytes.long(at));
    }
  }
}
