/*
 * Follows sound on its way to the waveform: samples to a level in dB, levels to heights that fit
 * the voice, and heights to bars in time. Fake timers make the wait for a frame's second bar
 * exact.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { LevelBars } from "./level-bars.ts";
import { createLevelMeter, pcmLevel } from "./level-meter.ts";

const tone = (length: number, amplitude: number) => new Int16Array(length).fill(amplitude);

test("a level is that of the sound, and more of its louder half", () => {
  expect(pcmLevel(tone(0, 0))).toBe(-120);
  // Half of full scale, 16384 of 32768, is 20 * log10(0.5), about -6.02 dB.
  expect(pcmLevel(tone(160, 16_384))).toBeCloseTo(-6.02, 2);
  // An amplitude of 10 is about -70 dB. Both halves are raised to -64, and when neither is louder
  // than that the result is silence.
  expect(pcmLevel(tone(800, 10))).toBe(-120);
  const syllable = tone(800, 0);
  syllable.fill(16_384, 400);
  // Halves of -64 and -6.02 dB: their mean counts 0.6, the louder one 0.4.
  expect(pcmLevel(syllable)).toBeCloseTo(-23.41, 2);
});

test("bars fit the voice: a quiet speaker's reach as high as a loud one's", () => {
  const speak = (loudestDb: number) => {
    const measure = createLevelMeter();
    const syllables = [0, -4, -9, -3, -12, -1, -7, 0];
    return syllables.map((below) => measure(loudestDb + below)).at(-1);
  };
  // Both ceilings lie 1.2 dB above the loudest syllable and both windows are 15.3 dB deep, so the
  // 20 dB between the speakers cancel out.
  expect(speak(-26)).toBeCloseTo(speak(-6) ?? 0, 5);
  expect(speak(-26)).toBeGreaterThan(0.7);
  const measure = createLevelMeter();
  measure(-30);
  // The window reaches from -28.8 dB 18 dB down; falling takes a little off.
  expect(measure(-35)).toBeCloseTo((11.8 / 18) ** 1.85 - 0.16 * (5 / 18), 5);
  expect(measure(-48)).toBe(0);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("bars come evenly, two of a frame, and none is lost when the next comes early", () => {
  const counts: number[] = [];
  const bars = new LevelBars((levels) => {
    expect(levels).toHaveLength(200);
    counts.push(levels.filter((level) => level > 0).length);
  });
  const frame = tone(1600, 8000);
  bars.add(frame);
  expect(counts).toEqual([1]);
  vi.advanceTimersByTime(50);
  expect(counts).toEqual([1, 2]);
  bars.add(frame);
  bars.add(frame);
  // The first of the two frames shows one bar and holds one; the second shows the held bar and its
  // own first in a single call, hence 3 and then 5.
  expect(counts).toEqual([1, 2, 3, 5]);
  // 900 samples are too few to halve: they make one bar, shown after the held one. Nothing is left
  // for the timer, so no further call comes.
  bars.add(tone(900, 8000));
  vi.advanceTimersByTime(100);
  expect(counts).toEqual([1, 2, 3, 5, 7]);
});
