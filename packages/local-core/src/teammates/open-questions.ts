// Questions whose askers still wait. One that outlives its asker can be answered all the
// same: the teammate then takes it up anew.

/** Whoever comes back a day later no longer knows what the yes was for. */
export const QUESTION_LIFETIME_MS = 24 * 60 * 60 * 1000;

export class OpenQuestions {
  readonly #waiting = new Map<string, (isAllowed: boolean) => void>();

  /** No, once nobody waits for an answer any more. */
  wait(approvalId: string, givenUp: AbortSignal): Promise<boolean> {
    return new Promise((resolve) => {
      const no = () => this.tell(approvalId, false);
      const lapse = setTimeout(no, QUESTION_LIFETIME_MS);
      lapse.unref();
      this.#waiting.set(approvalId, (isAllowed) => {
        clearTimeout(lapse);
        givenUp.removeEventListener("abort", no);
        resolve(isAllowed);
      });
      if (givenUp.aborted) no();
      else givenUp.addEventListener("abort", no);
    });
  }

  isAwaited(approvalId: string): boolean {
    return this.#waiting.has(approvalId);
  }

  tell(approvalId: string, isAllowed: boolean): void {
    const waiting = this.#waiting.get(approvalId);
    this.#waiting.delete(approvalId);
    waiting?.(isAllowed);
  }
}
