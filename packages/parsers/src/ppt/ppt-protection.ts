// Presentations with a password. Each part is protected by itself, under its own number; of
// pictures, each member of their headers is.

import { viewOf } from "../compound/byte-view.ts";
import type { CompoundFile } from "../compound/compound-file.ts";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { type OpenBlock, openOlderKey } from "../protection/older-key.ts";
import { unsupportedEncryption } from "../protection/package-key.ts";
import {
  deckStream,
  isPresentationProtected,
  NO_PASSWORD_MARK,
  PASSWORD_MARK_AT,
  readPlaces,
  recordAt,
  userStream,
} from "./stored-places.ts";

const HEADER_BYTES = 8;
const LOCK_TYPE = 0x2f14;
const pictureStream = "Pictures";

/** Decrypts the presentation in place: the file's own bytes change. */
export function unlockPresentation(file: CompoundFile, password: string): void {
  const user = file.read(userStream);
  const stored = file.read(deckStream);
  if (!user || !stored || !isPresentationProtected(file)) return;
  const { places, lockId = 0 } = readPlaces(stored, user);
  const lock = recordAt(stored, places.get(lockId) ?? stored.length);
  // Without a lock record of this type no key can be made, so the call ends here, before any
  // stream is overwritten.
  if (lock?.type !== LOCK_TYPE) throw unsupportedEncryption();
  const openBlock = openOlderKey(lock.data, password);

  const plain = stored.slice();
  // Parts don't overlap, whatever a damaged list says.
  let left = stored.length;
  for (const [id, at] of places) {
    // The lock record is skipped, as it was read in the clear above. Once the parts taken add up
    // to the stream's size, the rest are skipped too.
    if (id === lockId || left <= 0) continue;
    const mix = openBlock(id);
    const header = plain.subarray(at, at + HEADER_BYTES);
    // The header goes first, because the length in its bytes 4 to 7 is readable only afterwards;
    // the same mix then carries on into the data. Both are views, so plain itself changes.
    mix(header);
    const start = at + HEADER_BYTES;
    const data = plain.subarray(start, start + new StreamBytes(header).long(4));
    mix(data);
    left -= HEADER_BYTES + data.length;
  }
  file.overwrite(deckStream, plain);
  const pictures = file.read(pictureStream);
  if (pictures) file.overwrite(pictureStream, unlockPictures(pictures, openBlock));
  const openUser = user.slice();
  viewOf(openUser).setUint32(PASSWORD_MARK_AT, NO_PASSWORD_MARK, true);
  file.overwrite(userStream, openUser);
}

const ID_BYTES = 16;
const METAFILE_HEADER_BYTES = 34;
const FIRST_METAFILE = 0xf01a;
const LAST_METAFILE = 0xf01c;

function unlockPictures(stored: Uint8Array, openBlock: OpenBlock): Uint8Array {
  const plain = stored.slice();
  const bytes = new StreamBytes(plain);
  let at = 0;
  const unlockNext = (size: number) => {
    // Asks for block 0 afresh for each member, unlike the header and data of a part, which share
    // one mix.
    openBlock(0)(plain.subarray(at, at + size));
    at += size;
  };
  while (at + HEADER_BYTES < plain.length) {
    const start = at;
    for (const size of [2, 2, 4]) unlockNext(size);
    const [kind, type] = [bytes.word(start) >> 4, bytes.word(start + 2)];
    // The length counts from behind the header, identifiers included: of 100 bytes, two
    // identifiers and a metafile header take 66, which leaves 34 for the picture.
    const end = at + bytes.long(start + 4);
    // An odd one tells of a second identifier.
    for (let ids = 0; ids <= (kind & 1); ids += 1) unlockNext(ID_BYTES);
    if (type >= FIRST_METAFILE && type <= LAST_METAFILE) unlockNext(METAFILE_HEADER_BYTES);
    else unlockNext(1);
    // A length too short for the members already taken gives 0, since a negative size would move
    // the position backwards.
    unlockNext(Math.max(0, end - at));
  }
  return plain;
}
