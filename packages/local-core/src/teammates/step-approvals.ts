// The questions of a program, one at a time. What it says of its steps tells what came of
// each yes.

import type { Step } from "@orvane/agent-host";
import type { Approval } from "./approval.ts";

export class StepApprovals {
  readonly #ask: (step: Step) => Promise<Approval>;
  readonly #stopped: AbortSignal;
  /** Some programs ask several times for one step. */
  readonly #used = new Map<string, readonly Approval[]>();
  #last: Promise<unknown> = Promise.resolve();

  constructor(ask: (step: Step) => Promise<Approval>, stopped: AbortSignal) {
    this.#ask = ask;
    this.#stopped = stopped;
  }

  async ask(step: Step): Promise<boolean> {
    const { isAllowed } = await this.next(async () => {
      const approval = await this.#ask(step);
      if (approval.isAllowed)
        this.#used.set(step.id, [...(this.#used.get(step.id) ?? []), approval]);
      return approval;
    });
    return isAllowed;
  }

  /** Other questions of the same program wait in the same line. */
  next<Result>(ask: () => Promise<Result>): Promise<Result> {
    const answer = this.#last.then(ask);
    this.#last = answer.catch(() => undefined);
    return answer;
  }

  follow({ id, state }: Pick<Step, "id" | "state">): void {
    if (state === "running") return;
    this.#end(id, state === "done");
  }

  /** Not every program tells how each step went. */
  end(isDone: boolean): void {
    for (const id of this.#used.keys()) this.#end(id, isDone);
  }

  #end(id: string, isDone: boolean): void {
    const outcome = this.#stopped.aborted ? "stopped" : isDone ? "done" : "failed";
    for (const approval of this.#used.get(id) ?? []) approval.end(outcome);
    this.#used.delete(id);
  }
}
