// Files beside the store that hold what it held once. They help when something has gone
// wrong, but they also hold what people have deleted since, and so none of them stays for good.

import { readdirSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";

const DAY_MS = 24 * 60 * 60_000;

/** How their names go on after the store's. */
export const FORMER = "-form-";
export const DAMAGED_ONE = ".damaged-";
export const NEWER = ".newer-";

const keptMs = { [FORMER]: 7 * DAY_MS, [NEWER]: 7 * DAY_MS, [DAMAGED_ONE]: 30 * DAY_MS };
type Kind = keyof typeof keptMs;

export interface OlderCopy {
  readonly path: string;
  readonly kind: Kind;
  /** What follows in its name: the number of its form, or when it was made. */
  readonly mark: string;
  readonly madeAt: number;
}

export function olderCopies(store: string): OlderCopy[] {
  const folder = dirname(store);
  return readdirSync(folder).flatMap((name) => {
    const kind = (Object.keys(keptMs) as Kind[]).find((one) =>
      name.startsWith(basename(store) + one),
    );
    if (!kind) return [];
    const path = join(folder, name);
    const mark = name.slice(basename(store).length + kind.length);
    return [{ path, kind, mark, madeAt: statSync(path).mtimeMs }];
  });
}

export function dropLapsedCopies(store: string): void {
  dropCopies(store, ({ kind, madeAt }) => Date.now() - madeAt > keptMs[kind]);
}

export function dropCopies(store: string, isUnwanted: (copy: OlderCopy) => boolean): void {
  for (const copy of olderCopies(store)) if (isUnwanted(copy)) rmSync(copy.path, { force: true });
}

/** Calls it off again. */
export function dropLapsedDaily(store: string): () => void {
  const daily = setInterval(() => {
    try {
      dropLapsedCopies(store);
    } catch (error) {
      console.warn("[Core] older copies of the store could not be cleared away:", error);
    }
  }, DAY_MS).unref();
  return () => clearInterval(daily);
}
