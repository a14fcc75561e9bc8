// The waveform of a recording. Sound comes ten times a second and bars move twenty
// times, so each frame makes two, and the second waits for its moment.

import { createLevelMeter, pcmLevel } from "./level-meter.ts";

const BARS_KEPT = 200;
const BAR_MS = 50;
const HALVED_FROM_SAMPLES = 960;

export const noLevels: readonly number[] = new Array(BARS_KEPT).fill(0);

export class LevelBars {
  readonly #measure = createLevelMeter();
  #levels = noLevels;
  #held: number | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  readonly #onChange: (levels: readonly number[]) => void;

  constructor(onChange: (levels: readonly number[]) => void) {
    this.#onChange = onChange;
  }

  add(samples: Int16Array): void {
    const level = (part: Int16Array) => this.#measure(pcmLevel(part));
    if (samples.length >= HALVED_FROM_SAMPLES) {
      const middle = samples.length >> 1;
      this.push(level(samples.subarray(0, middle)));
      this.#held = level(samples.subarray(middle));
      this.#timer = setTimeout(() => this.push(), BAR_MS);
    } else if (samples.length > 0) this.push(level(samples));
  }

  /** Shows what is held back, and the given bars after it. */
  push(...bars: readonly number[]): void {
    clearTimeout(this.#timer);
    const all = this.#held === undefined ? bars : [this.#held, ...bars];
    this.#held = undefined;
    if (all.length === 0) return;
    this.#levels = [...this.#levels.slice(all.length), ...all];
    this.#onChange(this.#levels);
  }

  dispose(): void {
    clearTimeout(this.#timer);
    this.#held = undefined;
  }
}
