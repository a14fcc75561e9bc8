// Looks for the programs that a person has, and asks each what it can do. No message is
// sent to any model, and none may take longer than its time.

import { execFile } from "node:child_process";
import { adapterStart } from "./adapters.ts";
import { type KnownProgram, knownPrograms, type WayToStart } from "./known-programs.ts";
import type { ProgramStart } from "./lifeline.ts";
import { usualLimits } from "./program-limits.ts";
import type { ProtocolProgram } from "./protocol-program.ts";
import { modelsOf, ownModelOnly } from "./session-settings.ts";
import { findCommand, type Surroundings } from "./surroundings.ts";
import { DEFAULT_MODEL, type FoundProgram, ProgramTrouble } from "./talk.ts";

/**
 * Takes the place of the usual start limit alone; the other limits of `usualLimits` still hold
 * while a program is asked.
 */
export const LOOK_LIMIT_MS = 30_000;
const VERSION_LIMIT_MS = 8000;

export interface InstalledProgram {
  readonly known: KnownProgram;
  readonly command: string;
  readonly way: WayToStart;
}

/**
 * Gives at most one entry per known program, in the order of `knownPrograms`. The first way that
 * works wins, and one with an adapter works only if `npx` is there too. So a person with only
 * `claude` and no `npx` gets no entry for it, while `claude-agent-acp` is enough by itself.
 */
export function installedPrograms(surroundings: Surroundings): InstalledProgram[] {
  const hasFetcher = findCommand(surroundings, "npx") !== undefined;
  return knownPrograms.flatMap((known) => {
    for (const way of known.ways) {
      const command = findCommand(surroundings, way.command);
      if (command && (!way.adapter || hasFetcher)) return [{ known, command, way }];
    }
    return [];
  });
}

export const installedProgram = (
  id: string,
  surroundings: Surroundings,
): InstalledProgram | undefined =>
  installedPrograms(surroundings).find(({ known }) => known.id === id);

/** Adapters start in `ours`. The session tells them of the agent's folder. */
export function startOf(
  { known, command, way }: InstalledProgram,
  { folder, ours }: { readonly folder: string; readonly ours: string },
  surroundings: Surroundings,
): ProgramStart {
  // With an adapter, the command that was found isn't what starts: `adapterStart` names that.
  const start = way.adapter
    ? { ...adapterStart(way.adapter, surroundings), folder: ours }
    : { command, args: way.args, folder };
  // What the known program sets is spread last, and so wins over a variable of the same name that
  // the person has set.
  return {
    ...start,
    surroundings: { ...surroundings, ...known.surroundings?.(ours, surroundings) },
  };
}

export async function lookAt(
  program: InstalledProgram,
  folder: string,
  surroundings: Surroundings,
  /** Whether what speaks for it is there. */
  isReady: boolean,
): Promise<FoundProgram> {
  const { known } = program;
  // Both run at once. Without `isReady` the program is only asked for its version, and its models
  // stay those of `knownByName`.
  const [version, about] = await Promise.all([
    askVersion(program, surroundings),
    isReady ? askItself(program, folder, surroundings) : { ...knownByName, isUnasked: true },
  ]);
  const { id, name } = known;
  const decidesItself = !known.isHeld;
  return { id, name, isCustom: false, decidesItself, ...about, version: version || about.version };
}

type About = Pick<FoundProgram, "version" | "error" | "models" | "defaultModelId">;

const knownByName: About = {
  version: "",
  error: null,
  models: ownModelOnly,
  defaultModelId: DEFAULT_MODEL,
};

/**
 * Starts the program, looks once and ends it. A `ProgramTrouble` becomes part of the answer; any
 * other error is thrown on, and `lookAt` fails with it.
 */
async function askItself(
  program: InstalledProgram,
  folder: string,
  surroundings: Surroundings,
): Promise<About> {
  const limits = { ...usualLimits, startMs: LOOK_LIMIT_MS };
  let running: ProtocolProgram | undefined;
  try {
    const { ProtocolProgram } = await import("./protocol-program.ts");
    running = await ProtocolProgram.start(
      startOf(program, { folder, ours: folder }, surroundings),
      { limits },
    );
    return { version: running.version, error: null, ...modelsOf(await running.look(folder)) };
  } catch (error) {
    if (!(error instanceof ProgramTrouble)) throw error;
    // Stays empty if the start itself failed, since `running` is set only after it.
    const version = running?.version ?? "";
    // Whoever isn't signed in learns of it in the first conversation.
    if (error.kind === "signed_out") return { ...knownByName, version };
    return { version, error: error.message, models: [], defaultModelId: null };
  } finally {
    running?.end();
  }
}

function askVersion(
  { command, known }: InstalledProgram,
  surroundings: Surroundings,
): Promise<string> {
  // The error is passed over, so a failed or overdue call still resolves, with "" where no version
  // was printed. The pattern needs a dot between numbers: "v1.2.3-beta (x)" gives "1.2.3-beta", a
  // lone "7" gives "".
  return new Promise((resolve) => {
    const options = {
      env: surroundings,
      timeout: VERSION_LIMIT_MS,
      killSignal: "SIGKILL",
    } as const;
    execFile(command, known.versionArgs, options, (_error, output) =>
      resolve(/\d+(?:\.\d+)+\S*/.exec(output.slice(0, 500))?.[0] ?? ""),
    );
  });
}
