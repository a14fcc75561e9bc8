// Numbers of a stream by their places, the lowest byte first. Every place comes from the
// file; behind the end of the bytes there are zeros.

export class StreamBytes {
  readonly bytes: Uint8Array;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
  }

  get length(): number {
    return this.bytes.length;
  }

  byte(at: number): number {
    return this.bytes[at] ?? 0;
  }

  word(at: number): number {
    return this.byte(at) | (this.byte(at + 1) << 8);
  }

  signedWord(at: number): number {
    return (this.word(at) << 16) >> 16;
  }

  long(at: number): number {
    return this.signedLong(at) >>> 0;
  }

  signedLong(at: number): number {
    return this.word(at) | (this.word(at + 2) << 16);
  }

  /** The part ends where the bytes do. */
  part(at: number, size: number): StreamBytes {
    return new StreamBytes(this.bytes.subarray(at, at + Math.max(0, size)));
  }

  /** `letters` of two bytes each. */
  text(at: number, letters: number): string {
    return utf16.decode(this.bytes.subarray(at, at + 2 * Math.max(0, letters)));
  }
}

const utf16 = new TextDecoder("utf-16le");
