// Undoes the usual compression of ZIP files (RFC 1951) for whoever can't wait for the browser to do
// it. It is small and makes no tables ahead: most files are read without it, and others come to it
// when none of it has run before.

const LONGEST_CODE = 15;
/** The bits by which shorter codes are looked up; few signs of a text have longer ones. */
const QUICK = (1 << 10) - 1;
/** Bytes between two looks at the limits. */
const STEP = 64 * 1024;
/** Nothing can be compressed to less than such a part of it. */
const MOST_GROWTH = 1032;

const END_OF_BLOCK = 256;
const MISSING_END = "The end is missing";
/** The order in which a block tells how long the codes are in which it tells its codes. */
const orderOfLengths = [16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15];

/** Signs by their codes. Codes of one length follow each other, in the order of their signs. */
interface CodeTable {
  /** By the next bits: the sign, and in the lower four bits how long its code is. */
  readonly quick: Uint16Array;
  readonly counts: Uint16Array;
  readonly signs: Uint16Array;
}

/**
 * Fails for what is damaged. `check` hears of the sizes that are reached, and may throw. What is
 * declared says how much room to make, no more. The result fills its own buffer.
 */
export function inflate(
  compressed: Uint8Array,
  declaredBytes: number,
  check: (size: number) => void,
): Uint8Array<ArrayBuffer> {
  const input = new Input(compressed);
  const output = new Output(Math.min(declaredBytes, compressed.length * MOST_GROWTH), check);
  for (let isLast = false; !isLast; ) {
    isLast = input.take(1) === 1;
    const kind = input.take(2);
    if (kind === 0) copyBlock(input, output);
    else if (kind === 1) readBlock(input, output, usualCodes());
    else if (kind === 2) readBlock(input, output, ownCodes(input));
    else throw new Error("A block is of no kind that there is");
  }
  check(output.size);
  return output.whole;
}

/** At least 17 of them, the lowest of each byte first. Behind the end all are zero. */
function bitsAt(bytes: Uint8Array, position: number): number {
  const at = position >>> 3;
  return (bytes[at]! | (bytes[at + 1]! << 8) | (bytes[at + 2]! << 16)) >>> (position & 7);
}

class Input {
  readonly bytes: Uint8Array;
  readonly end: number;
  /** In bits, as the end is. */
  position = 0;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
    this.end = 8 * bytes.length;
  }

  take(count: number): number {
    const taken = bitsAt(this.bytes, this.position) & ((1 << count) - 1);
    this.position += count;
    if (this.position > this.end) throw new Error(MISSING_END);
    return taken;
  }

  takeSign(codes: CodeTable): number {
    const bits = bitsAt(this.bytes, this.position);
    const found = codes.quick[bits & QUICK] || findLongCode(bits, codes);
    this.take(found & 15);
    return found >> 4;
  }

  /** Leaves the rest of a byte that was begun. */
  takeBytes(count: number): Uint8Array {
    const start = Math.ceil(this.position / 8);
    this.position = 8 * (start + count);
    if (this.position > this.end) throw new Error(MISSING_END);
    return this.bytes.subarray(start, start + count);
  }
}

class Output {
  bytes: Uint8Array<ArrayBuffer>;
  size = 0;
  /** Whoever wants to write further asks for room. */
  end = 0;
  readonly #check: (size: number) => void;

  constructor(bytes: number, check: (size: number) => void) {
    this.bytes = new Uint8Array(bytes);
    this.#check = check;
  }

  makeRoom(count: number): void {
    const needed = this.size + count;
    this.#check(needed);
    if (needed > this.bytes.length) {
      const larger = new Uint8Array(2 * needed);
      larger.set(this.bytes.subarray(0, this.size));
      this.bytes = larger;
    }
    this.end = Math.min(needed + STEP, this.bytes.length);
  }

  get whole(): Uint8Array<ArrayBuffer> {
    return this.size === this.bytes.length ? this.bytes : this.bytes.slice(0, this.size);
  }
}

function copyBlock(input: Input, output: Output): void {
  const header = input.takeBytes(4);
  const count = header[0]! | (header[1]! << 8);
  if ((count ^ 0xffff) !== (header[2]! | (header[3]! << 8))) throw new Error("A length is wrong");
  output.makeRoom(count);
  output.bytes.set(input.takeBytes(count), output.size);
  output.size += count;
}

interface Codes {
  readonly signs: CodeTable;
  readonly distances: CodeTable;
}

function usualCodes(): Codes {
  const lengths = new Uint8Array(288).fill(8).fill(9, 144, 256).fill(7, 256, 280);
  return { signs: tableOf(lengths), distances: tableOf(new Uint8Array(32).fill(5)) };
}

function ownCodes(input: Input): Codes {
  const signCount = 257 + input.take(5);
  const distanceCount = 1 + input.take(5);
  const codeCount = 4 + input.take(4);
  const lengthsOfLengths = new Uint8Array(orderOfLengths.length);
  for (const sign of orderOfLengths.slice(0, codeCount)) lengthsOfLengths[sign] = input.take(3);
  const table = tableOf(lengthsOfLengths);
  const lengths = new Uint8Array(signCount + distanceCount);
  for (let at = 0; at < lengths.length; ) {
    const sign = input.takeSign(table);
    if (sign < 16) {
      lengths[at++] = sign;
      continue;
    }
    if (sign === 16 && at === 0) throw new Error("Nothing is there to repeat");
    const repeated = sign === 16 ? lengths[at - 1]! : 0;
    const times =
      sign === 16 ? 3 + input.take(2) : sign === 17 ? 3 + input.take(3) : 11 + input.take(7);
    if (at + times > lengths.length) throw new Error("There are more lengths than codes");
    lengths.fill(repeated, at, at + times);
    at += times;
  }
  return {
    signs: tableOf(lengths.subarray(0, signCount)),
    distances: tableOf(lengths.subarray(signCount)),
  };
}

function tableOf(lengths: Uint8Array): CodeTable {
  const counts = new Uint16Array(LONGEST_CODE + 1);
  for (const length of lengths) counts[length]! += 1;
  counts[0] = 0;
  const codes = new Uint16Array(LONGEST_CODE + 2);
  const places = new Uint16Array(LONGEST_CODE + 2);
  for (let length = 1; length <= LONGEST_CODE; length++) {
    const next = codes[length]! + counts[length]!;
    if (next > 1 << length) throw new Error("There are more codes than there can be");
    codes[length + 1] = 2 * next;
    places[length + 1] = places[length]! + counts[length]!;
  }
  const signs = new Uint16Array(lengths.length);
  const quick = new Uint16Array(QUICK + 1);
  lengths.forEach((length, sign) => {
    if (length === 0) return;
    signs[places[length]!++] = sign;
    let code = codes[length]!++;
    if (1 << length > quick.length) return;
    // Of a code, the highest bit comes first.
    let turned = 0;
    for (let bit = 0; bit < length; bit++, code >>= 1) turned = 2 * turned + (code & 1);
    for (let at = turned; at < quick.length; at += 1 << length) quick[at] = (sign << 4) | length;
  });
  return { quick, counts, signs };
}

/** The same as `quick` has for shorter ones. */
function findLongCode(bits: number, { counts, signs }: CodeTable): number {
  let code = 0;
  let first = 0;
  let place = 0;
  for (let length = 1; length <= LONGEST_CODE; length++) {
    code = 2 * code + ((bits >> (length - 1)) & 1);
    const count = counts[length]!;
    if (code < first + count) return (signs[place + code - first]! << 4) | length;
    place += count;
    first = 2 * (first + count);
  }
  throw new Error("A code stands for nothing");
}

function readBlock(input: Input, output: Output, { signs, distances }: Codes): void {
  const { bytes, end: lastPosition } = input;
  let { position } = input;
  let { bytes: written, size, end } = output;
  for (;;) {
    let bits = bitsAt(bytes, position);
    let found = signs.quick[bits & QUICK] || findLongCode(bits, signs);
    position += found & 15;
    if (position > lastPosition) throw new Error(MISSING_END);
    const sign = found >> 4;
    if (sign === END_OF_BLOCK) break;
    let count = 1;
    let distance = 0;
    if (sign > END_OF_BLOCK) {
      const kind = sign - END_OF_BLOCK - 1;
      if (kind > 28) throw new Error("A length is of no kind that there is");
      count = kind === 28 ? 258 : kind + 3;
      if (kind > 7 && kind < 28) {
        const extra = (kind >> 2) - 1;
        const more = bitsAt(bytes, position) & ((1 << extra) - 1);
        count = 3 + ((4 + (kind & 3)) << extra) + more;
        position += extra;
      }
      bits = bitsAt(bytes, position);
      found = distances.quick[bits & QUICK] || findLongCode(bits, distances);
      position += found & 15;
      distance = 1 + (found >> 4);
      if (distance > 30) throw new Error("A distance is of no kind that there is");
      if (distance > 4) {
        const extra = ((distance - 1) >> 1) - 1;
        const more = bitsAt(bytes, position) & ((1 << extra) - 1);
        distance = 1 + ((2 + ((distance - 1) & 1)) << extra) + more;
        position += extra;
      }
      if (distance > size) throw new Error("What is repeated begins before all else");
    }
    if (size + count > end) {
      output.size = size;
      output.makeRoom(count);
      ({ bytes: written, end } = output);
    }
    if (distance === 0) written[size++] = sign;
    else
      for (const last = size + count; size < last; size++)
        written[size] = written[size - distance]!;
  }
  input.position = position;
  output.size = size;
}
