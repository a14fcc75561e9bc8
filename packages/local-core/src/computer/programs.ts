// The agent programs of this computer, as the last look found them. Looking takes
// seconds and starts each of them, so it happens beside everything else.

import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { AgentHost, DEFAULT_MODEL, type FoundProgram, ProgramTrouble } from "@orvane/agent-host";
import { getOrMake } from "@orvane/core/get-or-make";
import type { LocalAgentProgram } from "@orvane/protocol/records/computers";
import type { Changes } from "../changes.ts";
import type { CoreBase } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import type { Store } from "../store/store.ts";

interface OwnProgramRow {
  readonly id: string;
  readonly executable: string;
}

const SETTLING_MS = 20_000;

export class LocalPrograms {
  readonly host: AgentHost;
  /** Answers those programs for which what speaks for them is yet to be fetched. */
  #looking: Promise<readonly string[]> | undefined;
  #firstLook: NodeJS.Timeout | undefined;
  readonly #fetching = new Set<string>();
  #lastFound: readonly LocalAgentProgram[] | undefined;
  #access = new AbortController();
  readonly #links = new Map<string, AbortController>();

  readonly #core: CoreBase;
  /** What is there has changed, for those to whom this computer is lent. */
  readonly #changed: () => void;

  constructor(core: CoreBase, changed: () => void) {
    this.#core = core;
    this.#changed = changed;
    const own = () => core.store.all<OwnProgramRow>("SELECT * FROM own_programs ORDER BY rowid");
    const folder = join(core.config.v2DataDir, "programs");
    this.host = new AgentHost(folder, own, core.config.surroundings, (id, isFetching) => {
      if (isFetching) this.#fetching.add(id);
      else this.#fetching.delete(id);
      if (!core.isClosed) core.announce((changes) => changes.lists("/api/app/computers"));
    });
  }

  /** Aborted while access to the computer is off: commands of models end with it. */
  get accessEnded(): AbortSignal {
    return this.#access.signal;
  }

  accessChanged(isOn: boolean): void {
    if (!isOn) this.#access.abort();
    else if (this.accessEnded.aborted) this.#access = new AbortController();
  }

  /** Aborted once this computer is disconnected from that workspace. Another link has another. */
  disconnected(workspaceId: string): AbortSignal {
    return getOrMake(this.#links, workspaceId, () => new AbortController()).signal;
  }

  endLink(workspaceId: string): void {
    this.#links.get(workspaceId)?.abort();
    this.#links.delete(workspaceId);
  }

  /** What the last run found serves until the application has settled. */
  start(): void {
    if (!hasLinks(this.#core.store)) return;
    this.#firstLook = setTimeout(() => this.lookAgain(), this.found.length > 0 ? SETTLING_MS : 0);
    this.#firstLook.unref();
  }

  get found(): readonly LocalAgentProgram[] {
    this.#lastFound ??= JSON.parse(this.#core.state("found_programs") ?? "[]");
    return this.#lastFound ?? [];
  }

  /** The programs as the computer's own person sees them, with what is on its way just now. */
  get shown(): readonly LocalAgentProgram[] {
    if (this.#fetching.size === 0) return this.found;
    return this.found.map((one) => (this.#fetching.has(one.id) ? { ...one, fetching: true } : one));
  }

  /** An agent works with it from now on. What fails is told by the first question. */
  async prepare(id: string): Promise<void> {
    try {
      await this.#prepare(id);
    } catch (error) {
      console.warn("[Core] a program isn't ready:", error);
    }
  }

  async #prepare(id: string): Promise<void> {
    const found = await this.host.prepare(id);
    if (!found || this.#core.isClosed) return;
    const program = this.#withKnownModels(found);
    const programs = this.found.map((one) => (one.id === id ? program : one));
    this.#core.change((changes) => this.#keep(programs, changes));
  }

  lookAgain(): void {
    this.#look()
      .then((unasked) => this.#prepareUsed(unasked))
      .catch((error) => console.error("[Core] programs could not be looked for:", error));
  }

  /** One look at a time: whoever asks meanwhile waits for it. */
  #look(): Promise<readonly string[]> {
    this.#looking ??= this.#findAll().finally(() => {
      this.#looking = undefined;
    });
    return this.#looking;
  }

  /** Whoever wants a new look is about to choose, also among the models of what nobody uses yet. */
  async refresh(): Promise<void> {
    const unasked = await this.#look();
    await Promise.all(
      unasked.map((id) => this.#prepare(id).catch((error) => this.#keepTrouble(id, error))),
    );
  }

  /** Its models are those that it told before, if ever it did. */
  #keepTrouble(id: string, { message }: Error): void {
    if (this.#core.isClosed) return;
    const programs = this.found.map((one) => {
      if (one.id !== id) return one;
      const hasTold = one.models.some((model) => model.id !== DEFAULT_MODEL);
      const models = { models: [], default_model_id: null, ready: false };
      return { ...one, error: message, ...(!hasTold && models) };
    });
    this.#core.change((changes) => this.#keep(programs, changes));
  }

  async #findAll(): Promise<readonly string[]> {
    const found = await this.host.find();
    if (this.#core.isClosed) return [];
    const programs = found.map((program) => this.#withKnownModels(program));
    this.#core.change((changes) => this.#keep(programs, changes));
    return found.filter(({ isUnasked }) => isUnasked).map(({ id }) => id);
  }

  /** A release of ours may have brought another version of what speaks for them. */
  #prepareUsed(unasked: readonly string[]): void {
    if (unasked.length === 0) return;
    const used = this.#core.store.values<string>(
      `SELECT program FROM agents
       WHERE program IS NOT NULL AND folder IS NOT NULL AND archived_at IS NULL
       UNION SELECT value FROM lent_computers, json_each(programs)`,
    );
    for (const id of unasked) if (used.includes(id)) void this.prepare(id);
  }

  /** What a program can't tell today, it told before. */
  #withKnownModels(found: FoundProgram): LocalAgentProgram {
    const program = programRecord(found);
    const known = this.found.find(({ id }) => id === program.id);
    if ((program.error === null && !found.isUnasked) || !known?.models.length) return program;
    const { name, models, default_model_id } = known;
    return { ...program, ...(program.custom && { name }), models, default_model_id };
  }

  #keep(programs: readonly LocalAgentProgram[], changes: Changes): void {
    this.#core.setState("found_programs", JSON.stringify(programs));
    this.#lastFound = programs;
    changes.lists("/api/app/computers");
    changes.afterwards(this.#changed);
  }

  async add(executable: string): Promise<void> {
    const own = { id: `own-${randomUUID()}`, executable };
    let program: FoundProgram;
    try {
      program = await this.host.describe(own);
    } catch (error) {
      if (!(error instanceof ProgramTrouble)) throw error;
      fail("validation", "computer_capability_missing", error.message);
    }
    this.#core.change((changes) => {
      this.#core.store.insert("own_programs", { id: own.id, executable });
      this.#keep([...this.found, programRecord(program)], changes);
    });
  }

  remove(id: string, changes: Changes): void {
    const { store } = this.#core;
    if (store.has("SELECT 1 FROM agents WHERE program = ? LIMIT 1", id))
      fail("conflict", "in_use", "Agents still work with this program");
    if (store.run("DELETE FROM own_programs WHERE id = ?", id) === 0) notFound("The program");
    this.#keep(
      this.found.filter((program) => program.id !== id),
      changes,
    );
  }

  stop(): void {
    clearTimeout(this.#firstLook);
    this.host.close();
  }
}

/** Whether agents of any workspace, here or at a service, may work on this computer. */
function hasLinks(store: Store): boolean {
  const sql = "SELECT 1 FROM computers UNION ALL SELECT 1 FROM lent_computers LIMIT 1";
  return store.has(sql);
}

const programRecord = (found: FoundProgram): LocalAgentProgram => ({
  id: found.id,
  name: found.name,
  version: found.version,
  ready: found.models.length > 0,
  error: found.error,
  models: found.models.map(({ thinkingLevels, defaultThinkingLevel, ...model }) => ({
    ...model,
    ...(thinkingLevels && {
      supported_reasoning_efforts: thinkingLevels,
      default_reasoning_effort: defaultThinkingLevel ?? null,
    }),
  })),
  default_model_id: found.defaultModelId,
  custom: found.isCustom,
  ...(found.decidesItself && { decides_itself: true }),
});
