// How far apart lines stand is known to the page alone, and a layout in a worker cannot wait for
// it. Here are the answers; what a layout misses is asked for, and it begins anew with them.

import { type LineRequest, sampleLine } from "../text/shaping/face-line-probes.ts";

type Ratio = number | undefined;

export class AskedLineHeights {
  readonly #ask: (lines: readonly LineRequest[]) => Promise<readonly Ratio[]>;
  readonly #known = new Map<string, Ratio>();
  readonly #missed = new Map<string, LineRequest>();
  #loadedFaces = 0;

  constructor(ask: (lines: readonly LineRequest[]) => Promise<readonly Ratio[]>) {
    this.#ask = ask;
  }

  get hasMissed(): boolean {
    return this.#missed.size > 0;
  }

  readonly ratio = (request: LineRequest): Ratio => {
    const sample = sampleLine(request);
    if (sample && !this.#known.has(sample.key)) this.#missed.set(sample.key, sample.line);
    return sample && this.#known.get(sample.key);
  };

  /** Faces that have come since the last answers may stand in for others. */
  forgetAtNewFaces(fontSet: FontFaceSet | undefined): void {
    const loaded = Array.from(fontSet ?? []).filter(({ status }) => status === "loaded").length;
    if (loaded === this.#loadedFaces) return;
    this.#loadedFaces = loaded;
    this.#known.clear();
    this.#missed.clear();
  }

  /** True when there was something to ask. */
  async learn(): Promise<boolean> {
    const missed = [...this.#missed];
    this.#missed.clear();
    if (missed.length === 0) return false;
    const answers = await this.#ask(missed.map(([, line]) => line));
    for (const [index, [key]] of missed.entries()) this.#known.set(key, answers[index]);
    return true;
  }
}
