// The agent programs of this computer: which there are, and sessions with them. A
// program runs once for each folder that it works in, and ends when nobody has talked
// to it for a while.

import { mkdirSync } from "node:fs";
import { adapterSession, describeAdapter } from "./adapter-program.ts";
import { Adapters } from "./adapters.ts";
import {
  type InstalledProgram,
  installedProgram,
  installedPrograms,
  LOOK_LIMIT_MS,
  lookAt,
  startOf,
} from "./find-programs.ts";
import type { ProtocolProgram } from "./protocol-program.ts";
import { startFolder } from "./start-folder.ts";
import { isExecutable, personSurroundings, type Surroundings } from "./surroundings.ts";
import { type AgentSession, type FoundProgram, ProgramTrouble, type SessionWish } from "./talk.ts";

const IDLE_MS = 10 * 60_000;

/** A program that was added by hand. */
export interface OwnProgram {
  readonly id: string;
  readonly executable: string;
}

interface Used {
  readonly program: Promise<ProtocolProgram>;
  /** So many sessions are being opened or asked. */
  uses: number;
  readonly forget: () => void;
  idle?: NodeJS.Timeout;
}

export class AgentHost {
  readonly #running = new Map<string, Used>();
  #surroundings: Promise<Surroundings> | undefined;
  #isClosed = false;

  /** Where adapters start, and programs that are only looked at. */
  readonly #folder: string;
  readonly #adapters: Adapters;
  readonly #ownPrograms: () => readonly OwnProgram[];
  readonly #learnSurroundings: () => Promise<Surroundings>;

  constructor(
    folder: string,
    ownPrograms: () => readonly OwnProgram[],
    learnSurroundings: () => Promise<Surroundings> = personSurroundings,
    /** What speaks for a program is being fetched, and it can't answer before that. */
    tellFetching: (programId: string, isFetching: boolean) => void = () => undefined,
  ) {
    this.#folder = folder;
    this.#adapters = new Adapters(tellFetching);
    this.#ownPrograms = ownPrograms;
    this.#learnSurroundings = learnSurroundings;
  }

  /** Everything anew: what was installed meanwhile may have changed where programs lie. */
  async find(): Promise<FoundProgram[]> {
    this.#surroundings = this.#learnSurroundings();
    const surroundings = await this.#surroundings;
    const folder = startFolder(this.#folder);
    return Promise.all([
      ...installedPrograms(surroundings).map((program) => {
        const { adapter } = program.way;
        const isReady = !adapter || this.#adapters.has(adapter);
        return lookAt(program, folder, surroundings, isReady);
      }),
      ...this.#ownPrograms().map((program) => this.#lookAtOwn(program, folder)),
    ]);
  }

  async #lookAtOwn(own: OwnProgram, folder: string): Promise<FoundProgram> {
    const surroundings = await this.environment();
    try {
      return await describeAdapter({ ...own, surroundings }, folder, LOOK_LIMIT_MS);
    } catch (error) {
      const name = own.executable.split(/[\\/]/).at(-1) ?? own.executable;
      const found = { id: own.id, name, version: "", isCustom: true, decidesItself: true };
      return { ...found, error: (error as Error).message, models: [], defaultModelId: null };
    }
  }

  /** Refuses whatever doesn't describe itself. */
  async describe(own: OwnProgram): Promise<FoundProgram> {
    if (!isExecutable(own.executable))
      throw new ProgramTrouble("missing", `${own.executable} can't be run`);
    const surroundings = await this.environment();
    return describeAdapter({ ...own, surroundings }, startFolder(this.#folder), LOOK_LIMIT_MS);
  }

  /** The environment in which the person's programs run. */
  environment(): Promise<Surroundings> {
    this.#surroundings ??= this.#learnSurroundings();
    return this.#surroundings;
  }

  /**
   * Fetches what the program still needs, so that its first question doesn't wait for that. Gives
   * what it tells of itself then; undefined where it needs nothing.
   */
  async prepare(programId: string): Promise<FoundProgram | undefined> {
    const program = await this.#fetchFor(programId);
    if (!program || this.#isClosed) return undefined;
    return lookAt(program, startFolder(this.#folder), await this.environment(), true);
  }

  async #fetchFor(programId: string): Promise<InstalledProgram | undefined> {
    const surroundings = await this.environment();
    const program = installedProgram(programId, surroundings);
    if (!program?.way.adapter || this.#isClosed) return undefined;
    const folder = startFolder(this.#folder);
    await this.#adapters.fetch(programId, program.way.adapter, { folder, surroundings });
    return program;
  }

  async open(wish: SessionWish): Promise<AgentSession> {
    makeFolder(wish.folder);
    const surroundings = await this.environment();
    const own = this.#ownPrograms().find(({ id }) => id === wish.programId);
    if (own) return adapterSession({ ...own, surroundings }, wish);
    await this.#fetchFor(wish.programId);
    const key = JSON.stringify([wish.programId, wish.folder]);
    const open = async (sessionId: string | null) => {
      const used = this.#use(key, wish, surroundings);
      const session = await this.#while(used, async () =>
        (await used.program).open({ ...wish, sessionId }),
      );
      return { used, session };
    };
    let opened = await open(wish.sessionId);
    let isStopped = false;
    const { id, isContinued } = opened.session;
    return {
      id,
      isContinued,
      prompt: async (parts, listener) => {
        // Somebody may have thought for long about what had to be agreed to first.
        isStopped = false;
        if (this.#running.get(key) !== opened.used) opened = await open(id);
        if (isStopped) return "stopped";
        const { used, session } = opened;
        return this.#while(used, () => session.prompt(parts, listener));
      },
      stop: () => {
        isStopped = true;
        opened.session.stop();
      },
    };
  }

  /** The time until the program ends begins anew after each use. */
  async #while<Result>(used: Used, use: () => Promise<Result>): Promise<Result> {
    clearTimeout(used.idle);
    used.uses += 1;
    try {
      return await use();
    } finally {
      used.uses -= 1;
      if (used.uses === 0) this.#endLater(used);
    }
  }

  #use(key: string, wish: SessionWish, surroundings: Surroundings): Used {
    const known = this.#running.get(key);
    if (known) return known;
    const installed = installedProgram(wish.programId, surroundings);
    if (!installed) throw new ProgramTrouble("missing", "The program is no longer installed");
    if (this.#isClosed) throw new ProgramTrouble("other", "The application is closing");
    const places = { folder: wish.folder, ours: startFolder(this.#folder) };
    const start = startOf(installed, places, surroundings);
    const used: Used = {
      program: startProtocolProgram(start, { ...installed.known, onOver: () => used.forget() }),
      uses: 0,
      forget: () => {
        if (this.#running.get(key) === used) this.#running.delete(key);
      },
    };
    this.#running.set(key, used);
    return used;
  }

  #endLater(used: Used): void {
    used.idle = setTimeout(async () => {
      const program = await used.program.catch(() => undefined);
      if (used.uses > 0) return;
      if (program?.isBusy) return this.#endLater(used);
      // Whoever comes now gets a program that stays.
      used.forget();
      program?.end();
    }, IDLE_MS);
    used.idle.unref();
  }

  /** All programs, at once. */
  close(): void {
    this.#isClosed = true;
    this.#adapters.close();
    for (const { program, idle } of this.#running.values()) {
      clearTimeout(idle);
      program.then((running) => running.end()).catch(() => undefined);
    }
    this.#running.clear();
  }
}

/** The protocol is a large piece of code, and the application starts without it. */
async function startProtocolProgram(
  ...start: Parameters<typeof ProtocolProgram.start>
): Promise<ProtocolProgram> {
  const { ProtocolProgram } = await import("./protocol-program.ts");
  return ProtocolProgram.start(...start);
}

function makeFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  } catch (error) {
    throw new ProgramTrouble("folder", (error as Error).message);
  }
}
