// Removes 0.x releases of the application from a Mac, while a core brings over what they kept.
// The one of this release doesn't, so they stay. Nothing here ever stops a start: what fails is
// told later.

import { execFile } from "node:child_process";
import { existsSync, realpathSync } from "node:fs";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { readSettingsFile } from "@orvane/local-core/settings-file";
import { isRecord } from "@orvane/protocol/raw-record";
import { LAUNCH_SERVICES } from "../../platform/desktop/launch-services.ts";
import type { App, System } from "../../platform/host.ts";
import { RELEASE_BUNDLE_ID } from "../start/identity.ts";

/**
 * One bundle can show up in both lists: when only its unregistering failed, it was still moved.
 */
export interface OldInstallReport {
  readonly trashed: readonly string[];
  readonly failures: readonly string[];
}

/** Runs a tool of the system and answers what it prints. */
type RunTool = (command: string, args: readonly string[]) => Promise<string>;

/**
 * The optional parts stand in for the real system: without them, real tools run, real processes
 * are signalled and /Applications is searched.
 */
export interface OldInstallParts {
  readonly app: Pick<App, "os" | "packaged" | "paths" | "registerLinkScheme">;
  readonly system: Pick<System, "moveToTrash">;
  readonly businessDataDir: string;
  readonly deepLinkScheme: string;
  readonly run?: RunTool;
  readonly kill?: (processId: number, signal: NodeJS.Signals | 0) => void;
  readonly applicationsDir?: string;
}

/**
 * Thirty polls of 100 ms give the old processes about three seconds to end by themselves.
 */
const POLLS = 30;
const POLL_MS = 100;

/**
 * A tool that prints more than maxBuffer is ended and its call rejects, so the limit is raised to
 * 16 MiB for long process lists.
 */
const runTool: RunTool = async (command, args) =>
  (await promisify(execFile)(command, args, { maxBuffer: 16 * 1024 * 1024 })).stdout;

export async function replaceOldInstallations({
  app,
  system,
  businessDataDir,
  deepLinkScheme,
  run = runTool,
  kill = process.kill,
  applicationsDir = "/Applications",
}: OldInstallParts): Promise<OldInstallReport> {
  const trashed: string[] = [];
  const failures: string[] = [];
  // Goes on only while the marker exists and isn't completed. In any other case both lists come
  // back empty and no tool has run.
  if (!app.packaged || app.os !== "macos" || !isBeingMigrated(businessDataDir)) {
    return { trashed, failures };
  }
  // Awaiting inside the try catches both a throw and a rejection. Calls are nested: an inner
  // failure costs one step or one bundle, while one that reaches the outer call, such as a failing
  // ps, ends the rest.
  const attempt = async (what: string, act: () => unknown): Promise<boolean> => {
    try {
      await act();
      return true;
    } catch (error) {
      failures.push(`${what}: ${error}`);
      return false;
    }
  };

  await attempt("replacing 0.4.x", async () => {
    // Three steps up from the executable is the bundle:
    // /Applications/Orvane.app/Contents/MacOS/Orvane gives /Applications/Orvane.app.
    const running = realpathSync(join(app.paths.executable, "..", "..", ".."));
    const old: string[] = [];
    for (const folder of [applicationsDir, join(app.paths.home, "Applications")]) {
      for (const name of ["Orvane.app", "Orvane Desktop.app"]) {
        const path = join(folder, name);
        // Real paths are compared, so the running application is spared even where a link leads to
        // it.
        if (!existsSync(path) || realpathSync(path) === running) continue;
        await attempt(path, async () => {
          if (await isOldRelease(path, run)) old.push(path);
        });
      }
    }
    if (old.length === 0) return;

    const processes = await run("ps", ["-axww", "-o", "pid=,comm="]);
    for (const path of old) {
      // The order matters: processes end before their files move, and the path is unregistered
      // while the bundle still lies there. A failed unregistering doesn't hold up the move.
      await endProcesses(processesOf(processes, path), kill);
      await attempt(`lsregister -u ${path}`, () => run(LAUNCH_SERVICES, ["-u", path]));
      if (await attempt(path, () => system.moveToTrash(path))) trashed.push(path);
    }
    if (trashed.length === 0) return;
    // The system may still lead links to what is in the Trash.
    await attempt(`lsregister -f ${running}`, () => run(LAUNCH_SERVICES, ["-f", running]));
    app.registerLinkScheme(deepLinkScheme);
  });
  return { trashed, failures };
}

/** Without its marker, no core has begun to. */
function isBeingMigrated(businessDataDir: string): boolean {
  const path = join(businessDataDir, "migration_v2.json");
  return existsSync(path) && readSettingsFile(path).completed !== true;
}

async function isOldRelease(bundle: string, run: RunTool): Promise<boolean> {
  const plist = join(bundle, "Contents", "Info.plist");
  // The "-" makes plutil print the JSON instead of rewriting the plist in place.
  const facts: unknown = JSON.parse(await run("plutil", ["-convert", "json", "-o", "-", plist]));
  const { CFBundleIdentifier: id, CFBundleShortVersionString: version = "" } = isRecord(facts)
    ? facts
    : {};
  // Both must match: "0.4.2" counts as old, "1.0.0" doesn't, and a missing version becomes "",
  // which doesn't either.
  return id === RELEASE_BUNDLE_ID && String(version).startsWith("0.");
}

function processesOf(list: string, bundle: string): number[] {
  return list.split("\n").flatMap((line) => {
    // A line "  501 /Applications/Orvane.app/Contents/MacOS/Orvane" gives 501. The path may hold
    // spaces, so the rest of the line is taken whole.
    const [, id, command] = /^\s*(\d+)\s+(.*)$/.exec(line) ?? [];
    // The slash at the end keeps out paths that merely begin with the same letters, and lets in
    // helpers from inside the bundle.
    return command?.startsWith(`${bundle}/`) ? [Number(id)] : [];
  });
}

async function endProcesses(
  ids: readonly number[],
  kill: NonNullable<OldInstallParts["kill"]>,
): Promise<void> {
  // Answers the ids that took the signal. Signal 0 only asks whether a process can be signalled,
  // and an id for which kill throws is dropped.
  const reach = (signal: NodeJS.Signals | 0, among: readonly number[]) =>
    among.filter((id) => {
      try {
        kill(id, signal);
        return true;
      } catch {
        return false;
      }
    });
  let alive = reach("SIGTERM", ids);
  for (let poll = 0; poll < POLLS && alive.length > 0; poll += 1) {
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
    alive = reach(0, alive);
  }
  reach("SIGKILL", alive);
}

export function logOldInstallReport({ trashed, failures }: OldInstallReport): void {
  if (trashed.length > 0) console.info("[Main] moved 0.4.x to the Trash:", trashed.join(", "));
  for (const failure of failures) console.warn("[Main] could not replace 0.4.x:", failure);
}

/** The folder of the application bundle that holds this path, if any. */
export function bundleAround(path: string): string | undefined {
  // Looks at the path itself and three folders above it, nearest first, which is just enough to
  // get from Contents/MacOS/Orvane to the bundle.
  const ancestors = [path];
  for (let up = 0; up < 3; up += 1) ancestors.push(dirname(ancestors.at(-1) ?? path));
  return ancestors.find((ancestor) => ancestor.endsWith(".app"));
}
