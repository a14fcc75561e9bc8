// Geometry from a document may be built to never come to an end. All work on it is
// counted, and stops once there is more of it than was agreed.

import { WorkBudgetError } from "../errors/coded-errors.ts";
import type { Charge } from "./retained-path.ts";

export class WorkMeter {
  #done = 0;

  constructor(
    readonly budget: number,
    private readonly message: string,
  ) {}

  get done(): number {
    return this.#done;
  }

  readonly charge: Charge = (work) => {
    this.#done += work;
    if (!Number.isSafeInteger(this.#done) || this.#done > this.budget) {
      throw new WorkBudgetError(this.message);
    }
  };
}
