// Documents with a password: all of their streams are protected, but for the beginning of
// the header and the key that the password is tried on.

import { viewOf } from "../compound/byte-view.ts";
import type { CompoundFile } from "../compound/compound-file.ts";
import { openOlderKey } from "../protection/older-key.ts";
import { openXorKey } from "../protection/xor-key.ts";
import {
  mainStream,
  PROTECTION_FLAGS_AT,
  READABLE_BYTES,
  readPasswordMark,
} from "./password-mark.ts";

const BLOCK_BYTES = 512;

/** This changes the file's own bytes. */
export function unlockDocument(file: CompoundFile, password: string): void {
  const mark = readPasswordMark(file);
  if (!mark) return;
  const { isObfuscated, key, tableStream, plainFlags } = mark;
  const keyBytes = isObfuscated ? 0 : key;
  const unlockBytes = isObfuscated
    ? withXor(openXorKey(password, key >>> 16, key & 0xffff))
    : withKey(file.read(tableStream, keyBytes) ?? new Uint8Array(), password);
  for (const [name, plainBytes] of [
    [mainStream, READABLE_BYTES],
    [tableStream, keyBytes],
    ["Data", 0],
  ] as const) {
    const stored = file.read(name);
    if (!stored) continue;
    const plain = stored.slice();
    unlockBytes(plain);
    plain.set(stored.subarray(0, plainBytes));
    if (name === mainStream) viewOf(plain).setUint16(PROTECTION_FLAGS_AT, plainFlags, true);
    file.overwrite(name, plain);
  }
}

type UnlockBytes = (stream: Uint8Array) => void;

function withKey(info: Uint8Array, password: string): UnlockBytes {
  const openBlock = openOlderKey(info, password);
  return (stream) => {
    for (let at = 0; at < stream.length; at += BLOCK_BYTES) {
      openBlock(at / BLOCK_BYTES)(stream.subarray(at, at + BLOCK_BYTES));
    }
  };
}

/** Zeros stay as they are, and so does what would become one. */
function withXor(key: Uint8Array): UnlockBytes {
  return (stream) => {
    for (let at = 0; at < stream.length; at++) {
      const [byte, mask] = [stream[at]!, key[at % key.length]!];
      if (byte !== 0 && byte !== mask) stream[at] = byte ^ mask;
    }
  };
}
