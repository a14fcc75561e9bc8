// Workbooks with a password. What kind of record stands where can be read without it, and
// so can those records that programs need before they ask.

import { viewOf } from "../compound/byte-view.ts";
import type { CompoundFile } from "../compound/compound-file.ts";
import { type OpenBlock, openOlderKey } from "../protection/older-key.ts";
import { openXorKey } from "../protection/xor-key.ts";
import { passwordRecord, workbookStreams } from "./password-record.ts";
import {
  HEADER_BYTES,
  type RecordPlace,
  recordPlaces,
  recordType,
  type XlsRecord,
} from "./xls-records.ts";

const BLOCK_BYTES = 1024;
/** The start of a sheet stays readable, its name does not. */
const PLACE_BYTES = 4;
/**
 * Not only the beginning and the password can be read by anybody, but also who uses and who
 * changed the file.
 */
const plainTypes: ReadonlySet<number> = new Set([
  ...[recordType.beginning, recordType.filePassword],
  ...[0x00e1, 0x0138, 0x0194, 0x0195, 0x0196],
]);

/** This changes the file's own bytes. */
export function unlockWorkbooks(file: CompoundFile, password: string): void {
  for (const name of workbookStreams) {
    const stream = file.read(name);
    const lock = stream && passwordRecord(stream);
    if (lock) file.overwrite(name, unlockStream(stream, lock, password));
  }
}

/** The stream as it would be without a password. */
function unlockStream(stream: Uint8Array, { data, end }: XlsRecord, password: string): Uint8Array {
  const view = viewOf(data);
  // The older edition knows one way only, and does not name it.
  const isShort = data.length === 4;
  const plain =
    isShort || view.getUint16(0, true) === 0
      ? withoutXor(stream, openXorKey(password, ...keyAndHash(view, isShort ? 0 : 2)))
      : withoutKey(stream, openOlderKey(data.subarray(2), password));
  // A kind that nobody knows is passed over.
  viewOf(plain).setUint16(end - data.length - HEADER_BYTES, 0xffff, true);
  return plain;
}

function keyAndHash(view: DataView, at: number): [key: number, hash: number] {
  return [view.getUint16(at, true), view.getUint16(at + 2, true)];
}

/** Where what is protected of a record begins. */
function protectedFrom({ type, at, end }: RecordPlace): number {
  const start = at + HEADER_BYTES;
  return plainTypes.has(type) ? end : type === recordType.sheet ? start + PLACE_BYTES : start;
}

function withoutKey(stream: Uint8Array, openBlock: OpenBlock): Uint8Array {
  const plain = stream.slice();
  for (let at = 0; at < plain.length; at += BLOCK_BYTES) {
    openBlock(at / BLOCK_BYTES)(plain.subarray(at, at + BLOCK_BYTES));
  }
  // What was readable has used up its share of the numbers all the same.
  for (const place of recordPlaces(stream)) {
    plain.set(stream.subarray(place.at, protectedFrom(place)), place.at);
  }
  return plain;
}

function withoutXor(stream: Uint8Array, key: Uint8Array): Uint8Array {
  const plain = stream.slice();
  for (const place of recordPlaces(stream)) {
    const size = place.end - place.at - HEADER_BYTES;
    for (let at = protectedFrom(place); at < Math.min(place.end, plain.length); at++) {
      const mixed = plain[at]! ^ key[(at + size) % key.length]!;
      plain[at] = (mixed << 3) | (mixed >> 5);
    }
  }
  return plain;
}
