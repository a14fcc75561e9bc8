/** Something that happens again and again, and those who want to hear of it. */
export class Signal<Args extends unknown[] = []> {
  readonly #listeners = new Set<(...args: Args) => void>();

  readonly on = (listener: (...args: Args) => void): (() => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  fire(...args: Args): void {
    for (const listener of [...this.#listeners]) listener(...args);
  }
}

/** False when one of those who hear of what is about to happen cancels it. */
export function mayHappen(tell: (cancel: () => void) => void): boolean {
  let isCancelled = false;
  tell(() => {
    isCancelled = true;
  });
  return !isCancelled;
}
