// The oldest way of protecting: 16 bytes made of the password are laid over the file, again
// and again. Whoever wants to can find them; but the file opens with its password.

import { wrongPassword } from "./package-key.ts";

const firstKeys = [
  ...[0xe1f0, 0x1d0f, 0xcc9c, 0x84c0, 0x110c, 0x0e10, 0xf1ce, 0x313e],
  ...[0x1872, 0xe139, 0xd40f, 0x84f9, 0x280c, 0xa96a, 0x4ec3],
];
/** Laid over the key for each bit of the password that is set, from its end on. */
const keyBits = `
AEFC 4DD9 9BB2 2745 4E8A 9D14 2A09 7B61 F6C2 FDA5 EB6B C6F7 9DCF 2BBF 4563 8AC6 05AD 0B5A 16B4
2D68 5AD0 0375 06EA 0DD4 1BA8 3750 6EA0 DD40 D849 A0B3 5147 A28E 553D AA7A 44D5 6F45 DE8A AD35
4A4B 9496 390D 721A EB23 C667 9CEF 29FF 53FE A7FC 5FD9 47D3 8FA6 0F6D 1EDA 3DB4 7B68 F6D0 B861
60E3 C1C6 93AD 377B 6EF6 DDEC 45A0 8B40 06A1 0D42 1A84 3508 6A10 AA51 4483 8906 022D 045A 08B4
1168 76B4 ED68 CAF1 85C3 1BA7 374E 6E9C 3730 6E60 DCC0 A9A1 4363 86C6 1DAD 3331 6662 CCC4 89A9
0373 06E6 0DCC 1021 2042 4084 8108 1231 2462 48C4`
  .trim()
  .split(/\s+/)
  .map((text) => Number.parseInt(text, 16));
const padding = [0xbb, 0xff, 0xff, 0xba, 0xff, 0xff, 0xb9, 0x80, 0, 0xbe, 0x0f, 0, 0xbf, 0x0f, 0];
const KEY_BYTES = 16;

/** The 16 bytes; fails unless the password has the key and the hash that the file states. */
export function openXorKey(password: string, key: number, hash: number): Uint8Array {
  const letters = Array.from(password.slice(0, KEY_BYTES - 1), (letter) => letter.charCodeAt(0));
  if (letters.length === 0 || keyOf(letters) !== key || hashOf(letters) !== hash) {
    throw wrongPassword();
  }
  const [low, high] = [key & 0xff, key >> 8];
  return Uint8Array.from({ length: KEY_BYTES }, (_, index) => {
    const letter = letters[index] ?? padding[index - letters.length]!;
    const mixed = (letter ^ (index % 2 === 0 ? low : high)) & 0xff;
    return ((mixed >> 1) | (mixed << 7)) & 0xff;
  });
}

function keyOf(letters: readonly number[]): number {
  let key = firstKeys[letters.length - 1]!;
  let place = keyBits.length - 1;
  for (const letter of letters.toReversed()) {
    for (let bit = 0; bit < 7; bit++, place--) {
      if ((letter << bit) & 0x40) key ^= keyBits[place]!;
    }
  }
  return key;
}

function hashOf(letters: readonly number[]): number {
  const hash = [letters.length, ...letters].reduceRight(
    (before, letter) => (((before >> 14) & 1) | ((before << 1) & 0x7fff)) ^ letter,
    0,
  );
  return hash ^ 0xce4b;
}
