// Some places depend on the layout that they decide, as lines on the floats beside them.
// Such a step is repeated until it confirms itself. Where it never does, the last pass
// stands: a page with one thing out of place is worth more than none.

export interface ConvergenceRequest<Value> {
  /** Given the value of the pass before. */
  readonly step: (previous: Value | undefined, pass: number) => Value;
  readonly stateOf: (value: Value) => string;
  readonly limit: number;
  /** What the first pass may confirm. */
  readonly seedState?: string;
}

export interface Converged<Value> {
  readonly value: Value;
  readonly passes: number;
  readonly outcome: "settled" | "cycle" | "limit";
}

export function convergeExactly<Value>(request: ConvergenceRequest<Value>): Converged<Value> {
  const { step, stateOf, limit, seedState } = request;
  const seen = new Set<string | undefined>([seedState]);
  let state = seedState;
  let value = step(undefined, 1);
  for (let passes = 1; ; passes++) {
    const next = stateOf(value);
    if (next === state) return { value, passes, outcome: "settled" };
    if (seen.has(next)) return { value, passes, outcome: "cycle" };
    if (passes >= limit) return { value, passes, outcome: "limit" };
    seen.add(next);
    state = next;
    value = step(value, passes + 1);
  }
}
