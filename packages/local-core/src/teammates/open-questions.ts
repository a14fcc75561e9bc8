// Questions whose askers still wait. One that outlives its asker stays, and can be answered
// all the same: the teammate then takes it up anew.

const LOOK_MS = 60_000;

/**
 * Whoever was away for a long weekend can still say yes. Weeks later, nobody knows any more what
 * it was for.
 */
export const QUESTION_LIFETIME_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * What a question comes to. It is "late" when nobody answered in time, "left" when its asker has
 * ended, or waits no longer, and "gone" when the account or computer that it was about is. Nobody is
 * asked, and nothing done that they allowed ahead, while there are words of theirs to be heard first
 * ("held"), nor are they asked after many refusals ("tired").
 */
export type Verdict = "yes" | "no" | "late" | "left" | "gone" | "held" | "tired";

interface Waiting {
  readonly askedAt: number;
  readonly settle: (answer: Verdict) => void;
}

export class OpenQuestions {
  /** What was allowed and runs on after its answer, by its question, and how to stop it. */
  readonly outliving = new Map<string, () => void>();
  readonly #waiting = new Map<string, Waiting>();
  #timer: NodeJS.Timeout | undefined;

  /** Waits for the person's answer. Stopping the agent counts as a no. */
  wait(approvalId: string, stopped: AbortSignal, left?: AbortSignal): Promise<Verdict> {
    return new Promise((resolve) => {
      const end = new AbortController();
      const settle = (answer: Verdict) => {
        this.#waiting.delete(approvalId);
        end.abort();
        resolve(answer);
      };
      this.#waiting.set(approvalId, { askedAt: Date.now(), settle });
      this.#timer ??= setInterval(() => this.endLate(Date.now()), LOOK_MS).unref();
      for (const [signal, answer] of [[stopped, "no"] as const, [left, "left"] as const]) {
        if (signal?.aborted) settle(answer);
        else signal?.addEventListener("abort", () => settle(answer), { signal: end.signal });
      }
    });
  }

  /** Says whether somebody waited for it. */
  tell(approvalId: string, answer: Verdict): boolean {
    const waiting = this.#waiting.get(approvalId);
    waiting?.settle(answer);
    return waiting !== undefined;
  }

  /** By the clock, as its card does: timers stand still while the computer sleeps. */
  endLate(now: number): void {
    for (const { askedAt, settle } of this.#waiting.values())
      if (now - askedAt >= QUESTION_LIFETIME_MS) settle("late");
    if (this.#waiting.size > 0) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  isAwaited(approvalId: string): boolean {
    return this.#waiting.has(approvalId);
  }
}
