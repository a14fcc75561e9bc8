// How loud speech looks. Voices and microphones differ widely, so a bar's height is
// measured against what was heard in the last seconds, not against full volume.

const SILENCE_DB = -120;
const QUIET_HALF_DB = -64;
const NOISE_DB = -48;
const VALUES_KEPT = 60;
const HALVED_FROM_SAMPLES = 320;

function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value));
}

function effectiveDb(samples: Int16Array): number {
  let sum = 0;
  for (const sample of samples) sum += (sample / 32_768) ** 2;
  return sum === 0 ? SILENCE_DB : Math.max(SILENCE_DB, 10 * Math.log10(sum / samples.length));
}

/** The level in dB. The louder half counts more, so that a short syllable shows. */
export function pcmLevel(samples: Int16Array): number {
  if (samples.length < HALVED_FROM_SAMPLES) return effectiveDb(samples);
  const middle = samples.length >> 1;
  const first = Math.max(QUIET_HALF_DB, effectiveDb(samples.subarray(0, middle)));
  const second = Math.max(QUIET_HALF_DB, effectiveDb(samples.subarray(middle)));
  const loudest = Math.max(first, second);
  if (loudest <= QUIET_HALF_DB) return SILENCE_DB;
  return 0.6 * ((first + second) / 2) + 0.4 * loudest;
}

export type LevelMeter = (db: number) => number;

/** Makes bar heights, from 0 to 1, of one recording's levels. */
export function createLevelMeter(): LevelMeter {
  const heard: number[] = [];
  let previous = 0;
  return (db) => {
    if (db <= NOISE_DB) {
      previous = 0;
      return 0;
    }
    heard.push(db);
    if (heard.length > VALUES_KEPT) heard.shift();
    const sorted = heard.toSorted((a, b) => a - b);
    const at = (part: number) =>
      sorted[Math.min(sorted.length - 1, Math.floor(part * sorted.length))] ?? db;
    const ceiling = clamp(at(0.92) + 1.2, -30, -0.5);
    const spread = sorted.length < 6 ? 12 : Math.max(0, ceiling - at(0.2));
    const floor = Math.max(NOISE_DB, ceiling - clamp(1.5 * spread, 9, 20));
    const height = clamp((db - floor) / Math.max(1, ceiling - floor), 0, 1);
    const rise = height - previous;
    previous = height;
    return height === 0 ? 0 : clamp(height ** 1.85 + 0.16 * rise, 0, 1);
  };
}
