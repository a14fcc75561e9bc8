// Packages that speak for programs which don't know the protocol. Each is fetched whole, for as
// long as that takes, before its program is started: the time for a start is no time for a
// download, and one that is broken off begins anew.

import { type RunningProgram, startProgram } from "./lifeline.ts";
import { findCommand, type Surroundings } from "./surroundings.ts";
import { ProgramTrouble } from "./talk.ts";

/** What is there already is found within this time, and nobody needs to hear of it. */
const LOOKING_MS = 2500;

/** How the package manager runs something with the package at hand, or the package itself. */
export function adapterStart(adapter: string, surroundings: Surroundings, instead: string[] = []) {
  const wanted = instead.length > 0 ? [`--package=${adapter}`, "--", ...instead] : [adapter];
  return {
    command: findCommand(surroundings, "npx") ?? "npx",
    args: ["--yes", "--prefer-offline", ...wanted],
  };
}

interface AdapterPlace {
  /** Where adapters start. */
  readonly folder: string;
  readonly surroundings: Surroundings;
}

export class Adapters {
  readonly #fetched = new Map<string, Promise<void>>();
  readonly #there = new Set<string>();
  readonly #running = new Set<RunningProgram>();

  /** Hears when a download begins and ends, by the program that waits for it. */
  readonly #tell: (programId: string, isFetching: boolean) => void;

  constructor(tell: (programId: string, isFetching: boolean) => void) {
    this.#tell = tell;
  }

  /** Once in each run. What failed is tried again by whoever asks next. */
  fetch(programId: string, adapter: string, place: AdapterPlace): Promise<void> {
    const known = this.#fetched.get(adapter);
    if (known) return known;
    const fetched = this.#fetch(programId, adapter, place);
    this.#fetched.set(adapter, fetched);
    fetched.then(
      () => this.#there.add(adapter),
      () => this.#fetched.delete(adapter),
    );
    return fetched;
  }

  has(adapter: string): boolean {
    return this.#there.has(adapter);
  }

  async #fetch(
    programId: string,
    adapter: string,
    { folder, surroundings }: AdapterPlace,
  ): Promise<void> {
    const start = adapterStart(adapter, surroundings, ["node", "-e", "0"]);
    const running = startProgram({ ...start, folder, surroundings });
    this.#running.add(running);
    running.output.resume();
    let isTold = false;
    const timer = setTimeout(() => {
      isTold = true;
      this.#tell(programId, true);
    }, LOOKING_MS);
    const { code } = await running.ended;
    clearTimeout(timer);
    this.#running.delete(running);
    if (isTold) this.#tell(programId, false);
    if (code === 0) return;
    const complaint = await running.complaint();
    throw new ProgramTrouble("other", `${adapter} could not be fetched.\n${complaint}`.trim());
  }

  close(): void {
    for (const running of this.#running) running.end();
  }
}
