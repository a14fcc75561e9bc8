// How long a program may take.

export interface ProgramLimits {
  readonly startMs: number;
  /** An answer is given up after so long without a word, a step or an open question. */
  readonly silenceMs: number;
  readonly stopMs: number;
}

export const usualLimits: ProgramLimits = {
  startMs: 60_000,
  silenceMs: 20 * 60_000,
  stopMs: 5000,
};
