// Passwords of the older formats. The file is mixed with a stream of numbers that begins
// anew for each block, so that a program can go on reading anywhere. A password is tried on
// a text that the file keeps for that, together with its hash.

import { concatBytes, equalBytes } from "@noble/ciphers/utils.js";
import { md5, sha1 } from "@noble/hashes/legacy.js";
import { viewOf } from "../compound/byte-view.ts";
import { littleEndian, unsupportedEncryption, utf16, wrongPassword } from "./package-key.ts";

/** Changes the bytes that are given, which come one after the other, into their own. */
type MixBytes = (bytes: Uint8Array) => void;
export type OpenBlock = (block: number) => MixBytes;

const SALT_BYTES = 16;

/** `info` begins with the two numbers of the version. */
export function openOlderKey(info: Uint8Array, password: string): OpenBlock {
  const view = viewOf(info);
  const [major, minor] = [view.getUint16(0, true), view.getUint16(2, true)];
  const secret = utf16(password);
  if (major === 1 && minor === 1) return firstKey(info.subarray(4), secret);
  if (minor === 2 && major >= 2 && major <= 4) return laterKey(info, view, secret);
  throw unsupportedEncryption();
}

const FIRST_KEY_BYTES = 5;

function firstKey(info: Uint8Array, secret: Uint8Array): OpenBlock {
  const salt = info.subarray(0, SALT_BYTES);
  const start = md5(secret).subarray(0, FIRST_KEY_BYTES);
  const salted = Array.from({ length: 16 }, () => concatBytes(start, salt));
  const base = md5(concatBytes(...salted)).subarray(0, FIRST_KEY_BYTES);
  const open: OpenBlock = (block) => rc4(md5(concatBytes(base, littleEndian(block))));
  return tried(open, md5, info.subarray(SALT_BYTES, 32), info.subarray(32, 48));
}

function laterKey(info: Uint8Array, view: DataView, secret: Uint8Array): OpenBlock {
  const headerAt = 12;
  const keyBytes = (view.getUint32(headerAt + 16, true) || 40) / 8;
  const at = headerAt + view.getUint32(8, true) + 4;
  const part = (from: number, length: number) => info.subarray(at + from, at + from + length);
  const base = sha1(concatBytes(part(0, SALT_BYTES), secret));
  const open: OpenBlock = (block) => {
    const key = sha1(concatBytes(base, littleEndian(block))).subarray(0, keyBytes);
    // The shortest keys are filled up.
    return rc4(keyBytes === 5 ? concatBytes(key, new Uint8Array(11)) : key);
  };
  return tried(open, sha1, part(16, 16), part(36, 20));
}

function tried(
  open: OpenBlock,
  hash: (data: Uint8Array) => Uint8Array,
  storedText: Uint8Array,
  storedHash: Uint8Array,
): OpenBlock {
  const mix = open(0);
  const [text, expected] = [storedText.slice(), storedHash.slice()];
  mix(text);
  mix(expected);
  if (!equalBytes(hash(text), expected)) throw wrongPassword();
  return open;
}

/** Long broken, and nothing that new files use; but old ones can't be read without it. */
function rc4(key: Uint8Array): MixBytes {
  const state = Uint8Array.from({ length: 256 }, (_, index) => index);
  const swap = (one: number, other: number) => {
    const kept = state[one]!;
    state[one] = state[other]!;
    state[other] = kept;
  };
  for (let at = 0, other = 0; at < 256; at++) {
    other = (other + state[at]! + key[at % key.length]!) & 0xff;
    swap(at, other);
  }
  let [one, other] = [0, 0];
  return (bytes) => {
    for (let at = 0; at < bytes.length; at++) {
      one = (one + 1) & 0xff;
      other = (other + state[one]!) & 0xff;
      swap(one, other);
      bytes[at]! ^= state[(state[one]! + state[other]!) & 0xff]!;
    }
  };
}
