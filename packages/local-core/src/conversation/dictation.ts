// Speech that comes in while somebody speaks: 16-bit samples, 16,000 a second. Whatever ends
// with a pause is written down at once, so that little is left to wait for at the end.

import { deferred } from "../deferred.ts";

const SAMPLE_RATE = 16_000;
const BYTES_PER_SAMPLE = 2;
export const BYTES_PER_SECOND = SAMPLE_RATE * BYTES_PER_SAMPLE;
/** Models understand whole sentences better than their pieces. */
const LEAST_SECONDS = 12;
const MOST_SECONDS = 90;
export const WAVE = "audio/wav";
const QUIET = 400;
/** Somebody who closes the window ends nothing. */
const SILENCE_MS = 15_000;

export type WriteDown = (wave: Blob) => Promise<string>;

export class Dictation {
  #frames: Buffer[] = [];
  #pendingBytes = 0;
  #heardBytes = 0;
  readonly #written: Promise<string>[] = [];
  readonly #end = deferred<void>();
  #silence = this.#endLater();

  readonly #writeDown: WriteDown;

  constructor(writeDown: WriteDown) {
    this.#writeDown = writeDown;
  }

  #endLater(): NodeJS.Timeout {
    return setTimeout(() => this.#end.resolve(), SILENCE_MS).unref();
  }

  get seconds(): number {
    return this.#heardBytes / BYTES_PER_SECOND;
  }

  hear(frame: Buffer): void {
    if (this.seconds > MOST_SECONDS) {
      this.finish();
      return;
    }
    clearTimeout(this.#silence);
    this.#silence = this.#endLater();
    this.#frames.push(frame);
    this.#pendingBytes += frame.length;
    this.#heardBytes += frame.length;
    if (this.#pendingBytes > LEAST_SECONDS * BYTES_PER_SECOND && isQuiet(frame)) this.#cut();
  }

  finish(): void {
    clearTimeout(this.#silence);
    this.#end.resolve();
  }

  /** All that was said, once it has ended. */
  async text(): Promise<string> {
    await this.#end.promise;
    if (this.#pendingBytes > 0) this.#cut();
    const parts = await Promise.all(this.#written);
    return parts.filter(Boolean).reduce(joined, "");
  }

  #cut(): void {
    const part = this.#writeDown(waveOf(new Blob([Buffer.concat(this.#frames)])));
    // It is told at the end.
    part.catch(() => undefined);
    this.#written.push(part);
    this.#frames = [];
    this.#pendingBytes = 0;
  }
}

function isQuiet(frame: Buffer): boolean {
  for (let at = 0; at + 1 < frame.length; at += BYTES_PER_SAMPLE)
    if (Math.abs(frame.readInt16LE(at)) > QUIET) return false;
  return true;
}

/** Some writing has no blanks between sentences. */
export function joined(before: string, after: string): string {
  const needsNone = before === "" || /[\s\u3000-\u30ff\u3400-\u9fff\uff00-\uffef]$/.test(before);
  return needsNone ? before + after : `${before} ${after}`;
}

/** The samples as a file of their own. */
export function waveOf(samples: Blob): Blob {
  const head = Buffer.alloc(44);
  head.write("RIFF", 0);
  head.writeUInt32LE(36 + samples.size, 4);
  head.write("WAVEfmt ", 8);
  head.writeUInt32LE(16, 16);
  // Plain samples of one channel.
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(SAMPLE_RATE, 24);
  head.writeUInt32LE(BYTES_PER_SECOND, 28);
  head.writeUInt16LE(BYTES_PER_SAMPLE, 32);
  head.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34);
  head.write("data", 36);
  head.writeUInt32LE(samples.size, 40);
  return new Blob([head, samples], { type: WAVE });
}
