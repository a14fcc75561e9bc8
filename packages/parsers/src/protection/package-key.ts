// The key of a protected package. Two ways of protecting are in use: the newer one names its
// algorithms and keeps a random key that the password opens; in the older one, the key comes
// from the password itself. A password is tried on a text that the file keeps for that.

import { cbc, ecb } from "@noble/ciphers/aes.js";
import { concatBytes, equalBytes } from "@noble/ciphers/utils.js";
import { sha1 } from "@noble/hashes/legacy.js";
import { sha256, sha384, sha512 } from "@noble/hashes/sha2.js";
import { entryOf } from "@orvane/core/entry-of";
import { OoxmlError } from "@orvane/core/errors/coded-errors";
import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  parseXml,
  type XmlElement,
  xmlLimits,
} from "../xml/xml-element.ts";

/**
 * The shape shared by the hash functions below, so that spun, newerKey and olderKey can work with
 * whichever one a file names.
 */
type Hash = (data: Uint8Array) => Uint8Array;

/** Turns a package's encrypted bytes into its own. */
export type Decrypt = (bytes: Uint8Array) => Uint8Array;

/**
 * Both spellings of a name lead to the same function. A name without an entry leaves readCipher
 * without a hash, and it refuses the file.
 */
const hashes: Readonly<Record<string, Hash | undefined>> = {
  SHA1: sha1,
  "SHA-1": sha1,
  SHA256: sha256,
  "SHA-256": sha256,
  SHA384: sha384,
  "SHA-384": sha384,
  SHA512: sha512,
  "SHA-512": sha512,
};
/** Programs write 100,000. A file that asks for far more would only keep the machine busy. */
const MOST_ROUNDS = 2_000_000;
/**
 * In the older way this count is fixed, while a newer file states its own as spinCount.
 */
const OLDER_ROUNDS = 50_000;
/**
 * The newer way starts its chaining afresh after this many bytes. As a multiple of 16, it lets
 * only the last segment end within a block.
 */
const SEGMENT_SIZE = 4096;
/** What each hash is for. */
const purposes = {
  verifier: Uint8Array.of(0xfe, 0xa7, 0xd2, 0x76, 0x3b, 0x4b, 0x9e, 0x79),
  verifierHash: Uint8Array.of(0xd7, 0xaa, 0x0f, 0x6d, 0x30, 0x61, 0x34, 0x4e),
  key: Uint8Array.of(0x14, 0x6e, 0x0b, 0xe7, 0xab, 0xac, 0xd0, 0xd6),
};

/**
 * Two little-endian numbers at the start choose the way: 4 and 4 the newer, whose markup begins at
 * byte 8, a major of 2 to 4 with a minor of 2 the older. Either way the password is tested before
 * a Decrypt is handed back.
 */
export function openPackageKey(info: Uint8Array, password: string): Decrypt {
  // The bytes may be a window into a larger buffer, so the view needs their offset and length.
  const view = new DataView(info.buffer, info.byteOffset, info.byteLength);
  const [major, minor] = [view.getUint16(0, true), view.getUint16(2, true)];
  const secret = utf16(password);
  if (major === 4 && minor === 4) return newerKey(info.subarray(8), secret);
  if (minor === 2 && major >= 2 && major <= 4) return olderKey(info, view, secret);
  throw unsupportedEncryption();
}

/**
 * A newer file states this twice, for the lock around its key and for the package itself. The two
 * may differ in hash, salt and key length, so they must not be swapped.
 */
interface Cipher {
  readonly hash: Hash;
  readonly salt: Uint8Array;
  readonly keyBytes: number;
  readonly blockBytes: number;
}

/**
 * The password, hashed many times, opens three stored values: a verifier, the hash of it, and the
 * random key. Only that last key decrypts the package.
 */
function newerKey(markup: Uint8Array, secret: Uint8Array): Decrypt {
  const root = parseXml(markup, xmlLimits(), "EncryptionInfo");
  const encryptors = childrenOf(child(root, "enc:keyEncryptors"), "enc:keyEncryptor");
  const own = encryptors.flatMap((one) => childrenOf(one, "encp:encryptedKey"))[0];
  const lock = readCipher(own);
  const data = readCipher(child(root, "enc:keyData"));
  const rounds = numberAttribute(own, "spinCount") ?? 0;
  // Put as a negation, this refuses NaN too. Zero rounds pass and leave the first hash as it is.
  if (!(rounds >= 0 && rounds <= MOST_ROUNDS)) throw unsupportedEncryption();

  // The slow part runs once; each purpose then costs a single further hash.
  const base = spun(lock.hash, lock.salt, secret, rounds);
  const open = (name: string, purpose: Uint8Array) => {
    const key = sized(lock.hash(concatBytes(base, purpose)), lock.keyBytes);
    return decryptCbc(key, sized(lock.salt, lock.blockBytes), base64(own, name));
  };
  const verifier = open("encryptedVerifierHashInput", purposes.verifier);
  const expected = open("encryptedVerifierHashValue", purposes.verifierHash);
  // Decrypted values come in whole blocks and can be longer than what they hold: a SHA-1 hash of
  // 20 bytes takes up 32. Both sides are therefore cut before they are compared.
  const found = lock.hash(verifier.subarray(0, lock.salt.length));
  if (!equalBytes(found, expected.subarray(0, found.length))) throw wrongPassword();

  // A key of 24 bytes is stored in two blocks, so the last 8 of the 32 bytes are dropped.
  const key = open("encryptedKeyValue", purposes.key).subarray(0, data.keyBytes);
  return (bytes) => {
    const plain = new Uint8Array(bytes.length);
    for (let at = 0; at < bytes.length; at += SEGMENT_SIZE) {
      // The segment's number, salted and hashed, gives its start value: the segment at byte 8192
      // has number 2.
      const index = littleEndian(at / SEGMENT_SIZE);
      const start = sized(data.hash(concatBytes(data.salt, index)), data.blockBytes);
      // What whole cuts off stays zero. Of 5000 bytes the second segment has 904, of which 896 are
      // decrypted.
      plain.set(decryptCbc(key, start, bytes.subarray(at, at + SEGMENT_SIZE)), at);
    }
    return plain;
  };
}

function readCipher(element: XmlElement | undefined): Cipher {
  const hash = entryOf(hashes, attribute(element, "hashAlgorithm"));
  const isKnown =
    attribute(element, "cipherAlgorithm") === "AES" &&
    attribute(element, "cipherChaining") === "ChainingModeCBC";
  // 128 bits become 16 bytes. A missing attribute gives 0, which the next check refuses.
  const keyBytes = (numberAttribute(element, "keyBits") ?? 0) / 8;
  if (!hash || !isKnown || ![16, 24, 32].includes(keyBytes)) throw unsupportedEncryption();
  return { hash, salt: base64(element, "saltValue"), keyBytes, blockBytes: 16 };
}

/**
 * The key is derived from the password alone and tested on a verifier that stands behind the
 * header.
 */
function olderKey(info: Uint8Array, view: DataView, secret: Uint8Array): Decrypt {
  const headerAt = 12;
  const algorithm = view.getUint32(headerAt + 8, true);
  const keyBytes = view.getUint32(headerAt + 16, true) / 8;
  const isAes = algorithm >= 0x660e && algorithm <= 0x6610;
  if (!isAes || ![16, 24, 32].includes(keyBytes)) throw unsupportedEncryption();
  // The number at byte 8 is the header's length. Behind the header, the salt starts at 4, the
  // verifier at 20 and its hash at 40.
  const at = headerAt + view.getUint32(8, true);
  const part = (from: number, length: number) => info.subarray(at + from, at + from + length);

  const base = spun(sha1, part(4, 16), secret, OLDER_ROUNDS);
  const last = sha1(concatBytes(base, littleEndian(0)));
  // The 20 bytes of the last hash are laid over 64 equal bytes; the other 44 keep the fill.
  const half = (fill: number) =>
    sha1(Uint8Array.from({ length: 64 }, (_, i) => fill ^ (last[i] ?? 0)));
  // Two hashes give 40 bytes, enough for the longest key of 32. A key of 16 comes from the first
  // half alone.
  const key = concatBytes(half(0x36), half(0x5c)).subarray(0, keyBytes);
  // Each block is decrypted by itself, so one function serves the verifier, its hash and the
  // package.
  const decrypt = (bytes: Uint8Array) => ecb(key, { disablePadding: true }).decrypt(whole(bytes));
  const found = sha1(decrypt(part(20, 16)));
  if (!equalBytes(found, decrypt(part(40, 32)).subarray(0, 20))) throw wrongPassword();
  return decrypt;
}

/** Slow on purpose: whoever guesses passwords has to do this for each. */
function spun(hash: Hash, salt: Uint8Array, secret: Uint8Array, rounds: number): Uint8Array {
  let value = hash(concatBytes(salt, secret));
  // One buffer serves every round: the counter in the first 4 bytes, the previous hash behind it.
  // Both must be renewed before hashing.
  const input = new Uint8Array(4 + value.length);
  const counter = new DataView(input.buffer);
  for (let round = 0; round < rounds; round++) {
    counter.setUint32(0, round, true);
    input.set(value, 4);
    value = hash(input);
  }
  return value;
}

/**
 * With padding left alone, a wrong key gives meaningless bytes rather than an error, and comparing
 * the verifier decides.
 */
function decryptCbc(key: Uint8Array, start: Uint8Array, bytes: Uint8Array): Uint8Array {
  return cbc(key, start, { disablePadding: true }).decrypt(whole(bytes));
}

/** A file that was cut off ends within a block. */
const whole = (bytes: Uint8Array) => bytes.subarray(0, bytes.length - (bytes.length % 16));

/**
 * Cuts what is too long and fills up what is too short: a SHA-1 hash made into a key of 32 bytes
 * ends in 12 bytes of 0x36.
 */
function sized(bytes: Uint8Array, length: number): Uint8Array {
  const result = new Uint8Array(length).fill(0x36);
  result.set(bytes.subarray(0, length));
  return result;
}

export function littleEndian(value: number): Uint8Array {
  const bytes = new Uint8Array(4);
  new DataView(bytes.buffer).setUint32(0, value, true);
  return bytes;
}

/**
 * Two bytes for each code unit, low byte first, with no end mark: "grün 7" becomes 12 bytes.
 */
export function utf16(text: string): Uint8Array {
  const bytes = new Uint8Array(text.length * 2);
  const view = new DataView(bytes.buffer);
  for (let at = 0; at < text.length; at++) view.setUint16(at * 2, text.charCodeAt(at), true);
  return bytes;
}

/**
 * Text that is not base64 makes atob throw an error without a code, which unlock reports as a
 * damaged file.
 */
function base64(element: XmlElement | undefined, name: string): Uint8Array {
  const text = atob(attribute(element, name) ?? "");
  return Uint8Array.from(text, (sign) => sign.charCodeAt(0));
}

export const missingPassword = () =>
  new OoxmlError("encrypted", "The file is protected with a password.");
/**
 * unlock looks for this code: when no password was given, it throws missingPassword instead.
 */
export const wrongPassword = () => new OoxmlError("invalid-password", "The password is wrong.");
export const unsupportedEncryption = () =>
  new OoxmlError("unsupported-encryption", "The file is protected in a way that can't be read.");
