// Long work in short steps. Whoever runs it can leave it between two of them, and answer a
// reader who is waiting.

export type Steps<Result> = Generator<undefined, Result>;

/** All of them at once. */
export function finish<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
