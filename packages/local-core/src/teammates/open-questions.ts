// Questions whose askers still wait. One that outlives its asker stays, and can be answered
// all the same: the teammate then takes it up anew.

/** Timers stand still while the computer sleeps: its clock is looked up. */
const LOOK_MS = 60_000;

/** Whoever comes back a day later no longer knows what the yes was for. */
export const QUESTION_LIFETIME_MS = 24 * 60 * 60 * 1000;

/**
 * What a question comes to. It is "late" when nobody answered in time, "left" when its asker has
 * ended, or waits no longer, and "gone" when the account or computer that it was about is.
 */
export type Verdict = "yes" | "no" | "late" | "left" | "gone";

export class OpenQuestions {
  /** What was allowed and runs on after its answer, by its question, and how to stop it. */
  readonly outliving = new Map<string, () => void>();
  readonly #waiting = new Map<string, (answer: Verdict) => void>();

  /** Waits for the person's answer. Stopping the agent counts as a no. */
  wait(approvalId: string, stopped: AbortSignal, left?: AbortSignal): Promise<Verdict> {
    return new Promise((resolve) => {
      const end = new AbortController();
      const settle = (answer: Verdict) => {
        this.#waiting.delete(approvalId);
        clearInterval(lapse);
        end.abort();
        resolve(answer);
      };
      const askedAt = Date.now();
      const lapse = setInterval(() => {
        if (Date.now() - askedAt >= QUESTION_LIFETIME_MS) settle("late");
      }, LOOK_MS);
      lapse.unref();
      this.#waiting.set(approvalId, settle);
      for (const [signal, answer] of [[stopped, "no"] as const, [left, "left"] as const]) {
        if (signal?.aborted) settle(answer);
        else signal?.addEventListener("abort", () => settle(answer), { signal: end.signal });
      }
    });
  }

  /** Says whether somebody waited for it. */
  tell(approvalId: string, answer: Verdict): boolean {
    const settle = this.#waiting.get(approvalId);
    settle?.(answer);
    return settle !== undefined;
  }

  isAwaited(approvalId: string): boolean {
    return this.#waiting.has(approvalId);
  }
}
