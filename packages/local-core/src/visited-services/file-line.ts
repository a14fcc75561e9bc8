// Files come by requests of their own. Nobody tells such a request that its line is dead: only
// silence does, while something is awaited. It is ended then, as the next may find another way.

/** A service may have to make the file first. After a minute it hangs up itself. */
const FIRST_BYTE_MS = 60_000;
/** What has begun to come pauses for less, however slow the line is. */
const NEXT_BYTE_MS = 15_000;
/** In a tunnel, or between two networks, people have no line for a while. */
const LONGEST_SILENCE_MS = 300_000;

export class FileLine {
  #silentSince: number | undefined;
  #isLeft = false;
  #hangUp = () => {};

  /** After a silence, it is worth while to ask again for some time. */
  get mayComeBack(): boolean {
    const since = this.#silentSince;
    const isRecent = since !== undefined && performance.now() < since + LONGEST_SILENCE_MS;
    return isRecent && !this.#isLeft;
  }

  /** Nobody wants the file any more. */
  leave(): void {
    this.#isLeft = true;
    this.#hangUp();
  }

  /** Undefined where that was in vain, and the line may come back. */
  async ask(send: (signal: AbortSignal) => Promise<Response>): Promise<Response | undefined> {
    if (this.#isLeft) throw new TypeError("Nobody wants the file any more");
    const request = new AbortController();
    this.#hangUp = () => request.abort(new TypeError("The line is silent"));
    try {
      return await this.#within(FIRST_BYTE_MS, send(request.signal));
    } catch (error) {
      if (!this.mayComeBack) throw error;
      return undefined;
    }
  }

  /** What can't be asked for again from its middle on is waited for as long as it may take. */
  async *read({ body }: Response, canGoOn: boolean): AsyncGenerator<Uint8Array> {
    const reader = body?.getReader();
    if (!reader) return;
    // The signal of a request may do nothing any more once its answer has begun.
    this.#hangUp = () => void reader.cancel().catch(() => undefined);
    let patienceMs = canGoOn ? FIRST_BYTE_MS : LONGEST_SILENCE_MS;
    try {
      for (;;) {
        const { done, value } = await this.#within(patienceMs, reader.read());
        if (value) this.#silentSince = undefined;
        if (this.#silentSince !== undefined) throw new TypeError("The line is silent");
        if (done) return;
        yield value;
        if (canGoOn) patienceMs = NEXT_BYTE_MS;
      }
    } finally {
      this.#hangUp();
    }
  }

  async #within<T>(patienceMs: number, awaited: Promise<T>): Promise<T> {
    const silence = setTimeout(() => {
      this.#silentSince ??= performance.now();
      this.#hangUp();
    }, patienceMs).unref();
    try {
      return await awaited;
    } finally {
      clearTimeout(silence);
    }
  }
}
