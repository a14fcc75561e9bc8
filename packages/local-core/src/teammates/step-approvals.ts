// The questions of a program, one at a time. What it says of its steps tells what came of
// each yes.

import { isDeepStrictEqual } from "node:util";
import type { Step } from "@orvane/agent-host";
import type { ToolAnswer } from "@orvane/connectors";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import type { Approval } from "./approval.ts";
import { refusal } from "./tools.ts";
import type { ToolWish } from "./wish.ts";

interface ToolCall {
  readonly wish: ToolWish;
  /** Aborted once nobody waits for it. */
  givenUp: AbortSignal;
  isOver: boolean;
}

export class StepApprovals {
  readonly #ask: (step: Step) => Promise<Approval>;
  readonly #stopped: AbortSignal;
  /** Some programs ask several times for one step. */
  readonly #used = new Map<string, readonly Approval[]>();
  /** They go on after the answer. */
  readonly #outliving = new Set<string>();
  readonly #calls = new Map<ToolCall, Promise<ToolAnswer>>();
  /** All questions of a program wait in one line, but for those that it goes on without. */
  #last: Promise<unknown> = Promise.resolve();

  constructor(ask: (step: Step) => Promise<Approval>, stopped: AbortSignal) {
    this.#ask = ask;
    this.#stopped = stopped;
  }

  async ask(step: Step): Promise<boolean> {
    const asked = this.#last.then(() => this.#ask(step));
    this.#holdLine(asked);
    const approval = await asked;
    if (approval.isAllowed) this.#used.set(step.id, [...(this.#used.get(step.id) ?? []), approval]);
    return approval.isAllowed;
  }

  /**
   * Programs that waited too long for a tool try again, and get what the first call comes to: two
   * cards for the same would have it done twice.
   */
  call(
    wish: ToolWish,
    givenUp: AbortSignal,
    use: (isAwaited: () => boolean) => Promise<ToolAnswer>,
  ): Promise<ToolAnswer> {
    const earlier = this.#takeUp(wish, givenUp);
    if (earlier) {
      this.#holdLine(earlier, givenUp);
      return earlier;
    }
    // What nobody came back for is old by now.
    for (const call of this.#calls.keys()) if (call.isOver) this.#calls.delete(call);
    const call: ToolCall = { wish, givenUp, isOver: false };
    const isAwaited = () => !call.givenUp.aborted;
    const answer = this.#last.then(async () => {
      const isWanted = isAwaited();
      try {
        if (!isWanted) return refusal("Nobody waits for this any more.");
        // That the program had given up may have been heard of only after it tried again.
        return await (this.#takeUp(wish, givenUp) ?? use(isAwaited));
      } finally {
        call.isOver = true;
        if (!isWanted || isAwaited()) this.#calls.delete(call);
      }
    });
    this.#calls.set(call, answer);
    this.#holdLine(answer, givenUp);
    return answer;
  }

  /** The answer of the same call, if the program waited for it no longer. */
  #takeUp(wish: ToolWish, givenUp: AbortSignal): Promise<ToolAnswer> | undefined {
    for (const [call, answer] of this.#calls) {
      // Only what came before can be taken up: two calls that wait for each other never end.
      if (call.givenUp === givenUp) break;
      if (!call.givenUp.aborted || !isDeepStrictEqual(call.wish, wish)) continue;
      call.givenUp = givenUp;
      if (call.isOver) this.#calls.delete(call);
      return answer;
    }
    return undefined;
  }

  #holdLine(answer: Promise<unknown>, givenUp?: AbortSignal): void {
    const isAnswered = answer.catch(() => undefined);
    const isLeft = new Promise<void>((resolve) =>
      givenUp?.addEventListener("abort", () => resolve(), { once: true }),
    );
    this.#last = Promise.all([this.#last, Promise.race([isAnswered, isLeft])]);
  }

  follow({ id, state }: Pick<Step, "id" | "state">): void {
    if (state === "running") return;
    this.#end(id, state === "done");
  }

  /** `stop` is for whoever gave the yes: the answer, which could be stopped, is whole. */
  outlives(id: string, stop: () => void): readonly MessageBlock[] {
    this.#outliving.add(id);
    return (this.#used.get(id) ?? []).flatMap((approval) => approval.outlive(stop) ?? []);
  }

  /** Not every program tells how each step went. */
  end(isDone: boolean): void {
    for (const id of this.#used.keys()) if (!this.#outliving.has(id)) this.#end(id, isDone);
  }

  #end(id: string, isDone: boolean): void {
    const outcome = this.#stopped.aborted ? "stopped" : isDone ? "done" : "failed";
    for (const approval of this.#used.get(id) ?? []) approval.end(outcome);
    this.#used.delete(id);
  }
}
