// Files come by requests of their own. Nobody tells such a request that its line is dead: only
// silence does, while something is awaited. It is ended then, as the next may find another way.

/** A service may have to make the file first. After a minute it hangs up itself. */
const FIRST_BYTE_MS = 60_000;
/** What has begun to come pauses for less, however slow the line is. */
const NEXT_BYTE_MS = 15_000;
/** In a tunnel, or between two networks, people have no line for a while. */
const LONGEST_SILENCE_MS = 300_000;

export class FileLine {
  #request = new AbortController();
  #silentSince: number | undefined;

  /** After a silence, it is worth while to ask again for some time. */
  get mayComeBack(): boolean {
    const since = this.#silentSince;
    return since !== undefined && performance.now() < since + LONGEST_SILENCE_MS;
  }

  /** Undefined where that was in vain, and the line may come back. */
  async ask(send: (signal: AbortSignal) => Promise<Response>): Promise<Response | undefined> {
    this.#request = new AbortController();
    const silence = this.#await(FIRST_BYTE_MS);
    try {
      return await send(this.#request.signal);
    } catch (error) {
      if (!this.mayComeBack) throw error;
      return undefined;
    } finally {
      clearTimeout(silence);
    }
  }

  /** What can't be asked for again from its middle on is waited for as long as it may take. */
  async *read({ body }: Response, canGoOn: boolean): AsyncGenerator<Uint8Array> {
    let silence = this.#await(canGoOn ? FIRST_BYTE_MS : LONGEST_SILENCE_MS);
    try {
      for await (const chunk of body ?? []) {
        clearTimeout(silence);
        this.#silentSince = undefined;
        yield chunk;
        silence = this.#await(canGoOn ? NEXT_BYTE_MS : LONGEST_SILENCE_MS);
      }
    } finally {
      clearTimeout(silence);
    }
  }

  #await(patienceMs: number): NodeJS.Timeout {
    return setTimeout(() => {
      this.#silentSince ??= performance.now();
      this.#request.abort(new TypeError("The line is silent"));
    }, patienceMs).unref();
  }
}
