// Unpacks a block of a packed font. Its bytes stand for themselves, or for a stretch that was
// there before: so many bytes, from so far back. Some that fonts often have stand before the
// first one.

import { AdaptiveCode } from "./adaptive-code.ts";
import { BitReader } from "./bit-reader.ts";

/** Pairs of small numbers, then each byte four times. */
const usualBytes = Uint8Array.from([
  ...Array.from({ length: 32 * 96 }, (_, pair) => [Math.floor(pair / 96), pair % 96]).flat(),
  ...Array.from({ length: 4 * 256 }, (_, at) => at >> 2),
]);

const DIGIT_VALUES = 8;
/** Such a digit of a length is followed by another; its value has two bits. */
const GOES_ON = 4;
const LEAST_LENGTH = 2;
/** From here on, a stretch is worth its code only if it is longer. */
const FAR = 512;

/** The first edition of the format knows no runs. */
export function unpackBlock(packed: Uint8Array, edition: number): Uint8Array {
  const bits = new BitReader(packed);
  const hasRuns = edition > 1 && bits.bit() === 1;
  const size = bits.number(24);
  let mostDigits = 1;
  while (DIGIT_VALUES ** mostDigits < size) mostDigits += 1;
  /** These repeat the byte before the last, the fourth or the sixth one. */
  const repeats = 256 + DIGIT_VALUES * mostDigits;
  const symbols = new AdaptiveCode(bits, repeats + 3);
  symbols.expect(256);
  symbols.expect(257);
  symbols.expect(repeats, 12);
  symbols.expect(repeats + 1, 6);
  const [lengths, distances] = [digitCode(bits), digitCode(bits)];

  const unpacked = new Uint8Array(usualBytes.length + size);
  unpacked.set(usualBytes);
  for (let at = usualBytes.length; at < unpacked.length; ) {
    const symbol = symbols.read();
    if (symbol < 256) unpacked[at++] = symbol;
    else if (symbol >= repeats) {
      unpacked[at] = unpacked[at - 2 * (symbol - repeats + 1)]!;
      at += 1;
    } else {
      let digit = (symbol - 256) % DIGIT_VALUES;
      let length = digit & 3;
      while (digit & GOES_ON) {
        digit = lengths.read();
        length = length * 4 + (digit & 3);
      }
      let distance = 0;
      for (let left = Math.floor((symbol - 256) / DIGIT_VALUES); left >= 0; left -= 1) {
        distance = distance * DIGIT_VALUES + distances.read();
      }
      distance += 1;
      length += LEAST_LENGTH + (distance >= FAR ? 1 : 0);
      // The distance counts from the stretch's end.
      const from = at - distance - length + 1;
      if (from < 0 || at + length > unpacked.length) throw new Error("The font is damaged");
      for (let offset = 0; offset < length; offset += 1) {
        unpacked[at + offset] = unpacked[from + offset]!;
      }
      at += length;
    }
  }
  const content = unpacked.subarray(usualBytes.length);
  return hasRuns ? withRuns(content) : content;
}

function digitCode(bits: BitReader): AdaptiveCode {
  const code = new AdaptiveCode(bits, DIGIT_VALUES);
  for (let digit = 0; digit < 2 * DIGIT_VALUES; digit += 1) code.expect(digit % DIGIT_VALUES);
  return code;
}

const MOST_BYTES = 64 * 1024 * 1024;

/** The first byte is a mark. Behind it stand a count and a byte, or 0 for the mark itself. */
function withRuns(packed: Uint8Array): Uint8Array {
  const [mark] = packed;
  const pieces: (readonly [byte: number, count: number])[] = [];
  let size = 0;
  for (let at = 1; at < packed.length; at += 1) {
    const isMark = packed[at] === mark;
    const count = isMark ? packed[++at] : 1;
    const byte = isMark && count !== 0 ? packed[++at] : packed[isMark ? at - 1 : at];
    if (count === undefined || byte === undefined) break;
    pieces.push([byte, count || 1]);
    size += count || 1;
    if (size > MOST_BYTES) throw new Error("The font is too large");
  }
  const unpacked = new Uint8Array(size);
  let end = 0;
  for (const [byte, count] of pieces) {
    unpacked.fill(byte, end, end + count);
    end += count;
  }
  return unpacked;
}
