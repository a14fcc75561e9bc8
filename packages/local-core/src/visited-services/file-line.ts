// Files come by requests of their own. Nobody tells such a request that its line is dead: only
// silence does, while something is awaited. It is ended then, as the next may find another way.

/** A service may have to make the file first. After a minute it hangs up itself. */
export const FIRST_BYTE_MS = 60_000;
/** What has begun to come pauses for less, however slow the line is. */
export const NEXT_BYTE_MS = 15_000;
/**
 * In a tunnel, or between two networks, people have no line for a while. What can't be asked for
 * again from its middle on is waited for as long.
 */
export const LONGEST_SILENCE_MS = 300_000;

export class FileLine {
  #silence: NodeJS.Timeout | undefined;
  #silentSince: number | undefined;
  #isLeft = false;
  #hangUp = (_reason: Error) => {};

  /** After a silence, it is worth while to ask again for some time. */
  get mayComeBack(): boolean {
    const since = this.#silentSince;
    return since !== undefined && performance.now() < since + LONGEST_SILENCE_MS;
  }

  /** Whoever waits hangs up where nothing comes in time, or nobody wants the file any more. */
  listen(patienceMs: number, hangUp: (reason: Error) => void): void {
    clearTimeout(this.#silence);
    this.#hangUp = hangUp;
    this.#silence = setTimeout(() => {
      this.#silentSince ??= performance.now();
      hangUp(new TypeError("The line is silent"));
    }, patienceMs).unref();
    if (this.#isLeft) this.leave();
  }

  hear(): void {
    clearTimeout(this.#silence);
    this.#silentSince = undefined;
  }

  leave(): void {
    this.hear();
    this.#isLeft = true;
    this.#hangUp(new TypeError("Nobody wants the file any more"));
  }
}
