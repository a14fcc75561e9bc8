// Timers, events and callbacks may fail where nobody catches it. That costs whatever they
// were begun for, and not the whole application.

import { AsyncLocalStorage } from "node:async_hooks";
import { isDamage } from "./store/store.ts";

type Hearer = (error: unknown) => void;

const hearers = new AsyncLocalStorage<Hearer>();

/** Whatever the step begins tells the hearer when it fails, and nobody waits for it. */
export const answerFor = (hearer: Hearer, step: () => void): void => hearers.run(hearer, step);

/** Fails with whatever the step has begun: its own end might never come then. */
export const withLooseEnds = <Result>(step: () => Promise<Result>): Promise<Result> =>
  new Promise((resolve, reject) => answerFor(reject, () => void step().then(resolve, reject)));

/** Called once a core has opened: what fails before that is to end its start. */
export function outliveErrors(): void {
  process.on("uncaughtException", (error) => {
    // Only the next core can repair the store.
    if (isDamage(error)) throw error;
    console.error("[Core] something failed that nobody waited for:", error);
    hearers.getStore()?.(error);
  });
}
