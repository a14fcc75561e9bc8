// Cells may lead to each other over more steps than the stack has room for. Such a way is walked
// in parts: where one ends, its cells wait, and the last of them is computed first, by itself.

import { FormulaTrouble } from "./formula-tree.ts";

/** Short enough for the stack with most formulas; each part costs some steps twice. */
const MOST_STEPS = 100;

/** A cell, or a name that led to one. Those that come back to it while it waits go in a circle. */
export interface WaitingStep {
  /** Nobody has asked for it any more. */
  release(): void;
  /** Names are computed along with the cells that use them. */
  compute?(): void;
  giveUp?(trouble: FormulaTrouble): void;
}

/** Ends a part of the way. Each step on it adds itself, the last one first. */
export class PartEnd extends Error {
  readonly steps: WaitingStep[] = [];
}

/** The sheets of a workbook share one, as their cells lead to each other. */
export class LongWay {
  #most = Number.POSITIVE_INFINITY;
  #steps = 0;

  /** Each step is left again, also one that was too many. */
  enter(): void {
    this.#steps += 1;
    if (this.#steps > this.#most) throw new PartEnd();
  }

  leave(): void {
    this.#steps -= 1;
  }

  /** Computes the cell after all that it needs, however far these lead. */
  walk(first: WaitingStep): void {
    const isWithinOther = this.#steps > 0;
    const waiting = [first];
    let most = MOST_STEPS;
    try {
      for (let last = waiting.at(-1); last; last = waiting.at(-1))
        try {
          last.release();
          this.#walkPart(last, most);
          waiting.pop();
        } catch (error) {
          if (error instanceof PartEnd) {
            waiting.pop();
            for (const step of error.steps.reverse()) waiting.push(step);
          } else if (error instanceof FormulaTrouble) waiting.pop();
          else if (!(error instanceof RangeError)) throw error;
          else if (most > 1) most = Math.floor(most / 4) || 1;
          else if (isWithinOther) throw error;
          else {
            last.giveUp?.(new FormulaTrouble("it leads too far"));
            waiting.pop();
          }
        }
    } finally {
      for (const step of waiting) step.release();
    }
  }

  #walkPart(step: WaitingStep, most: number): void {
    const [outerMost, outerSteps] = [this.#most, this.#steps];
    this.#most = most;
    this.#steps = 0;
    try {
      step.compute?.();
    } finally {
      this.#most = outerMost;
      this.#steps = outerSteps;
    }
  }
}
