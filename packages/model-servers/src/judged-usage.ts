// What something comes to in tokens, as well as that can be judged: not every server counts, none
// does for an answer that was broken off, and limits have to know it beforehand.

import type { Usage } from "./talk.ts";

/** Letters of languages that have more of them take more bytes, and more tokens. */
const BYTES_PER_TOKEN = 4;
const TOKENS_PER_PICTURE = 1000;
/** Hardly any answer is longer, with all that was thought for it. */
const LONGEST_ANSWER = 32_000;
/** A second of speech is so much to hear, and at most so much to write. */
const TOKENS_PER_SECOND: Usage = { input: 10, output: 4 };
const SPOKEN_BYTES_PER_SECOND = 12;

/** The pieces may be parts of one text. */
export const bytesOf = (...texts: readonly string[]): number =>
  texts.reduce((sum, text) => sum + Buffer.byteLength(text), 0);

export interface Told {
  readonly bytes: number;
  readonly pictures: number;
}

const tokensTold = ({ bytes, pictures }: Told): number =>
  Math.ceil(bytes / BYTES_PER_TOKEN) + pictures * TOKENS_PER_PICTURE;

export const usageOf = (told: Told, answerBytes: number): Usage => ({
  input: tokensTold(told),
  output: Math.ceil(answerBytes / BYTES_PER_TOKEN),
});

export const mostUsageOf = (told: Told): Usage => ({
  input: tokensTold(told),
  output: LONGEST_ANSWER,
});

/** Pictures, templates and thoughts may come to so much more than is seen of them. */
const MOST_UNSEEN = 200_000;

/**
 * Servers know best what they have read and said, but some count wrongly, and one answer would use up
 * a limit for the rest of the month. No byte is more than a token.
 */
export const believed = (counted: Usage, judged: Usage): Usage => ({
  input: Math.min(counted.input, judged.input * BYTES_PER_TOKEN + MOST_UNSEEN),
  output: Math.min(counted.output, judged.output * BYTES_PER_TOKEN + MOST_UNSEEN),
});

/** Without `seconds`, the text tells how long it was spoken. */
export function usageOfSpeech(text: string, seconds?: number): Usage {
  const bytes = bytesOf(text);
  const heard = seconds ?? bytes / SPOKEN_BYTES_PER_SECOND;
  return {
    input: Math.ceil(heard * TOKENS_PER_SECOND.input),
    output: Math.ceil(bytes / BYTES_PER_TOKEN),
  };
}

export const mostUsageOfSpeech = (seconds: number): Usage => ({
  input: Math.ceil(seconds * TOKENS_PER_SECOND.input),
  output: Math.ceil(seconds * TOKENS_PER_SECOND.output),
});
