// Geometry from a document may be built to never come to an end. All work on it is
// counted, and stops once there is more of it than was agreed.

import { WorkBudgetError } from "../errors/coded-errors.ts";
import type { Charge } from "./retained-path.ts";

export class WorkMeter {
  #done = 0;

  readonly budget: number;
  readonly #message: string;

  constructor(budget: number, message: string) {
    this.budget = budget;
    this.#message = message;
  }

  get done(): number {
    return this.#done;
  }

  readonly charge: Charge = (work) => {
    this.#done += work;
    if (!Number.isSafeInteger(this.#done) || this.#done > this.budget) {
      throw new WorkBudgetError(this.#message);
    }
  };
}
